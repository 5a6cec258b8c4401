import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isAccepted, isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { type Reply, RequestError } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isEmpty, isOn, sameId } from '../../core/records/values.ts';
import { fiscalPrinters, tellsTaxOffice } from '../../core/sync/fiscal-vouchers.ts';
import { text } from '../../core/texts/text.ts';
import { within } from '../../platform/printing/within.ts';
import { AlertService, type Question } from '../../ui/alert/alert.service.ts';
import type { Notice } from '../../ui/alert/notices.ts';
import { Failures } from '../../ui/failures.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { nothingDue } from '../engine/is-settled.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import {
  afterAnswer,
  afterLook,
  afterSending,
  isInDoubt,
  isStray,
  isUnknown,
  learnt,
  messagesTo,
  NOTHING_TOLD,
  type TaxMessage,
  type TaxRoads,
  type Told,
  voucherToVoid,
  withDue,
} from '../engine/outside/tax-office.ts';
import { namesOf } from '../engine/stored-ids.ts';
import { FiscalPrinters } from '../ports.ts';
import { asVoid } from './void.rules.ts';

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** By the orders' `namesOf`. */
    toldSales: [key: string, told: Told][];
  }
}

/** A printer's codes are nowhere else where the back office doesn't keep them: a day's sales. */
const REMEMBERED = 1000;
const REMEMBERED_ELSEWHERE = 200;
const ANSWERS = 4;
/** A save waits for its voucher, and a device that is switched off would hold it up for minutes. */
const ANSWER_WITHIN_MS = 15_000;

const keyOf = (order: OrderRecord) => namesOf(order)[0];
const nameOf = ({ guestdata }: OrderRecord) => `#${guestdata.display_order_no}`;

