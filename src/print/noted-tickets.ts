import { inject, Injectable } from '@angular/core';
import { readOrder } from '../order/engine/read-order.ts';
import type { OrderRecord } from '../order/engine/order-record.ts';
import { OrderPrinter, type TicketPrinter } from '../order/ports.ts';
import type { OrderPrint } from './cloud-print.ts';
import { PrintJournal } from './print-journal.ts';

/**
 * Stands in for a printer that is still being loaded, and knows each ticket again once it is there: a page that dies
 * meanwhile leaves them to the next one.
 */
@Injectable({ providedIn: 'root' })
export class NotedTickets implements TicketPrinter {
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly journal = inject(PrintJournal);

  printKot(order: OrderRecord, isReprint: boolean, printOnCaptainPrinter = false): void {
    this.note('kot', order, { isReprint, printOnCaptainPrinter });
    this.orderPrinter.printKot(order, isReprint, printOnCaptainPrinter);
  }

  printCheckersKot(order: OrderRecord): void {
    this.note('checkers', order);
    this.orderPrinter.printCheckersKot(order);
  }

  printLabels(order: OrderRecord, isReprint = false): void {
    this.note('label', order, { isReprint });
    this.orderPrinter.printLabels(order, isReprint);
  }

  private note(type: OrderPrint['type'], order: OrderRecord, flags: Partial<OrderPrint> = {}): void {
    this.journal.announce({ type, printData: readOrder(order), ...flags });
  }
}
