import { DestroyRef, inject, Injectable } from '@angular/core';
import { isUnanswered, Refusal } from '../../../core/api/refusal.ts';
import { RequestError } from '../../../core/api/server-reply.ts';
import { Common } from '../../../core/common.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { text } from '../../../core/texts/text.ts';
import { within } from '../../../platform/printing/within.ts';
import { Failures } from '../../../ui/failures.ts';
import type { OrderRecord } from '../../engine/order-record.ts';
import { PrinterLine } from '../../engine/outside/printer-line.ts';
import {
  afterAnswer,
  afterLook,
  afterSending,
  isAwaited,
  isMissing,
  missingAnswer,
  NO_ANSWER,
  type TaxMessage,
  voucherToVoid,
} from '../../engine/outside/tax-office.ts';
import { FiscalPrinters } from '../../ports.ts';
import { FreeOrders } from '../free-orders.ts';
import { TaxMemory } from './tax-memory.ts';
import { numberOf, TaxNotice } from './tax-notice.ts';

declare module '../../../core/records/stored-records.ts' {
  interface KeptRecords {
    /** How many in a row the fiscal printers have left without an answer. */
    unansweredVouchers: number;
  }
}

type Sent = TaxMessage & { order: OrderRecord; missing: string };

/**
 * The terminal's fiscal printers. What has left for them is never sent again unasked: without an answer, only who stands there
 * knows whether it came out. The next guests don't wait for that, unless the printers no longer answer at all.
 */
@Injectable({ providedIn: 'root' })
export class TaxPrinter {
  private readonly storage = inject(StorageService);
  private readonly fiscal = inject(FiscalPrinters);
  private readonly freeOrders = inject(FreeOrders);
  private readonly memory = inject(TaxMemory);
  private readonly notice = inject(TaxNotice);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();
  private readonly line = new PrinterLine(this.storage.read('unansweredVouchers'));
  private rest?: ReturnType<typeof setTimeout>;
  /** Milliseconds. A save waits for its voucher, and a device that is switched off would hold it up for minutes. */
  readonly timing = { patience: 15_000, rest: 5 * 60_000 };
  /** What waits can be told, and there is news of this order. */
  goOn = (_order?: OrderRecord): void => undefined;

  constructor() {
    this.restIfOff();
    inject(DestroyRef).onDestroy(() => clearTimeout(this.rest));
  }

  async tell(order: OrderRecord, message: TaxMessage): Promise<void> {
    if (!this.line.admits()) throw new Refusal('The fiscal printer is off');
    const told = this.memory.of(order)!;
    const voucher = message.isVoid ? voucherToVoid(order, { ...told, sale: message.sale }) : order;
    const missing = missingAnswer(this.common.getHashCode());
    this.memory.keep(order, afterSending(told, message, missing));
    await this.storage.flush();

    const work = this.send(voucher, { ...message, order, missing });
    const isInTime = await within(this.timing.patience, work).catch((failure: unknown) => {
      if (!isUnanswered(failure)) throw failure;
    });
    if (isInTime) return;
    this.line.leftUnanswered();
    this.noteLine();
    // It may come late.
    work.then(
      () => this.goOn(order),
      (failure: unknown) => isUnanswered(failure) || this.goOn(order),
    );
    throw new RequestError(0, 'No answer');
  }

  /**
   * The back office keeps the last answer with the order, or what stands for one that never came: by that, other terminals
   * know what has been told. False while it can't.
   */
  async keepAnswer(order: OrderRecord): Promise<boolean> {
    const { FISCAL: kept } = order.guestdata;
    const { answers } = this.memory.of(order)!;
    const answer = answers.at(-1);
    if (typeof answer !== 'string' || answer === NO_ANSWER || answer === kept) return true;
    order.guestdata.FISCAL = answer;
    if (!this.memory.roads.keepsAnswers) return true;
    // What stands for it is there already, so a late one isn't urgent. Another till's would have that sell the order again.
    if (isMissing(kept) && kept === answers.at(-2) && !(await this.freeOrders.has(order))) return false;
    return this.fiscal.keepAnswer(order, answer);
  }

  /** A printer may have something to print of an order that isn't paid yet. That is no sale, and isn't missed. */
  printUnpaid(order: OrderRecord): void {
    // Nobody waits for it, and the order may be paid before it has left.
    if (!this.line.isOff) this.fiscal.callingFun(structuredClone(order)).catch(this.failures.log);
  }

  /** Whether the paper of what has left without an answer lies in the printer. */
  ask(order: OrderRecord): void {
    const { sale, isVoidSent } = this.memory.of(order)!;
    const amount = `${isVoidSent ? '-' : ''}${sale?.total.toFixed(this.memory.roads.digits)}`;
    const words = `${text('order.lbl_fiscal_unanswered')} ${numberOf(order)}, ${amount}`;
    this.notice.ask(order, words, (hasComeOut) => {
      this.memory.keep(order, afterLook(this.memory.of(order)!, hasComeOut));
      this.tryOne();
    });
  }

  /** Whenever it ends, the memory knows. */
  private async send(voucher: OrderRecord, sent: Sent): Promise<true> {
    let answer: unknown;
    try {
      answer = await this.print(voucher);
    } catch (failure) {
      return this.refused(sent, failure);
    }
    this.hasAnswered();
    const { order, missing, isVoid } = sent;
    const told = this.memory.of(order)!;
    if (isAwaited(told, missing)) this.memory.keep(order, afterAnswer(told, sent, answer));
    // The user has seen nothing come out, or others have told of the order.
    else if (!isVoid) this.memory.keep(order, { ...told, isStanding: true });
    return true;
  }

  private refused(sent: Sent, failure: unknown): true {
    if (isUnanswered(failure)) throw failure;
    if (failure instanceof RequestError) this.hasAnswered();
    // Nothing has left.
    else this.line.tryOne();
    const { order, missing, isVoid } = sent;
    const told = this.memory.of(order)!;
    // It doesn't hold that sale, won't give it back, or nobody has its code.
    if (isVoid) this.memory.keep(order, { ...afterAnswer(told, sent), isStanding: true });
    else if (isAwaited(told, missing)) this.memory.keep(order, afterLook(told, false));
    if (!isVoid) throw failure;
    return true;
  }

  private async print(voucher: OrderRecord): Promise<unknown> {
    const { data } = await this.fiscal.callingFun(voucher);
    if (voucher.isVoidRequest && data === true) throw new Refusal('The sale has no code');
    return typeof data === 'string' ? data : undefined;
  }

  private hasAnswered(): void {
    const wasOff = this.line.isOff;
    this.line.answered();
    this.noteLine();
    if (wasOff) this.goOn();
  }

  private noteLine(): void {
    this.storage.add('unansweredVouchers', this.line.unanswered);
    this.restIfOff();
  }

  private restIfOff(): void {
    clearTimeout(this.rest);
    if (this.line.isOff) this.rest = setTimeout(() => this.tryOne(), this.timing.rest);
  }

  private tryOne(): void {
    this.line.tryOne();
    this.goOn();
  }
}