/**
 * Has the tax office hold what `engine/outside/tax-office.ts` says: by the terminal's fiscal printers or, without one, over
 * the portal. A failure names the order, and stops nothing.
 *
 * What has left for a printer is never sent again unasked: without an answer, the user is asked whether it came out. Until
 * he has looked, nothing else is sent to a printer, so that one that is off leaves one question, and not one for each guest.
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
  /** Two roads may bring the same order, such as a gateway's late verdict. */
  private readonly underWay = new Map<string, Promise<unknown>>();
  /** The vouchers that this page has sent and may yet hear of, by order. */
  private readonly attempts = new Map<string, object>();
  /** Those whose answer isn't late yet. */
  private readonly printing = new Set<string>();
  /** The numbers of the orders that it should have heard of. */
  private readonly unheard = new Map<string, string>();
  private notice?: Notice;
  private question?: Question & { key: string };
  /** Called when a printer's question has been answered: what has waited for that can be told. */
  goOn = (): void => undefined;

  /** What isn't paid, and never was, is none of its business. */
  concerns({ guestdata, paymentdata }: OrderRecord): boolean {
    const { receiptno, generateReceiptNo, FISCAL } = guestdata;
    return tellsTaxOffice() && (paymentdata.length > 0 || !!(receiptno || generateReceiptNo || FISCAL));
  }

  /** Before the orders change at the back office: finds out what it holds of them, unless that is known. */
  async look(orders: OrderRecord[]): Promise<void> {
    const concerned = orders.filter((order) => this.concerns(order));
    const unknown = concerned.filter((order) => isUnknown(order, this.toldOf(order), this.roads));
    const ids = unknown.flatMap(({ guestdata }) => guestdata.foliounkid || []);
    let copies: OrderRecord[] = [];
    if (ids.length) {
      const stored = await this.orderApiService.getmultiOrderData(ids.join()).catch((failure: unknown) => {
        if (isUnanswered(failure)) throw failure;
        this.failures.log(failure);
      });
      for (const order of (copies = stored ?? [])) this.learn(order);
    }
    for (const order of concerned) {
      // A bulk settlement brings no more than a payment.
      const copy = copies.find(({ guestdata }) => sameId(guestdata.foliounkid, order.guestdata.foliounkid));
      const isWhole = order.orderdata.length > 0 || !copy;
      const sent = isWhole ? order : { ...copy, paymentdata: [...copy.paymentdata, ...order.paymentdata] };
      this.remember(order, withDue(this.toldOf(order) ?? NOTHING_TOLD, sent, this.roads));
    }
  }

  /**
   * `order` is as it was stored. It gets the answer, which its receipt must show. False while the tax office has yet to
   * hear of something. `isLater` once the user knows that, and others may have changed the order.
   */
  tell(order: OrderRecord, isLater = false): Promise<boolean> {
    if (!tellsTaxOffice()) return Promise.resolve(true);
    const key = keyOf(order);
    const tell = () => this.bringUpToDate(order, isLater);
    const result = (this.underWay.get(key) ?? Promise.resolve()).then(tell);
    this.underWay.set(key, result);
    return result.finally(() => this.underWay.get(key) === result && this.underWay.delete(key));
  }

  /** `orders` are as they stood before the void. */
  async tellVoided(orders: OrderRecord[]): Promise<boolean> {
    if (!tellsTaxOffice()) return true;
    for (const order of orders) this.learn({ ...order, guestdata: { ...order.guestdata, isvoid: 0 } });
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

  private async bringUpToDate(order: OrderRecord, isLater: boolean): Promise<boolean> {
    if (this.roads.keepsAnswers || (isLater && this.toldOf(order))) this.learn(order);
    const told = withDue(this.toldOf(order) ?? NOTHING_TOLD, order, this.roads, true);
    this.remember(order, told);
    if (isInDoubt(told)) return this.ask(order);
    const messages = messagesTo(this.roads, order, told);
    // A printer may have something to print of an order that isn't paid yet. That is no sale, and isn't missed.
    const isDue = !order.guestdata.isvoid && !nothingDue(order, this.roads.digits);
    if (!messages.length && !isLater && isDue)
      await within(ANSWER_WITHIN_MS, this.print(order)).catch(this.failures.log);
    try {
      for (const message of messages)
        await (message.sale.by === 'printer'
          ? this.tellPrinter(order, message)
          : this.tellPortal(order, message));
      this.showUnheard(order, true);
      return true;
    } catch (failure) {
      this.failures.log(failure);
      if (isInDoubt(this.toldOf(order)!)) return this.ask(order);
      this.showUnheard(order, false, isLater);
      return false;
    }
  }

  private async tellPortal(order: OrderRecord, message: TaxMessage): Promise<void> {
    if (message.isVoid) {
      await this.cancelIrn([order.guestdata.foliounkid!]);
      return this.forgetInvoice(order);
    }
    const answer = await this.invoice(order);
    this.remember(order, { ...afterAnswer(this.toldOf(order)!, message, answer), sale: message.sale });
    if (answer) order.guestdata.FISCAL = answer;
  }

  private async tellPrinter(order: OrderRecord, message: TaxMessage): Promise<void> {
    if (this.question) throw new Refusal('The last voucher is in doubt');
    const told = this.toldOf(order)!;
    const { sale, isVoid } = message;
    const voucher = isVoid ? voucherToVoid(order, { sale, answers: told.answers }) : order;
    const [key, attempt] = [keyOf(order), {}];
    const missing = JSON.stringify({ missing: this.common.getHashCode() });
    this.attempts.set(key, attempt);
    this.printing.add(key);
    this.remember(order, afterSending(told, message, missing));
    await this.storage.flush();
    /** False if nobody waits for it any more: the user has seen nothing come out, or others have told of the order. */
    const end = (next: (told: Told) => Told): boolean => {
      if (this.attempts.get(key) !== attempt) return false;
      this.attempts.delete(key);
      this.remember(order, next(this.toldOf(order)!));
      return true;
    };
    const work = this.print(voucher).then(
      (answer) => {
        const isAwaited = end((now) => afterAnswer(now, message, answer));
        if (!isAwaited && !isVoid) this.tellStanding(order);
        return { answer, isAwaited };
      },
      (failure: unknown) => {
        if (isUnanswered(failure)) throw failure;
        // It doesn't hold that sale, or won't give it back.
        if (isVoid && end((now) => afterAnswer(now, message))) return { answer: this.tellStanding(order) };
        end((now) => afterLook(now, false));
        throw failure;
      },
    );
    const result = await within(ANSWER_WITHIN_MS, work)
      .catch((failure: unknown) => {
        if (!isUnanswered(failure)) throw failure;
      })
      .finally(() => this.printing.delete(key));
    if (result) {
      if (!result.answer) return;
      order.guestdata.FISCAL = result.answer;
      return this.fiscal.keepAnswer(order, result.answer);
    }
    // Other terminals must know that there may be a sale.
    this.fiscal.keepAnswer(order, missing);
    work.then(({ answer }) => this.hearLate(order, missing, answer)).catch(this.failures.log);
    throw new RequestError(0, 'No answer');
  }

  /** Others may have told of the order by then. */
  private async hearLate(order: OrderRecord, missing: string, answer: unknown): Promise<void> {
    this.goOn();
    const { guestdata } = await this.orderApiService.getOrderData(order.guestdata.foliounkid!);
    if (answer && guestdata.FISCAL === missing) this.fiscal.keepAnswer(order, answer);
  }

  /** Whether the paper of what has left without an answer lies in the printer. One after the other, while work goes on. */
  private ask(order: OrderRecord): false {
    const key = keyOf(order);
    if (this.question || this.printing.has(key)) return false;
    const { sale, isVoidSent } = this.toldOf(order)!;
    const amount = `${isVoidSent ? '-' : ''}${sale?.total.toFixed(this.roads.digits)}`;
    const question = this.zqAlert.askInPassing(
      `${text('order.lbl_fiscal_unanswered')} ${nameOf(order)}, ${amount}`,
    );
    this.question = { key, ...question };
    void question.answer.then((hasComeOut) => {
      this.question = undefined;
      const told = this.toldOf(order)!;
      // Not if the answer has come in the same moment.
      if (hasComeOut !== undefined && isInDoubt(told)) {
        if (!hasComeOut) this.attempts.delete(key);
        this.remember(order, afterLook(told, hasComeOut));
      }
      this.goOn();
    });
    return false;
  }

  private tellStanding(order: OrderRecord): void {
    this.failures.tell(text('front_common.lbl_warning'), `${text('order.lbl_sale_stands')} ${nameOf(order)}`);
  }

  /** Gives the answer to a sale or its void. */
  private async print(order: OrderRecord): Promise<unknown> {
    if (!fiscalPrinters().length) return undefined;
    const { type, data } = await this.fiscal.callingFun(order);
    // The device's code for the sale was never stored, and without it there is no void.
    if (order.isVoidRequest && data === true) this.tellStanding(order);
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

  private learn(stored: OrderRecord): void {
    const told = this.toldOf(stored);
    const now = learnt(stored, told, this.roads);
    if (now === told) return;
    if (told && isStray(told)) this.tellStanding(stored);
    this.attempts.delete(keyOf(stored));
    this.remember(stored, now);
  }

  private forgetInvoice(order: OrderRecord): void {
    const told = this.toldOf(order);
    if (told?.sale?.by === 'portal') this.remember(order, { ...told, sale: undefined });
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
    const digits = this.common.getCurDigitsAfterDecimal();
    const own = this.common.getFromTerminalConfig('terminalunkid');
    const hasOthers = !!this.storage
      .read('APP_terminal')
      ?.some((row) => !sameId(row.terminalunkid, own) && String(row.jsondata).includes('FISCALPRINTER'));
    return { printer, portal, keepsAnswers: printer ? isOn(FiscalQREnabled) : portal, hasOthers, digits };
  }

  private toldOf(order: OrderRecord): Told | undefined {
    return this.entryOf(order)?.[1];
  }

  private remember(order: OrderRecord, told: Told): void {
    const earlier = this.entryOf(order);
    const others = this.told.filter(([key]) => key !== earlier?.[0]);
    const answers = told.answers.filter((answer) => !isEmpty(answer)).slice(-ANSWERS);
    const entry: [string, Told] = [keyOf(order), { ...told, answers }];
    const count = this.roads.keepsAnswers ? REMEMBERED_ELSEWHERE : REMEMBERED;
    this.storage.add('toldSales', [...others, entry].slice(-count));
    if (this.question?.key === keyOf(order) && !isInDoubt(told)) this.question.takeBack();
  }

  private entryOf(order: OrderRecord): [string, Told] | undefined {
    const entries = new Map(this.told.map((entry) => [entry[0], entry]));
    return namesOf(order)
      .map((name) => entries.get(name))
      .find(Boolean);
  }

  private get told(): [string, Told][] {
    return this.storage.read('toldSales') ?? [];
  }
}
