/*
 * Closes days against a demo back office and checks the outcome, what the user is told and how
 * many close requests went out. Each test starts with the outlet's working date set to 2024-05-01
 * and keeps the row read after that as what the user has seen. Faults on single requests then lose
 * an answer or fake one.
 */
import { TestBed } from '@angular/core/testing';
import { demo } from '../../testing/back-office.ts';
import { closeTill, fault, requestsTo, Till } from '../../testing/till.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import type { DayCloseOutletRow } from './day-close-records.ts';
import { DayCloseService } from './day-close.service.ts';

const CLOSE = 'dayclose/updateSystemDate';
let service: DayCloseService;
let kitchen: DayCloseOutletRow;

async function read(): Promise<DayCloseOutletRow> {
  return (await service.getOutletList()).find(({ outlet_name }) => outlet_name.includes('Kitchen'))!;
}

/** What the user is told, and how many closes have been sent. */
async function close(seen = kitchen, nextDate?: string): Promise<[string, string | undefined, number]> {
  // The reset drops the calls of an earlier close, so `lastCall` belongs to this one; the request
  // count runs on through the test.
  const told = vi.spyOn(TestBed.inject(AlertService), 'showAlertMessage').mockReset().mockResolvedValue(true);
  const outcome = await service.closeDay([seen], nextDate);
  return [outcome, told.mock.lastCall?.[1], (await requestsTo(CLOSE)).length];
}

beforeEach(async () => {
  await Till.open();
  service = TestBed.inject(DayCloseService);
  vi.spyOn(TestBed.inject(AlertService), 'showSuccessMessage').mockReturnValue();
  await demo('table/folio', { where: { state: 'running' }, set: { state: 'voided' } });
  const where = { outlet_name: 'Brindlecove Kitchen' };
  await demo('table/outlet', { where, set: { workingdate: '2024-05-01' } });
  kitchen = await read();
});
afterEach(closeTill);

it('an evening that was closed without an answer is closed once, and the next evening is closed, too', async () => {
  await fault(CLOSE, 'lose-reply');
  // The list read before the close gets through and the one after it fails, so nothing shows
  // whether the date has moved.
  await fault('dayclose/getmultioutletdayclose', 'lose-request', { skip: 1, times: 9 });
  expect(await close()).toEqual(['unknown', expect.stringContaining('may not have been closed'), 1]);
  await demo('faults', undefined, 'DELETE');
  // `kitchen` still holds the old date and the list now shows a later one, so no second request is
  // sent and the count stays at 1.
  expect(await close()).toEqual(['refused', 'The system is already up to date!', 1]);
  const next = await read();
  expect(await close(next, next.next_audit_date)).toEqual(['closed', undefined, 2]);
});

it('an outlet whose date stands still is named, whatever the answer', async () => {
  await fault(CLOSE, 'reply', { reply: { status: 'Success', statusCode: 200 } });
  expect(await close()).toEqual(['refused', expect.stringMatching(/not moved.*Brindlecove Kitchen/), 1]);
});
