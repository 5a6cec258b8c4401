/*
 * Shows the ledger rows of one account over a period and keeps track of which are ticked. A reload
 * starts in `loadTransactions`, which empties the page and starts `list`; its `read` fetches the
 * rows and hands them to `show`. `show` replaces rows, balance and ticks together, so they belong
 * to the same answer. Choosing another account, a settled payment and a successful action all lead
 * back to `loadTransactions`. Hiding or showing void rows only filters what is already loaded.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { messageOf, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { CurrencyDecimalPipe, longestAmount } from '../../core/pipes/decimal.pipes.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Numeric, sameId } from '../../core/records/values.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { AccountLookupService } from '../../order/api/account-lookup.service.ts';
import type { CashieringFilter, CashieringRow, CityLedgerAccount } from '../../order/api/account-records.ts';
import { commentOf } from '../../services/accounts/hotel-trail.ts';
import { LedgerPayments } from '../../services/accounts/ledger-payments.service.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { Failures } from '../../ui/failures.ts';
import { DateFieldComponent } from '../../ui/fields/date-field.component.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { FormPickComponent } from '../../ui/fields/form-pick.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { type Page, PagedList } from '../../ui/lists/paged-list.ts';
import { RowWindowDirective } from '../../ui/lists/row-window.directive.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { isLiveRow, isSelectable, isVoidRow } from './cashiering.rules.ts';
import { type LedgerAccountChoice, LedgerActions } from './ledger-actions.service.ts';

/**
 * Each pair is a field of the row and the key of its heading. `satisfies` checks both against
 * their types, while `as const` keeps the exact names.
 */
const COLUMNS = [
  ['Folio_No', 'common_report.lbl13'],
  ['Order_No', 'common_report.lbl14'],
  ['Outlet', 'common_report.lbl3'],
  ['Master_Name', 'common_report.lbl42'],
] as const satisfies [keyof CashieringRow, TextKey][];

