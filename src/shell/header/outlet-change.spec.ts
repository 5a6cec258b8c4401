/*
 * Runs the outlet change against a demo back office whose faults can be switched on. Before each
 * test the manager signs in at the kitchen and one unsent take-away order is put on the device;
 * the tests then follow where that order ends up. Server and device are both cleared afterwards,
 * so no order or fault reaches the next test.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { OrderListService } from '../../services/order-list/order-list.service.ts';
import { demo } from '../../testing/back-office.ts';
import { signIn } from '../../testing/sign-in.ts';
import { option } from '../../testing/dialog-gestures.ts';
import { LandingService } from '../landing/landing.service.ts';
import { LastSyncService } from '../session/last-sync.service.ts';
import { OutletChangeService } from './outlet-change.service.ts';

const common = new Common();
let database: DatabaseService;
let waiting: OrderRecord;

/**
 * Two failures leave the third attempt to succeed; three use up all that the service makes.
 */
const failPushes = (times: number) =>
  demo('faults', { path: 'order/saveall', kind: 'http', status: 500, times });
const onServer = () => demo<OrderRecord[]>(`table/folio?guestunkid=${waiting.guestdata.guestunkid}`);

async function changeToBar(): Promise<void> {
  // Not awaited yet, because the promise settles only after the dialog has been answered by the
  // click below.
  const change = TestBed.inject(OutletChangeService).chooseOutlet();
  await option('Garden Bar').click();
  await change;
}

/** Leaves a take-away order on the device that the back office has never seen. */
beforeEach(async () => {
  await demo('reset', {});
  await signIn('manager', { outlet: 'Kitchen' });
  // There is no page stack to land in.
  vi.spyOn(TestBed.inject(LandingService), 'standBy').mockResolvedValue();
  database = TestBed.inject(DatabaseService);
  await database.truncateOrder();
  // Fills the emptied table from the back office, which provides the take-away order to copy.
  await TestBed.inject(LastSyncService).run('outletChange');
  const model = (await database.getAllOrders()).find(({ guestdata }) => guestdata.ordertype === 'TAKEAWAY');
  // `JSON.stringify` leaves out a key whose replacer returns undefined, so the folio fields vanish
  // at every depth.
  const withoutIds = (name: string, value: unknown) => (name.startsWith('folio') ? undefined : value);
  // The round trip makes a deep copy, so the new values below don't alter the model.
  waiting = JSON.parse(JSON.stringify(model, withoutIds)) as OrderRecord;
  Object.assign(waiting.guestdata, { guestunkid: '1900000000', hash_code: 1, display_order_no: 'OFF-1' });
  await database.saveOrder(waiting.guestdata.guestunkid, waiting);
});

afterEach(async () => {
  await database.truncateOrder();
  await demo('reset', {});
});

it('a waiting order reaches its own outlet first, also at the third attempt', async () => {
  // Read before the change, since afterwards the configuration names the other outlet.
  const kitchen = common.getOutletID();
  await failPushes(2);

  await changeToBar();

  // The array must match in length too, so the order has arrived exactly once.
  expect(await onServer()).toMatchObject([{ guestdata: { outletunkid: kitchen } }]);
  expect(common.getFromTerminalConfig('outletname')).toBe('Garden Bar');
  expect(await database.getAllOrders()).toEqual([]);
});

it('after the third failed synchronisation outlet, menu and order stay', async () => {
  await failPushes(3);

  await changeToBar();

  await expect
    .element(page.getByText('The orders could not be synchronised. Please try again.'))
    .toBeVisible();
  expect(common.getFromTerminalConfig('outletname')).toBe('Brindlecove Kitchen');
  expect(await database.getConfiguration('APP_menuconfig')).toHaveProperty('menuunkid');
  // Still waiting on the device, and unknown to the back office.
  expect([await database.countWaitingOrders(), await onServer()]).toEqual([1, []]);
});

it("after a login at another outlet, the last one's orders are not offered", async () => {
  const offered = async () => {
    // Set only around the query, so that the sign-in between the two calls runs without it.
    TestBed.inject(NetworkStatusService).updateNoInternetAccess(true);
    const { list } = await TestBed.inject(OrderListService).getRunningOrders(OrderTypeCode.TakeAway);
    TestBed.inject(NetworkStatusService).updateNoInternetAccess(false);
    return list.map((row) => row.display_order_no);
  };
  // Shows that the order is offered at first; without this the empty list below would prove
  // nothing.
  expect(await offered()).toContain('OFF-1');

  await signIn('manager', { outlet: 'Garden Bar' });

  expect(await offered()).toEqual([]);
});
