/*
 * Answers the dashboard's report calls by grouping facts and writing their sums as texts. The
 * reports built here get their facts from `asked`, which applies the period, the outlets and the
 * no-charge rule, and then shape what `grouped` returns, so their rows come with the largest sum
 * first. The other reports are imported and only given a path here. The call to `paths` at the end
 * runs when the module loads.
 */
import { Privilege } from '../../src/core/privileges.ts';
import {
  NO_CHANNEL,
  type OutletSalesRow,
  type PaymentSummaryBlock,
  type VariableSalesRow,
} from '../../src/services/dashboard/dashboard-rows.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { asText } from '../core/values.ts';
import { marketOrders } from '../online/tables.ts';
import type { Fact } from '../reports/columns.ts';
import * as of from '../reports/order-facts.ts';
import { cashierDetail, dayReport } from './day-figures.ts';
import { asked, decimal, grouped, sum } from './request.ts';
import { salesStatistic } from './statistics.ts';

const right = Privilege.dashboard;
const ON_ACCOUNT = 'CITYLEDGER';
const TYPE_NAMES: Partial<Record<string, string>> = {
  [ON_ACCOUNT]: 'City ledger',
  ExternalPosting: 'External posting',
};

function outletSales(call: Call): OutletSalesRow[] {
  return grouped(asked(call, of.sales), 'outletId', 'total').map(([id, sales]) => ({
    Outlet_Name: of.outletName(id),
    Final_Total: decimal(sum(sales, 'total')),
    Total_Orders: String(sales.length),
  }));
}

/**
 * Groups twice: by type, then within a type by method, or by account for the city ledger. City
 * ledger payments of 100 to one account and 50 to another give one type of 150.0000 with two
 * details, each with an empty `payment_method`.
 */
function paymentSummary(call: Call): PaymentSummaryBlock {
  const payments = asked(call, of.payments);
  const total = (rows: Fact[]) => decimal(sum(rows, 'amount'));
  const list = grouped(payments, 'methodType', 'amount').map(([type, ofType]) => ({
    payment_type: TYPE_NAMES[type] ?? type,
    payment_total: total(ofType),
    detail: grouped(ofType, type === ON_ACCOUNT ? 'account' : 'method', 'amount').map(([name, rows]) => ({
      payment_method: type === ON_ACCOUNT ? '' : name,
      cityledger: type === ON_ACCOUNT ? name : '',
      payment_total: total(rows),
    })),
  }));
  return { list, total: total(payments) };
}

function salesByVariable(call: Call): VariableSalesRow[] {
  const row = (Description: string, count: number, value: number) => ({
    Description,
    Count: count.toFixed(2),
    Value: decimal(value),
  });
  const ordersBy = (field: string, sales: Fact[]) =>
    grouped(sales, field, 'total').map(([name, orders]) => row(name, orders.length, sum(orders, 'total')));
  const channelOf = (order: Fact) =>
    marketOrders.find({ foliounkid: asText(order['folio']) })?.source ?? NO_CHANNEL;
  switch (call.text('variable')) {
    case '3':
      return ordersBy('type', asked(call, of.sales));
    case '9':
      // A fact has no channel of its own, so it is added to a copy of each order before grouping.
      // Orders without a marketplace order fall together under `NO_CHANNEL`.
      return ordersBy(
        'channel',
        asked(call, of.sales).map((order) => ({ ...order, channel: channelOf(order) })),
      );
    case '8':
      // Products are ranked by quantity before the cut, so a `rangein` of 10 keeps the ten that
      // sold most. Empty, zero or unreadable text becomes undefined, which keeps them all. The
      // count here is a sum of quantities, not a number of orders.
      return grouped(asked(call, of.lines), 'product', 'quantity')
        .slice(0, Number(call.text('rangein')) || undefined)
        .map(([name, lines]) => row(name, sum(lines, 'quantity'), sum(lines, 'net')));
    default:
      return refuse('This variable is not known.');
  }
}

/** A report without rows is one blank. */
const listed = (rowsOf: (call: Call) => object[]) => ({
  right,
  run(call: Call) {
    const rows = rowsOf(call);
    return { report_data: rows.length ? rows : ' ' };
  },
});

paths({
  'report/dailyflash': { right, run: (c) => ({ report_data: dayReport(c) }) },
  'report/paymentsummary': { right, run: (c) => ({ paymentSummary: paymentSummary(c) }) },
  'report/salesstatistic': listed(salesStatistic),
  'report/salessummarydetail': listed(outletSales),
  'report/cashierdetail': listed(cashierDetail),
  'report/salesbyvariable': listed(salesByVariable),
});
