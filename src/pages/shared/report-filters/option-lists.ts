import { inject } from '@angular/core';
import { ApiService } from '../../../core/api/api.service.ts';
import type { ComboRow } from '../../../core/api/server-reply.ts';
import type { ChoiceRow } from '../../../core/choice-row.ts';
import { Common } from '../../../core/common.ts';
import { dateText } from '../../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { type Numeric, sameId } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { chosen, idsOf } from '../../../services/reports/request-rules.ts';
import type { FilterForm } from './filter-form.ts';
import { COMBO_LISTS, type ComboList, FIXED_LISTS, MONTHS } from './option-sources.ts';

/** `type` is a payment method's. */
export type OptionRow = ChoiceRow & { type?: Numeric };
type SentRow = ComboRow & Partial<Record<'company' | 'value' | 'shiftno' | 'type', string>>;

const SELECT_ROW = { id: '', value: '--Select--' };
export const DEFAULT_RATE = { id: '0', value: 'Default' };

function optionOf(list: ComboList, { id, name, company, value, shiftno, type }: SentRow): OptionRow {
  if (id === '') return { id, value: name };
  if (list === 'vendorList') return { id, value: company ?? '', data: name };
  if (list === 'shifts') return { id, value: `${shiftno} - ${name}` };
  return { id, type, value: list === 'auditTrailOperation' ? (value ?? '') : name };
}

/** The pick lists of a page's filters, by name. Made where `inject` works. */
export class OptionLists {
  /** A list is replaced, never changed in place. Until it has come, there is none. */
  readonly rows: Partial<Record<string, OptionRow[]>> = { month: MONTHS };

  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly common = new Common();
  /** The latest request for each list. */
  private readonly replies = new Map<string, Promise<unknown>>();

  constructor() {
    for (const [list, rows] of Object.entries(FIXED_LISTS))
      this.rows[list] = rows.map(([id, key]) => ({ id, value: text(key) }));
    const accounts = this.storage.read('APP_NoChargeAccounts') ?? [];
    this.rows['noChargeAccount'] = [
      SELECT_ROW,
      ...accounts.map((row) => ({ id: row.cfaccountunkid, value: row.business_name })),
    ];
  }

  get currentOutlet(): ChoiceRow {
    return { id: this.common.getOutletID(), value: this.common.getFromTerminalConfig('outletname') ?? '' };
  }

  /** All of them, unless their `types` are named with commas. */
  getOutletList(types?: string): void {
    const outlets = (this.storage.read('APP_outlet') ?? []).filter(
      (row) => types?.split(',').includes(row.outlettype) ?? true,
    );
    this.rows['outlets'] = this.rows['toOutlets'] = [
      SELECT_ROW,
      ...outlets.map((row) => ({ id: row.outletunkid, value: row.outlet_name })),
    ];
  }

  /** Waits for a list that is on its way. */
  async rowsOf(list: string): Promise<OptionRow[]> {
    await this.replies.get(list);
    return this.rows[list] ?? [];
  }

  /** A failure leaves the list as it was, and so does the reply to an earlier request. */
  async load(list: ComboList, params?: object): Promise<void> {
    const [name, isRates] = [COMBO_LISTS[list], list === 'menuprice'];
    const request = params ? this.API.getCombo2(name, params) : this.API.getCombo(name, !isRates);
    const reply = request.catch(() => undefined);
    this.replies.set(list, reply);
    const sent = await reply;
    if (this.replies.get(list) !== reply) return;
    if (!sent) return void (this.rows[list] ??= []);
    const seen = new Set<string>();
    const rows = sent.filter(({ id }) => !seen.has(id) && seen.add(id)).map((row) => optionOf(list, row));
    this.rows[list] = isRates ? [DEFAULT_RATE, ...rows] : rows;
  }

  /** For the form's day and user. Shifts that were chosen and are no longer offered leave the form. */
  async getShift(form: FilterForm): Promise<void> {
    if (!form.has('shifts')) return;
    const date = form.values['date'] || dateText(DateTimeUtil.getWorkingDateTime());
    await this.load('shifts', { date, userunkid: idsOf(form.values, 'user'), format: 'Y-m-d' });
    const offered = this.rows['shifts'] ?? [];
    form.set({
      shifts: chosen(form.values, 'shifts').filter(({ id }) => offered.some((row) => sameId(row.id, id))),
    });
  }
}
