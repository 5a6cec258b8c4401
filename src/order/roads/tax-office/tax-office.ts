import { inject, Injectable } from '@angular/core';
import { isUnanswered } from '../../../core/api/refusal.ts';
import { escapeHtml } from '../../../core/html.ts';
import { sameId } from '../../../core/records/values.ts';
import { tellsTaxOffice } from '../../../core/device/tells-tax-office.ts';
import { text } from '../../../core/texts/text.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { OrderApiService } from '../../api/order-api.service.ts';
import { nothingDue } from '../../engine/is-settled.ts';
import type { OrderRecord } from '../../engine/order-record.ts';
import { isInDoubt, isUnknown, messagesTo, NOTHING_TOLD, withDue } from '../../engine/outside/tax-office.ts';
import { namesOf } from '../../engine/stored-ids.ts';
import { asVoid } from '../void.rules.ts';
import { TaxMemory } from './tax-memory.ts';
import { numberOf, TaxNotice } from './tax-notice.ts';
import { TaxPortal } from './tax-portal.ts';
import { TaxPrinter } from './tax-printer.ts';

/**
 * Has the tax office hold what `engine/outside/tax-office.ts` says: by the terminal's fiscal printers or, without one, over
 * the portal. A failure names the order, and stops nothing.
 */
@Injectable({ providedIn: 'root' })
export class TaxOffice {
  private readonly orderApiService = inject(OrderApiService);
  private readonly memory = inject(TaxMemory);
  private readonly printer = inject(TaxPrinter);
  private readonly portal = inject(TaxPortal);
  private readonly notice = inject(TaxNotice);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('ORDEROPERATION');
  /** Two roads may bring the same order, such as a gateway's late verdict. */
  private readonly underWay = new Map<string, Promise<unknown>>();

  /** What isn't paid, and never was, is none of its business. While one waits on the device, others may have it paid. */
  concerns({ guestdata, paymentdata, unsynced }: OrderRecord): boolean {
    const { foliounkid, receiptno, generateReceiptNo, FISCAL } = guestdata;
    const wasPaid = paymentdata.length > 0 || !!(receiptno || generateReceiptNo || FISCAL);
    return tellsTaxOffice() && (wasPaid || !!(unsynced && foliounkid));
  }

  /** Before the orders change at the back office: finds out what it holds of them, unless that is known. */
  async look(orders: OrderRecord[]): Promise<void> {
    const { memory } = this;
    const concerned = orders.filter((order) => this.concerns(order));
    const unknown = concerned.filter((order) => isUnknown(order, memory.of(order), memory.roads));
    const ids = unknown.flatMap(({ guestdata }) => guestdata.foliounkid || []);
    let copies: OrderRecord[] = [];
    if (ids.length) {
      const stored = await this.orderApiService.getmultiOrderData(ids.join()).catch((failure: unknown) => {
        if (isUnanswered(failure)) throw failure;
        this.failures.log(failure);
      });
      for (const order of (copies = stored ?? [])) memory.learn(order);
    }
    for (const order of concerned) {
      // A bulk settlement brings no more than a payment.
      const copy = copies.find(({ guestdata }) => sameId(guestdata.foliounkid, order.guestdata.foliounkid));
      const isWhole = order.orderdata.length > 0 || !copy;
      const sent = isWhole ? order : { ...copy, paymentdata: [...copy.paymentdata, ...order.paymentdata] };
      memory.keep(order, withDue(memory.of(order) ?? NOTHING_TOLD, sent, memory.roads));
    }
  }

  /**
   * `order` is as it was stored. It gets the answer, which its receipt must show. False while the tax office has yet to
   * hear of something, or the user to read of it. `isLater` once he knows that, and others may have changed the order.
   */
  tell(order: OrderRecord, isLater = false): Promise<boolean> {
    if (!tellsTaxOffice()) return Promise.resolve(true);
    const [key] = namesOf(order);
    const tell = () => this.bringUpToDate(order, isLater);
    const result = (this.underWay.get(key) ?? Promise.resolve()).then(tell, tell);
    this.underWay.set(key, result);
    return result.finally(() => this.underWay.get(key) === result && this.underWay.delete(key));
  }

  /** `orders` are as they stood before the void. */
  async tellVoided(orders: OrderRecord[]): Promise<boolean> {
    if (!tellsTaxOffice()) return true;
    for (const order of orders) this.memory.learn({ ...order, guestdata: { ...order.guestdata, isvoid: 0 } });
    const isCancelled = await this.cancelInvoices(orders);
    let isHeard = isCancelled;
    for (const order of orders) {
      if (isCancelled) this.portal.forgetInvoice(order);
      const isPending = this.memory.of(order)?.sale?.by === 'portal';
      if (isPending) this.notice.nameWaiting(order, false);
      else isHeard = (await this.tell(asVoid(order))) && isHeard;
    }
    return isHeard;
  }

  /** One request for all of them. */
  private async cancelInvoices(orders: OrderRecord[]): Promise<boolean> {
    const headers = orders.map(({ guestdata }) => guestdata);
    const hasInvoice = headers.some(({ receiptno }) => receiptno) && headers.some((one) => one.gstin_number);
    if (!this.memory.roads.portal || !hasInvoice) return true;
    return this.portal.cancelIrn(headers.flatMap(({ foliounkid }) => foliounkid || [])).then(
      () => true,
      (failure: unknown) => !!this.failures.log(failure),
    );
  }

  private async bringUpToDate(order: OrderRecord, isLater: boolean): Promise<boolean> {
    const { memory } = this;
    if (memory.roads.keepsAnswers || (isLater && memory.of(order))) memory.learn(order);
    memory.keep(order, withDue(memory.of(order) ?? NOTHING_TOLD, order, memory.roads, true));
    const isTold = await this.tellDifference(order, isLater);
    if (isInDoubt(memory.of(order)!)) this.printer.ask(order);
    else if (isTold) this.notice.endWaiting(order);
    else this.notice.nameWaiting(order, isLater);
    const isKept = await this.printer.keepAnswer(order);
    if (!memory.of(order)!.isStanding) return isTold && isKept;
    void this.tellStanding(order);
    return false;
  }

  private async tellDifference(order: OrderRecord, isLater: boolean): Promise<boolean> {
    const { memory } = this;
    if (isInDoubt(memory.of(order)!)) return false;
    const messages = messagesTo(memory.roads, order, memory.of(order)!);
    const isDue = !order.guestdata.isvoid && !nothingDue(order, memory.roads.digits);
    if (!messages.length && !isLater && isDue && memory.roads.printer) this.printer.printUnpaid(order);
    try {
      for (const message of messages)
        await (message.sale.by === 'printer' ? this.printer : this.portal).tell(order, message);
      return true;
    } catch (failure) {
      this.failures.log(failure);
      return false;
    }
  }

  /** Owed until it has been read. */
  private async tellStanding(order: OrderRecord): Promise<void> {
    const message = escapeHtml(`${text('order.lbl_sale_stands')} ${numberOf(order)}`);
    const title = text('front_common.lbl_warning');
    if (!(await unlessDismissed(this.zqAlert.showAlertMessage(title, message)))) return;
    this.memory.keep(order, { ...this.memory.of(order)!, isStanding: false });
    this.printer.goOn();
  }
}
