import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { accepted } from '../../core/api/refusal.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { PropertyFilterPipe } from '../../core/pipes/list.pipes.ts';
import { type TextKey, TextPipe } from '../../core/texts/text.ts';
import { AccountLookupService } from '../../order/api/account-lookup.service.ts';
import type { CityLedgerAccount } from '../../order/api/account-records.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { Failures } from '../../ui/failures.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { type Page, PagedList } from '../../ui/lists/paged-list.ts';
import { RowWindowDirective } from '../../ui/lists/row-window.directive.ts';

const COLUMNS: [field: keyof CityLedgerAccount, header: TextKey, onPhone?: 'away'][] = [
  ['city', 'accountlookup.lbl_city'],
  ['country', 'accountlookup.lbl_country', 'away'],
  ['mobile', 'accountlookup.lbl_mobile'],
  ['email', 'accountlookup.lbl_email', 'away'],
];
const SEARCHED = ['name', ...COLUMNS.map(([field]) => field), 'openingbal'];

/** The city-ledger accounts with their balances. */
@Component({
  selector: 'page-account-lookup',
  imports: [
    CurrencyDecimalPipe,
    FooterComponent,
    HeaderComponent,
    IconDirective,
    ListStateComponent,
    RowWindowDirective,
    SearchFieldComponent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './account-lookup.page.html',
  styleUrl: './account-lookup.page.css',
})
export class AccountLookupPage implements OnInit {
  private readonly accountService = inject(AccountLookupService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly nav = inject(NavigatorService);
  private readonly propFilter = inject(PropertyFilterPipe);

  protected readonly columns = COLUMNS;
  protected readonly list = new PagedList({
    filter: { startdate: DateTimeUtil.ledgerDay(), format: 'Y-m-d' as const },
    pageSize: Infinity,
    read: () => this.LoadAccountLookupList(),
    onFailure: new Failures('ACCOUNTLOOKUP').log,
  });
  protected found: CityLedgerAccount[] = [];

  private accounts: CityLedgerAccount[] = [];
  private searchText = '';

  ngOnInit(): void {
    void this.list.load();
  }

  protected search(searchText: string): void {
    this.searchText = searchText;
    const filter = Object.fromEntries(SEARCHED.map((field) => [field, searchText]));
    this.found = searchText ? this.propFilter.transform(this.accounts, filter) : this.accounts;
  }

  protected openCasheringPage(data: CityLedgerAccount): Promise<void> {
    return this.nav.setRoot('CashieringPage', { data });
  }

  private async LoadAccountLookupList(): Promise<Page<CityLedgerAccount>> {
    if (!this.internetService.checkOnline()) throw undefined;
    const reply = await this.accountService.getList(this.list.filter);
    this.accounts = reply?.data ?? accepted(reply).data ?? [];
    this.search(this.searchText);
    return { rows: this.accounts, total: Number(reply.cnt ?? 0) };
  }
}
