import { inject, Injectable } from '@angular/core';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { OrderService } from '../../../order/order.service.ts';
import { PrintService } from '../../../order/ports.ts';
import { differs, hasChanged, isNew } from '../open-orders/open-orders.rules.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';
import { ScreenLog } from '../screen-log.service.ts';
import type { PrintPlan } from './saving.rules.ts';

/** Hands the printer what is due, each time in a copy of its own. */
@Injectable({ providedIn: 'root' })
export class OrderPrints {
  private readonly printService = inject(PrintService);
  private readonly orderOp = inject(OrderService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly log = inject(ScreenLog);

  printBill(order: OrderRecord): void {
    this.printService.printingWrapper('printOrder', structuredClone(order));
  }

  /** Counts the print on the baseline too, so that the order stays unchanged. */
  printUnchanged({ modified, original }: UnsavedOrderEntry): void {
    if (!isNew(modified)) this.printBill(original);
    for (const { guestdata } of [modified, original]) {
      guestdata.receipt_print_counter = (guestdata.receipt_print_counter || 0) + 1;
    }
  }

  /** The tickets show what was new in `sent`, under the number that `saved` has been given. */
  printAfterSave(plan: PrintPlan, sent: OrderRecord, saved: OrderRecord): void {
    const order = () => structuredClone({ ...sent, guestdata: saved.guestdata });
    if (plan.tickets) {
      const ticket = order();
      ticket.guestdata.isNewOrder = sent.guestdata.isNewOrder;
      this.printService.printKot(ticket, false, true);
      this.printService.printCheckersKot(order());
      this.printService.printLabels(order());
    }
    if (plan.bill === 'onSave') this.printService.printingWrapper('saveOrder', order());
    else if (plan.bill)
      this.printService.printingWrapper('settleOrder', structuredClone(saved), plan.bill === 'always');
  }

  async printAfterPosting(entry: UnsavedOrderEntry, withPrint: boolean): Promise<void> {
    if (!this.printService.available || !hasChanged(entry)) return;
    const posted = entry.modified;
    if (differs(posted.orderdata, entry.original.orderdata)) {
      this.printService.printKot(structuredClone(posted), false, true);
      this.printService.printCheckersKot(structuredClone(posted));
    }
    const { foliounkid } = posted.guestdata;
    const receipt =
      foliounkid && this.internetService.online
        ? await this.orderOp.getOrderOnlineData(foliounkid).catch(this.log.error)
        : posted;
    if (receipt) this.printService.printingWrapper('settleOrder', receipt, withPrint);
  }
}
