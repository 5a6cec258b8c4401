/*
 * Holds the table of report columns, keyed by the field of a fact that each column shows. A column
 * with an `of` function turns a list of facts into one figure, while one without it shows a value
 * by which rows differ. Small builders make the plain text and sum columns in bulk, and columns
 * that need a rule of their own are written out after them. A fact is an open record, so only
 * matching field names tie the facts of a report to this table.
 */
import { round4 } from '../../src/order/engine/amounts.ts';
import type { Format } from './page.ts';

/** One thing that happened, with names to show and ids (`...Id`) to filter by. */
export type Fact = Partial<Record<string, string | number | null>>;

export interface Column {
  caption: string;
  format: Format;
  /** What it shows for several facts. Columns without it tell the rows of a report apart. */
  of?: (facts: Fact[]) => number;
  /** Stock in different units has no total. */
  noTotal?: boolean;
  /** Each line also holds those above it in its section. */
  runs?: boolean;
}

/**
 * A missing or null field counts as 0, so facts of different kinds can be summed together. round4
 * is applied once, to the finished sum.
 */
const sum = (facts: Fact[], field: string) =>
  round4(facts.reduce((total, fact) => total + Number(fact[field] ?? 0), 0));
/**
 * Counts distinct `folio` values rather than facts: dishes with the folios 7, 7 and 9 make 2
 * orders.
 */
const orders = (facts: Fact[]) => new Set(facts.map((fact) => fact['folio'])).size;
/**
 * The check on `count` avoids dividing by zero, so a report without guests shows 0. Totals of 30
 * and 20 over 2 orders give 25.
 */
const per = (facts: Fact[], count: number) => (count ? round4(sum(facts, 'total') / count) : 0);

const texts = (captions: Record<string, string>) =>
  Object.entries(captions).map(([name, caption]): [string, Column] => [name, { caption, format: 'text' }]);
/**
 * The key names both the column and the field that is summed. `noTotal` holds for the whole call,
 * which is why the stock quantities have a call of their own.
 */
const sums = (format: Format, captions: Record<string, string>, noTotal = false) =>
  Object.entries(captions).map(([name, caption]): [string, Column] => [
    name,
    { caption, format, noTotal, of: (facts) => sum(facts, name) },
  ]);

/** By the fact's field that each shows. */
// prettier-ignore
export const COLUMNS: Record<string, Column> = {
  ...Object.fromEntries([
    ...texts({
      time: 'Time', hour: 'Hour', halfHour: 'Half hour', weekday: 'Weekday', month: 'Month', outlet: 'Outlet', order: 'Order',
      receipt: 'Receipt', type: 'Order type', state: 'Status', user: 'User', waiter: 'Waiter', terminal: 'Terminal', floor: 'Floor',
      table: 'Table', guest: 'Guest', source: 'Business source', session: 'Session', driver: 'Driver', product: 'Menu item',
      code: 'Code', category: 'Category', subcategory: 'Subcategory', name: 'Name', method: 'Payment method',
      methodType: 'Payment type', takenBy: 'Taken by', voidedBy: 'Voided by', reason: 'Reason', account: 'Account',
      operation: 'Operation', description: 'Description', number: 'Number', kind: 'Kind', vendor: 'Vendor', toOutlet: 'To',
      item: 'Item', unit: 'Unit', area: 'Storage area', counted: 'Counted', shift: 'Shift',
    }),
    ...sums('money', {
      net: 'Subtotal', discount: 'Discount', tax: 'Tax', charges: 'Extra charges', tips: 'Tips', roundoff: 'Round-off', total: 'Total',
      paid: 'Paid', due: 'Due', taxable: 'Taxable', amount: 'Amount', value: 'Value', before: 'Opening balance', debit: 'Debit',
      credit: 'Credit', promotion: 'Special prices', balance: 'Balance',
    }),
    ...sums('number', { pax: 'Guests', quantity: 'Quantity' }),
    ...sums('number', { moved: 'Quantity', opening: 'Opening', received: 'In', issued: 'Out', stock: 'In stock', minimum: 'Minimum' }, true),
  ]),
  standing: { caption: 'Balance', format: 'money', of: (facts) => sum(facts, 'balance'), runs: true },
  day: { caption: 'Date', format: 'date' },
  rate: { caption: 'Rate', format: 'money' },
  percent: { caption: 'Rate %', format: 'number' },
  orders: { caption: 'Orders', format: 'number', of: orders },
  perOrder: { caption: 'Per order', format: 'money', of: (facts) => per(facts, orders(facts)) },
  perGuest: { caption: 'Per guest', format: 'money', of: (facts) => per(facts, sum(facts, 'pax')) },
};
