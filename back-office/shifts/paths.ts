/*
 * Answers the calls of the shift screens: starting and ending shifts, booking and voiding cash
 * movements, handing over orders and listing balances. Most handlers find their shift through
 * shiftOf, which lets a user at his own shift and a shift manager at anybody's; paths without a
 * right of their own depend on that check. Where a shift must still be open, running comes next,
 * and only then is anything changed and saved. The sums themselves are worked out from the shift's
 * movements and payments by the modules beside this one.
 */
import { Privilege } from '../../src/core/privileges.ts';
import { isOn } from '../../src/core/records/values.ts';
import type { DenominationEntry } from '../../src/services/shifts/shift-records.ts';
import { isMovementKind } from '../../src/services/shifts/shift.rules.ts';
import { users } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { hasRight } from '../core/login.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { asFields, asList, asText, parsed, type Fields } from '../core/values.ts';
import { userName } from '../orders/master.ts';
import { changeFolio } from '../orders/store-folio.ts';
import { foliosOf } from '../orders/tables.ts';
import { type Cash, endShift, movementOf, runningShift, shiftData, startShift } from './running-shift.ts';
import { shiftReport } from './shift-report.ts';
import { type Shift, shifts } from './tables.ts';
import { closingRows, managerRow, multiClosingRow, shiftDetail, shiftSummary } from './views.ts';

const right = Privilege.shiftManager;

/** Rows come as a list, or keyed by their positions. */
const rowsOf = (rows: unknown): Fields[] =>
  (Array.isArray(rows) ? rows : Object.values(asFields(rows))).map(asFields);

/**
 * A missing amount becomes 0 and text that is no number becomes NaN. Neither is refused here:
 * addMovements turns both away, while an opening or a count may be 0 and fails only on NaN, in
 * movementOf or endShift.
 */
const cashOf = (row: Fields): Cash => ({
  currencyunkid: asText(row['currencyunkid']),
  currencyamount: Number(row['currencyamount'] ?? 0),
  remarks: asText(row['remarks']).slice(0, 255),
  notes: asList(parsed(row['denominations'])).map(asFields) as unknown as DenominationEntry[],
});

/** Somebody else's shift is for a shift manager only. */
function shiftOf({ user }: Call, shift: Shift | undefined): Shift {
  // The callers pass on whatever their search gave, so undefined ends here, before the owner is
  // read.
  if (!shift) refuse('This shift is not running.');
  if (shift.userunkid !== user.userunkid && !hasRight(user, right)) refuse('This is not your shift.');
  return shift;
}

const namedShift = (call: Call, id = call.text('shiftunkid')) => shiftOf(call, shifts.get(id));
const running = (shift: Shift) => (shift.closed_time ? refuse('This shift is closed already.') : shift);
/**
 * For "a,b" both shifts are looked up and checked before the list is returned, so one closed shift
 * in it refuses the call before the first is ended.
 */
const namedShifts = (call: Call) =>
  call
    .text('shiftunkid')
    .split(',')
    .map((id) => running(namedShift(call, id)));

function start(call: Call, userunkid: string): Shift {
  if (!users.get(userunkid)) refuse('This user is not known.');
  // A user has one running shift at a time; runningShift relies on that, as it returns a single
  // match.
  if (runningShift(userunkid)) refuse(`The shift of ${userName(userunkid)} is running already.`);
  const opening = rowsOf(call.args['shiftdetail']).map(cashOf);
  // The one who starts the shift is kept apart from the one it belongs to, as a manager may start
  // it for somebody else.
  return startShift(userunkid, call.user.userunkid, call.text('started_time') || dateTimeText(), opening);
}

const ownerOf = (call: Call) => call.text('userunkid') || call.user.userunkid;

function addMovements(call: Call): void {
  const shift = running(namedShift(call));
  for (const row of rowsOf(call.args['shiftdetail'])) {
    const [kind, cash] = [asText(row['trantype']), cashOf(row)];
    // Refuses 0 and NaN, so "x" stops here. A negative amount gets past this line and is refused
    // by movementOf.
    if (!isMovementKind(kind) || !cash.currencyamount) refuse('This is no movement of cash.');
    shift.movements.push(movementOf(kind, cash, asText(row['trandatetime']) || dateTimeText()));
  }
  shifts.save(shift);
}

