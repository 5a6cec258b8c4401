/*
 * Checks the rules behind the shift manager's list: what the head box and the button for several
 * users show after a tick, and what is sent when several shifts end. Rows pass through userRows()
 * first, as they do on the page.
 */
import { expect, test } from 'vitest';
import type { ShiftManagerListRow } from '../../services/shifts/shift-records.ts';
import {
  calcVariance,
  multiEndRequest,
  rowsToCount,
  selectionAfter,
  userRows,
} from './shift-manager.rules.ts';

/**
 * Three rows get the user ids 0 to 2 and the shift ids 10 to 12.
 */
const listed = (count: number) =>
  Array.from(
    { length: count },
    (_, at) => ({ userid: String(at), shiftunkid: `1${at}`, name: `User ${at}` }) as ShiftManagerListRow,
  );

// "x" is ticked, "-" isn't, and "s" is signed in.
test.each([
  ['NOTRUNNING', 'row', 'x--', false, false],
  ['NOTRUNNING', 'row', 'xx-', false, true],
  ['NOTRUNNING', 'all', 'x', true, false],
  ['RUNNING', 'row', 'xx-', false, false],
  ['RUNNING', 'row', 'xxs', true, true],
  ['RUNNING', 'row', 'xs', true, true],
  ['RUNNING', 'all', 'xs', false, false],
] as const)('%s after the %s box with %s', (kind, box, marks, selectedAll, showActions) => {
  // The socket's ids may be numbers.
  const rows = userRows(listed(marks.length), kind, [marks.indexOf('s') as unknown as string]);
  // Without an "s" the signed-in id is -1, which matches nobody.
  rows.forEach((row, at) => (row.selected = marks[at] === 'x'));
  expect(selectionAfter(box, rows, kind)).toEqual({ selectedAll, showActions });
});

test('several shifts end with what was typed, nothing for a lone point and 0 where untouched', () => {
  const reply = ['10', '11', '12', '99'].map((shiftunkid) => ({
    shiftunkid,
    sign: '$',
    exp_closing_bal: '250.5',
  }));
  // Shift 99 belongs to none of the three users, so it must be missing from the request.
  const rows = rowsToCount(reply, userRows(listed(3), 'RUNNING', []));
  calcVariance(rows[0], '199.999');
  calcVariance(rows[1], '.');
  // The third row was never typed in and keeps its variance as the text from the reply.
  expect(multiEndRequest(['10', '11', '12'], rows, 'now')).toMatchObject({
    shiftunkid: '10,11,12',
    closingData: [
      { name: 'User 0', baseamount: '199.999', variance: 50.501 },
      { baseamount: '', variance: 250.5 },
      { baseamount: 0, variance: '250.5' },
    ],
  });
});
