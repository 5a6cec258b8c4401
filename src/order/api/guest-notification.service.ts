import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { type NotificationEntry, notificationKey } from '../../core/database/held-notifications.ts';
import type { NotificationEvent } from '../../core/enumerations.ts';
import type { DayCounts, DispatchedOrder, VoidedOrderNotice } from '../../core/guest-message.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { MessageTemplate } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { Failures } from '../../ui/failures.ts';
import type { OrderRecord } from '../engine/order-record.ts';

export type GuestEvent = keyof typeof NotificationEvent;
/** A promotion's subject is a list of contacts, so it is passed inside another list. */
type Subject = OrderRecord | VoidedOrderNotice | DayCounts | DispatchedOrder | readonly object[];

const CHANNELS = ['SMS', 'EMAIL', 'WHATSAPP'];

/** What a message is about, for the back office to find its addressee. */
function linkOf(subject: Subject, event: GuestEvent, linked: boolean): object {
  if (event === 'ONDAYCLOSE') return { linkmastertype: 'DAYCLOSE' };
  if (event === 'PROMOTIONALNOTIFICATION') return { linkmastertype: 'CONTACT' };
  if ('order' in subject)
    return {
      linkmastertype: 'FOLIO',
      linkmasterunkid: subject.order.details.foliounkid,
    };
  if (!('guestdata' in subject)) return { linkmastertype: 'FOLIO' };
  const { guestunkid, foliounkid } = subject.guestdata;
  return { linkmastertype: 'FOLIO', guestunkid, linkmasterunkid: linked ? foliounkid : '' };
}

/**
 * Fills the outlet's message templates and hands them to the back office, which sends them. Nobody waits, and no
 * message that fails stops what is done with the order.
 */
@Injectable({ providedIn: 'root' })
export class GuestNotificationService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('NOTIFICATION');
  private readonly common = new Common();

  /** `templates` take the place of the outlet's. */
  sendNotification(data: Subject | Subject[], event: GuestEvent, templates?: MessageTemplate[]): void {
    if (!this.internetService.online) return this.keepNotification(data, event, templates);
    this.failures.onlyLog(() => {
      const messages = this.prepare(data, event, true, templates);
      return messages.length && this.API.sendNotification({ event, data: JSON.stringify(messages) });
    });
  }

  /** Keeps the messages on the device until the synchronisation has brought their order up. */
  keepNotification(data: Subject | Subject[], event: GuestEvent, templates?: MessageTemplate[]): void {
    this.failures.onlyLog(() => {
      const messages = this.prepare(data, event, false, templates);
      return messages.length && this.databaseService.saveNotification(messages);
    });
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
    accepted(await this.API.sendNotification({ data: JSON.stringify(messages) }));
    for (const sent of new Set(kept.map(notificationKey)))
      await this.databaseService.removeNotification(sent);
  }

  private prepare(
    data: Subject | Subject[],
    event: GuestEvent,
    linked: boolean,
    own?: MessageTemplate[],
  ): NotificationEntry[] {
    const templates = this.templatesOf(event, own);
    const subjects = ([data].flat() as Subject[]).filter(
      (subject) => !Array.isArray(subject) || subject.length,
    );
    return subjects.flatMap((subject) =>
      templates.map((template) => ({
        ...template,
        ...linkOf(subject, event, linked),
        request: this.common.generateMessageBodyForNotification(subject, event, template.messagebody ?? ''),
      })),
    );
  }

  /** One for each channel: this outlet's first, else the list's last. Without a text, only a receipt is a message. */
  private templatesOf(
    event: GuestEvent,
    all = this.storage.read('notificationList') ?? [],
  ): MessageTemplate[] {
    const chosen = CHANNELS.flatMap((channel) => {
      const rows = all.filter((row) => row.eventname === event && row.notificationthrough === channel);
      return rows.find((row) => sameId(row.outletunkid, this.common.getOutletID())) ?? rows.slice(-1);
    });
    return chosen.filter(({ messagebody }) => messagebody || event === 'ONRECEIPTPRINTING');
  }
}
