import { inject, Injectable } from '@angular/core';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { text } from '../../../core/texts/text.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { linesHeldBy } from '../../../order/engine/stored-ids.ts';
import { OrderService } from '../../../order/order.service.ts';
import { OrderPrinter } from '../../../order/ports.ts';
import { EarlierSaves } from '../../../order/roads/earlier-saves.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { differs, hasChanged, isNew } from '../open-orders/open-orders.rules.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';
import { type PrintPlan, SAVED_NOTICE_MS } from './saving.rules.ts';

/** Hands the printer what is due, each time in a copy of its own. */
@Injectable({ providedIn: 'root' })
export class OrderPrints {
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly orderOp = inject(OrderService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly earlierSaves = inject(EarlierSaves);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('ORDERSCREEN');

  warmUp(): void {
    this.orderPrinter.warmUp();
  }

  printBill(order: OrderRecord): void {
    this.orderPrinter.printingWrapper('printOrder', structuredClone(order));
  }

  printUnchanged({ modified, original }: UnsavedOrderEntry): void {
    if (!isNew(modified)) this.printBill(original);
  }

  /** The tickets show what was new in `sent`, under the number that `saved` has been given. */
  printAfterSave(plan: PrintPlan, sent: OrderRecord, saved: OrderRecord): void {
    const order = () => structuredClone({ ...sent, guestdata: saved.guestdata });
    if (plan.tickets) {
      const ticket = order();
      ticket.guestdata.isNewOrder = sent.guestdata.isNewOrder;
      this.orderPrinter.printKot(ticket, false, true);
      this.orderPrinter.printCheckersKot(order());
      this.orderPrinter.printLabels(order());
    }
    if (plan.bill === 'onSave') this.orderPrinter.printingWrapper('saveOrder', order());
    else if (plan.bill)
      this.orderPrinter.printingWrapper('settleOrder', structuredClone(saved), plan.bill === 'always');
  }

  /** A save that was cut off had arrived, and others have changed the order since: its tickets are still owed. */
  printArrived(sent: OrderRecord, stored: OrderRecord): void {
    const arrived = { ...sent, orderdata: linesHeldBy(sent, stored) };
    this.printAfterSave({ tickets: true, thankYou: false }, arrived, stored);
  }

  /** Closing an order doesn't take back a save of it that had arrived. The waiter must know, or takes it again. */
  async printIfArrived(givenUp: OrderRecord): Promise<void> {
    const stored = await this.earlierSaves.arrivedUnheard(givenUp).catch(this.failures.log);
    if (!stored) return;
    this.printArrived(givenUp, stored);
    const heading = `${text('order.lbl_order')} ${stored.guestdata.display_order_no}`;
    this.zqAlert.showNotification(text('order.lbl_saved_before_closing'), SAVED_NOTICE_MS, heading);
  }

  async printAfterPosting(entry: UnsavedOrderEntry, withPrint: boolean): Promise<void> {
    if (!hasChanged(entry)) return;
    const posted = entry.modified;
    if (differs(posted.orderdata, entry.original.orderdata)) {
      this.orderPrinter.printKot(structuredClone(posted), false, true);
      this.orderPrinter.printCheckersKot(structuredClone(posted));
    }
    const { foliounkid } = posted.guestdata;
    const receipt =
      foliounkid && this.internetService.online
        ? await this.orderOp.getOrderOnlineData(foliounkid).catch(this.failures.log)
        : posted;
    if (receipt) this.orderPrinter.printingWrapper('settleOrder', receipt, withPrint);
  }
}