function voidMovement(call: Call): void {
  // The opening cash cannot be voided: its id matches no movement here.
  const isMeant = ({ id, trantype }: Shift['movements'][number]) =>
    id === call.text('detailid') && trantype !== 'OPEN';
  // The call names only the movement, so its shift is searched for among the running ones. A
  // movement of a closed shift is not found, and shiftOf refuses.
  const shift = shiftOf(
    call,
    shifts.all({ closed_time: '' }).find(({ movements }) => movements.some(isMeant)),
  );
  // The row stays in the list with a mark. The drawer's sums leave it out, while the shift's
  // details still show it.
  shifts.save({
    ...shift,
    movements: shift.movements.map((row) => (isMeant(row) ? { ...row, isvoid: true } : row)),
  });
}

function end(call: Call): object {
  const time = call.text('closeddatetime') || dateTimeText();
  const rows = rowsOf(call.args['closingData']).filter((row) => row['currencyunkid']);
  const closedby = call.user.userunkid;
  if (call.args['multiple'] === true) {
    // The rows of all the shifts come in one list, and each shift is ended with those that carry
    // its id. A shift without rows is ended with a count of 0.
    for (const shift of namedShifts(call))
      endShift(
        shift,
        closedby,
        time,
        rows.filter((row) => row['shiftunkid'] === shift.shiftunkid).map(cashOf),
      );
    return { status: 'success', statusCode: 200, message: '' };
  }
  return shiftSummary(endShift(running(namedShift(call)), closedby, time, rows.map(cashOf)));
}

function managerList(call: Call): object {
  const wantsRunning = call.text('load') === 'RUNNING';
  // A user with a running shift is listed under RUNNING even if he is not set to work by shifts.
  // The other list holds only those who are, and have none running.
  const listed = users
    .all()
    .filter((user) =>
      runningShift(user.userunkid) ? wantsRunning : !wantsRunning && isOn(user.operationbyshift),
    );
  return { data: listed.map(managerRow) };
}

function reportData(call: Call): object {
  const blind = !hasRight(call.user, Privilege.viewShiftBalance);
  return { data: shiftReport(namedShift(call), { withDetail: call.text('printWith') === '0', blind }) };
}

function countPrint(call: Call): void {
  // A closed shift may be printed as well, so running is not asked here.
  const shift = namedShift(call);
  shifts.save({ ...shift, printcount: shift.printcount + 1 });
}

function transferOrders(call: Call): void {
  const userunkid = call.text('userid');
  // The shift sent must be the one that the new owner has running now. An id from a list loaded
  // before that shift ended is refused.
  if (runningShift(userunkid)?.shiftunkid !== call.text('shiftid'))
    refuse("This user's shift is not running.");
  for (const folio of foliosOf(call.text('folioid'))) {
    changeFolio(folio, ({ guestdata }) => (guestdata.userunkid = userunkid));
  }
}

const activeShiftUsers = () =>
  shifts.all({ closed_time: '' }).map(({ userunkid, shiftunkid }) => ({
    userid: userunkid,
    name: userName(userunkid),
    shiftid: shiftunkid,
  }));

paths({
  'shiftmanagement/getactiveshiftuserlist': { bare: true, run: activeShiftUsers },
  'shiftmanagement/transferorderownership': { right: [Privilege.changeOwner, right], run: transferOrders },
  'shiftmanagement/startShift': {
    ok: 'Success',
    // For one's own shift the right to start it is named beside the manager's; for another user's
    // shift only the manager's is.
    right: (c) => (ownerOf(c) === c.user.userunkid ? [Privilege.startOwnShift, right] : right),
    once: true,
    run: (c) => ({ startdbtime: start(c, ownerOf(c)).startdbtime }),
  },
  'shiftmanagement/startMultipleShift': {
    once: true,
    right,
    // Every user in the list gets the same opening cash and the same start time, as each start
    // reads them from the one call.
    run: (c) => asList(c.args['userunkid']).forEach((id) => start(c, asText(id))),
  },
  'shiftmanagement/shiftdetails': { run: (c) => ({ shiftdata: shiftData(c.user) }) },
  'shiftmanagement/getShiftDetail': {
    bare: true,
    run: (c) => shiftDetail(shiftOf(c, runningShift(c.text('userid')))),
  },
  'shiftmanagement/insertshiftdetail': { once: true, run: addMovements },
  'shiftmanagement/voidShiftTransaction': { once: true, ok: 'Success', run: voidMovement },
  'shiftmanagement/getDataForEndShift': { bare: true, run: (c) => closingRows(running(namedShift(c))) },
  'shiftmanagement/getDataForMultipleEndShift': {
    right,
    run: (c) => ({ data: namedShifts(c).map(multiClosingRow) }),
  },
  'shiftmanagement/endShift': { once: true, bare: true, run: end },
  'shiftmanagement/loadShiftManagerList': { right, run: managerList },
  'shiftmanagement/getReportData': { run: reportData },
  'shiftmanagement/updatePrintCount': { ok: 'Success', run: countPrint },
});
