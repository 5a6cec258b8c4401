import { DestroyRef, inject, Injectable } from '@angular/core';
import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { isNews, OWED_FOR_MS } from '../engine/kitchen.ts';
import type { OrderItemLine, OrderRecord } from '../engine/order-record.ts';
import { linesHeldBy } from '../engine/stored-ids.ts';
import { OrderPrinter } from '../ports.ts';
import { EarlierSaves } from './earlier-saves.ts';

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
  /** Nobody gave it up: the page that was sending it has died, or heard no answer. */
  sentBy?: string;
}

const NOTICE_MS = 4000;

/** Tickets for what was new in `sent`, under the number that `saved` has been given. */
export function printTickets(printer: OrderPrinter, sent: OrderRecord, saved: OrderRecord): void {
  const { isNewOrder } = sent.guestdata;
  const ticket = () => structuredClone({ ...sent, guestdata: { ...saved.guestdata, isNewOrder } });
  printer.printKot(ticket(), false, true);
  printer.printCheckersKot(ticket());
  printer.printLabels(ticket());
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
  /** By `draft`: what this page is sending or printing at the moment. */
  private readonly underWay = new Set<number>();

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

  /**
   * Sends, with `send`, what lets the kitchen have the order's lines, and then has `print` hand their tickets to
   * the printer. The lines are noted before anything leaves. The note is settled like a given-up order when no
   * answer comes, when `print` fails or when the page dies, so that the kitchen hears of whatever has arrived.
   */
  async sendNoted<Reply>(
    { ...order }: OrderRecord,
    send: () => Promise<Reply>,
    print: (reply: Reply) => void | Promise<void>,
  ): Promise<Reply> {
    void claimTab(THIS_TAB);
    const draft = (order.draft = this.common.getHashCode());
    this.underWay.add(draft);
    this.storage.add('givenUpOrders', [...this.waiting, { order, at: Date.now(), sentBy: THIS_TAB }]);
    await this.storage.flush();
    try {
      const reply = await send();
      void this.finish(draft, async () => print(reply));
      return reply;
    } catch (failure) {
      this.underWay.delete(draft);
      if (isUnanswered(failure) || (failure instanceof Refusal && isUnanswered(failure.reply)))
        void this.settle();
      else this.forget(draft);
      throw failure;
    }
  }

  /** Asks what has become of the orders that were given up. Without an answer they go on waiting. */
  async settle(): Promise<void> {
    for (const given of this.waiting) {
      const isOurs = sameId(given.order.guestdata.outletunkid, this.common.getOutletID());
      if (!isOurs || this.underWay.has(given.order.draft!)) continue;
      if (!given.sentBy || (await claimTab(given.sentBy)))
        await this.tellIfArrived(given).catch(this.failures.log);
    }
  }

  private async finish(draft: number, print: () => Promise<void>): Promise<void> {
    const printed = await print().then(() => true, this.failures.log);
    this.underWay.delete(draft);
    if (printed) this.forget(draft);
    else await this.settle();
  }

  private forget(draft: number | undefined): void {
    this.storage.add(
      'givenUpOrders',
      this.waiting.filter(({ order }) => order.draft !== draft),
    );
  }

  private get waiting(): GivenUpOrder[] {
    return (this.storage.read('givenUpOrders') ?? []).filter(({ at }) => Date.now() - at < OWED_FOR_MS);
  }

  private async tellIfArrived({ order, sentBy }: GivenUpOrder): Promise<void> {
    const stored = await this.earlierSaves.arrivedUnheard(order);
    // Another answer, to an earlier question, has settled it.
    if (!this.waiting.some((given) => given.order.draft === order.draft)) return;
    this.forget(order.draft);
    if (!stored) return;
    this.printArrived(order, stored);
    if (sentBy) return;
    // The waiter must know, or takes the order again.
    const heading = `${text('front_common.lbl_order')} ${stored.guestdata.display_order_no}`;
    this.zqAlert.showNotification(text('order.lbl_saved_before_closing'), NOTICE_MS, heading);
  }
}
