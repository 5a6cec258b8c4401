import { inject, Injectable } from '@angular/core';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { text } from '../../../core/texts/text.ts';
import { isChanged } from '../../../order/engine/kitchen.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { OrderService } from '../../../order/order.service.ts';
import { OrderPrinter, type TicketPrinter } from '../../../order/ports.ts';
import { printTickets } from '../../../order/roads/cut-off-saves.ts';
import type { Receipt } from '../../../order/roads/owed-receipts.ts';
import { within } from '../../../platform/printing/within.ts';
import { NotedTickets } from '../../../print/noted-tickets.ts';
import { Failures } from '../../../ui/failures.ts';
import { differs, hasChanged, isNew } from '../open-orders/open-orders.rules.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';
import type { PrintPlan } from './saving.rules.ts';

/** Hands the printer what is due, each time in a copy of its own. */
@Injectable({ providedIn: 'root' })
export class OrderPrints {
  private readonly orderPrinter = inject(OrderPrinter);
  /** Until the printer has been loaded, nothing else would outlive the page. */
  private ticketPrinter: TicketPrinter = inject(NotedTickets);
  private readonly orderOp = inject(OrderService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('ORDERSCREEN');

  /** How long a save waits for the printer to be loaded, in milliseconds. */
  readonly timing = { loading: 5000 };

  /** Ends once a bill, too, would outlive the page. Nobody waits for long. */
  async warmUp(): Promise<void> {
    const load = async () => {
      await this.orderPrinter.warmUp();
      this.ticketPrinter = this.orderPrinter;
    };
    await within(this.timing.loading, load()).catch(this.failures.log);
  }

  printBill(order: OrderRecord): void {
    this.orderPrinter.printingWrapper('printOrder', structuredClone(order));
  }

  printSaved({ modified, original }: UnsavedOrderEntry): void {
    if (!isNew(modified)) this.printBill(original);
  }

  /** The tickets show what was new in `sent`, under the number that `saved` has been given. */
  printAfterSave(plan: PrintPlan, sent: OrderRecord, saved: OrderRecord): void {
    this.tellChanged(sent);
    if (plan.tickets) printTickets(this.ticketPrinter, sent, saved);
    if (plan.bill === 'onSave')
      this.orderPrinter.printingWrapper(
        'saveOrder',
        structuredClone({ ...sent, guestdata: saved.guestdata }),
      );
    else if (plan.bill)
      this.orderPrinter.printingWrapper('settleOrder', structuredClone(saved), plan.bill === 'always');
  }

  async printAfterPosting(entry: UnsavedOrderEntry, receipt: Receipt): Promise<void> {
    if (!hasChanged(entry)) return;
    const posted = entry.modified;
    this.tellChanged(posted);
    const { foliounkid, display_order_no } = posted.guestdata;
    const stored =
      foliounkid && this.internetService.online
        ? this.orderOp.getOrderOnlineData(foliounkid).catch(this.failures.log)
        : posted;
    // The kitchen waits only for a number that the back office has given.
    const numbered = display_order_no ? posted : ((await stored) ?? posted);
    if (differs(posted.orderdata, entry.original.orderdata))
      printTickets(this.ticketPrinter, posted, numbered);
    const paid = receipt !== 'none' && (await stored);
    if (paid) this.orderPrinter.printingWrapper('settleOrder', paid, receipt === 'wanted');
  }

  /** An allergy, perhaps. No ticket says it, so somebody has to. */
  private tellChanged({ orderdata }: OrderRecord): void {
    const names = [...new Set(orderdata.filter(isChanged).map((line) => line.product_name))].join(', ');
    if (names)
      this.failures.tell(
        text('order.lbl_kitchen_not_told'),
        `${text('order.lbl_changed_after_ticket')} ${names}`,
      );
  }
}
