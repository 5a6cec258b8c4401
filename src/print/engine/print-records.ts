import type * as Master from '../../core/records/master-data.ts';
import type { TerminalConfig } from '../../core/records/outlet-records.ts';
import type * as Session from '../../core/records/session-records.ts';
import type { Id } from '../../core/records/values.ts';
import type { OrderHeader, OrderRecord, OrderTypeName } from '../../order/engine/order-record.ts';
import type { Code } from './template.ts';

export type RegistrationNumber = 'regno1' | 'regno2' | 'regno3';

/** The part of the record store that prints read. */
export interface PrintedRecords {
  companySetting: Partial<Session.CompanySettings>;
  currencySetting: Session.CurrencySettings;
  taxSetting: Session.TaxSettings;
  selectedTerminal: Partial<Pick<TerminalConfig, 'outletunkid' | RegistrationNumber>>;
  userSetting: Pick<Session.UserSettings, 'name'>;
  APP_businesssource: Master.BusinessSource[];
  APP_category: Record<Id, string>;
  APP_course: Record<Id, Master.Course>;
  APP_currency: Record<Id, Master.Currency>;
  APP_floor: Master.Floor[];
  APP_modifiers: Record<Id, { modifiergroup_name: string }>;
  APP_outlet: Pick<Session.OutletRow, 'outletunkid' | 'outlet_name' | 'email' | 'mobile' | 'address'>[];
  APP_reason: Record<Id, Master.Reason>;
  APP_subcategory: Record<Id, string>;
  APP_user: Record<Id, string>;
  APP_waiter: Master.Waiter[];
}

/** All that a print needs besides the order and the template. */
export interface PrintRecords {
  read<K extends keyof PrintedRecords>(key: K): PrintedRecords[K] | undefined;
  /** In the user's language. */
  caption(name: OrderTypeName | 'voidedTicket'): string | undefined;
  /** In the company's form. */
  format(moment: Date, part: 'date' | 'time' | 'dateTime'): string;
  now(): Date;
  hasInternet(): boolean;
  /** The base address of the tax authority's receipt portal. */
  readonly receiptPortal: string;
  /** A picture of the code, as a data URL; empty when it can't be drawn. */
  draw(code: Code): string;
}

/** With what the back office and a void add for prints. */
export interface PrintedHeader extends OrderHeader {
  business_name?: string;
  online_platform_ref_id?: string;
  deliveryInfo?: string;
  drivername?: string;
  voidBy?: Id;
  void_datetime?: string;
  /** Says that this may have been printed before. A kitchen ticket has its own heading for that. */
  repeatMessage?: string;
  /** How many of the counted guest checks were for another sum, so that this one repeats none of them. */
  otherChecks?: number;
}

export interface PrintedOrder extends Omit<OrderRecord, 'guestdata'> {
  guestdata: PrintedHeader;
  /** The terminal that has asked for this print. */
  sender?: string;
  /** By which that terminal knows the print. */
  senderMark?: string;
  /** That terminal has had the same news printed before. */
  isRepeat?: boolean;
}

export const NOT_AVAILABLE = 'N/A';

type Key = Id | null | undefined;

export const digitsOf = (records: PrintRecords): number =>
  Number(records.read('currencySetting')?.decimalpoint ?? 2);

export const signOf = (records: PrintRecords): string | undefined => records.read('currencySetting')?.sign;

export const reasonName = (records: PrintRecords, id: Key): string =>
  records.read('APP_reason')?.[id ?? '']?.reason_name ?? '';

export const userName = (records: PrintRecords, id: Key): string =>
  records.read('APP_user')?.[id ?? ''] ?? '';

export const courseName = (records: PrintRecords, id: Key, without = NOT_AVAILABLE): string =>
  id ? (records.read('APP_course')?.[id]?.course_name ?? '') : without;

export const modifierGroupName = (records: PrintRecords, id: Key): string =>
  records.read('APP_modifiers')?.[id ?? '']?.modifiergroup_name ?? '';

/** Whole-number keys come first, rising, then the others as they occur. No key, or 0, is "N/A". */
export function groupRows<Row>(
  rows: readonly Row[],
  keyOf: (row: Row) => Key | number,
): Record<string, Row[]> {
  const groups = Object.create(null) as Record<string, Row[]>;
  for (const row of rows) {
    const key = String(keyOf(row) ?? '');
    (groups[key === '' || key === '0' ? NOT_AVAILABLE : key] ??= []).push(row);
  }
  return groups;
}

export function sumOf<Row>(rows: readonly Row[], amountOf: (row: Row) => number): number {
  return rows.reduce((sum, row) => sum + amountOf(row), 0);
}
