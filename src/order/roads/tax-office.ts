import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isAccepted, isUnanswered, Refusal } from '../../core/api/refusal.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isEmpty, isOn } from '../../core/records/values.ts';
import { fiscalPrinters, tellsTaxOffice } from '../../core/sync/fiscal-vouchers.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import type { Notice } from '../../ui/alert/notices.ts';
import { Failures } from '../../ui/failures.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import {
  isPaid,
  isUnknown,
  messagesTo,
  NOTHING_TOLD,
  type Sale,
  type TaxRoads,
  type Told,
  toldByOthers,
  voucherToVoid,
} from '../engine/outside/tax-office.ts';
import { FiscalPrinters } from '../ports.ts';
import { asVoid } from './void.rules.ts';

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** By client key. */
    toldSales: [key: string, told: Told][];
  }
}

/** What others have told is known by the answers that the back office keeps; these only help it out. */
const REMEMBERED = 200;
const ANSWERS = 4;

const keyOf = ({ guestdata }: OrderRecord) => guestdata.guestunkid;
const nameOf = ({ guestdata }: OrderRecord) => `#${guestdata.display_order_no}`;

/**
 * Has the tax office hold what `engine/outside/tax-office.ts` says: by the terminal's fiscal printers or, without one, over
 * the portal. A failure names the order, and stops nothing.
 */
@Injectable({ providedIn: 'root' })
export class TaxOffice {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly fiscal = inject(FiscalPrinters);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();
  /** By client key: two roads may bring the same order, such as a gateway's late verdict. */
  private readonly underWay = new Map<string, Promise<unknown>>();
  /** The numbers of those that it should have heard of, by client key. */
  private readonly unheard = new Map<string, string>();
  private notice?: Notice;

  /** What isn't paid, and never was, is none of its business. */
  concerns({ guestdata, paymentdata }: OrderRecord): boolean {
    const { receiptno, generateReceiptNo, FISCAL } = guestdata;
    return tellsTaxOffice() && (paymentdata.length > 0 || !!(receiptno || generateReceiptNo || FISCAL));
  }

  /** Before the orders change at the back office: finds out what it holds of them, unless that is known. */
  async look(orders: OrderRecord[]): Promise<void> {
    const concerned = orders.filter((order) => this.concerns(order));
    const unknown = concerned.filter((order) => isUnknown(order, this.toldOf(order)));
    const ids = unknown.flatMap(({ guestdata }) => guestdata.foliounkid || []);
    if (ids.length) {
      const stored = await this.orderApiService.getmultiOrderData(ids.join()).catch((failure: unknown) => {
        if (isUnanswered(failure)) throw failure;
        this.failures.log(failure);
      });
      this.learnFrom(stored ?? []);
    }
    // From now on nothing is taken for told that hasn't been.
    for (const order of concerned) if (!this.toldOf(order)) this.remember(order, NOTHING_TOLD);
  }

  /**
   * `order` is as it was stored. It gets the answer, which its receipt must show. False while the tax office has yet to
   * hear of something; `isQuiet` once the user knows that.
   */
  tell(order: OrderRecord, isQuiet = false): Promise<boolean> {
    if (!tellsTaxOffice()) return Promise.resolve(true);
    const key = keyOf(order);
    const tell = () => this.bringUpToDate(order, isQuiet);
    const result = (this.underWay.get(key) ?? Promise.resolve()).then(tell);
    this.underWay.set(key, result);
    return result.finally(() => this.underWay.get(key) === result && this.underWay.delete(key));
  }

  /** `orders` are as they stood before the void. */
  async tellVoided(orders: OrderRecord[]): Promise<boolean> {
    if (!tellsTaxOffice()) return true;
    this.learnFrom(orders);
    const headers = orders.map(({ guestdata }) => guestdata);
    const hasInvoice = headers.some(({ receiptno }) => receiptno) && headers.some((one) => one.gstin_number);
    const ids = headers.flatMap(({ foliounkid }) => foliounkid || []);
    const isCancelled =
      !(this.roads.portal && hasInvoice) ||
      (await this.cancelIrn(ids).then(
        () => true,
        (failure: unknown) => !!this.failures.log(failure),
      ));
    let isHeard = isCancelled;
    for (const order of orders) {
      if (isCancelled) this.forgetInvoice(order);
      const isPending = this.toldOf(order)?.sale?.by === 'portal';
      if (isPending) this.showUnheard(order, false);
      else isHeard = (await this.tell(asVoid(order))) && isHeard;
    }
    return isHeard;
  }

  async cancelIrn(foliounkids: string[]): Reply {
    const data = JSON.stringify({ foliounkids, outletunkid: this.common.getOutletID() });
    const reply = await this.API.cancelirnrequest({ data });
    if (!isAccepted(reply)) throw new Refusal('Result is empty', reply);
    return reply;
  }

  private async bringUpToDate(order: OrderRecord, isQuiet: boolean): Promise<boolean> {
    const messages = messagesTo(this.roads, order, this.toldOf(order) ?? NOTHING_TOLD);
    // A printer may have something to print of an order that isn't paid yet. That is no sale, and isn't missed.
    const isPlain = !messages.length && !isQuiet && !order.guestdata.isvoid && !isPaid(order);
    if (isPlain) await this.print(order).catch(this.failures.log);
    try {
      for (const { sale, isVoid } of messages)
        if (isVoid) await this.takeBack(order, sale);
        else await this.sell(order, sale);
      this.showUnheard(order, true);
      return true;
    } catch (failure) {
      this.failures.log(failure);
      this.showUnheard(order, false, isQuiet);
      return false;
    }
  }

