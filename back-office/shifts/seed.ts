/*
 * Adds the shifts of the seed data: past ones that are worked through from opening to count, and
 * then those that are still running. Both go through the same functions as real shifts, so their
 * balances are worked out in the ordinary way.
 */
import { addDays, dateText, dateTimeText } from '../core/clock.ts';
import type { Seed } from '../core/seed.ts';
import { folios } from '../orders/tables.ts';
import { drawerOf } from './drawer.ts';
import { type Cash, endShift, movementOf, startShift } from './running-shift.ts';

interface SeededShift {
  user: string;
  opening: Cash[];
}

interface PastShift extends SeededShift {
  daysAgo: number;
  paidOut: Cash;
  /** What was missing from the drawer. */
  short: number;
}

/**
 * The past shifts are built from stored orders. If there were none yet, work would add no shift.
 */
export const after = ['orders'];

export function seed(source: Seed): void {
  const { closed = [], running = [] } =
    source.section<{ closed?: PastShift[]; running?: SeededShift[] }>('shifts') ?? {};
  for (const past of closed) work(past);
  for (const { user, opening } of running) startShift(user, user, dateTimeText(), opening);
}

/** The shift gets the payments of the orders that its user took on that day; without any there was none. */
function work({ user, opening, daysAgo, paidOut, short }: PastShift): void {
  const day = dateText(addDays(-daysAgo));
  const orders = folios.all({ day }).filter(({ guestdata }) => guestdata.userunkid === user);
  if (!orders.length) return;
  // startShift stamps the present time, so the copy puts the past day in its place. endShift
  // stores the copy.
  const shift = { ...startShift(user, user, `${day} 10:45:00`, opening), startdbtime: `${day} 10:45:00` };
  shift.movements.push(movementOf('PAYOUT', paidOut, `${day} 15:20:00`));
  for (const order of orders) {
    // The payments must carry the shift and be saved before drawerOf runs, as it finds them by a
    // query on the stored data.
    for (const payment of order.paymentdata) payment.shift = shift.shiftunkid;
    folios.save(order);
  }
  // With 500 expected and 5 short, 495 is counted and the variance is 5. The expected amount is in
  // the base currency, so the payout has to be in it too.
  const counted = {
    currencyunkid: paidOut.currencyunkid,
    currencyamount: drawerOf(shift).expectedamt - short,
  };
  endShift(shift, user, `${day} 22:30:00`, [counted]);
}
