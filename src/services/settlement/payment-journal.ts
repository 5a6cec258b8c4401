import { DestroyRef, inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { type OrderRecord, type PaymentLine, VoidKind } from '../../order/engine/order-record.ts';
import { identityOf, type OrderIdentity } from '../../order/engine/stored-ids.ts';
import { HotelRequests } from '../../order/roads/hotel/hotel-requests.ts';
import { PaymentLookup } from '../../order/roads/payment-lookup.ts';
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
  /** Nobody could be asked yet, which the user has been told. */
  isInDoubt?: boolean;
}

/** Of what no order shows: all that can be said of it later. */
interface Doubt {
  title: string;
  message: string;
}

/** `tab` is the browser tab that is at it; none, where nobody is any more. */
type PaymentUnderWay = { tab?: string } & (OrderPayments | Doubt);

declare module '../../core/records/stored-records.ts' {
  interface KeptRecords {
    'payment-under-way': PaymentUnderWay[];
  }
}

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    /** A posting that was cut off by a reload has stored this order. Its receipt is on its way. */
    'order:posted': OrderRecord;
  }
}

/** Notes the payments of the open settlement, so that after a reload or a crash the cashier learns what became of them. */
@Injectable({ providedIn: 'root' })
export class PaymentJournal {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly lookup = inject(PaymentLookup);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly afterVerdict = inject(AfterVerdict);
  private readonly failures = new Failures('SETTLEMENT');

  /** One round after the other, or a receipt would come out twice. */
  private telling = Promise.resolve();

  constructor() {
    void claimTab(THIS_TAB);
    const onNetwork = ({ data }: { data: string }) => data === 'online' && this.tellInterrupted();
    this.eventListener.subscribe('app:InternetStatus', onNetwork, inject(DestroyRef));
  }

  /**
   * `sent` is on its way to the gateway or the hotel: that stays noted until `clear`, whatever is taken meanwhile. All else
   * that had been taken has been sent with it.
   */
  note(noted: OrderRecord, lines: PaymentLine[], sent?: PaymentLine): void {
    const stillOut = this.own.filter((entry) => hashOf(entry) && hashOf(entry) !== sent?.hash_code);
    if (!lines.length) return this.keep(stillOut);
    const payments = lines.map(paymentName);
    const atGateway = sent?.void === VoidKind.failOnlinePayment;
    const { hash_code, settleOrderWithPrint } = sent ?? {};
    const { guestdata, orderdata } = identityOf(noted);
    const order = { ...guestdata, orderdata, payments };
    this.keep([...stillOut, { ...order, sent: hash_code, atGateway, settleOrderWithPrint }]);
  }

  /** What is on its way to somebody else's books, and belongs to no order yet. */
  noteDoubt(title: string, message: string): void {
    this.keep([{ title, message }]);
  }

  /** The user knows what has become of them, or has given them up. */
  clear(): void {
    this.keep([]);
  }

  /** Nobody has ended them, as when the session ends first: whoever signs in next is told. */
  leave(): void {
    this.store([...this.others, ...this.own.map((entry) => ({ ...entry, tab: undefined }))]);
  }

  /** What has been left, or what a tab has that was closed, reloaded or killed. */
  tellInterrupted(): Promise<void> {
    return (this.telling = this.telling.then(async () => {
      await claimTab(THIS_TAB);
      for (const entry of this.others) {
        const isLeft = !entry.tab || (await claimTab(entry.tab));
        if (isLeft && this.isSignedIn) await this.tell(entry).catch(this.failures.log);
      }
    }));
  }

  /** Nobody on the login page has taken these payments, and the session can end while the back office is asked. */
  private get isSignedIn(): boolean {
    return !!this.storage.read('islogin');
  }

  private async tell(entry: PaymentUnderWay): Promise<void> {
    if ('message' in entry) {
      this.failures.tell(entry.title, entry.message);
      return this.replace(entry);
    }
    const noted = { guestdata: entry, orderdata: entry.orderdata ?? [] };
    const recorded = entry.sent !== undefined && (await this.lookup.recorded(noted, entry.sent));
    if (!this.isSignedIn) return;
    let outcome: TextKey = recorded ? 'payment.lbl_is_recorded' : 'payment.lbl_not_recorded';
    if (recorded === false && entry.atGateway) outcome = 'payment.lbl_card_unconfirmed';
    if (recorded === undefined) outcome = 'payment.lbl_outcome_unknown';
    const title = `${text('front_common.lbl_order')} ${entry.display_order_no}`;
    if (recorded !== undefined || !entry.isInDoubt)
      this.failures.tell(title, `${entry.payments.join(', ')}: ${text(outcome)}`);
    // Its receipt and the tax office wait for the answer. What an earlier build has noted may never be found.
    if (recorded === undefined && entry.orderdata) return this.replace(entry, { ...entry, isInDoubt: true });
    this.replace(entry);
    if (!recorded) return;
    const { foliounkid: folioUnkId, settleOrderWithPrint } = entry;
    if (entry.atGateway) return this.afterVerdict.paid({ folioUnkId, settleOrderWithPrint });
    this.eventListener.publish('order:posted', recorded);
    this.hotelRequests.markDirty(recorded.guestdata).catch(this.failures.log);
    await this.afterVerdict.follow(recorded, 'by switch');
  }

  private get all(): PaymentUnderWay[] {
    // An earlier build has left a single one.
    return [this.storage.read('payment-under-way') ?? []].flat();
  }

  private get own(): PaymentUnderWay[] {
    return this.all.filter(({ tab }) => tab === THIS_TAB);
  }

  private get others(): PaymentUnderWay[] {
    return this.all.filter(({ tab }) => tab !== THIS_TAB);
  }

  private keep(own: PaymentUnderWay[]): void {
    this.store([...this.others, ...own.map((entry) => ({ ...entry, tab: THIS_TAB }))]);
  }

  private replace(told: PaymentUnderWay, ...by: PaymentUnderWay[]): void {
    const isOther = (entry: PaymentUnderWay) => JSON.stringify(entry) !== JSON.stringify(told);
    this.store([...this.all.filter(isOther), ...by]);
  }

  private store(entries: PaymentUnderWay[]): void {
    // A full store must not keep anybody from paying.
    if (entries.length || this.all.length)
      this.failures.onlyLog(() => this.storage.add('payment-under-way', entries));
  }
}

/** Of the payment that has been sent. */
const hashOf = (entry: PaymentUnderWay): number | undefined => ('sent' in entry ? entry.sent : undefined);
