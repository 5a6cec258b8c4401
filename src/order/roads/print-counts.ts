import { inject, Injectable } from '@angular/core';
import { accepted, Refusal } from '../../core/api/refusal.ts';
import { isEndedSession } from '../../core/api/token-interceptor.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Failures } from '../../ui/failures.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { num } from '../engine/amounts.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { MONEY_LASTS_MS, SentNotes } from './sent-notes.ts';

interface PrintCount {
  foliounkid: string;
  kind: 'GUESTCHECK' | 'RECEIPT';
  count: number;
}

const RETRY_MS = 5 * 60_000;

const nameOf = ({ foliounkid, kind }: Omit<PrintCount, 'count'>) => `${foliounkid} ${kind}`;

/** Tells the back office how many of an order's bills have come out, of each kind only the latest count. */
@Injectable({ providedIn: 'root' })
export class PrintCounts {
  private readonly internetService = inject(NetworkStatusService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly failures = new Failures('PRINTING');
  /** A paid order has left the device, so that nothing else would bring its count up after an outage. */
  private readonly notes = new SentNotes<PrintCount>('printCounts', (count) => this.tellOnce(count), {
    lastsMs: MONEY_LASTS_MS,
    retryMs: RETRY_MS,
  });

  /** Tells what an earlier session or page has left. */
  settle(): Promise<void> {
    return this.notes.settle();
  }

  /**
   * Of a bill that was paid anew, no receipt has come out yet. A back office may keep the higher of two counts, or have yet to
   * hear of the old one. The order's own count is 0 before this first waits.
   */
  async countReceiptsAnew({ guestdata }: OrderRecord): Promise<void> {
    const receipt = { foliounkid: guestdata.foliounkid!, kind: 'RECEIPT' } as const;
    const isOwed = this.notes.ids.includes(nameOf(receipt));
    if (!num(guestdata.receipt_print_counter) && !isOwed) return;
    guestdata.receipt_print_counter = 0;
    await this.tell({ ...receipt, count: 0 });
  }

  /**
   * The same for a payment that was found later, unless somebody has printed its receipt since: then the next one is a copy.
   * `before`: how many had come out until that payment, if that is known. Never rejects.
   */
  async countAnewUnlessPrinted(paid: OrderRecord, before?: number): Promise<void> {
    if (num(paid.guestdata.receipt_print_counter) === before)
      await this.countReceiptsAnew(paid).catch(this.failures.log);
  }

  /** False while the back office hasn't answered; it is told again until it does. */
  async tell(count: PrintCount): Promise<boolean> {
    const id = nameOf(count);
    await this.notes.begin(id, count);
    const isTold = this.internetService.online && (await this.tellOnce(count).catch(this.failures.log));
    if (isTold) this.notes.end(id);
    else this.notes.leave(id);
    return !!isTold;
  }

  private async tellOnce({ foliounkid, kind, count }: PrintCount): Promise<boolean> {
    try {
      accepted(await this.orderApiService.updatePrintCount(foliounkid, kind, count));
    } catch (failure) {
      // Asked again, it would say the same, unless it was about the session.
      if (!(failure instanceof Refusal) || isEndedSession(failure)) throw failure;
      this.failures.log(failure);
    }
    return true;
  }
}
