import { inject, Injectable } from '@angular/core';
import { accepted, Refusal } from '../core/api/refusal.ts';
import { isEndedSession } from '../core/api/token-interceptor.ts';
import { DatabaseService } from '../core/database/database.service.ts';
import { EventBus } from '../core/event-bus.ts';
import { NetworkStatusService } from '../core/network/network-status.service.ts';
import type { MessageTemplate } from '../core/records/master-data.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { GuestNotificationService } from '../order/api/guest-notification.service.ts';
import { withLogo } from '../platform/printing/page-markup.ts';
import { OrderApiService } from '../order/api/order-api.service.ts';
import { BILL_COUNTERS, type BillKind } from './bill-kind.ts';
import { num } from '../order/engine/amounts.ts';
import { MONEY_LASTS_MS, SentNotes } from '../order/roads/sent-notes.ts';
import { Failures } from '../ui/failures.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import { type RenderedJob, textOnScreen } from './engine/routing.ts';
import { PrintedChecks } from './printed-checks.ts';

const CHANNELS: Partial<Record<string, string>> = { SENDVIASMS: 'SMS', SENDVIAEMAIL: 'EMAIL' };
const FOR_A_PHONE =
  '<style>table {width: 425px !important;}</style><meta name="viewport" content="width=device-width, initial-scale=1.0">';

const RETRY_MS = 5 * 60_000;

interface PrintCount {
  foliounkid: string;
  kind: BillKind;
  count: number;
}

/** Its receipt goes to the guest as a message. */
export const isMessage = ({ device }: RenderedJob): boolean => !!CHANNELS[device.connectiontype ?? ''];

/** What a bill entails besides paper: its counter, and receipts by SMS or e-mail. */
@Injectable({ providedIn: 'root' })
export class BillFollowUps {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly printedChecks = inject(PrintedChecks);
  private readonly guestNotificationService = inject(GuestNotificationService);
  private readonly failures = new Failures('PRINTING');
  /** A paid order has left the device, so that nothing else would bring its count up after an outage. */
  private readonly counts = new SentNotes<PrintCount>('printCounts', (count) => this.tellCount(count), {
    lastsMs: MONEY_LASTS_MS,
    retryMs: RETRY_MS,
  });

  /** Tells the back office what an earlier session or page has left. */
  settle(): Promise<void> {
    return this.counts.settle();
  }

  /** Raises the counter in the order at once. Only the terminal that prints stores it, and nobody waits for that. */
  countPrint(order: PrintedOrder, kind: BillKind, printsHere: boolean): number {
    const { guestdata } = order;
    const { guestunkid, foliounkid } = guestdata;
    const counter = BILL_COUNTERS[kind];
    const count = (guestdata[counter] = num(guestdata[counter]) + 1);
    this.eventListener.publish('print:billCounted', { guestunkid, foliounkid, counter, count });
    if (kind === 'GUESTCHECK') this.printedChecks.note(order);
    if (printsHere) this.storeCount(guestunkid, foliounkid, kind, count).catch(this.failures.log);
    return count;
  }

  sendMessages(order: PrintedOrder, jobs: RenderedJob[]): void {
    const entries = jobs.flatMap((job) =>
      this.processNotification(withLogo(textOnScreen(job)), job.device.connectiontype),
    );
    if (entries.length) this.guestNotificationService.sendNotification(order, 'ONRECEIPTPRINTING', entries);
  }

  private processNotification(receipt: string, connection = ''): MessageTemplate[] {
    const entry = this.storage
      .read('notificationDetails')
      ?.find((row) => row.notificationthrough === CHANNELS[connection]);
    const html = receipt.slice(0, '<html>'.length) + FOR_A_PHONE + receipt.slice('<html>'.length);
    const filled = { html, eventname: 'ONRECEIPTPRINTING', notificationtype: 'GUEST' };
    return entry ? [{ ...entry, ...filled }] : [];
  }

  private async storeCount(
    key: string,
    foliounkid: string | undefined,
    kind: BillKind,
    count: number,
  ): Promise<void> {
    const isTold = !!foliounkid && (await this.countAtBackOffice({ foliounkid, kind, count }));
    await this.databaseService.updatePrintCount(key, kind, count, isTold);
  }

  /** False while it hasn't answered; it is told again until it does. */
  private async countAtBackOffice(count: PrintCount): Promise<boolean> {
    const id = `${count.foliounkid} ${count.kind}`;
    await this.counts.begin(id, count);
    const isTold = this.internetService.online && (await this.tellCount(count).catch(this.failures.log));
    if (isTold) this.counts.end(id);
    else this.counts.leave(id);
    return !!isTold;
  }

  private async tellCount({ foliounkid, kind, count }: PrintCount): Promise<boolean> {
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
