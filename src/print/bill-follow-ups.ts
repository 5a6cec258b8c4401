import { inject, Injectable } from '@angular/core';
import { DatabaseService } from '../core/database/database.service.ts';
import { EventBus } from '../core/event-bus.ts';
import type { MessageTemplate } from '../core/records/master-data.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { GuestNotificationService } from '../order/api/guest-notification.service.ts';
import { withLogo } from '../platform/printing/page-markup.ts';
import { BILL_COUNTERS, type BillKind } from './bill-kind.ts';
import { num } from '../order/engine/amounts.ts';
import { PrintCounts } from '../order/roads/print-counts.ts';
import { Failures } from '../ui/failures.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import { type RenderedJob, textOnScreen } from './engine/routing.ts';
import { PrintedChecks } from './printed-checks.ts';

const CHANNELS: Partial<Record<string, string>> = { SENDVIASMS: 'SMS', SENDVIAEMAIL: 'EMAIL' };
const FOR_A_PHONE =
  '<style>table {width: 425px !important;}</style><meta name="viewport" content="width=device-width, initial-scale=1.0">';

/** Its receipt goes to the guest as a message. */
export const isMessage = ({ device }: RenderedJob): boolean => !!CHANNELS[device.connectiontype ?? ''];

/** What a bill entails besides paper: its counter, and receipts by SMS or e-mail. */
@Injectable({ providedIn: 'root' })
export class BillFollowUps {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly databaseService = inject(DatabaseService);
  private readonly printedChecks = inject(PrintedChecks);
  private readonly printCounts = inject(PrintCounts);
  private readonly guestNotificationService = inject(GuestNotificationService);
  private readonly failures = new Failures('PRINTING');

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
    const isTold = !!foliounkid && (await this.printCounts.tell({ foliounkid, kind, count }));
    await this.databaseService.updatePrintCount(key, kind, count, isTold);
  }
}
