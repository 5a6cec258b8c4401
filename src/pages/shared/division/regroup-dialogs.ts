/*
 * Opens the split and transfer pages as modals on behalf of code that knows only the
 * RegroupEditors interface. Each method hands its data and the caller's store to the page and
 * returns what the modal service returns.
 */
import { inject, Injectable } from '@angular/core';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import type { SplitMergeTransferSet } from '../../../order/engine/regroup/regrouper.ts';
import type { RegroupEditors, SplitData, TransferPair } from '../../../services/regroup/regroup-editors.ts';
import type { Store } from '../../../ui/modal/storing-dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { SplitByQuantityPage } from '../../split-by-quantity/split-by-quantity.page.ts';
import { TransferByQuantityPage } from '../../transfer-by-quantity/transfer-by-quantity.page.ts';

/** The editors fill the screen over the list, which stays as it was. */
@Injectable({ providedIn: 'root' })
export class RegroupDialogs implements RegroupEditors {
  private readonly modalCtrl = inject(ModalService);

  /**
   * The property names passed here have to match the inputs of the page.
   */
  split(splitData: SplitData, store: Store<SplitMergeTransferSet>) {
    return this.modalCtrl.openDefaultModal(SplitByQuantityPage, { splitData, store });
  }

  /**
   * The store takes a pair of orders here, unlike the set that a split stores.
   */
  transfer(order: OrderRecord, store: Store<TransferPair>) {
    return this.modalCtrl.openDefaultModal(TransferByQuantityPage, { order, store });
  }
}