  private async sell(order: OrderRecord, sale: Sale): Promise<void> {
    const answer = await (sale.by === 'printer' ? this.print(order) : this.invoice(order));
    this.remember(order, { sale, answers: [answer] });
    if (answer) order.guestdata.FISCAL = answer;
  }

  private async takeBack(order: OrderRecord, sale: Sale): Promise<void> {
    const { answers, isVoidSent } = this.toldOf(order) ?? NOTHING_TOLD;
    if (sale.by === 'portal') {
      await this.cancelIrn([order.guestdata.foliounkid!]);
      return this.remember(order, NOTHING_TOLD);
    }
    this.remember(order, { sale, answers: [], isVoidSent: true });
    await this.storage.flush();
    try {
      const answer = await this.print(voucherToVoid(order, { sale, answers }));
      this.remember(order, { answers: [answer] });
    } catch (failure) {
      if (isUnanswered(failure)) throw failure;
      // Refused the second time, it has arrived the first time.
      this.remember(order, isVoidSent ? NOTHING_TOLD : { sale, answers: [] });
      if (!isVoidSent) throw failure;
    }
  }

  /** Gives the answer to a sale or its void. */
  private async print(order: OrderRecord): Promise<unknown> {
    if (!fiscalPrinters().length) return undefined;
    const { type, data } = await this.fiscal.callingFun(order);
    // The device's code for the sale was never stored, and without it there is no void.
    if (order.isVoidRequest && data === true)
      this.failures.tell(
        text('front_common.lbl_warning'),
        `${text('order.lbl_sale_stands')} ${nameOf(order)}`,
      );
    return type === 'Fiscal' && typeof data === 'string' ? data : undefined;
  }

  /** Gives the portal's answer, which the back office stores with the order. */
  private async invoice(order: OrderRecord): Promise<unknown> {
    const before = this.toldOf(order)?.answers ?? [];
    const request = { data: JSON.stringify(order) };
    const failure: unknown = await this.API.eInvoicePortal<{ status?: string }, { result?: unknown }>(
      request,
    ).then(
      (reply) => (reply.result && reply.data?.status === 'success' ? undefined : reply),
      (error: unknown) => error,
    );
    const stored = await this.orderApiService
      .getOrderData(order.guestdata.foliounkid!)
      .catch(this.failures.log);
    const answer = stored?.guestdata.FISCAL;
    // Only its own answer may have been lost.
    const isNew = !isEmpty(answer) && !before.some((one) => JSON.stringify(one) === JSON.stringify(answer));
    if (failure && !isNew) throw failure;
    return answer;
  }

  private learnFrom(stored: OrderRecord[]): void {
    for (const order of stored) {
      const told = this.toldOf(order);
      const sold = { ...order, guestdata: { ...order.guestdata, isvoid: 0 } };
      if (!told || isUnknown(order, told)) this.remember(order, toldByOthers(sold, this.roads));
    }
  }

  private forgetInvoice(order: OrderRecord): void {
    if (this.toldOf(order)?.sale?.by === 'portal') this.remember(order, NOTHING_TOLD);
  }

  /** A notice that stays until it is closed, or until all of them have been told. */
  private showUnheard(order: OrderRecord, isHeard: boolean, isQuiet = false): void {
    const wasKnown = this.unheard.has(keyOf(order));
    if (isHeard) this.unheard.delete(keyOf(order));
    else this.unheard.set(keyOf(order), nameOf(order));
    if (isHeard ? !wasKnown : isQuiet && wasKnown) return;
    void this.notice?.dismiss();
    this.notice = undefined;
    if (!this.unheard.size) return;
    const failed = fiscalPrinters().length
      ? 'Fiscal receipt could not be printed.'
      : text('order.lbl_invoice_not_sent');
    const message = `${failed} ${[...this.unheard.values()].join(', ')}`;
    this.notice = this.zqAlert.showNotificationWithButton(message, 'OK', false);
    void this.notice.present();
  }

  private get roads(): TaxRoads {
    const { IsEinvoicePortal, FiscalQREnabled } = this.common.getCompanysetting();
    const [printer, portal] = [fiscalPrinters().length > 0, isOn(IsEinvoicePortal)];
    return { printer, portal, keepsAnswers: printer ? isOn(FiscalQREnabled) : portal };
  }

  private toldOf(order: OrderRecord): Told | undefined {
    return this.told.find(([key]) => key === keyOf(order))?.[1];
  }

  private remember(order: OrderRecord, { answers, ...told }: Told): void {
    const others = this.told.filter(([key]) => key !== keyOf(order));
    const known = [...(this.toldOf(order)?.answers ?? []), ...answers].filter((answer) => !isEmpty(answer));
    const entry: [string, Told] = [keyOf(order), { ...told, answers: known.slice(-ANSWERS) }];
    this.storage.add('toldSales', [...others, entry].slice(-REMEMBERED));
  }

  private get told(): [string, Told][] {
    return this.storage.read('toldSales') ?? [];
  }
}
