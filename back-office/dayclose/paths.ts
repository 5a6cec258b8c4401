/*
 * Serves the day close: lists the outlets a user may close, shows their orders, moves the working
 * date on or back, and lists the signed-in devices. A close finds all named outlets, sets aside
 * those that have already moved, then checks and saves the rest in turn. Both directions go
 * through `moveDate`, which also writes the audit entry. `dayCloses` has to keep step with the
 * dates, since its last record tells a repeat and sets how far back late orders are sought.
 */
import { Privilege } from '../../src/core/privileges.ts';
import type { SignedInUser } from '../../src/services/day-close/day-close-records.ts';
import { audit, company, type Outlet, outlets } from '../company/tables.ts';
import { dateTimeText, now } from '../core/clock.ts';
import { type Login, logins } from '../core/login.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { userName } from '../orders/master.ts';
import { folios } from '../orders/tables.ts';
import {
  dayAfter,
  dayCloseRow,
  daySummary,
  isDue,
  lastClose,
  lateOrders,
  nextDate,
  openOrders,
  outletRow,
  runningOrders,
  usesDayClose,
} from './day.ts';
import { dayCloses } from './tables.ts';

const right = Privilege.dayClose;
const ok = 'Success';
/** A close without a date that names the same outlets so soon after another is taken for its repeat. */
const REPEAT_WITHIN_MS = 10 * 60_000;

const closable = ({ user }: Call): Outlet[] =>
  outlets
    .all()
    .filter(
      (outlet) =>
        usesDayClose(outlet) && (user.sysdefined === '1' || user.outlets.includes(outlet.outletunkid)),
    );

/**
 * Searches only what the user may close, so an outlet of others, one without day close and an
 * unknown id all get the same refusal.
 */
const outletOf = (call: Call, id = call.text('outletid')): Outlet =>
  closable(call).find(({ outletunkid }) => outletunkid === id) ??
  refuse('You cannot close the day of this outlet.');

/** The latest sign-in of each registered device. A browser never signs out here: the socket knows of those. */
function deviceLogins({ outletunkid: outlet }: Outlet): Login[] {
  // A later login replaces an earlier one of the same device, which relies on the store giving the
  // oldest first. Filtering comes afterwards, so a device whose latest login has ended is not
  // listed for an older one.
  const latest = new Map(logins.all().map((login) => [login.device, login]));
  return [...latest.values()].filter(
    (login) => Number(login.device) && !login.left && login.outlet === outlet,
  );
}

function signedInUsers(call: Call): { data: SignedInUser[] } {
  const data = deviceLogins(call.outlet).map((login) => ({
    name: userName(login.user),
    login_from: login.deviceName,
    logindatetime: login.signedInAt,
    appdeviceunkid: login.device,
    isSelf: login.id === call.login?.id,
  }));
  return { data };
}

/**
 * `outlet` must be the record as read before the move: the copy is saved with the new date, while
 * the description takes the old one from `outlet`.
 */
function moveDate(call: Call, outlet: Outlet, workingdate: string, operation: string): void {
  outlets.save({ ...outlet, workingdate });
  const description = `The working date of ${outlet.outlet_name} went from ${outlet.workingdate} to ${workingdate}.`;
  audit.add({
    operation,
    description,
    time: dateTimeText(),
    user: call.user.userunkid,
    outlet: outlet.outletunkid,
  });
}

/**
 * Tells whether a request has nothing left to do for this outlet. A date that lies ahead counts as
 * moved. With a wanted date, it is enough that the outlet has reached it. Without one, the last
 * close must have named the very same text of outlets within ten minutes. An outlet that was never
 * closed is not a repeat.
 */
function isMoved(call: Call, outlet: Outlet, wanted: string): boolean {
  if (!isDue(outlet)) return true;
  if (wanted) return wanted <= outlet.workingdate;
  const last = lastClose(outlet);
  return last?.named === call.text('outletid') && now().getTime() - last.at < REPEAT_WITHIN_MS;
}

/**
 * All checks come before the first write. A wanted date at or before the working date never gets
 * here, as `isMoved` has set it aside, so `to` lies after the working date and at most on the next
 * date.
 */
function close(call: Call, outlet: Outlet, to: string): void {
  const name = outlet.outlet_name;
  if (!/^\d{4}-\d\d-\d\d$/.test(to) || to > nextDate(outlet)) refuse(`${name} cannot move on to this date.`);
  // Orders synced late block the close too while they run, though `runningOrders` does not show
  // them.
  if (openOrders(outlet).length) refuse(`${name} still has running orders.`);
  if (company().restrictDayClose === 'YES' && deviceLogins(outlet).some(({ id }) => id !== call.login?.id))
    refuse(`Other users are still signed in to ${name}.`);
  dayCloses.add({
    outlet: outlet.outletunkid,
    from: outlet.workingdate,
    to,
    at: now().getTime(),
    named: call.text('outletid'),
  });
  moveDate(call, outlet, to, 'Day Close');
}

/** All of the outlets or none. */
function updateSystemDate(call: Call): object | undefined {
  const wanted = call.text('newauditdate');
  // The set closes an outlet named twice only once. Every id is looked up before the first close,
  // so an unknown one is refused before anything is written.
  const named = [...new Set(call.text('outletid').split(','))].map((id) => outletOf(call, id));
  const due = named.filter((outlet) => !isMoved(call, outlet, wanted));
  for (const outlet of due) close(call, outlet, wanted || nextDate(outlet));
  return due.length ? undefined : { status: 'alreadyupdated' };
}

/** Orders that were taken on the later date keep it. */
function rollBack(call: Call): void {
  const outlet = outletOf(call);
  if (isDue(outlet)) refuse('Only a working date that lies ahead can be moved back.');
  const last = lastClose(outlet);
  // Without this, a new close soon after the rollback would be taken for a repeat of the one taken
  // back.
  if (last) dayCloses.remove(last.id);
  moveDate(call, outlet, dayAfter(outlet.workingdate, -1), 'Day Close Rollback');
}

function dayCloseData(call: Call): object {
  const outlet = outletOf(call);
  return {
    orders: runningOrders(outlet).map(dayCloseRow),
    dayCloseDate: outlet.workingdate,
    serverdate: nextDate(outlet),
  };
}

function orderCount(call: Call): object {
  const { outletunkid: outlet, workingdate: day } = outletOf(call);
  return { data: folios.all({ day, outlet }).length };
}

paths({
  'dayclose/getCurrentWorkingDate': { ok, run: (c) => ({ currentDate: c.day }) },
  'dayclose/getmultioutletdayclose': { ok, right, run: (c) => ({ data: closable(c).map(outletRow) }) },
  'dayclose/getDayCloseData': { ok, right, run: dayCloseData },
  'dayclose/getSyncOrderData': {
    ok,
    right,
    run: (c) => ({ orders: lateOrders(outletOf(c)).map(dayCloseRow) }),
  },
  'dayclose/getdayclosesummary': { ok, right, run: (c) => ({ data: daySummary(outletOf(c)) }) },
  'dayclose/updateSystemDate': { once: true, ok, right, run: updateSystemDate },
  'dayclose/outletOrderCount': { right, run: orderCount },
  'dayclose/updateRollbackDayclose': { once: true, right: Privilege.rollBackDayClose, run: rollBack },
  'appdevice/loginuserslist': { right, run: signedInUsers },
  'terminalapp/loginuserslist': { right, run: signedInUsers },
});
