import { readDate } from '../../core/dates/date-forms.ts';
import type { Numeric } from '../../core/records/values.ts';
import { daysBefore } from '../../services/dashboard/calendar-days.ts';
import {
  type CashierDetailRow,
  type CategorySalesRow,
  grandTotal,
  NO_CHANNEL,
  type OutletSalesRow,
  type PaymentDetailRow,
  type PaymentSummaryBlock,
  type Rows,
  rowsOf,
  type SalesStatisticRow,
  type VariableSalesRow,
} from '../../services/dashboard/dashboard-rows.ts';

export interface DashboardShareRow {
  title: string;
  cnt: Numeric;
  amt: Numeric;
  /** Per cent. */
  progress: number;
  color: string;
  /** Of a payment type. */
  detail?: PaymentDetailRow[];
}

export interface ShareList {
  rows: DashboardShareRow[];
  total: Numeric;
}

export const NO_SHARES: ShareList = { rows: [], total: 0 };
/** The marketplaces that are listed; each keeps the colour of its place here. */
const PORTALS = ['Zomato', 'Swiggy', 'Quenby'];
const TOP_CATEGORIES = 5;
const DAY_MS = 86_400_000;

export const ratio = (part: Numeric, whole: Numeric): number =>
  Number(whole) ? Number(part) / Number(whole) : 0;
const colourAt = (position: number) => `var(--d${Math.min(position + 1, 5)})`;

/** Each row's share is its part of the count or of the amount. */
function shares(
  rows: Omit<DashboardShareRow, 'progress' | 'color'>[],
  by: 'cnt' | 'amt',
  whole: Numeric = grandTotal(rows, by),
): ShareList {
  return {
    rows: rows.map((row, at) => ({ ...row, progress: 100 * ratio(row[by], whole), color: colourAt(at) })),
    total: grandTotal(rows, 'amt'),
  };
}

const asShare = ({ Description, Count, Value }: VariableSalesRow) => ({
  title: Description,
  cnt: Count,
  amt: Value,
});

export const variableShares = (rows?: Rows<VariableSalesRow>): ShareList =>
  shares(rowsOf(rows).map(asShare), 'cnt');

/** Other marketplaces aren't listed, but their orders count for the shares. */
export function portalShares(report: Rows<VariableSalesRow> | undefined, portals = PORTALS): ShareList {
  const online = rowsOf(report).filter((row) => row.Description !== NO_CHANNEL);
  const listed = online.flatMap((row) => {
    const title = portals.find((name) => name.toLowerCase() === String(row.Description).toLowerCase());
    return title ? [{ ...asShare(row), title }] : [];
  });
  const { rows, total } = shares(listed, 'cnt', grandTotal(online, 'Count'));
  return { rows: rows.map((row) => ({ ...row, color: colourAt(PORTALS.indexOf(row.title)) })), total };
}

export function outletShares(report?: Rows<OutletSalesRow>): ShareList {
  return shares(
    rowsOf(report).map((row) => ({ title: row.Outlet_Name, cnt: row.Total_Orders, amt: row.Final_Total })),
    'cnt',
  );
}

export function paymentShares({ list = [], total = 0 }: Partial<PaymentSummaryBlock> = {}): ShareList {
  const rows = rowsOf(list).map((row) => ({
    title: row.payment_type,
    cnt: 0,
    amt: row.payment_total,
    detail: row.detail ?? [],
  }));
  return { rows: shares(rows, 'amt', total).rows, total };
}

export const rankedCategories = (report?: Rows<CategorySalesRow>): CategorySalesRow[] =>
  rowsOf(report).toSorted((a, b) => Number(b.Total_Per) - Number(a.Total_Per) || 0);

export function categoryShares(ranked: CategorySalesRow[]): ShareList {
  const list = shares(
    ranked.slice(0, TOP_CATEGORIES).map((row) => ({ title: row.Category_Name, cnt: 0, amt: row.Total })),
    'amt',
  );
  return list.total ? list : NO_SHARES;
}

/** A week's rows come Sunday first; this puts them in the order in which they happened, `day` last. */
export function endingOn(day: string, week?: Rows<SalesStatisticRow>): SalesStatisticRow[] {
  const after = readDate(day).getDay() + 1;
  return [...rowsOf(week).slice(after), ...rowsOf(week).slice(0, after)];
}

/** The last days of the five weeks that end with `day`, oldest first. */
export const weekEnds = (day: string): string[] => [28, 21, 14, 7, 0].map((days) => daysBefore(day, days));

/** The first of January is week 0. */
export function weekLabel(end: string): string {
  const days = (Date.parse(end) - Date.parse(`${end.slice(0, 4)}-01-01`)) / DAY_MS;
  return `Week-${Math.ceil(days / 7)}`;
}

export const hourLabel = (position: number): string => `${position + 1}h`;

export const kFormatter = (value: number): string =>
  Math.abs(value) > 999 ? `${value / 1000}k` : String(value);

/** In the order of their first lines. */
export function summaryGroups(report?: Rows<CashierDetailRow>): CashierDetailRow[][] {
  const groups = new Map<string, CashierDetailRow[]>();
  for (const row of rowsOf(report))
    groups.set(String(row.GroupId), [...(groups.get(String(row.GroupId)) ?? []), row]);
  return [...groups.values()];
}
