/*
 * Holds the filter form of the chosen report and loads the rows of the pick lists that its fields
 * offer. `build` makes a new form for a report, applies the presets and then starts the loads that
 * depend on the form's values; `follow` repeats just the loads that a changed field touches.
 * `loadLists` fetches what doesn't depend on a report, so its answers may come before or after a
 * `build`. Both sides meet in `lists.rows`, where the payment lists on offer are cut from two full
 * lists that stay untouched.
 */
import { inject } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { ReportDefinition } from '../../services/reports/report-records.ts';
import { reportText } from '../../services/reports/report-run.ts';
import { ReportService } from '../../services/reports/report.service.ts';
import { idsOf } from '../../services/reports/request-rules.ts';
import { Failures } from '../../ui/failures.ts';
import { FilterForm } from '../shared/report-filters/filter-form.ts';
import { DEFAULT_RATE, OptionLists } from '../shared/report-filters/option-lists.ts';
import type { ComboList } from '../shared/report-filters/option-sources.ts';
import { applyPresets, followChoice } from './filter-presets.ts';

/** The lists that are the same for every report and every choice. */
// prettier-ignore
const PLAIN_LISTS: ComboList[] = [
  'users', 'terminals', 'menuItemCategories', 'menuItemSubCategories', 'ordertypearray', 'taxList', 'taxGroups', 'vendorList',
  'invCategories', 'invItems', 'masterPayments', 'auditPaymentMethod', 'currencies', 'menuprice',
];
/** By the field that offers it. */
// prettier-ignore
const OUTLET_LISTS: Record<string, ComboList> = {
  businessSource: 'businesssource', sessions: 'sessions', floor: 'floors', driver: 'driver', storageAreas: 'storageAreas',
};
/**
 * A change in one of these makes the dishes on offer out of date, so `follow` loads them again.
 */
const MENU_FILTERS = ['menuItemCategories', 'menuItemSubCategories', 'menuSubGroups'];
/** These reports are about two payment types only. */
const NARROW_REPORTS = ['329', '330'];
const NARROW_TYPES = ['4', '5'];

/** The chosen report's filters, with pick lists that follow what is chosen in them. Made where `inject` works. */
export class ReportForm {
  readonly lists = new OptionLists();
  /**
   * Replaced by each `build`, so a reference taken earlier shows the values of the report before.
   */
  form = new FilterForm([]);

  private readonly reportService = inject(ReportService);
  private readonly storage = inject(StorageService);
  private readonly failures = new Failures('REPORT');
  private readonly common = new Common();
  private readonly allPayments = { id: '0', value: text('common_report.lbl_slectpayment') };
  private reportId = '';

  loadLists(): void {
    for (const list of PLAIN_LISTS) void this.lists.load(list);
    void this.lists.load('discounts', { include_sysdefined: '1' });
    // Both full lists are needed before anything can be cut from them. `build` calls
    // `offerPayments` too, because a report may be chosen before or after they arrive.
    void Promise.all([this.lists.load('allpaymentdata'), this.lists.load('allPaymentTypes')]).then(() =>
      this.offerPayments(),
    );
    this.getYear().catch(this.failures.log);
  }

  build({ privilege, mandatory_filter, filter, outletType = '' }: ReportDefinition): void {
    // The row is spread first, so that the translated label and value replace its own; a row that
    // names no text key keeps what it has.
    const filters = this.reportService.getCommonFilter(mandatory_filter, filter).map((row) => ({
      ...row,
      display: true,
      label: row.languagelabel ? reportText(row.languagelabel) : row.label,
      value: row.valuelabel ? reportText(row.valuelabel) : row.value,
    }));
    // Set before `offerPayments` below, which decides by this id whether the payment types are
    // narrowed.
    this.reportId = privilege;
    const now = DateTimeUtil.reportDay();
    this.form = new FilterForm(filters, now);
    // The presets go in before the loads below, because these read outlet and account type from
    // the form.
    applyPresets(this.form, privilege, {
      now,
      outlet: this.lists.currentOutlet,
      lists: this.lists.rows,
      allPayments: this.allPayments,
      defaultRate: DEFAULT_RATE,
      hidesAbsorbed: isOn(this.common.getOutletConfig('other')?.exclude_voided_by_splitormerge),
    });
    this.lists.getOutletList(outletType);
    this.followOutlet();
    this.offerPayments();
    this.getAccount();
    void this.lists.getShift(this.form);
  }

