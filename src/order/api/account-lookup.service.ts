import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isNoSession, type Reply } from '../../core/api/server-reply.ts';
import type { Numeric } from '../../core/records/values.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';

export interface CashieringFilter {
  toDate: string;
  startDate: string;
  /** The account's id. */
  accounttype: string;
  format: 'Y-m-d';
  orderby: string;
}

/** The city-ledger accounts. */
@Injectable({ providedIn: 'root' })
export class AccountLookupService {
  private readonly API = inject(ApiService);
  private readonly zqAlert = inject(AlertService);

  /** An account's transactions between two dates, and its balance. */
  async getChasheringData(filter: CashieringFilter): Reply<unknown[], { balance?: Numeric }> {
    const reply = await this.API.doGet<unknown[], { balance?: Numeric }>({
      url: 'cashiering/list',
      data: filter,
    });
    if (!isNoSession(reply)) return reply;
    void this.zqAlert.showAlertMessage('Warning', 'Session Expired');
    throw { status: 'error', message: 'Session Expired' };
  }
}
