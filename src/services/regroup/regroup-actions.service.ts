/*
 * Runs each regrouping for a list and turns a dismissal into a plain result instead of a
 * rejection. Split and merge hand `RegroupSave.replace` a callback: it reads the orders, the
 * callback makes the new set from them, and the notice follows once that is saved. Transfer leaves
 * its whole course to its own service.
 */
import { inject, Injectable } from '@angular/core';
import { sameId } from '../../order/engine/amounts.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { OrderRef } from '../../order/roads/recall-road.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { MergeOrderService } from './merge-order.service.ts';
import { RegroupSave } from './regroup-save.ts';
import { SplitOrderService } from './split-order.service.ts';
import { TransferOrderService } from './transfer-order.service.ts';

/**
 * Split, merge and transfer for the lists, each from reading the orders to the notice. As in `OrderActions`,
 * false or undefined means that it wasn't done and that the user knows why.
 */
@Injectable({ providedIn: 'root' })
export class RegroupActions {
  private readonly zqAlert = inject(AlertService);
  private readonly split = inject(SplitOrderService);
  private readonly merge = inject(MergeOrderService);
  private readonly transfer = inject(TransferOrderService);
  private readonly regroupSave = inject(RegroupSave);

  async splitOrder(keys: OrderRef): Promise<boolean> {
    // Notice and result stand inside the wrapped work, so a rejected `replace` skips both and `??
    // false` supplies the answer.
    const work = async () => {
      await this.regroupSave.replace([keys], 'SPLIT', ([order], store) =>
        this.split.splitOrder(order, store),
      );
      this.zqAlert.showNotification('Successfully splitted the order!');
      return true;
    };
    return (await unlessDismissed(work())) ?? false;
  }

  /** Gives the new order's keys. */
  mergeOrders(keys: readonly OrderRef[]): Promise<OrderRef | undefined> {
    const work = async () => {
      // The callback leaves out `store`, unlike the split, so `replace` saves the set after
      // `mergeOrders` has returned it.
      const { saved_orders } = await this.regroupSave.replace(keys, 'MERGE', (orders) =>
        this.merge.mergeOrders(orders),
      );
      this.zqAlert.showNotification('Successfully merged the orders!');
      // The answer may hold the old orders as well, so the new one is found as the first whose id
      // isn't among `keys`: with keys 7 and 8 and saved orders 7, 8 and 9, it is 9.
      const merged = saved_orders?.find(
        (saved) => !keys.some((old) => sameId(old.foliounkid, saved.foliounkid)),
      );
      return merged && { foliounkid: String(merged.foliounkid), guestunkid: String(merged.guestunkid) };
    };
    return unlessDismissed(work());
  }

  /**
   * Takes the records themselves, not keys as the other two do, and shows no notice here.
   */
  async transferOrders(orders: OrderRecord[]): Promise<boolean> {
    return (await unlessDismissed(this.transfer.transfer(orders))) ?? false;
  }
}
