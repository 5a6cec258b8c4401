import { DestroyRef, inject, Injectable } from '@angular/core';
import { mayHaveArrived, Refusal } from '../../../core/api/refusal.ts';
import { Common } from '../../../core/common.ts';
import { EventBus } from '../../../core/event-bus.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { MAY_HAVE_ARRIVED } from '../../../core/sync/push-notes.ts';
import { text } from '../../../core/texts/text.ts';
import { GrownDiscounts } from '../../../order/discounts/grown-discounts.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { isSameOrder } from '../../../order/engine/stored-ids.ts';
import { OrderService } from '../../../order/order.service.ts';
import { type OrderKeeper, SettlementDialog, type SettlementStart } from '../../../order/ports.ts';
import { CutOffSaves } from '../../../order/roads/cut-off-saves.ts';
import { asPosted } from '../../../order/roads/hotel/room-posting.ts';
import { OutsideBooks } from '../../../order/roads/outside-books.ts';
import type { Receipt } from '../../../order/roads/owed-receipts.ts';
import { type Settling, unsavedPayments } from '../../../services/order-actions/unsaved-orders.ts';
import type { ChangeShown } from '../../../services/peripherals/customer-display.rules.ts';
import { CustomerDisplayService } from '../../../services/peripherals/customer-display.service.ts';
import { PoleDisplayService } from '../../../services/peripherals/pole-display.service.ts';
import { type CutOffPosting, isPostedWhole } from '../../../services/settlement/cut-off-postings.ts';
import { Failures } from '../../../ui/failures.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { differs, hasChanged, isNew, keyOf } from '../open-orders/open-orders.rules.ts';
import { OpenOrders } from '../open-orders/open-orders.service.ts';
import { OrderSwitch } from '../open-orders/order-switch.service.ts';
import { RunningStrip } from '../open-orders/running-strip.service.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';
import { CancelCheck } from './cancel-check.service.ts';
import { OrderLeaving } from './order-leaving.service.ts';
import { OrderPrints } from './order-prints.service.ts';
import { SaveStamp } from './save-stamp.service.ts';
import {
  differsBeyondCounters,
  type FinishAction,
  printPlan,
  SAVED_NOTICE_MS,
  takeBackCorrection,
  takeBackQuickPay,
} from './saving.rules.ts';

const SAVED = 'Successfully saved the order!';
const TO_DO_NOTICE_MS = 4000;

