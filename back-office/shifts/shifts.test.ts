/*
 * Plays one shift through from a stranger's attempts to its end, with calls to a test terminal.
 * The steps build on each other, so their order matters.
 */
import { expect, it } from 'vitest';
import { terminalForTests } from '../core/test-terminal.ts';

const terminal = terminalForTests('--history', '2');

it("keeps a shift from other cashiers, and a closed one from everybody's changes", async () => {
  const [{ shiftunkid }] = await terminal.demo('table/shift?closed_time=');
  const [{ currencyunkid }] = await terminal.demo('table/currency');
  const trandatetime = '2030-01-01 10:00:00';
  // The same row serves as a movement and as a count; ending a shift ignores its kind and time.
  const cash = (currencyamount: string) => [
    { trantype: 'PAYOUT', currencyunkid, currencyamount, trandatetime },
  ];
  const payOut = async (amount: string) =>
    (await terminal.call('shiftmanagement/insertshiftdetail', { shiftunkid, shiftdetail: cash(amount) }))[
      'status'
    ];
  const end = (counted: string) =>
    terminal.call('shiftmanagement/endShift', { shiftunkid, closingData: cash(counted) });

  await terminal.login('cashier');
  expect(await payOut('5')).toBe('error');
  expect(await end('0')).toMatchObject({ status: 'error' });

  await terminal.login('manager');
  // The calls run in turn and only the last books anything, so the 145 expected below is what
  // remains after that payout.
  expect([await payOut('-5'), await payOut('x'), await payOut('5')]).toEqual(['error', 'error', 'success']);
  expect(await end('140')).toMatchObject({ exp_amt: 145, act_closing_bal: 140 });
  // The shift is closed by now, so even the manager is refused.
  expect(await end('140')).toMatchObject({ status: 'error' });
  expect(await payOut('5')).toBe('error');
});
