import { DestroyRef, inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import type { OrderItemLine, OrderRecord } from '../engine/order-record.ts';
import { linesHeldBy } from '../engine/stored-ids.ts';
import { OrderPrinter } from '../ports.ts';
import { EarlierSaves, isNews } from './earlier-saves.ts';

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** Orders that were closed before anybody knew whether a save of theirs had arrived. */
    givenUpOrders: GivenUpOrder[];
  }
}

interface GivenUpOrder {
  /** With the lines as they were sent. */
  order: OrderRecord;
  /** Milliseconds since 1970. */
  at: number;
}

/** After so long, the kitchen has heard of the order some other way. */
const OWED_FOR_MS = 60 * 60_000;
const NOTICE_MS = 4000;

/** Tickets for what was new in `sent`, under the number that `saved` has been given. */
export function printTickets(printer: OrderPrinter, sent: OrderRecord, saved: OrderRecord): void {
  const order = () => structuredClone({ ...sent, guestdata: saved.guestdata });
  const ticket = order();
  ticket.guestdata.isNewOrder = sent.guestdata.isNewOrder;
  printer.printKot(ticket, false, true);
  printer.printCheckersKot(order());
  printer.printLabels(order());
}

/** Saves that had arrived although nobody heard the answer: a crash or a dead line cut them off. */
@Injectable({ providedIn: 'root' })
export class CutOffSaves {
  private readonly storage = inject(StorageService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly earlierSaves = inject(EarlierSaves);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  constructor() {
    const onNetwork = ({ data }: { data: string }) => data === 'online' && this.settle();
    inject(EventBus).subscribe('app:InternetStatus', onNetwork, inject(DestroyRef));
  }

  /** Of an order that others have changed since, `stored` being the result. */
  printArrived(sent: OrderRecord, stored: OrderRecord, lines = sent.orderdata): void {
    printTickets(this.orderPrinter, { ...sent, orderdata: linesHeldBy(stored, lines) }, stored);
  }

  /** Closing an order doesn't take back a save of it that had arrived. `lines` are as they were sent last. */
  giveUp(order: OrderRecord, lines: OrderItemLine[] = []): Promise<void> {
    const isUnheard = order.draft && (!order.pushed || order.pushed.cutOff);
    if (!isUnheard || !lines.some(isNews)) return Promise.resolve();
    this.storage.add('givenUpOrders', [
      ...this.waiting,
      { order: { ...order, orderdata: lines }, at: Date.now() },
    ]);
    return this.settle();
  }

  /** Asks what has become of the orders that were given up. Without an answer they go on waiting. */
  async settle(): Promise<void> {
    for (const { order } of this.waiting) {
      if (!sameId(order.guestdata.outletunkid, this.common.getOutletID())) continue;
      await this.tellIfArrived(order).catch(this.failures.log);
    }
  }

  private get waiting(): GivenUpOrder[] {
    return (this.storage.read('givenUpOrders') ?? []).filter(({ at }) => Date.now() - at < OWED_FOR_MS);
  }

  /** The waiter must know, or takes the order again. */
  private async tellIfArrived(order: OrderRecord): Promise<void> {
    const stored = await this.earlierSaves.arrivedUnheard(order);
    const isOther = (given: GivenUpOrder) => given.order.draft !== order.draft;
    // Another answer, to an earlier question, has settled it.
    if (this.waiting.every(isOther)) return;
    this.storage.add('givenUpOrders', this.waiting.filter(isOther));
    if (!stored) return;
    this.printArrived(order, stored);
    const heading = `${text('front_common.lbl_order')} ${stored.guestdata.display_order_no}`;
    this.zqAlert.showNotification(text('order.lbl_saved_before_closing'), NOTICE_MS, heading);
  }
}
