import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { arrivalOf, hasSameLines } from '../../order/engine/arrival.ts';
import { isNews } from '../../order/engine/kitchen.ts';
import type { OrderItemLine, OrderRecord, PaymentLine } from '../../order/engine/order-record.ts';
import { isSameOrder, isSamePart } from '../../order/engine/stored-ids.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { CashBack } from '../../order/roads/cash-back.ts';
import { printTickets } from '../../order/roads/cut-off-saves.ts';
import { HotelRequests } from '../../order/roads/hotel/hotel-requests.ts';
import { asPosted } from '../../order/roads/hotel/room-posting.ts';
import { PrintCounts } from '../../order/roads/print-counts.ts';
import { Failures } from '../../ui/failures.ts';
import {
  deleteUnsaved,
  inheritUnsavedOrders,
  replaceUnsaved,
  storedUnsavedOrders,
  type UnsavedOrderEntry,
  unsavedPayments,
} from '../order-actions/unsaved-orders.ts';
import { AfterVerdict } from './after-verdict.ts';

export interface CutOffPosting {
  order: OrderRecord;
  /** An order screen has it open, and takes it off. */
  isOnScreen?: boolean;
}

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    /** A posting that was cut off, or a late card, has paid this order. Its receipt is on its way. */
    'order:posted': CutOffPosting;
  }
}

/** Whether a posting has stored just what somebody has left unsaved: he may have gone on since, or taken other money. */
export const isPostedWhole = (left: OrderRecord, posted: OrderRecord): boolean =>
  !unsavedPayments(left).length &&
  hasSameLines(left, posted) &&
  arrivalOf(asPosted(left, posted), posted) !== 'no';

/** Somebody has gone on with the order, which is paid by now: he sees that, and his changes are still to be saved. */
export function notePosting(entry: UnsavedOrderEntry, posted: OrderRecord): void {
  const { modified, original } = entry;
  const { guestdata, paymentdata, tipdata } = posted;
  // Should he give them up instead, the kitchen still has to hear of what was posted.
  const isNew = (line: OrderItemLine) => !original.orderdata.some((old) => isSamePart(old, line));
  if (!entry.attempted) entry.attemptedHeader = guestdata;
  entry.attempted ??= posted.orderdata.filter(isNew).map((line) => ({ ...line, addFlag: 0 }));
  modified.draft ??= new Common().getHashCode();
  const isOnlyPaid = hasSameLines(original, posted);
  for (const order of [modified, original]) {
    // Else his changes would be refused, as those to an outdated copy.
    if (isOnlyPaid) order.guestdata.hash_code = guestdata.hash_code;
    const others = order.paymentdata.filter((own) => !paymentdata.some((theirs) => isSamePart(own, theirs)));
    order.paymentdata = [...structuredClone(paymentdata), ...others];
    order.tipdata = structuredClone(tipdata);
    order.guestdata.fname = guestdata.fname;
  }
}

/** What follows a room's posting of which nobody has heard: its page had died, or the line. */
@Injectable({ providedIn: 'root' })
export class CutOffPostings {
  private readonly eventListener = inject(EventBus);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly afterVerdict = inject(AfterVerdict);
  private readonly cashBack = inject(CashBack);
  private readonly printCounts = inject(PrintCounts);
  private readonly failures = new Failures('SETTLEMENT');

  /** To be awaited before `finish`, which can't wait for anything. */
  async prepare(): Promise<void> {
    await Promise.all([inheritUnsavedOrders(), this.orderPrinter.warmUp()]).catch(this.failures.log);
  }

  /**
   * The unsaved order goes, and its tickets and what else is owed are noted, before this first waits: with the caller's last
   * steps, that reaches the disk as one, so that a dying page leaves nothing half done. `voided`: payments that it replaces.
   * `receipts`: how many had come out before the posting, if that is known.
   */
  async finish(
    order: OrderRecord,
    { voided = [], receipts }: { voided?: PaymentLine[]; receipts?: number },
  ): Promise<void> {
    const counting = this.printCounts.countAnewUnlessPrinted(order, receipts);
    const posting: CutOffPosting = { order };
    this.eventListener.publish('order:posted', posting);
    this.failures.onlyLog(
      () => !posting.isOnScreen && this.takeUp(order),
      () => this.cashBack.afterSave({ ...order, paymentdata: voided }),
    );
    this.hotelRequests.markDirty(order.guestdata).catch(this.failures.log);
    await this.afterVerdict.follow(order, 'by switch', counting);
  }

  /** What was left unsaved would look unpaid, and the kitchen has yet to hear of its dishes. */
  private takeUp(posted: OrderRecord): void {
    const left = storedUnsavedOrders().find(({ modified }) => isSameOrder(modified, posted));
    if (!left) return;
    if (!isPostedWhole(left.modified, posted)) {
      if (left.outdated) return;
      notePosting(left, posted);
      return replaceUnsaved(left, left);
    }
    deleteUnsaved(left);
    if (!left.outdated && left.modified.orderdata.some(isNews))
      printTickets(this.orderPrinter, asPosted(left.modified, posted), posted);
  }
}
