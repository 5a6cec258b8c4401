/*
 * Builds two dashboard replies from the order facts of the requested period: a summary with its
 * split by category and payment, and the cashier's list of captioned lines. Both fetch their rows
 * through `asked`, add them up with `sum` and give amounts as text. Voided orders reach both
 * through one helper, so the two replies count them alike.
 */
import { isOn, roundTo } from '../../src/order/engine/amounts.ts';
import type { CashierDetailRow, DayReport } from '../../src/services/dashboard/dashboard-rows.ts';
import type { Call } from '../core/paths.ts';
import { currencyDigits } from '../orders/master.ts';
import type { Fact } from '../reports/columns.ts';
import * as of from '../reports/order-facts.ts';
import { asked, decimal, grouped, sum } from './request.ts';

/**
 * A count of zero gives 0, where a plain division would give NaN or Infinity on a day without
 * sales.
 */
const per = (total: number, count: number) => (count ? total / count : 0);

/**
 * Orders with `absorbedBy` are left out only if the request asks for it: of five voided orders,
 * two of them absorbed, it gives three with the flag and five without.
 */
function voidedOrders(call: Call): Fact[] {
  const hidesAbsorbed = isOn(call.text('exclude_voided_by_splitormerge'));
  return asked(call, of.voidedOrders).filter((order) => !(hidesAbsorbed && order['absorbedBy']));
}

/**
 * The dashboard calls the orders' totals, taxes and all, its net sales.
 * As in the reports, a promotion is a price and no discount.
 */
export function dayReport(call: Call): DayReport {
  const [sales, dishes, payments, discounts] = [of.sales, of.dishes, of.payments, of.discounts].map(
    (source) => asked(call, source),
  );
  // A total of 120 from 8 pax on 5 orders becomes 15 per pax and 24 per receipt.
  const [total, pax, voided] = [sum(sales, 'total'), sum(sales, 'pax'), voidedOrders(call).length];
  // A category's share is a percentage of all dishes' net: 30 out of 120 gives 25.
  // `voidordercount` is a list only when something was voided, else an empty text, so its reader
  // must handle both.
  return {
    summary: {
      Pax_Total: String(pax),
      Rec_Total: String(sales.length),
      Sales_Per_Pax: decimal(per(total, pax)),
      Sales_Per_Reciept: decimal(per(total, sales.length)),
      Total_Discount: decimal(sum(sales, 'discount')),
      Total_Order_Discount: decimal(
        sum(
          discounts.filter((row) => row['level'] === 'order'),
          'discount',
        ),
      ),
      Total_Promo_Discount: decimal(sum(discounts, 'promotion')),
      All_Total_Discount: decimal(sum(sales, 'discount')),
      Total_Extracharge: decimal(sum(sales, 'charges')),
      Total_Gross_Sales: decimal(sum(sales, 'net')),
      Total_Net_Sales: decimal(total),
      Total_Round_Off: decimal(sum(sales, 'roundoff')),
      Total_Tax: decimal(sum(sales, 'tax')),
      Total_Tip: decimal(sum(sales, 'tips')),
      Total_Payment: decimal(sum(payments, 'amount')),
      Total_Void_order: String(voided),
    },
    category: grouped(dishes, 'category', 'net').map(([name, rows]) => ({
      Category_Name: name || 'None',
      Total: decimal(sum(rows, 'net')),
      Total_Per: decimal(100 * per(sum(rows, 'net'), sum(dishes, 'net'))),
    })),
    payment: grouped(payments, 'method', 'amount').map(([, rows]) => ({
      Total: decimal(sum(rows, 'amount')),
    })),
    voidordercount: voided ? [{ Cnt: String(voided) }] : '',
  };
}

/** Titled with the request's own captions; its cells are shown as they are. */
export function cashierDetail(call: Call): CashierDetailRow[] {
  const digits = currencyDigits();
  // Rounds before formatting, because `toFixed` alone turns 1.005 into "1.00".
  const money = (amount: number) => roundTo(amount, digits).toFixed(digits);
  // A caption that the request leaves out becomes an empty text; the line is still listed.
  const label = (name: string) => call.text(`lbl_${name}`);
  // Uncharged orders are kept apart: they have a receipt line of their own and enter neither
  // `total` nor `pax`.
  const [sales, uncharged] = [asked(call, of.sales), asked(call, of.sales, true)];
  const [total, pax] = [sum(sales, 'total'), sum(sales, 'pax')];
  const listed = (source: typeof of.sales, name: string, amount: string) =>
    grouped(asked(call, source), name, amount).map(([title, rows]) => [
      title || 'None',
      '',
      money(sum(rows, amount)),
    ]);
  // prettier-ignore
  const figures = {
    totalamount: 'net', discount: 'discount', tax: 'tax', extracharge: 'charges', tip: 'tips', roundoff: 'roundoff',
    totalsales: 'total', settled: 'paid', balance: 'due',
  };
  // The order of these keys decides the group numbers, from 1 for `salessummary` to 7 for
  // `discountsummary`, so a group put in between renumbers those after it. Discount rows without a
  // `discount` field are dropped before grouping.
  const groups: Record<string, string[][]> = {
    salessummary: Object.entries(figures).map(([name, field]) => [label(name), '', money(sum(sales, field))]),
    receiptsummary: [
      [label('receipts'), String(sales.length), money(total)],
      [label('voidreceipts'), String(voidedOrders(call).length), money(sum(voidedOrders(call), 'total'))],
      ['No charge', String(uncharged.length), money(sum(uncharged, 'total'))],
      [label('pax'), String(pax), ''],
      [label('salesperreceipt'), '', money(per(total, sales.length))],
      [label('salesperpax'), '', money(per(total, pax))],
    ],
    categorysummary: listed(of.dishes, 'category', 'net'),
    paymentsummary: listed(of.payments, 'method', 'amount'),
    taxsummary: listed(of.taxes, 'name', 'tax'),
    chargesummary: listed(of.charges, 'name', 'amount'),
    discountsummary: listed(
      (period) => of.discounts(period).filter((row) => 'discount' in row),
      'name',
      'discount',
    ),
  };
  // Numbers are given before flattening. A group without lines disappears but keeps its number:
  // with no taxes, 5 is skipped and the charges remain 6.
  return Object.entries(groups).flatMap(([name, lines], at) =>
    lines.map(([Column1, Column2, Column3]) => ({
      GroupId: String(at + 1),
      GroupBy: label(name),
      Column1,
      Column2,
      Column3,
    })),
  );
}
