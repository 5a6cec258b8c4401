/*
 * Works out where an outlet stands in its day close: whether its date may move on, to which day,
 * and which orders are open or came in late. The functions only read the outlet and the stores,
 * and the paths do the writing. Days are year-month-day texts, so plain comparison puts them in
 * order of date.
 */
import { readDate } from '../../src/core/dates/date-forms.ts';
import { isOn, toDecimals } from '../../src/order/engine/amounts.ts';
import type * as App from '../../src/services/day-close/day-close-records.ts';
import type { Outlet } from '../company/tables.ts';
import { addDays, dateText } from '../core/clock.ts';
import '../core/facts.ts';
import { query } from '../core/store.ts';
import { orderRow } from '../orders/lists.ts';
import { currencyDigits } from '../orders/master.ts';
import { type Folio, folios } from '../orders/tables.ts';
import { type DayClose, dayCloses } from './tables.ts';

export const usesDayClose = ({ outletconfiglist }: Outlet): boolean =>
  isOn(outletconfiglist.general?.activatedayclose);
export const dayAfter = (day: string, days = 1): string => dateText(addDays(days, readDate(day)));
/**
 * Takes the last row the store gives, so it relies on closes coming out in the order they were
 * added. An outlet that was never closed gives undefined.
 */
export const lastClose = ({ outletunkid: outlet }: Outlet): DayClose | undefined =>
  dayCloses.all({ outlet }).at(-1);

/** Today is closed towards tomorrow, and an earlier day towards today. Tomorrow can't be closed. */
export const isDue = ({ workingdate }: Outlet): boolean => workingdate <= dateText();
/**
 * If today is 10 May, a working date of 8 May goes straight to 10 May, and one of 10 May goes to
 * 11 May. A date already ahead would still get a next day, so check `isDue` before moving.
 */
export const nextDate = ({ workingdate }: Outlet): string =>
  workingdate < dateText() ? dateText() : dayAfter(workingdate);

export const openOrders = ({ outletunkid }: Outlet): Folio[] =>
  folios.rows("state = 'running' AND +outlet = ?", outletunkid);

/**
 * Orders synced late are left out of this count and listed by `lateOrders`, but `openOrders` still
 * holds them.
 */
export const runningOrders = (outlet: Outlet): Folio[] =>
  openOrders(outlet).filter(({ syncedLate }) => !syncedLate);

/** What came up after its day was closed: all that is open, and what is settled of the days closed last. */
export function lateOrders(outlet: Outlet): Folio[] {
  // After a close from 8 to 10 May this is 8 May, so settled late orders of every day that close
  // covered are found. Without a close it is the day before the working date.
  const since = lastClose(outlet)?.from ?? dayAfter(outlet.workingdate, -1);
  const settled = folios.rows("day >= ? AND +outlet = ? AND +state = 'settled'", since, outlet.outletunkid);
  return [...openOrders(outlet), ...settled].filter(({ syncedLate }) => syncedLate);
}

export function outletRow(outlet: Outlet): App.DayCloseOutletRow {
  const { outletunkid, outlet_name, workingdate } = outlet;
  const count = runningOrders(outlet).length;
  const syncOrderCount = openOrders(outlet).length - count;
  const status = isDue(outlet) ? 'YES' : 'NO';
  return {
    outletunkid,
    outlet_name,
    workingdate,
    next_audit_date: nextDate(outlet),
    count,
    syncOrderCount,
    status,
  };
}

export function dayCloseRow(folio: Folio): App.DayCloseOrderRow {
  const row = orderRow(folio);
  const { foliounkid, guestunkid, table_name, total, due, paymenttype } = row;
  return {
    ...{ foliounkid, guestunkid, table_name, total, due, paymenttype },
    outletunkid: folio.outlet,
    orderno: row.display_order_no,
    order_type: row.order_type_code,
    foliodatetime: row.order_datetime,
    takenby: row.user_name,
    payment: toDecimals(folio.sums.totalPaid, currencyDigits()),
  };
}

/** As on the dashboard: without no-charge orders, and the outlet says whether split and merged ones are voids. */
export function daySummary(outlet: Outlet): App.DayCloseSummary {
  // The range includes the first date and leaves out the second: from 8 May to a next date of 10
  // May, the orders of 8 and 9 May are counted.
  const [currentdate, serverdate] = [outlet.workingdate, nextDate(outlet)];
  // With the outlet's setting on, the last parameter is 1 and absorbed orders drop out. With 0 the
  // condition holds for every order. `sold` comes back as 1 or 0, so what is not sold is counted
  // as void.
  const orders = query<{ ordertype: string; sold: number }>(
    `SELECT ordertype, state IN ('running', 'settled') AS sold FROM fact_order
     WHERE outlet = ? AND day >= ? AND day < ? AND ordertype <> 'NOCHARGE'
       AND (absorbedBy IS NULL OR NOT ?)`,
    outlet.outletunkid,
    currentdate,
    serverdate,
    Number(isOn(outlet.outletconfiglist.other?.exclude_voided_by_splitormerge)),
  );
  const sales = orders.filter(({ sold }) => sold);
  const of = (type: string) => sales.filter(({ ordertype }) => ordertype === type).length;
  return {
    ...{ currentdate, serverdate, mindate: dayAfter(currentdate) },
    ...{
      dinein: of('DINEIN'),
      takeaway: of('TAKEAWAY'),
      roomservice: of('ROOMSERVICE'),
      delivery: of('DELIVERY'),
    },
    total: sales.length,
    void: orders.length - sales.length,
  };
}
