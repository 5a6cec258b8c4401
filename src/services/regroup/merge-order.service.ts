/*
 * Turns several orders into one set to save, without saving it. The checks that need no answer run
 * first, then the user confirms and picks the parent, and only then can the sources be compared,
 * as that depends on the parent. Each step can end the merge by rejecting, so `Regrouper` runs
 * only when all have passed.
 */
import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { spentRewards } from '../../order/discounts/spent-rewards.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import { type OrderRecord, ReceiptType } from '../../order/engine/order-record.ts';
import { Regrouper, type SplitMergeTransferSet } from '../../order/engine/regroup/regrouper.ts';
import { rewardsOnBill } from '../../order/engine/rewards.ts';
import { hidesSource } from '../../order/source-prices.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';

const QUESTION = {
  title: 'Merge Order',
  message: 'Discounts will be discarded once you merge order, do you want to continue?',
  primaryButton: 'Merge',
};

/** Asks which order the others join, and gives the new order to save. Injected as `merge`. */
@Injectable({ providedIn: 'root' })
export class MergeOrderService {
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('MERGE');

  /** Rejects without a value when it is refused or cancelled. */
  async mergeOrders(orders: OrderRecord[]): Promise<SplitMergeTransferSet> {
    if (!this.canMergeOrders(orders)) throw false;
    // Rewards are gathered over all the orders, the later parent included, because the question
    // comes before the choice.
    const message = QUESTION.message + spentRewards(orders.flatMap(rewardsOnBill));
    if (!(await this.zqAlert.askConfirmation({ ...QUESTION, message }))) throw false;
    // Each choice carries its order, so the answer needs no lookup by id; that matters where
    // `foliounkid` is missing and the id falls back to an empty string.
    const data = orders.map((order) => {
      const { foliounkid = '', display_order_no } = order.guestdata;
      return { id: foliounkid, value: display_order_no, order };
    });
    const { order: parent } = await this.modalCtrl.pickOne({ title: 'Select Parent Order', data });
    // The parent alone decides the layout: only DINEIN takes the dine-in receipt, any other type
    // the takeaway one, and without a stored layout it is the plain one.
    const layouts = this.storage.read('receiptType');
    const layout =
      parent.guestdata.ordertype === 'DINEIN' ? layouts?.DineinReceipt : layouts?.TakeawayReceipt;
    // Compared by reference: `parent` has to be the very object from `orders`. A copy would stay
    // among the children and be merged into itself.
    const children = orders.filter((order) => order !== parent);
    if (!this.keepsSources(parent, children)) throw false;
    return new Regrouper(storedMaster).merge(parent, children, layout ?? ReceiptType.plain);
  }

  /** A merged order has the parent's source, which would hide under whose prices the others' dishes were sold. */
  private keepsSources(parent: OrderRecord, children: OrderRecord[]): boolean {
    // The first conflict is enough to refuse, and its number is what the warning names.
    const other = children.find((order) => hidesSource(order, parent));
    if (!other) return true;
    const name = `#${other.guestdata.display_order_no}`;
    return this.failures.refusal('Warning', `${name}: ${text('order.lbl_source_prices')}`);
  }

  /**
   * Stops at the first order that can't be merged, so the user gets one warning, not one per
   * order. Payments that aren't live don't block, and an empty list passes.
   */
  canMergeOrders(orders: OrderRecord[]): boolean {
    for (const { guestdata, paymentdata } of orders) {
      if (guestdata.morvel_ref_id) return this.failures.refusal('Warning', "Can't merge online orders!");
      if (paymentdata.some(isLive)) {
        return this.failures.refusal(
          'Warning',
          "Can't merge as payment is saved for at least one of the orders!",
        );
      }
    }
    return true;
  }
}
