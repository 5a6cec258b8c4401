import { inject, Injectable } from '@angular/core';
import { accepted, isUnanswered, messageOf, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { escapeHtml } from '../../core/html.ts';
import type { PaymentTypeRecord } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AccountLookupService } from '../../order/api/account-lookup.service.ts';
import type { AccountTransaction, CashieringRow } from '../../order/api/account-records.ts';
import { num } from '../../order/engine/amounts.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { hotelKey } from '../../order/engine/outside/hotel.ts';
import { kindOf } from '../../order/engine/settlement/tenders.ts';
import { HotelRequests } from '../../order/roads/hotel/hotel-requests.ts';
import { Reversals } from '../../order/roads/reversals.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { hotelVoidOf, type TrailRow } from './hotel-trail.ts';

interface VoidedRow {
  id: Id;
  /** The account's name and the amount. */
  name: string;
  /** It was paid in cash, which now goes the other way. */
  cash?: 'back' | 'in';
}

/** A row that the hotel has taken back, while the account may still hold it. */
interface HalfVoid extends VoidedRow {
  companyunkid: Id;
}

declare module '../../core/records/stored-records.ts' {
  interface KeptRecords {
    halfVoids: HalfVoid[];
  }
}

const NOTICE_MS = 4000;

const CASH_CAPTIONS = { back: 'order.lbl_give_cash_back', in: 'accountlookup.lbl_take_cash_back' } as const;

/** Voids rows of an account's ledger, first at the hotel that knows of them. Neither side is left behind unsaid. */
@Injectable({ providedIn: 'root' })
export class LedgerVoids {
  private readonly storage = inject(StorageService);
  private readonly accountService = inject(AccountLookupService);
  private readonly accountCharges = inject(AccountCharges);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly reversals = inject(Reversals);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('CASHERING');
  private readonly common = new Common();

  /** False when nothing was tried here: the hotel holds on to all of the rows. */
  async voidRows(rows: CashieringRow[], account: string): Promise<boolean> {
    const voided: VoidedRow[] = [];
    // One after the other, as each may bring up a question.
    for (const row of rows) {
      if (!(await this.isFree(row))) continue;
      const amount = this.common.toFixDecimal(num(row.Credit) || num(row.Debit));
      const cash = this.isCash(row) ? (num(row.Credit) ? 'back' : 'in') : undefined;
      voided.push({ id: row.foliodetailunkid, name: `${account}, ${amount}`, cash });
      if (this.voidOf(row)) this.note(voided[voided.length - 1]);
    }
    if (!voided.length) return false;
    const done = await this.failures.attempt(() => this.finish(voided));
    if (done) this.zqAlert.showNotification('Record voided !');
    return true;
  }

  /** The hotel has taken a receipt that the account refuses for good. */
  async takeBackReceipt({ comment }: AccountTransaction, name: string): Promise<void> {
    const request = this.voidOf({ Tran_Type: 'PAYMENT', Description: comment });
    if (!request) return;
    const done = await this.loader.during(() => this.send(request)).catch(this.failures.log);
    if (done) this.zqAlert.showNotification(text('accountlookup.lbl_taken_back'), NOTICE_MS, name);
    else this.failures.tell(name, text('accountlookup.lbl_take_back_at_hotel'));
  }

  /** After a start: voids what was left half done, or says that it is. */
  async settle(): Promise<void> {
    const company = this.common.getCompanyunkid();
    for (const half of this.halfVoids) {
      const { id, companyunkid, name } = half;
      if (!sameId(companyunkid, company) || !this.common.orderPrivilege().canVoidSettlement) continue;
      try {
        await this.finish([half]);
      } catch (failure) {
        this.failures.log(failure);
        if (isUnanswered(failure)) return;
        this.forget([id]);
        this.failures.tell(name, text('accountlookup.lbl_check_void'));
      }
    }
  }

  /** Whether the row may be voided here: the hotel has taken it back or never knew of it, or the user says so. */
  private async isFree(row: CashieringRow): Promise<boolean> {
    const request = this.voidOf(row);
    if (!request) return true;
    try {
      await this.loader.during(() => this.send(request));
      return true;
    } catch (failure) {
      const title = text('common.lbl29');
      if (!(failure instanceof Refusal)) {
        const fallback = isUnanswered(failure) ? text('accountlookup.lbl_void_unanswered') : undefined;
        return !!this.failures.report(failure, { title, fallback });
      }
      this.failures.log(failure);
      const message = `<p>${escapeHtml(messageOf(failure))}</p>${text('accountlookup.lbl_void_here_only')}`;
      const question = { title, message, primaryButton: text('accountlookup.lbl_void_here'), danger: true };
      return !!(await unlessDismissed(this.zqAlert.askConfirmation(question)));
    }
  }

  private voidOf(row: TrailRow) {
    return this.accountCharges.isConfigured ? hotelVoidOf(row, this.common.getOutletID()) : undefined;
  }

  /** Once: the hotel would refuse a second void, should ours have failed after it. */
  private async send({ operation, chargeid, request }: NonNullable<ReturnType<typeof hotelVoidOf>>) {
    const entry = hotelKey(chargeid);
    if (this.reversals.isDone(operation, entry)) return true;
    if (!request) throw new Refusal('');
    accepted(await this.hotelRequests.send(request), 200);
    this.reversals.remember(operation, entry);
    return true;
  }

  private async finish(voided: VoidedRow[]): Promise<true> {
    const ids = voided.map(({ id }) => id);
    accepted(await this.accountService.voidTransactions(ids), 'Success');
    this.forget(ids);
    for (const way of ['back', 'in'] as const) {
      const names = voided.filter(({ cash }) => cash === way).map(({ name }) => name);
      if (names.length) this.failures.tell(text(CASH_CAPTIONS[way]), names.join('; '));
    }
    return true;
  }

  /** An order's own payment on account was none. */
  private isCash({ Tran_Type, Master_Name }: CashieringRow): boolean {
    const tenders = Object.values(this.storage.read('APP_paymenttype') ?? {});
    const isIt = (tender: PaymentTypeRecord) =>
      tender.paymentmethod === Master_Name && kindOf(tender) === 'CASH';
    return Tran_Type === 'PAYMENT' && tenders.some(isIt);
  }

  private get halfVoids(): HalfVoid[] {
    return this.storage.read('halfVoids') ?? [];
  }

  private note(half: VoidedRow): void {
    this.forget([half.id]);
    const entry = { ...half, companyunkid: this.common.getCompanyunkid() };
    this.storage.add('halfVoids', [...this.halfVoids, entry]);
  }

  private forget(ids: Id[]): void {
    this.storage.add(
      'halfVoids',
      this.halfVoids.filter((half) => !ids.some((id) => sameId(id, half.id))),
    );
  }
}
