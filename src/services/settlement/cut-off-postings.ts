import { inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { linesHeldBy } from '../../order/engine/arrival.ts';
import { isNews } from '../../order/engine/kitchen.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { isSameOrder } from '../../order/engine/stored-ids.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { printTickets } from '../../order/roads/cut-off-saves.ts';
import { HotelRequests } from '../../order/roads/hotel/hotel-requests.ts';
import { asPosted } from '../../order/roads/hotel/room-posting.ts';
import { Failures } from '../../ui/failures.ts';
import {
  deleteUnsaved,
  inheritUnsavedOrders,
  storedUnsavedOrders,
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
    /** A posting that was cut off has stored this order. Its receipt is on its way. */
    'order:posted': CutOffPosting;
  }
}

/** Whether a posting has stored all of what somebody has left unsaved: dishes may have come onto it since, or other money. */
export const isPostedWhole = (left: OrderRecord, posted: OrderRecord): boolean =>
  linesHeldBy(posted, left.orderdata).length === left.orderdata.length && !unsavedPayments(left).length;

/** What follows a room's posting of which nobody has heard: its page had died, or the line. */
@Injectable({ providedIn: 'root' })
export class CutOffPostings {
  private readonly eventListener = inject(EventBus);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly afterVerdict = inject(AfterVerdict);
  private readonly failures = new Failures('SETTLEMENT');

  async finish(order: OrderRecord): Promise<void> {
    const posting: CutOffPosting = { order };
    this.eventListener.publish('order:posted', posting);
    if (!posting.isOnScreen) await this.takeUp(order).catch(this.failures.log);
    this.hotelRequests.markDirty(order.guestdata).catch(this.failures.log);
    await this.afterVerdict.follow(order, 'by switch');
  }

  /** What was left unsaved would look unpaid, and the kitchen has yet to hear of its dishes. */
  private async takeUp(posted: OrderRecord): Promise<void> {
    await inheritUnsavedOrders();
    const left = storedUnsavedOrders().find(({ modified }) => isSameOrder(modified, posted));
    if (!left || !isPostedWhole(left.modified, posted)) return;
    deleteUnsaved(left);
    if (left.modified.orderdata.some(isNews))
      printTickets(this.orderPrinter, asPosted(left.modified, posted), posted);
  }
}
