import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { SplitMergeTransferSet } from '../../order/engine/regroup/regrouper.ts';
import type { Store } from '../../ui/modal/storing-dialog.ts';

export interface SplitData {
  /** "pax" is by seat. */
  type: 'quantity' | 'category' | 'pax';
  mainOrder: OrderRecord;
}

export type TransferPair = [source: OrderRecord, target: OrderRecord];

/** The two-pane editors. They stay up until `store` has saved, and reject without a value when they are left. */
export abstract class RegroupEditors {
  abstract split(splitData: SplitData, store: Store<SplitMergeTransferSet>): Promise<SplitMergeTransferSet>;
  abstract transfer(order: OrderRecord, store: Store<TransferPair>): Promise<TransferPair>;
}
