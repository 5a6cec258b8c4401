import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import { type OrderRecord, type PaymentLine, VoidKind } from '../../order/engine/order-record.ts';
import { HotelStep } from '../../order/roads/hotel/hotel-step.ts';
import { Failures } from '../../ui/failures.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';
import { paymentName } from '../order-actions/unsaved-orders.ts';
import { AfterVerdict } from './after-verdict.ts';

interface OrderPayments {
  display_order_no: string;
  foliounkid?: string;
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

/** Notes the payments of the open settlement, so that after a reload or a crash the cashier learns what became of them. */
@Injectable({ providedIn: 'root' })
export class PaymentJournal {
  private readonly storage = inject(StorageService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly hotelStep = inject(HotelStep);
  private readonly afterVerdict = inject(AfterVerdict);
  private readonly failures = new Failures('SETTLEMENT');

  constructor() {
    void claimTab(THIS_TAB);
  }

  /** `sent` is on its way to the gateway or the hotel. */
  note({ guestdata }: OrderRecord, lines: PaymentLine[], sent?: PaymentLine): void {
    if (!lines.length) return this.clear();
    const { display_order_no, foliounkid } = guestdata;
    const payments = lines.map(paymentName);
    const atGateway = sent?.void === VoidKind.failOnlinePayment;
    const { hash_code, settleOrderWithPrint } = sent ?? {};
    const order = { display_order_no, foliounkid, payments };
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
  async recorded(foliounkid: string | undefined, hashCode: number): Promise<OrderRecord | false | undefined> {
    if (!foliounkid) return undefined;
    const order = await this.orderApiService.getOrderData(foliounkid).catch(this.failures.log);
    return order && order.paymentdata.some((line) => isLive(line) && line.hash_code === hashCode) && order;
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
    const recorded = entry.sent !== undefined && (await this.recorded(entry.foliounkid, entry.sent));
    let outcome: TextKey = recorded ? 'payment.lbl_is_recorded' : 'payment.lbl_not_recorded';
    if (recorded === false && entry.atGateway) outcome = 'payment.lbl_card_unconfirmed';
    if (recorded === undefined) outcome = 'payment.lbl_outcome_unknown';
    const title = `${text('front_common.lbl_order')} ${entry.display_order_no}`;
    this.failures.tell(title, `${entry.payments.join(', ')}: ${text(outcome)}`);
    this.forget(entry.tab);
    if (!recorded) return;
    const { foliounkid: folioUnkId, settleOrderWithPrint } = entry;
    if (entry.atGateway) await this.afterVerdict.paid({ folioUnkId, settleOrderWithPrint });
    else await this.hotelStep.afterGateway(recorded).catch(this.failures.log);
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
