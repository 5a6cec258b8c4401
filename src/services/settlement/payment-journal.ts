import { inject, Injectable } from '@angular/core';
import { DatabaseService } from '../../core/database/database.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import { type OrderRecord, type PaymentLine, VoidKind } from '../../order/engine/order-record.ts';
import { identityOf, type OrderIdentity } from '../../order/engine/stored-ids.ts';
import { CashBack } from '../../order/roads/cash-back.ts';
import { FollowUps } from '../../order/roads/follow-ups.ts';
import { OutsideBooks } from '../../order/roads/outside-books.ts';
import { Failures } from '../../ui/failures.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';
import { paymentName } from '../order-actions/unsaved-orders.ts';
import { AfterVerdict } from './after-verdict.ts';

type Header = OrderIdentity['guestdata'];

interface OrderPayments extends Header {
  /** An earlier build noted none. */
  orderdata?: OrderIdentity['orderdata'];
  /** "Cash 40.00". */
  payments: string[];
  /** The change code of the payment that has been sent; without one, nothing has left the dialog. */
  sent?: number;
  /** The guest may still pay that one. */
  atGateway?: boolean;
  settleOrderWithPrint?: boolean;
}

/** Of what no order shows: all that can be said of it later. */
interface Doubt {
  title: string;
  message: string;
}

/** `tab` is the browser tab that is at it. */
type PaymentUnderWay = { tab?: string } & (OrderPayments | Doubt);

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    'payment-under-way': PaymentUnderWay[];
  }
}

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    /** A posting that was cut off by a reload has stored this order. */
    'order:posted': OrderRecord;
  }
}

/** As it was stored, but with its news as they were sent: the kitchen has yet to hear of them. */
export function asPosted(sent: OrderRecord, { guestdata, paymentdata }: OrderRecord): OrderRecord {
  const { isNewOrder } = sent.guestdata;
  return { ...sent, guestdata: { ...guestdata, isNewOrder }, paymentdata };
}

/** Notes the payments of the open settlement, so that after a reload or a crash the cashier learns what became of them. */
@Injectable({ providedIn: 'root' })
export class PaymentJournal {
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly eventListener = inject(EventBus);
  private readonly storedCopies = inject(StoredCopies);
  private readonly internetService = inject(NetworkStatusService);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly cashBack = inject(CashBack);
  private readonly followUps = inject(FollowUps);
  private readonly afterVerdict = inject(AfterVerdict);
  private readonly failures = new Failures('SETTLEMENT');

  constructor() {
    void claimTab(THIS_TAB);
  }

  /** `sent` is on its way to the gateway or the hotel. */
  note(noted: OrderRecord, lines: PaymentLine[], sent?: PaymentLine): void {
    if (!lines.length) return this.clear();
    const payments = lines.map(paymentName);
    const atGateway = sent?.void === VoidKind.failOnlinePayment;
    const { hash_code, settleOrderWithPrint } = sent ?? {};
    const { guestdata, orderdata } = identityOf(noted);
    const order = { ...guestdata, orderdata, payments };
    this.add({ tab: THIS_TAB, ...order, sent: hash_code, atGateway, settleOrderWithPrint });
  }

  /** What is on its way to somebody else's books, and belongs to no order yet. */
  noteDoubt(title: string, message: string): void {
    this.add({ tab: THIS_TAB, title, message });
  }

  clear(): void {
    this.forget(THIS_TAB);
  }

  /** The back office's order if it counts that payment, false if it doesn't, undefined when it can't be asked. */
  async recorded(order: OrderIdentity, hashCode: number): Promise<OrderRecord | false | undefined> {
    const copies = await this.internetService
      .whileReachable((signal) => this.storedCopies.of([order], signal))
      .catch(this.failures.log);
    const isPaidBy = ({ paymentdata }: OrderRecord) =>
      paymentdata.some((line) => isLive(line) && line.hash_code === hashCode);
    const { foliounkid, display_order_no } = order.guestdata;
    const isFindable = !!foliounkid || !!display_order_no || order.orderdata.length > 0;
    return copies && (copies.find((copy) => copy && isPaidBy(copy)) ?? (isFindable ? false : undefined));
  }

  /** The order as a room has paid it although no answer came. */
  async postedUnheard(sent: OrderRecord, payment: PaymentLine): Promise<OrderRecord | undefined> {
    const posted = await this.recorded(sent, payment.hash_code);
    if (!posted) return undefined;
    await this.databaseService.keepSavedOrder(sent).catch(this.failures.log);
    await this.outsideBooks.afterPosting(sent, posted);
    this.failures.onlyLog(
      () => this.cashBack.afterSave(sent),
      () => this.followUps.announceTables([posted]),
      () => this.followUps.tellGuestOfPayment(posted),
    );
    return asPosted(sent, posted);
  }

  /** What a tab has left that was closed, reloaded or killed. */
  async tellInterrupted(): Promise<void> {
    await claimTab(THIS_TAB);
    for (const entry of this.without(THIS_TAB)) {
      if (!entry.tab || (await claimTab(entry.tab))) await this.tell(entry);
    }
  }

  private async tell(entry: PaymentUnderWay): Promise<void> {
    if ('message' in entry) {
      this.failures.tell(entry.title, entry.message);
      return this.forget(entry.tab);
    }
    const noted = { guestdata: entry, orderdata: entry.orderdata ?? [] };
    const recorded = entry.sent !== undefined && (await this.recorded(noted, entry.sent));
    let outcome: TextKey = recorded ? 'payment.lbl_is_recorded' : 'payment.lbl_not_recorded';
    if (recorded === false && entry.atGateway) outcome = 'payment.lbl_card_unconfirmed';
    if (recorded === undefined) outcome = 'payment.lbl_outcome_unknown';
    const title = `${text('front_common.lbl_order')} ${entry.display_order_no}`;
    this.failures.tell(title, `${entry.payments.join(', ')}: ${text(outcome)}`);
    this.forget(entry.tab);
    if (!recorded) return;
    const { foliounkid: folioUnkId, settleOrderWithPrint } = entry;
    if (entry.atGateway) await this.afterVerdict.paid({ folioUnkId, settleOrderWithPrint });
    else {
      this.eventListener.publish('order:posted', recorded);
      await this.outsideBooks.afterPayment(recorded);
    }
  }

  private add(entry: PaymentUnderWay): void {
    // A full store must not keep anybody from paying.
    this.failures.onlyLog(() => this.storage.add('payment-under-way', [...this.without(THIS_TAB), entry]));
  }

  private without(tab?: string): PaymentUnderWay[] {
    // An earlier build has left a single one.
    return [this.storage.read('payment-under-way') ?? []].flat().filter((entry) => entry.tab !== tab);
  }

  private forget(tab?: string): void {
    if (this.storage.read('payment-under-way')) this.storage.add('payment-under-way', this.without(tab));
  }
}
