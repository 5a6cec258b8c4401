/*
 * Tests the closing of a working date through the calls a terminal makes. Before each test the
 * auditor signs in and the outlet's date is set two days back, so that a close is due. `outletid`
 * is read when `close` runs, so a test can change it to close several outlets.
 */
import { beforeEach, expect, it } from 'vitest';
import { addDays, dateText } from '../core/clock.ts';
import { terminalForTests } from '../core/test-terminal.ts';

const terminal = terminalForTests('--history', '3');
const day = (offset: number) => dateText(addDays(offset));
const kitchen = async () => (await terminal.demo('table/outlet'))[0];
let outletid: unknown;
const close = async (newauditdate?: string) =>
  (await terminal.call('dayclose/updateSystemDate', { outletid, newauditdate }))['status'];

beforeEach(async () => {
  await terminal.login('auditor');
  outletid = (await kitchen())['outletunkid'];
  await terminal.demo('table/outlet', { where: { outletunkid: outletid }, set: { workingdate: day(-2) } });
});

it.each([
  [day(-1), day(-1)],
  [undefined, day(0)],
])(
  'the same close to %s twice moves the date once, and never over running orders',
  async (wanted, reached) => {
    // The first error comes from the running orders. Once they are voided, the second can only
    // come from the date, which lies too far ahead.
    expect(await close(wanted)).toBe('error');
    await terminal.demo('table/folio', { where: { state: 'running' }, set: { state: 'voided' } });
    expect(await close(day(5))).toBe('error');
    // The calls run one after the other. With a date, the second finds it reached. Without one,
    // today could still be closed, so only the record of the first close marks the repeat.
    expect([await close(wanted), await close(wanted)]).toEqual(['Success', 'alreadyupdated']);
    expect((await kitchen())['workingdate']).toBe(reached);
  },
);

it('a close of several outlets is no repeat of one that has just closed the first', async () => {
  await terminal.login('manager');
  await terminal.demo('table/folio', { where: { state: 'running' }, set: { state: 'voided' } });
  const set = { workingdate: day(-2), outletconfiglist: { general: { activatedayclose: '1' } } };
  await terminal.demo('table/outlet', { set });
  const outlets = async () => (await terminal.demo('table/outlet')).slice(0, 2);
  const dates = async () => (await outlets()).map(({ workingdate }) => workingdate);
  await close();
  expect(await dates()).toEqual([day(0), day(-2)]);
  // The joined ids differ from the single id stored with the first close, so the first outlet
  // moves again, to tomorrow.
  outletid = (await outlets()).map((outlet) => outlet['outletunkid']).join();
  await close();
  expect(await dates()).toEqual([day(1), day(0)]);
});

it('offers the days up to today as the next working date', async () => {
  expect(await terminal.call('dayclose/getdayclosesummary', { outletid })).toMatchObject({
    data: { currentdate: day(-2), mindate: day(-1), serverdate: day(0) },
  });
});