/** The ledger of one city-ledger account. */
@Component({
  selector: 'page-cashering',
  imports: [
    CurrencyDecimalPipe,
    DateFieldComponent,
    FormCheckComponent,
    FormPickComponent,
    HeaderComponent,
    IconDirective,
    ListStateComponent,
    RowWindowDirective,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './cashiering.page.html',
  styleUrl: './cashiering.page.css',
})
export class CashieringPage implements OnInit {
  /**
   * To be set before `ngOnInit`, which takes the account from it.
   */
  data!: CityLedgerAccount;

  protected readonly actions = inject(LedgerActions);
  private readonly internetService = inject(NetworkStatusService);
  private readonly storage = inject(StorageService);
  private readonly accountService = inject(AccountLookupService);
  private readonly modalCtrl = inject(ModalService);
  private readonly nav = inject(NavigatorService);
  private readonly failures = new Failures('CASHERING');

  protected readonly rights = new Common().orderPrivilege();
  /**
   * This and `workingDay` are fixed when the page is created. `resetObj` compares them as text, so
   * `dateText` has to give a form that sorts by date.
   */
  private readonly today = dateText(new Date());
  private readonly workingDay = dateText(DateTimeUtil.getWorkingDateTime());
  /** After an early day close, charges and receipts carry tomorrow's date. */
  protected readonly maxDate = DateTimeUtil.ledgerDay();
  protected readonly columns = COLUMNS;
  protected readonly commentOf = commentOf;
  protected readonly isSelectable = isSelectable;
  protected readonly isVoidRow = isVoidRow;
  /**
   * The endless page size puts the whole period into one page. `show` relies on that: it takes
   * each answer as all the rows there are.
   */
  protected readonly list = new PagedList<CashieringRow, CashieringFilter>({
    filter: { toDate: '', startDate: '', accounttype: '', format: 'Y-m-d', orderby: '' },
    pageSize: Infinity,
    read: (filter) => this.read(filter),
    onFailure: this.failures.log,
  });
  protected account!: LedgerAccountChoice;
  protected startDate = '';
  protected toDate = '';
  protected hidevoid = true;
  /**
   * Undefined while the rows are being read and after a failed read; 0 when an answer came without
   * a balance.
   */
  protected balance?: Numeric;
  protected shown: CashieringRow[] = [];
  protected longestEntry = 0;
  protected longestBalance = 0;
  protected selectable: CashieringRow[] = [];
  /**
   * Holds the row objects themselves, so it has to be emptied whenever the rows are replaced by
   * newly read ones.
   */
  protected ticked = new Set<CashieringRow>();

  private transactions: CashieringRow[] = [];

  /** In the order of the list. */
  protected get selected(): CashieringRow[] {
    // A Set gives its rows in the order of ticking. With the third row ticked before the first,
    // this still gives the first, then the third.
    return this.selectable.filter((row) => this.ticked.has(row));
  }

  protected get canPrint(): boolean {
    // The size is tested first, so `[0]` is never read from an empty set.
    return this.ticked.size === 1 && [...this.ticked][0].Tran_Type === 'PAYMENT';
  }

  constructor() {
    // `takeUntilDestroyed` without an argument works only in an injection context, hence the
    // constructor. Payments settled for another account cause no reload here.
    inject(LedgerPayments)
      .settled.pipe(takeUntilDestroyed())
      .subscribe((account) => sameId(account, this.account.id) && this.loadTransactions());
  }

  ngOnInit(): void {
    const { contractunkid: id, name: value, account_code } = this.data;
    this.account = { id, value, account_code };
    this.resetObj();
  }

  /**
   * Also does the first read, so `account` must be set before it is called.
   */
  protected resetObj(): void {
    // After midnight, and until the day is closed, they carry yesterday's.
    this.startDate = this.workingDay < this.today ? this.workingDay : this.today;
    this.toDate = this.maxDate;
    this.loadTransactions();
  }

  protected loadTransactions(): void {
    // Emptied before the request, so no row or tick of the previous account or period can be acted
    // on while the new rows are on their way.
    this.show([], undefined);
    const { startDate, toDate, account } = this;
    void this.list.load({ toDate, startDate, accounttype: account.id });
  }

  protected changeStartDate(day: string): void {
    this.startDate = day;
    // Moves the end along, so a later start does not turn the period round. With 3 to 10 May, a
    // start of 12 May gives 12 to 12 May, and a start of 5 May leaves the end at the 10th. Nothing
    // is read yet.
    if (day > this.toDate) this.toDate = day;
  }

  /** The list follows at once: money must never be entered over another account's rows. */
  protected async showAccountList(): Promise<void> {
    if (!this.internetService.checkOnline()) return;
    // Whatever went wrong with the request is replaced by a refusal without a text before
    // `attempt` gets it.
    const rows = await this.failures.attempt(() =>
      this.accountService.getCityLedgerList().catch(() => Promise.reject(new Refusal(''))),
    );
    if (!rows) return;
    // Entries without an id cannot be chosen, so they are left out. The account on show comes up
    // checked.
    const data = rows
      .filter(({ id }) => id)
      .map(({ id, name }) => ({ id, value: name, checked: sameId(id, this.account.id) }));
    const picked = await unlessDismissed(
      this.modalCtrl.pickOne({ title: text('payment.lbl_select_account'), data }),
    );
    if (!picked) return;
    // The code is taken from the stored ledger accounts. It stays undefined when nothing is stored
    // or no account there has this id.
    const known = this.storage
      .read('APP_cityleger')
      ?.find(({ cfaccountunkid }) => sameId(cfaccountunkid, picked.id));
    this.account = { id: picked.id, value: picked.value, account_code: known?.account_code };
    this.loadTransactions();
  }

  /** On a phone, the order's number and the amount say that it was put on the account. */
  protected isSaid(column: keyof CashieringRow, row: CashieringRow): boolean {
    return !!row.Folio_No && (column === 'Order_No' || column === 'Master_Name');
  }

  protected selectRecord(row: CashieringRow, isTicked: boolean): void {
    if (isTicked) this.ticked.add(row);
    else this.ticked.delete(row);
  }

  protected selectAllRecords(isTicked: boolean): void {
    // `selectable` holds live rows only, so void rows are never ticked, whether they are on show
    // or not.
    this.ticked = new Set(isTicked ? this.selectable : []);
  }

  protected toggleTransaction(): void {
    this.hidevoid = !this.hidevoid;
    this.filterRows();
  }

  /**
   * Takes an action already under way. When it gives false, the rows and the ticks stay as they
   * are, so the user can try again with the same selection.
   */
  protected async reloadAfter(action: Promise<boolean>): Promise<void> {
    if (await action) this.loadTransactions();
  }

  protected backToAccounts(): Promise<void> {
    return this.nav.setRoot('AccountLookupPage');
  }

  private async read(filter: CashieringFilter): Promise<Page<CashieringRow>> {
    // Ends the read as failed without a message of its own.
    if (!this.internetService.checkOnline()) throw undefined;
    const reply = await this.accountService.getChasheringData(filter);
    const rows = reply?.data;
    // An answer without a list of rows is treated as a refusal, with the message found in it and
    // the answer itself attached.
    if (!Array.isArray(rows)) throw new Refusal(messageOf(reply), reply);
    // Compared by identity: when the list has moved on to another filter, say because the account
    // was switched meanwhile, the late answer must not be put under the new account.
    if (filter === this.list.filter) this.show(rows, reply.balance ?? 0);
    return { rows };
  }

  /**
   * Called with no rows and no balance to empty the page, and with an answer to fill it.
   */
  private show(transactions: CashieringRow[], balance: Numeric | undefined): void {
    this.transactions = transactions;
    this.balance = balance;
    this.selectable = transactions.filter(isSelectable);
    // Measured over all rows, void ones included, so `toggleTransaction` need not measure again.
    this.longestEntry = longestAmount(transactions.flatMap(({ Credit, Debit }) => [Credit, Debit]));
    this.longestBalance = longestAmount(transactions.map(({ Balance }) => Balance));
    this.ticked.clear();
    this.filterRows();
  }

  private filterRows(): void {
    // A row whose `isvoid` is neither 0 nor 1 is in neither group and is never shown.
    this.shown = this.transactions.filter((row) => isLiveRow(row) || (!this.hidevoid && isVoidRow(row)));
  }
}
