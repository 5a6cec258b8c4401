import { DestroyRef, inject, Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { accepted, isFailure, messageOf, Refusal } from '../../core/api/refusal.ts';
import { SureSending } from '../../core/api/sure-sending.ts';
import { isEndedSession } from '../../core/api/token-interceptor.ts';
import { Common } from '../../core/common.ts';
import { escapeHtml } from '../../core/html.ts';
import { randomUuid } from '../../core/identifiers.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AccountLookupService } from '../../order/api/account-lookup.service.ts';
import type { AccountTransaction, CashieringRow } from '../../order/api/account-records.ts';
import { num } from '../../order/engine/amounts.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';
import type { Unstored } from '../order-actions/unsaved-orders.ts';
import { PaymentJournal } from '../settlement/payment-journal.ts';
import { LedgerVoids } from './ledger-voids.service.ts';

/** A receipt or payment that the back office isn't known to have. */
export interface KeptPayment {
  id: string;
  companyunkid: Id;
  /** The browser tab that looks after it. */
  tab: string;
  /** The account's name. */
  account: string;
  transaction: AccountTransaction;
  /** What the ledger held of its day before it was first sent. */
  before?: Id[];
}

declare module '../../core/records/stored-records.ts' {
  interface KeptRecords {
    keptPayments: KeptPayment[];
  }
}

const NOTICE_MS = 4000;

/**
 * Stores what is received from and paid to accounts. The money has changed hands by then, and the hotel knows: so
 * each payment stays on the device, also through a crash or a logout, until the back office has it.
 */
@Injectable({ providedIn: 'root' })
export class LedgerPayments {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly accountService = inject(AccountLookupService);
  private readonly ledgerVoids = inject(LedgerVoids);
  private readonly journal = inject(PaymentJournal);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('CASHERING');
  private readonly common = new Common();
  /** On the screen, or being sent. */
  private readonly inHand = new Set<string>();
  private settling?: Promise<void>;
  private next?: number;

  /** The account of each payment that was stored in the background. */
  readonly settled = new Subject<Id>();

  /** Milliseconds until those without an answer are sent again. */
  readonly timing = { retry: 30_000 };

  constructor() {
    const network = this.internetService.onNetworkChange().subscribe(() => void this.settle());
    inject(DestroyRef).onDestroy(() => {
      network.unsubscribe();
      clearTimeout(this.next);
    });
  }

  /** Resolves once it is on the disk. `store` must follow. */
  async keep(transaction: AccountTransaction, account: string): Promise<KeptPayment> {
    await claimTab(THIS_TAB);
    const companyunkid = this.common.getCompanyunkid();
    const kept = { id: randomUuid(), companyunkid, tab: THIS_TAB, account, transaction };
    this.inHand.add(kept.id);
    await this.write(kept);
    this.journal.clear();
    return kept;
  }

  /** True once the back office has it. False when it is left for later, or was given up after a refusal. */
  async store(kept: KeptPayment): Promise<boolean> {
    // Earlier ones first: of two equal payments, the ledger couldn't tell which has arrived.
    await this.settle();
    return this.sendNow(kept).finally(() => {
      this.inHand.delete(kept.id);
      this.settleLater();
    });
  }

  /** Sends in the background what is left of earlier attempts. */
  settle(): Promise<void> {
    return (this.settling ??= this.sendWaiting().finally(() => {
      this.settling = undefined;
      this.settleLater();
    }));
  }

  /** Those that the back office doesn't have, also of other users. */
  unsent(outlets?: Id[]): Unstored[] {
    const company = this.common.getCompanyunkid();
    return this.all
      .filter(({ companyunkid, transaction }) => {
        const isMeant = !outlets || outlets.some((id) => sameId(id, transaction.outletunkid));
        return isMeant && sameId(companyunkid, company);
      })
      .map(({ account, transaction }) => ({ name: account, payments: [String(transaction.amount)] }));
  }

  /** Nobody but a cashier of the same company can send them. */
  private get waiting(): KeptPayment[] {
    if (!this.storage.read('islogin') || !this.common.orderPrivilege().canSettleOrder) return [];
    const company = this.common.getCompanyunkid();
    return this.all.filter(({ id, companyunkid }) => sameId(companyunkid, company) && !this.inHand.has(id));
  }

  private get all(): KeptPayment[] {
    return this.storage.get('keptPayments') || [];
  }

  private settleLater(): void {
    clearTimeout(this.next);
    if (this.waiting.length) this.next = window.setTimeout(() => void this.settle(), this.timing.retry);
  }

  private async sendWaiting(): Promise<void> {
    for (const { id, tab } of this.waiting) {
      if (!this.internetService.online || !(await claimTab(tab))) continue;
      // As it is now: the user may have dealt with it meanwhile.
      const kept = this.waiting.find((one) => one.id === id);
      if (kept) await this.sendQuietly(kept);
    }
  }

  private async sendQuietly(kept: KeptPayment): Promise<void> {
    this.inHand.add(kept.id);
    try {
      const isStored = await this.send(kept).catch((failure: unknown) =>
        failure instanceof Refusal ? this.offerAgain(kept, failure) : this.failures.log(failure),
      );
      if (!isStored) return;
      this.zqAlert.showNotification(text('accountlookup.lbl_payment_saved'), NOTICE_MS, nameOf(kept));
      this.settled.next(kept.transaction.contractunkid);
    } finally {
      this.inHand.delete(kept.id);
    }
  }

  private sendNow(kept: KeptPayment): Promise<boolean> {
    return this.loader
      .during(() => this.send(kept))
      .catch((failure: unknown) => this.offerAgain(kept, failure));
  }

  private async offerAgain(kept: KeptPayment, failure: unknown): Promise<boolean> {
    return (await this.askToRetry(kept, failure)) && this.sendNow(kept);
  }

  /** False for a record that the back office had before. */
  private async send(kept: KeptPayment): Promise<boolean> {
    const sending = new SureSending<KeptPayment, boolean>(
      (payment) => this.request(payment),
      (payment) => this.hasArrived(payment),
      kept.before && kept,
    );
    const isStored = await sending.send(kept);
    this.forget(kept);
    return isStored;
  }

  private async request(kept: KeptPayment): Promise<boolean> {
    kept.before ??= (await this.ledgerOf(kept)).map(({ foliodetailunkid }) => foliodetailunkid);
    await this.write(kept);
    const reply = await this.accountService.addTransaction(kept.transaction);
    if (reply?.status !== 'Duplicate') return !!accepted(reply, 'Success');
    // It may be the very one, whose first answer was lost.
    if (await this.hasArrived(kept)) return true;
    this.zqAlert.showNotification('Dublicate record found...');
    return false;
  }

  private async hasArrived(kept: KeptPayment): Promise<boolean> {
    const { before, transaction } = kept;
    if (!before) return false;
    const isNew = ({ foliodetailunkid }: CashieringRow) => !before.some((id) => sameId(id, foliodetailunkid));
    return (await this.ledgerOf(kept)).some((row) => isNew(row) && isRowOf(row, transaction));
  }

  private async ledgerOf({ transaction }: KeptPayment): Promise<CashieringRow[]> {
    const { setdate, contractunkid: accounttype } = transaction;
    const day = { startDate: setdate, toDate: setdate };
    const filter = { ...day, accounttype, format: 'Y-m-d', orderby: '' } as const;
    const reply = await this.accountService.getChasheringData(filter);
    if (!Array.isArray(reply?.data)) throw new Refusal(messageOf(reply), reply);
    return reply.data;
  }

  private async askToRetry(kept: KeptPayment, failure: unknown): Promise<boolean> {
    if (!isFailure(failure)) throw failure;
    this.failures.log(failure);
    // The next login sends it.
    if (isEndedSession(failure)) return false;
    const isRefused = failure instanceof Refusal;
    const reason = isRefused ? failure.message : text('accountlookup.lbl_payment_kept');
    const answer = await unlessDismissed(
      this.zqAlert.askConfirmation({
        title: 'Error',
        message: escapeHtml(`${nameOf(kept)}: ${text('accountlookup.lbl_payment_not_saved')} ${reason}`),
        primaryButton: 'Retry',
        ...(!isRefused && { cancelButton: text('front_common.lbl_later') }),
      }),
    );
    if (answer === false && isRefused) {
      this.forget(kept);
      await this.ledgerVoids.takeBackReceipt(kept.transaction, nameOf(kept));
    }
    return !!answer;
  }

  private async write(kept: KeptPayment): Promise<void> {
    const others = this.all.filter(({ id }) => id !== kept.id);
    // A full store must not keep anybody from paying.
    this.failures.onlyLog(() => this.storage.add('keptPayments', [...others, kept]));
    await this.storage.flush();
  }

  private forget({ id }: KeptPayment): void {
    this.storage.add(
      'keptPayments',
      this.all.filter((kept) => kept.id !== id),
    );
  }
}

const nameOf = ({ account, transaction }: KeptPayment) => `${account}, ${transaction.amount}`;

/** The remark, and the hotel's request id where it was told. */
const remarkOf = (description: string | null | undefined) =>
  (description ?? '').split('|', 2).join('|').trim();

function isRowOf(row: CashieringRow, { crdb, baseamount, comment }: AccountTransaction): boolean {
  const amount = num(crdb === '0' ? row.Credit : row.Debit);
  return (
    row.Tran_Type === 'PAYMENT' &&
    Math.abs(amount - num(baseamount)) < 0.01 &&
    remarkOf(row.Description) === remarkOf(comment)
  );
}
