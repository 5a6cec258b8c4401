import type { Numeric } from '../../core/records/values.ts';

export interface DashboardReportFilter {
  /** "2024-03-05" or in the company's format, as each report says. */
  startDate: string;
  /** One id, or several joined by commas. */
  outletunkid: string;
}

/** The back office writes a report without rows as one blank. */
export type Rows<Row> = Row[] | ' ';

export const rowsOf = <Row>(rows: Rows<Row> | '' | null | undefined): Row[] =>
  Array.isArray(rows) ? rows : [];

/** The sum of a field over the rows. */
export const grandTotal = <Row>(rows: readonly Row[], field: keyof Row): number =>
  rows.reduce((sum, row) => sum + (parseFloat(String(row[field])) || 0), 0);

// prettier-ignore
const TOTALS = [
  'Pax_Total', 'Rec_Total', 'Sales_Per_Pax', 'Sales_Per_Reciept', 'Total_Discount', 'Total_Extracharge', 'Total_Gross_Sales',
  'Total_Net_Sales', 'Total_Order_Discount', 'Total_Promo_Discount', 'Total_Round_Off', 'Total_Tax', 'Total_Tip',
  'Total_Payment', 'Total_Void_order',
] as const;

export type SalesSummaryTotals = Record<(typeof TOTALS)[number], Numeric> & { All_Total_Discount?: Numeric };

export const zeroTotals = (): SalesSummaryTotals =>
  Object.fromEntries(TOTALS.map((name) => [name, '0'])) as SalesSummaryTotals;

export interface CategorySalesRow {
  Category_Name: string;
  Total: Numeric;
  Total_Per: Numeric;
}

export interface DayReport {
  summary?: SalesSummaryTotals;
  category?: Rows<CategorySalesRow>;
  payment?: { Total: Numeric }[] | '' | null;
  voidordercount?: { Cnt: Numeric }[] | '';
}

export interface SalesStatisticRow {
  /** The hour, the weekday's name, the day (beginning with its two digits) or the month's name. */
  Tran_datetime: string;
  Net_Amount: Numeric;
}

export interface PaymentDetailRow {
  /** Empty for a payment on account, which `cityledger` names. */
  payment_method?: string;
  cityledger?: string;
  payment_total: Numeric;
}

export interface PaymentSummaryEntry {
  payment_type: string;
  payment_total: Numeric;
  detail: PaymentDetailRow[];
}

export interface PaymentSummaryBlock {
  list: Rows<PaymentSummaryEntry>;
  total: Numeric;
}

export interface OutletSalesRow {
  Outlet_Name: string;
  Final_Total: Numeric;
  Total_Orders: Numeric;
}

export interface CashierDetailRow {
  GroupId: Numeric;
  GroupBy: string;
  Column1: Numeric;
  Column2: Numeric;
  Column3: Numeric;
}

/** An order type, a channel or an item. */
export interface VariableSalesRow {
  Description: string;
  Count: Numeric;
  Value: Numeric;
}

/** The description of the orders that came through no channel. */
export const NO_CHANNEL = '-N/A-';
