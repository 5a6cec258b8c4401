import { TestBed } from '@angular/core/testing';
import { closeTill, Till } from '../../testing/till.ts';
import { DineInService } from './dine-in.service.ts';
import { dueOf } from './table-orders.ts';

afterEach(closeTill);

it('keeps the last known floor when the network goes, but for what the device itself has changed since', async () => {
  const till = await Till.open();
  // Each answer is that of a terminal that has just started.
  const dineIn = () => TestBed.runInInjectionContext(() => new DineInService());
  const cards = async () =>
    Object.values(await dineIn().getRunningOrders()).flatMap((table) => table?.guestdata ?? []);
  const keys = async () => (await cards()).map(({ guestunkid }) => guestunkid).sort();
  const ofOthers = await cards();
  expect(ofOthers.length).toBeGreaterThan(1);
  const [{ foliounkid, guestunkid, ...card }, ...others] = ofOthers;
  const order = await till.orderOp.recallOrder({ foliounkid, guestunkid, due: dueOf(card as never) });

  // Another terminal has had it paid, and this one still has its copy.
  const paid = structuredClone(order);
  Object.assign(paid.guestdata, { guestunkid: '1', foliounkid: '1', updated_at: '2020-01-01 20:00:00' });
  await till.database.keepSavedOrder(paid, paid);

  till.setOnline(false);
  expect(await keys()).toEqual(ofOthers.map((one) => one.guestunkid).sort());
  till.addLine(order).orderdata.at(-1)!.hold = 1;
  const waiting = await till.save(order);
  expect((await cards()).find((one) => one.guestunkid === guestunkid)).toMatchObject({ hold: 1 });
  await till.save(till.pay(waiting));
  expect(await keys()).toEqual(others.map((one) => one.guestunkid).sort());

  await till.database.deleteOrder('1');
  till.storage.add('selectedTerminal', { ...till.storage.read('selectedTerminal')!, outletunkid: '999' });
  expect(await keys()).toEqual([]);
});
