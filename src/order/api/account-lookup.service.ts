/*
 * Sends the requests for city-ledger accounts, their transactions and the payment types. The two
 * filtered lists share `list`, which tells the user about an expired session before it throws; the
 * payment lists, new transactions and template ids pass through `inSession` instead. Other answers
 * are handed back, so callers must read them for success.
 */
import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { inSession, Refusal, SESSION_EXPIRED } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { type ComboRow, isNoSession, type Reply } from '../../core/api/server-reply.ts';
import type { Id, Numeric } from '../../core/records/values.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import type {
  AccountTransaction,
  CashieringFilter,
  CashieringRow,
  CityLedgerAccount,
} from './account-records.ts';

/** The city-ledger accounts. Replies come whatever they say; an expired login is a `Refusal`. */
@Injectable({ providedIn: 'root' })
export class AccountLookupService {
  private readonly API = inject(ApiService);
  private readonly zqAlert = inject(AlertService);

  getList(filter: {
    startdate: string;
    format: 'Y-m-d';
  }): Reply<CityLedgerAccount[] | undefined, { cnt?: Numeric }> {
    return this.list('accountlookup/list', filter);
  }

  /** An account's transactions between two dates, and its balance. */
  getChasheringData(filter: CashieringFilter): Reply<CashieringRow[] | undefined, { balance?: Numeric }> {
    return this.list('cashiering/list', filter);
  }

  getCityLedgerList(): Promise<ComboRow[]> {
    return this.API.getCombo('account');
  }

  /** Done when it says "Success". */
  voidTransactions(ids: readonly Id[]): Reply {
    // Several transactions go in one request: the ids 4 and 7 are sent as "4_7".
    return this.API.doPost(tunnel('cashiering/voidAll', { foliodetailunkid: ids.join('_') }));
  }

  /** Answered "Success", or "Duplicate" for a record that the back office holds already. */
  async addTransaction(transaction: AccountTransaction): Reply {
    return inSession(await this.API.doPost(tunnel('cashiering/addpayment', transaction)));
  }

  async getPaymentMaster(): Promise<{ mastertypeunkid: Id; mastertype_name: string }[]> {
    return rowsOf(await this.API.doGetCombo({ url: 'cashiering/masterlist' }));
  }

  async getPaymentsByMaster(mastertypeunkid: Id): Promise<{ masterunkid: Id; master_name: string }[]> {
    return rowsOf(await this.API.doGet({ url: 'cashiering/submasterlist', data: { mastertypeunkid } }));
  }

  async gettemplateunkid(
    keyname: 'receivable_template' | 'payable_template',
  ): Reply<unknown, { templateunkid?: Id }> {
    return inSession(await this.API.doPost(tunnel('cashiering/gettemplateunkid', { keyname })));
  }

  private async list<Rows, Extra>(url: string, data: object): Reply<Rows, Extra> {
    const reply = await this.API.doGet<Rows, Extra>({ url, data });
    // Only a lost session is dealt with here; a reply that reports another failure is returned as
    // it is.
    if (!isNoSession(reply)) return reply;
    // Not awaited, so the caller gets the exception without waiting for the alert.
    void this.zqAlert.showAlertMessage('Warning', SESSION_EXPIRED);
    throw new Refusal(SESSION_EXPIRED, reply);
  }
}

/**
 * Gives an empty list when the reply has no rows, so callers can loop over the result without a
 * test.
 */
const rowsOf = <Row>(reply: { data?: Row[] } | null): Row[] => inSession(reply)?.data ?? [];
