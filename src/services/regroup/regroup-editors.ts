import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { SplitMergeTransferSet } from '../../order/engine/regroup/regrouper.ts';

export interface SplitData {
  /** "pax" is by seat. */
  type: 'quantity' | 'category' | 'pax';
  mainOrder: OrderRecord;
}

/** The two-pane editors. They save nothing, and reject without a value when they are left without a result. */
export abstract class RegroupEditors {
  abstract split(splitData: SplitData): Promise<SplitMergeTransferSet>;
  abstract transfer(order: OrderRecord): Promise<[source: OrderRecord, target: OrderRecord]>;
}
