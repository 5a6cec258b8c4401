/*
 * Shows which running orders sit on which table, and assigns waiters, moves orders between tables
 * and sets their notification icon. Tables are part of their floor's row, so a change to one means
 * saving the floor; changes to an order go through `changeFolio`. Ids are checked before anything
 * is written.
 */
import { Privilege } from '../../src/core/privileges.ts';
import { isLive } from '../../src/order/engine/line-facts.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { currencyDigits } from '../orders/master.ts';
import { changeFolio } from '../orders/store-folio.ts';
import { type Folio, folios } from '../orders/tables.ts';
import { findTable, floors, waiters } from './tables.ts';

const tablesOf = ({ outlet: { outletunkid } }: Call) =>
  floors.all({ outletunkid }).flatMap((floor) => floor.tablelist);

function cardOf({ foliounkid, guestunkid, guestdata: header, orderdata, paymentdata, sums }: Folio) {
  // Lines that are no longer live must not add to the `hold` and `holdcourse` counts below.
  const lines = orderdata.filter(isLive);
  // The amount goes out as text with the currency's digits, so 12.5 becomes "12.50" with two of
  // them, and under both names, `due` and `balancedue`.
  const due = sums.baldue.toFixed(currencyDigits());
  return {
    foliounkid,
    guestunkid,
    display_order_no: header.display_order_no,
    tableunkid: header.tableunkid,
    userunkid: header.userunkid,
    waiterunkid: header.waiterunkid,
    pax: header.pax,
    due,
    balancedue: due,
    order_datetime: header.time,
    paymenttype: paymentdata.findLast(isLive)?.paymenttype ?? '',
    morvel_ref_id: header.morvel_ref_id ?? '',
    notification_icon: header.notification_icon,
    hold: lines.filter((line) => line.hold).length,
    holdcourse: lines.filter((line) => line.holdcourse).length,
    guestprintcount: header.guestcheck_print_counter,
    recprintcount: header.receipt_print_counter,
  };
}

/** Every table of the outlet with what runs on it, also from an earlier day: the table is taken all the same. */
function tableGuestList(call: Call) {
  // The `+` doesn't change the value; in SQLite it keeps an index on `outlet` from being used for
  // this term.
  const running = folios.rows("state = 'running' AND +outlet = ?", call.outlet.outletunkid);
  const byTable = Map.groupBy(
    running.filter(({ guestdata }) => guestdata.ordertype === 'DINEIN'),
    ({ guestdata }) => guestdata.tableunkid,
  );
  // The list starts from the tables, not the orders, so a free table appears with empty
  // `guestdata`, and one with two running orders gets two cards.
  const entries = tablesOf(call).map(({ tableunkid, waiterunkid, color }) => {
    const guestdata = (byTable.get(tableunkid) ?? []).map(cardOf);
    return [tableunkid, { tableunkid, waiterunkid, color, guestdata }] as const;
  });
  return { data: Object.fromEntries(entries) };
}

function assignWaiter(call: Call): void {
  const waiterunkid = call.text('waiterunkid');
  // An empty waiter id is allowed and unassigns the tables, which also clears their colour.
  const waiter = waiterunkid ? (waiters.get(waiterunkid) ?? refuse('This waiter is not known.')) : undefined;
  const chosen = call.text('tableunkid').split(',');
  // One unknown id refuses the whole call before any table has changed. An empty `tableunkid`
  // splits into one empty id.
  if (!chosen.every(findTable)) refuse('This table is not known.');
  for (const floor of floors.all()) {
    const tables = floor.tablelist.filter(({ tableunkid }) => chosen.includes(tableunkid));
    for (const table of tables) Object.assign(table, { waiterunkid, color: waiter?.color ?? '' });
    // The tables were changed in place inside this floor, so saving the floor stores them; floors
    // without a chosen table are left alone.
    if (tables.length) floors.save(floor);
  }
}

function assignmentList(call: Call) {
  const tables = tablesOf(call);
  const data = waiters.all().map(({ waiterunkid, waiter_name, color }) => {
    const assigncnt = String(tables.filter((table) => table.waiterunkid === waiterunkid).length);
    return { waiterunkid, Waiter_Name: waiter_name, assigncnt, color };
  });
  return { data };
}

function moveToTable(call: Call): void {
  const { tableunkid, table_name } = findTable(call.text('tableunkid')) ?? refuse('This table is not known.');
  const folio = folios.get(call.text('foliounkid'));
  // This also catches an id that no order has, since `state` is then undefined.
  if (folio?.state !== 'running') refuse('This order is no longer running.');
  // The order keeps the table's name beside its id, so both have to change together.
  changeFolio(folio, ({ guestdata }) => Object.assign(guestdata, { tableunkid, table_name }));
}

function setNotificationIcon(call: Call): void {
  const folio = folios.get(call.text('foliounkid')) ?? refuse('This order is not known.');
  changeFolio(folio, ({ guestdata }) => (guestdata.notification_icon = call.text('notification_icon')));
}

paths({
  'frontservice/updateNotificationIcon': { run: setNotificationIcon },
  'frontservice/updateGuestTransfer': { right: Privilege.transferTable, run: moveToTable },
  'frontservice/gettableguestlist': { ok: 'Success', run: tableGuestList },
  'frontservice/assignwaiter': {
    // The right depends on the call: an empty waiter id needs the one for unassigning.
    right: (call) => (call.text('waiterunkid') ? Privilege.assignWaiter : Privilege.unassignWaiter),
    run: assignWaiter,
  },
  'frontservice/WaiterAssignmentList': { run: assignmentList },
});
