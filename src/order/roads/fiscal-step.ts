import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isAccepted, Refusal } from '../../core/api/refusal.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { isOn } from '../../core/records/values.ts';
import { fiscalPrinters, type FiscalVouchers, tellsTaxOffice } from '../../core/sync/fiscal-vouchers.ts';
import { Failures } from '../../ui/failures.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { isPaid, vouchersAfter } from '../engine/settlement/vouchers.ts';
import { FiscalPrinters } from '../ports.ts';

const isSale = (order: OrderRecord) => !order.isVoidRequest && isPaid(order);

/** An order that is paid anew after a void is another sale. */
const markOf = ({ guestdata, paymentdata }: OrderRecord) =>
  [guestdata.foliounkid, ...paymentdata.filter(isLive).map(({ hash_code }) => hash_code)].join();

/**
 * Every road that has stored orders tells this step, and nobody else tells the tax office: by the terminal's fiscal
 * printers or, without one, over the portal. A failure here never stops a road.
 */
@Injectable({ providedIn: 'root' })
export class FiscalStep implements FiscalVouchers {
  private readonly API = inject(ApiService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly fiscal = inject(FiscalPrinters);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();
  /** To sales and voids: two roads may bring the same one, such as a gateway's late verdict. */
  private readonly answers = new Map<string, Promise<unknown>>();

  /**
   * `sent` is the order as it was saved; without it, all is news. `saved` gets the tax office's answer, which its
   * receipt must show, so print only then.
   */
  async afterSave(saved: OrderRecord, sent?: OrderRecord): Promise<void> {
    if (!tellsTaxOffice()) return;
    for (const order of vouchersAfter(saved, sent)) {
      const answer = await (isSale(order) ? this.sell(order) : this.print(order)).catch(this.failures.log);
      if (answer) saved.guestdata.FISCAL = answer;
    }
  }

  /** `orders` are as they stood before. */
  printVoids(orders: OrderRecord[]): void {
    for (const order of orders)
      this.once(`void ${markOf(order)}`, () => this.print({ ...order, isVoidRequest: true })).catch(
        this.failures.log,
      );
  }

  /** Gives the portal's answer, which the back office stores with the order. Never rejects. */
  async requestEInvoice(order: OrderRecord): Promise<unknown> {
    const { foliounkid, gstin_number, receiptno } = order.guestdata;
    if (!this.hasPortal || !gstin_number || !receiptno) return undefined;
    await this.API.eInvoicePortal({ data: JSON.stringify(order) }).catch(this.failures.log);
    const stored = await this.orderApiService.getOrderData(foliounkid!).catch(this.failures.log);
    return stored?.guestdata.FISCAL;
  }

  cancelEInvoices(foliounkids: string[], orders: OrderRecord[]): void {
    const headers = orders.map((order) => order.guestdata);
    const invoiced =
      headers.some((header) => header.receiptno) && headers.some((header) => header.gstin_number);
    if (this.hasPortal && invoiced) this.cancelIrn(foliounkids).catch(this.failures.log);
  }

  async cancelIrn(foliounkids: string[]): Reply {
    const data = JSON.stringify({ foliounkids, outletunkid: this.common.getOutletID() });
    const reply = await this.API.cancelirnrequest({ data });
    if (!isAccepted(reply)) throw new Refusal('Result is empty', reply);
    return reply;
  }

  private get hasPortal(): boolean {
    return isOn(this.common.getCompanysetting().IsEinvoicePortal);
  }

  private sell(order: OrderRecord): Promise<unknown> {
    return this.once(markOf(order), () =>
      fiscalPrinters().length ? this.print(order) : this.requestEInvoice(order),
    );
  }

  private once(what: string, tell: () => Promise<unknown>): Promise<unknown> {
    const answer = this.answers.get(what) ?? tell();
    this.answers.set(what, answer);
    answer.catch(() => this.answers.delete(what));
    return answer;
  }

  /** Gives the answer to a sale or its void. */
  private async print(order: OrderRecord): Promise<unknown> {
    if (!fiscalPrinters().length) return undefined;
    const { type, data } = await this.fiscal.callingFun(order);
    return type === 'Fiscal' && typeof data === 'string' ? data : undefined;
  }
}
