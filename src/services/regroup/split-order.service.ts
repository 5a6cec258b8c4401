/*
 * Decides whether an order may be split, asks for the kind of split and a confirmation, and
 * produces the resulting set of orders. An equal split is worked out at once by the `Regrouper`
 * and returned without a call of `store`, while the other kinds go to an editor that receives
 * `store`. The order is checked before the first question, and a refusal or a cancelled question
 * ends the whole run with a rejection.
 */
import { inject, Injectable } from '@angular/core';
import { text, type TextKey } from '../../core/texts/text.ts';
import { isOn } from '../../order/engine/amounts.ts';
import { divisorOf, isLive } from '../../order/engine/line-facts.ts';
import type { OrderItemLine, OrderRecord, OrderTypeName } from '../../order/engine/order-record.ts';
import { Regrouper, type SplitMergeTransferSet } from '../../order/engine/regroup/regrouper.ts';
import { orderTotals } from '../../order/order-arithmetic.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import type { Store } from '../../ui/modal/storing-dialog.ts';
import { RegroupEditors, type SplitData } from './regroup-editors.ts';

type SplitType = 'equally' | SplitData['type'];

const KINDS: [SplitType, TextKey][] = [
  ['equally', 'order.lbl_split_equally'],
  ['quantity', 'order.lbl_split_by_quantity'],
  ['category', 'order.lbl_split_by_cat'],
  ['pax', 'order.lbl_split_by_seat'],
];
const EQUAL_COUNTS = [2, 3, 4, 5];

/** Asks how an order is to be split, and gives the new orders to save. Injected as `split`. */
@Injectable({ providedIn: 'root' })
export class SplitOrderService {
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly editors = inject(RegroupEditors);
  private readonly failures = new Failures('SPLIT');

  /** Rejects without a value when it is refused or cancelled. An editor has them stored before it closes. */
  async splitOrder(order: OrderRecord, store: Store<SplitMergeTransferSet>): Promise<SplitMergeTransferSet> {
    if (!this.canSplitOrder(order)) throw false;
    const type = await this.getSplitType(order.guestdata.ordertype);
    if (type === 'equally') return this.splitOrderEqually(order);

    // Collects one field of the live lines in a Set, so a split by that field needs two different
    // values: categories 3, 3 and 5 give a size of 2 and go on, while 3 and 3 give 1 and are
    // refused.
    const differIn = (field: keyof OrderItemLine) =>
      new Set(order.orderdata.filter(isLive).map((line) => line[field])).size > 1;
    if (type === 'category' && !differIn('categoryunkid'))
      throw this.refuse('front_common.lbl_category_split');
    if (type === 'pax' && !differIn('pax')) throw this.refuse('front_common.lbl_seat_split');
    await this.confirm();
    return this.editors.split({ type, mainOrder: order }, store);
  }

  /**
   * Stops at the first reason that applies, in this order: a line sold by weight, a line with a
   * divisor above 1, a payment, a tip. Lines that are not live do not count.
   */
  canSplitOrder(order: OrderRecord): boolean {
    const lines = order.orderdata.filter(isLive);
    if (lines.some((line) => isOn(line.soldbyweight))) return this.refuse('order.lbl_warning2');
    if (lines.some((line) => divisorOf(line) > 1)) return this.refuse('order.lbl_holds_shares');
    const { totalPaid, totalTip } = orderTotals.calculateOrderAmount(order);
    if (totalPaid) return this.refuse('order.lbl_warning3');
    return !totalTip || this.refuse('order.lbl_warning5');
  }

  private async getSplitType(ordertype: OrderTypeName): Promise<SplitType> {
    // Seats are offered for dine-in orders alone; the other kinds keep the order of `KINDS`.
    const offered = KINDS.filter(([id]) => id !== 'pax' || ordertype === 'DINEIN');
    const data = offered.map(([id, caption]) => ({ id, value: text(caption) }));
    const params = { title: text('front_common.lbl_splittype'), data, showSearchBar: false };
    return (await this.modalCtrl.pickOne(params)).id;
  }

  private async splitOrderEqually(order: OrderRecord): Promise<SplitMergeTransferSet> {
    // `some` is false for an empty list, so an order without lines is refused here as well, before
    // a count is asked.
    if (!order.orderdata.some((line) => divisorOf(line) === 1)) throw this.refuse('order.lbl_warning1');
    const data = EQUAL_COUNTS.map((id) => ({ id, value: `${text('order.lbl_splitequallyin')} ${id}` }));
    const { id } = await this.modalCtrl.pickOne({ title: 'Total Receipts', data, showSearchBar: false });
    await this.confirm();
    // The id picked is the count itself: choosing 3 passes 3 to the split.
    return new Regrouper(storedMaster).splitOrderEqually(order, id);
  }

  /** Once the user knows what he is asked about. */
  private async confirm(): Promise<void> {
    const question = { title: 'Confirm', message: text('order.lbl_confirmation2'), primaryButton: 'Split' };
    if (!(await this.zqAlert.askConfirmation(question))) throw false;
  }

  /**
   * Its `false` serves both as the answer of a check and as the value to throw.
   */
  private refuse(reason: TextKey): false {
    return this.failures.refusal('Warning', text(reason));
  }
}