  /** After the user has changed that field. */
  follow(field: string): void {
    // Comes before the reloads, since they read the form's values as this call leaves them.
    followChoice(this.form, this.reportId, field, this.lists.rows);
    if (field === 'outlet' || field === 'outlets') this.followOutlet();
    if (MENU_FILTERS.includes(field)) this.getMenuItem();
    if (field === 'accountType') this.getAccount();
    if (field === 'user' || field === 'date') {
      // The chosen shift belongs to the former user or date, so it is dropped before the new
      // shifts are loaded.
      this.form.set({ shifts: '' });
      void this.lists.getShift(this.form);
    }
    if (field === 'paymentType') {
      // When the type is emptied, the methods go back to the single entry that stands for all
      // payments.
      if (!this.ids(field)) this.form.set({ paymentMethods: [this.allPayments] });
      this.offerPayments();
    }
  }

  private ids(field: string): string {
    return idsOf(this.form.values, field);
  }

  private get outletunkid(): string {
    // An empty choice falls through to the next source: first the one outlet, then the several,
    // then the current outlet. The result may be a list with commas.
    return this.ids('outlet') || this.ids('outlets') || this.common.getOutletID();
  }

  /** Of the chosen outlets, each once. */
  private get menuunkid(): string {
    const outlets = this.storage.read('APP_outlet') ?? [];
    // An outlet that isn't stored, or has no menu, adds nothing. With outlets "3,5,8", where 3 and
    // 5 share menu 2 and 8 has none, the result is "2".
    const menus = this.outletunkid
      .split(',')
      .map((id) => outlets.find((row) => sameId(row.outletunkid, id))?.menuunkid);
    return [...new Set(menus.filter(Boolean))].join(',');
  }

  private followOutlet(): void {
    const { outletunkid, menuunkid } = this;
    // Lists whose field the report doesn't have are not requested.
    for (const [field, list] of Object.entries(OUTLET_LISTS))
      if (this.form.has(field)) void this.lists.load(list, { outletunkid });
    if (this.form.has('menuSubGroups')) void this.lists.load('menuSubGroups', { menuunkid });
    this.getMenuItem();
  }

  private getMenuItem(): void {
    if (!this.form.has('menuItem')) return;
    // The chosen dish may be missing from the new list, so it is cleared before the load.
    this.form.set({ menuItem: '' });
    void this.lists.load('menuItems', {
      outletunkid: this.outletunkid,
      categoryunkid: this.ids('menuItemCategories'),
      subcategoryunkid: this.ids('menuItemSubCategories'),
      menuunkid: this.form.has('menuSubGroups') ? this.menuunkid : '',
      menusubgroupunkid: this.ids('menuSubGroups'),
    });
  }

  /** With neither kind named, both are meant. */
  private getAccount(): void {
    if (!this.form.has('accounts') && !this.form.has('account')) return;
    // Account type "2" sends cityledger 0 and supplier 1; with no type chosen both are sent as 0.
    const [cityledger, supplier] = ['1', '2'].map((type) => (this.ids('accountType') === type ? '1' : '0'));
    void this.lists.load('accounts', { cityledger, supplier });
  }

  private offerPayments(): void {
    const { rows } = this.lists;
    const narrow = NARROW_REPORTS.includes(this.reportId) ? NARROW_TYPES : undefined;
    // A chosen type wins over the narrowing. In report 329 the methods of types 4 and 5 are
    // offered, and after choosing 4 those of type 4 alone.
    const types = this.ids('paymentType') ? [this.ids('paymentType')] : narrow;
    // Cut from the full list each time, so that leaving a narrow report brings the other types
    // back. Rows without an id stay in every case, and before the full list has arrived the result
    // is undefined.
    rows['paymentTypes'] = rows['allPaymentTypes']?.filter(
      ({ id }) => !id || (narrow?.includes(String(id)) ?? true),
    );
    rows['paymentMethods'] = rows['allpaymentdata']?.filter(
      ({ type }) => types?.includes(String(type)) ?? true,
    );
  }

  private async getYear(): Promise<void> {
    const first = await this.reportService.getcompanycreatedyear();
    // Both ends count: a first year of 2021 seen in 2024 gives a length of 4, the years 2021 to
    // 2024.
    const length = new Date().getFullYear() - first + 1;
    this.lists.rows['year'] = Array.from({ length }, (_, at) => ({
      id: first + at,
      value: String(first + at),
    }));
  }
}
