import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { EventBus } from '../../../core/event-bus.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { text } from '../../../core/texts/text.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { OrderService } from '../../../order/order.service.ts';
import { OutsideBooks } from '../../../order/roads/outside-books.ts';
import { type Settling, unsavedPayments } from '../../../services/order-actions/unsaved-orders.ts';
import type { ChangeShown } from '../../../services/peripherals/customer-display.rules.ts';
import { CustomerDisplayService } from '../../../services/peripherals/customer-display.service.ts';
import { PoleDisplayService } from '../../../services/peripherals/pole-display.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { hasChanged, isNew, keyOf } from '../open-orders/open-orders.rules.ts';
import { OpenOrders } from '../open-orders/open-orders.service.ts';
import { OrderSwitch } from '../open-orders/order-switch.service.ts';
import { RunningStrip } from '../open-orders/running-strip.service.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';
import { OrderLeaving } from './order-leaving.service.ts';
import { OrderPrints } from './order-prints.service.ts';
import { differsBeyondCounters, type FinishAction, printPlan, SAVED_NOTICE_MS } from './saving.rules.ts';
import { OrderSending } from './order-sending.service.ts';

const SAVED = 'Successfully saved the order!';
const TO_DO_NOTICE_MS = 4000;

/** Saves and prints the current order. */
@Injectable()
export class OrderSaving {
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly orderOp = inject(OrderService);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly poleDisplayService = inject(PoleDisplayService);
  private readonly zqAlert = inject(AlertService);
  private readonly orders = inject(OpenOrders);
  private readonly orderSwitch = inject(OrderSwitch);
  private readonly strip = inject(RunningStrip);
  private readonly leaving = inject(OrderLeaving);
  private readonly prints = inject(OrderPrints);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly sending = inject(OrderSending);
  private readonly maySaveAny = new Common().orderPrivilege().canFinishOrder;
  /** The save of the current order, until it has its answer. */
  underWay?: Promise<unknown>;

  /** Whoever has taken all that is due may also save it, should that have failed: there is nothing left to pay. */
  get maySave(): boolean {
    const { order } = this.orders;
    const isPaid = () =>
      unsavedPayments(order).length > 0 && this.orderOp.calculateOrderAmount(order).baldue <= 0;
    return this.maySaveAny || (!this.underWay && isPaid());
  }

  saveOrder(print: boolean): Promise<void> {
    const entry = this.orders.current;
    if (hasChanged(entry)) return this.finishOrder('saveOrder', print);
    // Whoever saves a paid order again may want the tax office to hear of it at last.
    void this.outsideBooks.settle();
    this.eventListener.publish('electron:ordersaved', keyOf(entry));
    return this.leaving.afterSave();
  }

  async printReceipt(): Promise<void> {
    const entry = this.orders.current;
    const isSaved = !differsBeyondCounters(entry.modified, entry.original);
    const { maySave } = this;
    if (!isSaved && !maySave) this.zqAlert.showNotification(text('order.lbl_prints_saved'), TO_DO_NOTICE_MS);
    if (isSaved || !maySave) return this.prints.printSaved(entry);
    if (entry.modified.guestdata.ordertype !== 'NOCHARGE') return this.finishOrder('saveOrder', true);
    this.eventListener.publish('order-screen:save-no-charge', true);
  }

  quickPay(paid: OrderRecord): Promise<void> {
    this.orderSwitch.adopt(paid);
    return this.finishOrder('quickPay', false, {});
  }

  /** With `change` the order is paid, which the guest reads once it is saved. */
  async finishOrder(action: FinishAction, print = false, change?: ChangeShown): Promise<void> {
    if (this.underWay) return;
    const entry = this.orders.current;
    const sending = this.sending.save(entry, action).finally(() => (this.underWay = undefined));
    this.underWay = sending;
    const result = await sending;
    this.eventListener.publish('electron:ordersaved', keyOf(entry));
    if (!result) return this.strip.redraw();

    const { sent, saved } = result;
    const { original } = entry;
    if (change) this.customerDisplayService.orderSettled(sent, change);
    const isPaid = this.orderOp.calculateOrderAmount(structuredClone(sent)).baldue <= 0;
    const settling = !print && isPaid ? (entry.settling ?? this.settledBySave(entry)) : undefined;
    const plan = printPlan(sent, original, settling ?? action, print);
    this.tellSaved(saved, action);
    this.strip.noteSaved(saved);
    // First away from the order: whatever becomes of the prints, it must not be saved again.
    const stays = print && !isNew(sent) && this.internetService.isInternetConnected();
    const movedOn = stays ? this.orderSwitch.replace(structuredClone(saved)) : this.leaving.afterSave();
    if (print) this.prints.printBill(saved);
    this.prints.printAfterSave(plan, sent, saved);
    if (plan.thankYou) this.poleDisplayService.showThankYou();
    await movedOn;
  }

  /** Paid in part before, it costs no more than that now: its receipt is due as after a payment. */
  private settledBySave({ original }: UnsavedOrderEntry): Settling | undefined {
    const { baldue, totalPaid } = this.orderOp.calculateOrderAmount(structuredClone(original));
    return totalPaid && baldue > 0 ? 'quickPay' : undefined;
  }

  /** The order leaves the screen now, and its number is what the waiter calls out. */
  private tellSaved({ guestdata, unsynced }: OrderRecord, action: FinishAction): void {
    const heading = [
      `${text('front_common.lbl_order')} ${guestdata.display_order_no}`,
      ...(action === 'saveOrder' ? [] : [text('common.lbl_paid')]),
    ].join(' · ');
    const message = unsynced ? `${SAVED} ${text('order.lbl_kept_on_device')}` : SAVED;
    this.zqAlert.showNotification(message, SAVED_NOTICE_MS, heading);
  }
}
