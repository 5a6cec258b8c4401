import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { inSession, SESSION_EXPIRED } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { isNoSession, type Reply } from '../../core/api/server-reply.ts';
import { SureSending } from '../../core/api/sure-sending.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { asSought } from '../../core/phone-number.ts';
import type { Id, Numeric } from '../../core/records/values.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import {
  type Country,
  type GuestDetail,
  type GuestListRow,
  type GuestRecord,
  guestRecord,
} from './guest-record.ts';

export const GUEST_PAGE_SIZE = 30;

/**
 * The company's guests, who are kept in the back office alone. Replies are passed on as they come.
 * Without a network each call says so and rejects with null.
 */
@Injectable({ providedIn: 'root' })
export class GuestDatabaseService {
  private readonly API = inject(ApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly internetService = inject(NetworkStatusService);

  getNewData(): GuestRecord {
    return guestRecord();
  }

  /** `pageno` is the position of the first row wanted, counted from 1. */
  async getList(
    addinactive: boolean,
    pageno: number,
    searchtext: string,
  ): Reply<GuestListRow[] | undefined, { cnt?: Numeric }> {
    this.requireNetwork();
    const data = { addinactive, pageno, pagesize: GUEST_PAGE_SIZE, searchtext: asSought(searchtext) };
    const reply = await this.API.doGet<GuestListRow[]>({ url: 'customerlookup/list', data });
    if (isNoSession(reply)) void this.zqAlert.showAlertMessage('Warning', SESSION_EXPIRED);
    return inSession(reply);
  }

  async getGuestDetail(guestunkid: Id): Reply<unknown, GuestDetail> {
    this.requireNetwork();
    return this.API.doGet({ url: 'customerlookup/getguestdetail', data: { guestunkid } });
  }

  changeStatus(row: GuestListRow, guestunkid: Id, status: '0' | '1'): Reply {
    return this.post('customerlookup/changests', { auditdata: JSON.stringify(row), guestunkid, status });
  }

  /** The attempts to add one guest. `result` is "Duplicate" for one who is there already. */
  newGuest(): SureSending<GuestRecord, { result?: string }> {
    return new SureSending<GuestRecord, { result?: string }>(
      (guest) => this.post<{ result?: string }>('customerlookup/add', guest),
      async (sent) => {
        const { data } = await this.getList(true, 1, sent.mobile || sent.email || sent.name);
        const fields = ['name', 'mobile', 'email', 'phone', 'city'] as const;
        const isSent = (row: GuestListRow) =>
          fields.every((field) => (row[field] || '') === (sent[field] || ''));
        return !!data?.some(isSent) && { result: 'Success' };
      },
    );
  }

  updateGuest(guest: GuestRecord & { auditdata: string }): Reply {
    return this.post('customerlookup/edit', guest);
  }

  async getCountryList(): Reply<Country[]> {
    this.requireNetwork();
    return this.API.doPost({ url: 'customerlookup/countrylist', data: '' });
  }

  private async post<Extra>(url: string, request: object): Reply<unknown, Extra> {
    this.requireNetwork();
    return this.API.doPost(tunnel(url, request));
  }

  private requireNetwork(): void {
    if (!this.internetService.checkOnline()) throw null;
  }
}
