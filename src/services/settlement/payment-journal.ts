import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../../order/engine/order-record.ts';
import { Failures } from '../../ui/failures.ts';

interface PaymentUnderWay {
  display_order_no: string;
  foliounkid?: string;
  /** "Cash 40.00". */
  payments: string[];
  /** The change code of the payment that has been sent; without one, nothing has left the dialog. */
  sent?: number;
}

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    'payment-under-way': PaymentUnderWay;
  }
}

/** Notes the payments of the open settlement, so that after a reload or a crash the cashier learns what became of them. */
@Injectable({ providedIn: 'root' })
export class PaymentJournal {
  private readonly storage = inject(StorageService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly failures = new Failures('SETTLEMENT');
  private readonly common = new Common();

  /** `sent` is on its way to the gateway or the hotel. */
  note({ guestdata }: OrderRecord, lines: PaymentLine[], sent?: PaymentLine): void {
    if (!lines.length) return this.clear();
    const { display_order_no, foliounkid } = guestdata;
    const payments = lines.map((line) => `${line.paymentmethod} ${this.common.toFixDecimal(line.amount)}`);
    const entry = { display_order_no, foliounkid, payments, sent: sent?.hash_code };
    // A full store must not keep anybody from paying.
    this.failures.onlyLog(() => this.storage.add('payment-under-way', entry));
  }

  clear(): void {
    if (this.storage.read('payment-under-way')) this.storage.remove('payment-under-way');
  }

  /** The back office's order if it counts that payment, false if it doesn't, undefined when it can't be asked. */
  async recorded(foliounkid: string | undefined, hashCode: number): Promise<OrderRecord | false | undefined> {
    if (!foliounkid) return undefined;
    const order = await this.orderApiService.getOrderData(foliounkid).catch(this.failures.log);
    return order && order.paymentdata.some((line) => isLive(line) && line.hash_code === hashCode) && order;
  }

  async tellInterrupted(): Promise<void> {
    const entry = this.storage.read('payment-under-way');
    if (!entry) return;
    const recorded = entry.sent !== undefined && (await this.recorded(entry.foliounkid, entry.sent));
    let outcome: TextKey = recorded ? 'payment.lbl_is_recorded' : 'payment.lbl_not_recorded';
    if (recorded === undefined) outcome = 'payment.lbl_outcome_unknown';
    const title = `${text('front_common.lbl_order')} ${entry.display_order_no}`;
    this.failures.tell(title, `${entry.payments.join(', ')}: ${text(outcome)}`);
    this.clear();
  }
}