/** Saves, prints and settles the current order. */
@Injectable()
export class OrderSaving {
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly orderOp = inject(OrderService);
  private readonly settlementDialog = inject(SettlementDialog);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly poleDisplayService = inject(PoleDisplayService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('ORDERSCREEN');
  private readonly orders = inject(OpenOrders);
  private readonly orderSwitch = inject(OrderSwitch);
  private readonly strip = inject(RunningStrip);
  private readonly leaving = inject(OrderLeaving);
  private readonly prints = inject(OrderPrints);
  private readonly cutOffSaves = inject(CutOffSaves);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly saveStamp = inject(SaveStamp);
  private readonly cancelCheck = inject(CancelCheck);
  private readonly grownDiscounts = inject(GrownDiscounts);
  private underWay = false;
  private settling = Promise.resolve();

  private readonly keeper: OrderKeeper = {
    prepareSave: async () => {
      await this.saveStamp.stamp(this.orders.current);
      return this.orders.storeDurably();
    },
    saved: (sent, saved) => {
      const tickets = differs(sent.orderdata, this.orders.current.original.orderdata);
      this.strip.noteSaved(saved);
      this.orderSwitch.replace(saved);
      this.prints.printAfterSave({ tickets, thankYou: false }, sent, saved);
    },
  };

  constructor() {
    const finish = (posting: CutOffPosting) => {
      const entry = this.orders.all.find((open) => open && isSameOrder(open.modified, posting.order));
      posting.isOnScreen = !!entry;
      if (entry) this.finishCutOff(entry, posting.order).catch(this.failures.log);
    };
    this.eventListener.subscribe('order:posted', finish, inject(DestroyRef));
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
    const maySave = new Common().orderPrivilege().canFinishOrder;
    if (!isSaved && !maySave) this.zqAlert.showNotification(text('order.lbl_prints_saved'), TO_DO_NOTICE_MS);
    if (isSaved || !maySave) return this.prints.printSaved(entry);
    if (entry.modified.guestdata.ordertype !== 'NOCHARGE') return this.finishOrder('saveOrder', true);
    this.eventListener.publish('order-screen:save-no-charge', true);
  }

  quickPay(paid: OrderRecord): Promise<void> {
    this.orderSwitch.adopt(paid);
    return this.finishOrder('quickPay', false, {});
  }

  openSettlePanel(start?: SettlementStart): Promise<void> {
    return (this.settling = this.settle(start));
  }

  private async settle(start?: SettlementStart): Promise<void> {
    const result = await unlessDismissed(this.settlementDialog.open(this.orders.order, this.keeper, start));
    if (result?.action === 'POSTING-DONE')
      return this.finishPosted(result.data, result.settleOrderWithPrint ? 'wanted' : 'by switch');
    if (result?.action !== 'CHANGE') return;
    // Also with a balance left: the payments that were taken wait on the order for its next save.
    this.orderSwitch.adopt(result.data);
    if (this.orderOp.calculateOrderAmount(result.data).baldue !== 0) {
      const payments = unsavedPayments(result.data).join(', ');
      return this.zqAlert.showNotification(text('order.lbl_save_to_store'), TO_DO_NOTICE_MS, payments);
    }
    const action = result.settleOrderWithPrint ? 'settleOrderWithPrint' : 'settleOrderWithNoPrint';
    return this.finishOrder(action, false, result.changeDue ?? {});
  }

  /** A room posting has saved the order already. */
  finishPosted(posted: OrderRecord, receipt: Receipt = 'by switch'): Promise<void> {
    const { modified, original } = this.orders.current;
    this.cancelCheck.reportTakenOff(modified);
    void this.prints.printAfterPosting({ modified: posted, original }, receipt);
    this.customerDisplayService.orderSettled(posted, {});
    this.poleDisplayService.showThankYou();
    void this.strip.loadRunningOrdersForHeader();
    return this.leaving.afterSave();
  }

  /** Whoever has settled it otherwise meanwhile, or is about to, goes on. */
  private async finishCutOff(entry: UnsavedOrderEntry, posted: OrderRecord): Promise<void> {
    await Promise.allSettled([this.settling]);
    if (!this.orders.all.includes(entry) || !isPostedWhole(entry.modified, posted)) return;
    const modified = asPosted(entry.modified, posted);
    if (entry === this.orders.current) return this.finishPosted(modified, 'none');
    void this.prints.printAfterPosting({ ...entry, modified }, 'none');
    this.orders.forget(entry);
    this.orders.store();
    this.strip.redraw();
  }

  /** With `change` the order is paid, which the guest reads once it is saved. */
  private async finishOrder(action: FinishAction, print = false, change?: ChangeShown): Promise<void> {
    if (this.underWay) return;
    const entry = this.orders.current;
    this.underWay = true;
    const result = await this.saveApproved(entry, action).finally(() => (this.underWay = false));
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

  private async saveApproved(entry: UnsavedOrderEntry, action: FinishAction) {
    const approval = action === 'saveOrder' && this.grownDiscounts.approveFree(entry.modified);
    if (approval && !(await unlessDismissed(approval))) return takeBackCorrection(entry);
    return this.loader.during(() => this.save(entry, action));
  }

  /** Undefined when the order wasn't saved, which the user has then been told. */
  private async save(
    entry: UnsavedOrderEntry,
    action: FinishAction,
  ): Promise<{ sent: OrderRecord; saved: OrderRecord } | undefined> {
    let failure: unknown;
    const { beforeCorrection } = entry;
    try {
      this.checkPayments(entry.modified);
      await this.saveStamp.stamp(entry);
      if (action !== 'saveOrder') entry.settling = action;
      entry.refused = false;
      // After a reload, whatever is sent now may have arrived.
      delete entry.beforeCorrection;
      // Should the application die from here on, the order comes back with its key, and its number stays taken.
      await this.orders.storeDurably();
      const sent = structuredClone(entry.modified);
      const isPrinterThere = this.prints.warmUp();
      const result = await this.orderOp.finishOrder([entry.modified]);
      // Until then, the order is all that a dying page would leave of its bill.
      await isPrinterThere;
      if (result.status === 'success') return { sent, saved: result.data };
      if (result.arrived) this.cutOffSaves.printArrived(sent, result.arrived, sent.pushed?.cutOff);
      // It has its answer now: an equal change at the back office is somebody else's.
      entry.modified.pushed = MAY_HAVE_ARRIVED;
      entry.attempted = undefined;
      this.orders.outdated.add(entry);
      failure = new Refusal(text('order.lbl_outdated'), result);
    } catch (error) {
      failure = error;
    }
    entry.refused = failure instanceof Refusal && !mayHaveArrived(failure);
    if (action === 'quickPay' && !mayHaveArrived(failure)) takeBackQuickPay(entry);
    if (!mayHaveArrived(failure)) takeBackCorrection(Object.assign(entry, { beforeCorrection }));
    this.failures.reportUnsaved(failure);
    return undefined;
  }

  /** Payments wait on the order after a part payment or a refused save, and meanwhile it can shrink. */
  private checkPayments(order: OrderRecord): void {
    if (unsavedPayments(order).length && this.orderOp.calculateOrderAmount(order).baldue < 0)
      throw new Refusal(text('order.lbl_payments_exceed_total'));
  }
}
