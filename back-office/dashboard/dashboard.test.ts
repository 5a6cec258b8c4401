/*
 * Compares the dashboard's figures with the order list, the day report and the day close of a
 * running back office. The first test takes an outlet's orders for one day from the order list,
 * adds them up itself, and then expects each report to arrive at the same amounts and counts. The
 * second covers who may ask for a report, and for which outlets. Both share one terminal, whose
 * data and token are reset before each test, so each test signs in for itself and leaves no
 * changed rows behind.
 */
import { expect, it } from 'vitest';
import { companyDateText, DATE_FORMAT_CODES, readDate } from '../../src/core/dates/date-forms.ts';
import { daysBefore } from '../../src/services/dashboard/calendar-days.ts';
import {
  type CashierDetailRow,
  type DayReport,
  grandTotal,
  type OutletSalesRow,
  type PaymentSummaryBlock,
  type Rows,
  rowsOf,
  type SalesStatisticRow,
  type VariableSalesRow,
} from '../../src/services/dashboard/dashboard-rows.ts';
import { dateText } from '../core/clock.ts';
import { terminalForTests } from '../core/test-terminal.ts';
import type { OrderRow } from '../orders/lists.ts';
import type { ReportData } from '../reports/page.ts';

/**
 * Serves both as the server's option and as the bound of the day loop, which runs from 0 to 9 and
 * so visits ten days, today included.
 */
const HISTORY = 9;
const terminal = terminalForTests('--history', String(HISTORY));
/**
 * Whole cents make sums of fractions comparable: 0.29 * 100 is 28.999999999999996 and becomes 29.
 * A missing amount gives NaN, which matches no real total.
 */
const cents = (amount: unknown) => Math.round(Number(amount) * 100);

const outletIds = async () =>
  (await terminal.demo('table/outlet')).map((outlet) => String(outlet['outletunkid']));

/**
 * The status is checked first, so that a refused request fails here and not later as a puzzling
 * sum. The rows are under `report_data` or, without that, under `paymentSummary`.
 */
async function report<Data>(name: string, request: object): Promise<Data> {
  const reply = await terminal.call(`report/${name}`, request);
  expect(reply).toMatchObject({ status: 'success' });
  return (reply['report_data'] ?? reply['paymentSummary']) as Data;
}

const isSold = (row: OrderRow) => ['running', 'settled'].includes(row.order_status);

/**
 * Whatever is neither running nor settled counts as void: five orders of which four are sold give
 * a total of 4 and a void of 1.
 */
function countsOf(orders: OrderRow[]): object {
  const sold = orders.filter(isSold);
  const [dinein, takeaway, roomservice, delivery] = [1, 2, 3, 4].map(
    (code) => sold.filter((row) => Number(row.order_type_code) === code).length,
  );
  return { dinein, takeaway, roomservice, delivery, total: sold.length, void: orders.length - sold.length };
}

/**
 * The request names only the outlet, so the working date has to be in the outlet's row before the
 * call.
 */
async function dayCloseSummary(outletunkid: string, workingdate: string): Promise<unknown> {
  const set = { workingdate, outletconfiglist: { general: { activatedayclose: '1' } } };
  await terminal.demo('table/outlet', { where: { outletunkid }, set });
  return (await terminal.call('dayclose/getdayclosesummary', { outletid: outletunkid }))['data'];
}

