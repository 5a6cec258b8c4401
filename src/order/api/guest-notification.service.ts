import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { type NotificationEntry, notificationKey } from '../../core/database/held-notifications.ts';
import type { VoidedOrderNotice } from '../../core/guest-message.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { MessageTemplate } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { accepted } from './order-api.service.ts';

export type GuestEvent = 'ONORDERPLACEMENT' | 'ONNEWORDERGENERATION' | 'ONORDERSETTLEMENT' | 'ONVOIDORDER';
type Subject = OrderRecord | VoidedOrderNotice;

const CHANNELS = ['SMS', 'EMAIL', 'WHATSAPP'];

/** Fills the outlet's message templates and hands them to the back office, which sends them. Nobody waits. */
@Injectable({ providedIn: 'root' })
export class GuestNotificationService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly common = new Common();

  hasTemplate(event: GuestEvent): boolean {
    return this.templatesOf(event).length > 0;
  }

  sendNotification(data: Subject | Subject[], event: GuestEvent): void {
    if (!this.internetService.online) return this.keepNotification(data, event);
    const messages = this.prepare(data, event, true);
    if (messages.length) this.unwatched(this.API.sendNotification({ event, data: JSON.stringify(messages) }));
  }

  /** Keeps the messages on the device until the synchronisation has brought their order up. */
  keepNotification(data: Subject | Subject[], event: GuestEvent): void {
    const messages = this.prepare(data, event, false);
    if (messages.length) this.unwatched(this.databaseService.saveNotification(messages));
  }

  /** Sends what was kept under `key`, for an order that a save has brought up before the synchronisation. */
  async sendKept(key: string, saved: OrderRecord): Promise<void> {
    const kept = (await this.databaseService.getAllNotification()).filter(
      (entry) => entry.guestunkid === key,
    );
    if (!kept.length) return;
    const messages = kept.map((entry) => ({
      ...entry,
      linkmasterunkid: saved.guestdata.foliounkid,
      request: this.common.generateMessageBodyForNotification(
        saved,
        entry.eventname,
        entry.messagebody ?? '',
      ),
    }));
    await accepted(this.API.sendNotification({ data: JSON.stringify(messages) }));
    for (const sent of new Set(kept.map(notificationKey)))
      await this.databaseService.removeNotification(sent);
  }

  private prepare(data: Subject | Subject[], event: GuestEvent, linked: boolean): NotificationEntry[] {
    const templates = this.templatesOf(event);
    return [data].flat().flatMap((subject) =>
      templates.map((template) => ({
        ...template,
        linkmastertype: 'FOLIO',
        ...('guestdata' in subject && {
          guestunkid: subject.guestdata.guestunkid,
          linkmasterunkid: linked ? subject.guestdata.foliounkid : '',
        }),
        request: this.common.generateMessageBodyForNotification(subject, event, template.messagebody),
      })),
    );
  }

  /** One for each channel: this outlet's first, else the list's last. */
  private templatesOf(event: GuestEvent): MessageTemplate[] {
    const all = this.storage.read('notificationList') ?? [];
    return CHANNELS.flatMap((channel) => {
      const rows = all.filter((row) => row.eventname === event && row.notificationthrough === channel);
      return rows.find((row) => sameId(row.outletunkid, this.common.getOutletID())) ?? rows.slice(-1);
    });
  }

  private unwatched(work: Promise<unknown>): void {
    work.catch((error: unknown) => this.databaseService.logIt('ERROR', error, 'NOTIFICATION'));
  }
}
