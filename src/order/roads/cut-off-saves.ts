import { inject, Injectable } from '@angular/core';
import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { sameId } from '../engine/amounts.ts';
import { linesHeldBy, linesPerhapsHeldBy } from '../engine/arrival.ts';
import { asUntold, isHeld, isNews } from '../engine/kitchen.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderItemLine, OrderRecord } from '../engine/order-record.ts';
import { OrderPrinter, type TicketPrinter } from '../ports.ts';
import { EarlierSaves } from './earlier-saves.ts';
import { OutsideBooks } from './outside-books.ts';
import { OwedReceipts } from './owed-receipts.ts';
import { SentNotes } from './sent-notes.ts';

interface CutOffSave {
  /** With the lines as they were sent. */
  order: OrderRecord;
  /** The user closed it before anybody knew whether it had arrived. */
  isGivenUp?: boolean;
}

const NOTICE_MS = 4000;

/** Tickets for what was new in `sent`, under the number that `saved` has been given. */
export function printTickets(printer: TicketPrinter, sent: OrderRecord, saved: OrderRecord): void {
  const { isNewOrder, transferMessage } = sent.guestdata;
  const guestdata = { ...saved.guestdata, isNewOrder, transferMessage };
  const ticket = () => structuredClone({ ...sent, guestdata });
  printer.printKot(ticket(), false, true);
  printer.printCheckersKot(ticket());
  // What has been moved has its labels.
  if (!transferMessage) printer.printLabels(ticket());
}

/** Saves that had arrived although nobody heard the answer: a crash or a dead line cut them off. */
@Injectable({ providedIn: 'root' })
export class CutOffSaves {
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly earlierSaves = inject(EarlierSaves);
  private readonly owedReceipts = inject(OwedReceipts);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();
  /** A given-up order's by its `draft`. */
  private readonly notes = new SentNotes<CutOffSave>('givenUpOrders', (save) => this.tellIfArrived(save));

  /** Of an order that others have changed since, `stored` being the result. */
  printArrived(sent: OrderRecord, stored: OrderRecord, lines = sent.orderdata): void {
    printTickets(this.orderPrinter, { ...sent, orderdata: linesHeldBy(stored, lines) }, stored);
    const orderdata = linesPerhapsHeldBy(stored, lines);
    // Marked as a reprint, since the kitchen may have heard of them.
    if (orderdata.some(isNews)) this.orderPrinter.printKot({ ...stored, orderdata }, true);
  }

  /** Of an order that the synchronisation has merged, those of its dishes that nobody has told the kitchen of. */
  printUnheard(order: OrderRecord): void {
    printTickets(this.orderPrinter, order, order);
  }

  /** Marked as a reprint, since the kitchen has its dishes under the other number. */
  tellNumber({ was, order }: { was: string; order: OrderRecord }): void {
    this.failures.tell(
      `${text('front_common.lbl_order')} ${was}`,
      `${text('order.lbl_has_number')} ${order.guestdata.display_order_no}`,
    );
    const orderdata = asUntold(order.orderdata.filter((line) => isLive(line) && !isHeld(line)));
    if (orderdata.length && !order.guestdata.isvoid)
      this.orderPrinter.printKot({ ...order, orderdata }, true);
  }

  /** Closing an order doesn't take back a save of it that had arrived. `sentLast`: its lines in the last attempt. */
  async giveUp(order: OrderRecord, sentLast: OrderItemLine[] = []): Promise<void> {
    void this.outsideBooks.abandon(order);
    const isUnheard = order.draft && (!order.pushed || order.pushed.cutOff);
    if (!isUnheard) return;
    void this.owedReceipts.giveUp(order);
    const lines = [...sentLast, ...(order.pushed?.cutOff ?? [])];
    if (!lines.some(isNews)) return;
    const id = String(order.draft);
    await this.notes.begin(id, { order: { ...order, orderdata: lines }, isGivenUp: true });
    this.notes.leave(id);
    await this.settle();
  }

  /**
   * Sends, with `send`, what lets the kitchen have the order's lines, and then has `print` hand their tickets to
   * the printer. The lines are noted before anything leaves. The note is settled like a given-up order when no
   * answer comes or when the page dies, so that the kitchen hears of whatever has arrived. Another attempt under
   * the same `id` takes its place.
   */
  async sendNoted<Reply>(
    order: OrderRecord,
    send: () => Promise<Reply>,
    print: (reply: Reply) => void | Promise<void>,
    id = String(this.common.getHashCode()),
  ): Promise<Reply> {
    await this.notes.begin(id, { order });
    try {
      const reply = await send();
      this.failures.onlyLog(async () => {
        try {
          await print(reply);
        } finally {
          this.notes.end(id);
        }
      });
      return reply;
    } catch (failure) {
      if (isUnanswered(failure) || (failure instanceof Refusal && isUnanswered(failure.reply))) {
        this.notes.leave(id);
        void this.settle();
      } else this.notes.end(id);
      throw failure;
    }
  }

  /** Asks what has become of what was given up or cut off. Without an answer it goes on waiting. */
  settle(): Promise<void> {
    return this.notes.settle();
  }

  private async tellIfArrived({ order, isGivenUp }: CutOffSave): Promise<boolean | undefined> {
    // A save that was cut off may have been kept here. Asked first, since it may go up in between.
    const isToGoUp = await this.earlierSaves.isToGoUp(order);
    const stored = await this.earlierSaves.arrivedUnheard(order);
    const { transferMessage, tableunkid } = order.guestdata;
    if (!stored || (transferMessage && !sameId(stored.guestdata.tableunkid, tableunkid)))
      return isToGoUp ? undefined : false;
    this.printArrived(order, stored);
    if (isGivenUp) {
      // The waiter must know, or takes the order again.
      const heading = `${text('front_common.lbl_order')} ${stored.guestdata.display_order_no}`;
      this.zqAlert.showNotification(text('order.lbl_saved_before_closing'), NOTICE_MS, heading);
    }
    return true;
  }
}