it('agrees with the order summary, the reports and the day close on every day, in every outlet and date format', async () => {
  await terminal.login('admin');
  const formats = [...DATE_FORMAT_CODES];
  let orders = 0;
  for (const outletunkid of (await outletIds()).slice(0, 2)) {
    // Starts over for each outlet. Today and yesterday each stand alone; from then on days pile
    // up, so at `daysAgo` 3 it holds the orders of 3, 2 and 1 days ago.
    let unclosed: OrderRow[] = [];
    for (let daysAgo = 0; daysAgo <= HISTORY; daysAgo++) {
      const date = daysBefore(dateText(), daysAgo);
      // Each day uses up one format from the end of the list. Once the list is empty this is
      // undefined, and the field drops out of the request's JSON.
      const format = formats.pop();
      const written = (day: string) => companyDateText(readDate(day), format);
      const day = { startDate: written(date), endDate: written(date), format, outletunkid };

      const { list } = await terminal.call<{ list: OrderRow[] }>('order/list', {
        date,
        outletunkid,
        selectall: true,
      });
      // Matches `include_no_charge: '0'` in the day report below; without it the two sides would
      // count different orders.
      const charged = list.filter((row) => row.order_type !== 'No Charge');
      const sold = charged.filter(isSold);
      const total = cents(grandTotal(sold, 'total'));
      orders += sold.length;

      const { tables } = await report<ReportData>('dayreport', {
        startDate: date,
        outletunkid,
        include_no_charge: '0',
      });
      const reported = (caption: string) =>
        cents(tables[0].lines.find(({ cells }) => cells[0] === caption)?.cells[1]);
      const { summary } = await report<Required<DayReport>>('dailyflash', day);
      // `more` is spread last so that the weekly call can replace the start date.
      const statistic = (timeperiod: string, more = {}) =>
        report<SalesStatisticRow[]>('salesstatistic', { ...day, timeperiod, ...more });
      const variable = async (variable: number) =>
        grandTotal(
          rowsOf(await report<Rows<VariableSalesRow>>('salesbyvariable', { ...day, variable })),
          'Value',
        );
      // The caption sent here becomes the line's `Column1`, which is how the total is found again
      // below.
      const cashier = await report<CashierDetailRow[]>('cashierdetail', { ...day, lbl_totalsales: 'Sales' });

      // The weekly report spans seven days, so each weekday occurs once and `getDay()` picks the
      // row of `date`, with Sunday at 0. The daily rows go by day of the month: the 15th is at
      // index 14.
      const totals = [
        summary.Total_Net_Sales,
        grandTotal(await statistic('HOURLY'), 'Net_Amount'),
        (await statistic('WEEKLY', { startDate: written(daysBefore(date, 6)) }))[readDate(date).getDay()]
          .Net_Amount,
        (await statistic('DAILY'))[readDate(date).getDate() - 1].Net_Amount,
        await variable(3),
        await variable(9),
        grandTotal(rowsOf(await report<Rows<OutletSalesRow>>('salessummarydetail', day)), 'Final_Total'),
        cashier.find((row) => row.Column1 === 'Sales')?.Column3,
      ];
      expect([reported('Total'), ...totals.map(cents)], date).toEqual(Array(totals.length + 1).fill(total));
      const payments = await report<PaymentSummaryBlock>('paymentsummary', day);
      expect(
        [summary.Total_Tax, summary.All_Total_Discount, summary.Total_Payment, payments.total].map(cents),
        date,
      ).toEqual(['Tax', 'Discount', 'Paid', 'Paid'].map(reported));
      expect([summary.Rec_Total, summary.Total_Void_order].map(Number)).toEqual([
        sold.length,
        charged.length - sold.length,
      ]);

      // An earlier day is closed together with those after it, up to yesterday.
      unclosed = daysAgo > 1 ? [...unclosed, ...charged] : charged;
      expect(await dayCloseSummary(outletunkid, date), date).toMatchObject(countsOf(unclosed));
    }
  }
  // Without orders every sum would be 0 and all the comparisons would agree, proving nothing.
  expect(orders).toBeGreaterThan(50);
});

it('is closed to a user without the right, and for outlets that are not theirs', async () => {
  const [kitchen, bar] = await outletIds();
  // Takes one id or several joined by commas. One outlet that isn't the manager's is enough to
  // have the whole request refused.
  const ask = (outletunkid: string) =>
    terminal.call('report/dailyflash', { startDate: '05/01/2024', format: 'd/m/Y', outletunkid });
  await terminal.login('waiter');
  expect(await ask(kitchen)).toMatchObject({ statusCode: 403 });
  await terminal.demo('table/user', { where: { username: 'manager' }, set: { outlets: [kitchen] } });
  await terminal.login('manager');
  expect([await ask(kitchen), await ask(`${kitchen},${bar}`)]).toMatchObject([
    { status: 'success' },
    { status: 'error' },
  ]);
});
