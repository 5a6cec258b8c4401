import { DestroyRef, inject, Injectable } from '@angular/core';
import { EventBus } from '../../../core/event-bus.ts';
import { text } from '../../../core/texts/text.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { isSameOrder } from '../../../order/engine/stored-ids.ts';
import { OrderService } from '../../../order/order.service.ts';
import { type OrderKeeper, SettlementDialog, type SettlementStart } from '../../../order/ports.ts';
import { asPosted } from '../../../order/roads/hotel/room-posting.ts';
import type { Receipt } from '../../../order/roads/owed-receipts.ts';
import { unsavedPayments } from '../../../services/order-actions/unsaved-orders.ts';
import { CustomerDisplayService } from '../../../services/peripherals/customer-display.service.ts';
import { PoleDisplayService } from '../../../services/peripherals/pole-display.service.ts';
import {
  type CutOffPosting,
  isPostedWhole,
  notePosting,
} from '../../../services/settlement/cut-off-postings.ts';
import { Failures } from '../../../ui/failures.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { differs } from '../open-orders/open-orders.rules.ts';
import { OpenOrders } from '../open-orders/open-orders.service.ts';
import { OrderSwitch } from '../open-orders/order-switch.service.ts';
import { RunningStrip } from '../open-orders/running-strip.service.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';
import { CancelCheck } from './cancel-check.service.ts';
import { OrderLeaving } from './order-leaving.service.ts';
import { OrderPrints } from './order-prints.service.ts';
import { SaveStamp } from './save-stamp.service.ts';
import { OrderSaving } from './order-saving.service.ts';

const TO_DO_NOTICE_MS = 4000;

/** The settlement of the current order, and what follows a room's posting, which has saved it already. */
@Injectable()
export class OrderSettling {
  private readonly eventListener = inject(EventBus);
  private readonly orderOp = inject(OrderService);
  private readonly settlementDialog = inject(SettlementDialog);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly poleDisplayService = inject(PoleDisplayService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('ORDERSCREEN');
  private readonly orders = inject(OpenOrders);
  private readonly orderSwitch = inject(OrderSwitch);
  private readonly strip = inject(RunningStrip);
  private readonly leaving = inject(OrderLeaving);
  private readonly prints = inject(OrderPrints);
  private readonly saveStamp = inject(SaveStamp);
  private readonly cancelCheck = inject(CancelCheck);
  private readonly saving = inject(OrderSaving);
  private settling?: Promise<void>;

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
      if (!entry) return;
      const goOn = () => this.finishCutOff(entry, posting.order);
      const busy = [this.settling, this.saving.underWay].filter((one) => !!one);
      if (busy.length) Promise.allSettled(busy).then(goOn).catch(this.failures.log);
      else goOn();
    };
    this.eventListener.subscribe('order:posted', finish, inject(DestroyRef));
  }

  openSettlePanel(start?: SettlementStart): Promise<void> {
    return (this.settling = this.settle(start).finally(() => (this.settling = undefined)));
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
      const toDo = this.saving.maySave ? 'order.lbl_save_to_store' : 'order.lbl_pay_rest_to_store';
      return this.zqAlert.showNotification(text(toDo), TO_DO_NOTICE_MS, payments);
    }
    const action = result.settleOrderWithPrint ? 'settleOrderWithPrint' : 'settleOrderWithNoPrint';
    return this.saving.finishOrder(action, false, result.changeDue ?? {});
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

  /** It may have been settled otherwise meanwhile, or its save was refused: then the kitchen knows, and the user, too. */
  private finishCutOff(entry: UnsavedOrderEntry, posted: OrderRecord): void {
    if (!this.orders.all.includes(entry) || entry.outdated) return;
    const isWhole = isPostedWhole(entry.modified, posted);
    const modified = asPosted(entry.modified, posted);
    if (isWhole && entry === this.orders.current)
      return void this.finishPosted(modified, 'none').catch(this.failures.log);
    if (isWhole) {
      void this.prints.printAfterPosting({ ...entry, modified }, 'none');
      this.orders.forget(entry);
    } else notePosting(entry, posted);
    this.orders.store();
    this.strip.redraw();
  }
}
