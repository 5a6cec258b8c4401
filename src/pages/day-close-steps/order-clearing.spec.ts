/*
 * Checks how orders that block a day close are settled: a single one through the settlement
 * dialog, several through the bulk settlement. Each test saves orders at a till, reads them back
 * as day close rows and settles those.
 */
import { TestBed } from '@angular/core/testing';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { answer } from '../../order/items/taking-order.fixture.ts';
import { SettlementDialog } from '../../order/ports.ts';
import { DayCloseService } from '../../services/day-close/day-close.service.ts';
import { closeTill, foliosOf, Till } from '../../testing/till.ts';
import { OrderClearing } from './order-clearing.service.ts';

afterEach(closeTill);

/**
 * Reads the rows from the service, as the page does, and keeps those of the given order.
 */
async function rowsOf({ guestdata }: OrderRecord) {
  const { orders } = await TestBed.inject(DayCloseService).getOrderList(guestdata.outletunkid);
  return orders.filter((row) => row.foliounkid === guestdata.foliounkid);
}

/** The bulk settlement would refuse the one, and offers the other no card with a surcharge. */
it.each([1, 0])('a single order of which %d is paid is settled in the whole dialog', async (amount) => {
  const open = (order: OrderRecord) => Promise.resolve({ action: 'CHANGE', data: till.pay(order) });
  const till: Till = await Till.open('manager', [{ provide: SettlementDialog, useValue: { open } }]);
  const taken = await till.take();
  // An amount of 0 is falsy, so that case saves the order without any payment.
  const order = await till.save(amount ? till.pay(taken, 'CASH', { amount }) : taken);
  expect(await TestBed.inject(OrderClearing).settleOrders(await rowsOf(order))).toBe(true);
  expect((await foliosOf(order))[0].state).toBe('settled');
});

// Two rows rule out the single dialog, so this takes the bulk way.
it('the list is read again when another terminal has settled one of its orders', async () => {
  const till = await Till.open();
  const orders = [await till.save(await till.take()), await till.save(await till.take())];
  const rows = (await Promise.all(orders.map(rowsOf))).flat();
  // Paid after the rows were read, so they still show the order as due.
  await till.save(till.pay(orders[0]));
  // Not awaited yet: the settlement waits for the answer given on the next line, and awaiting it
  // here would never end.
  const settling = TestBed.inject(OrderClearing).settleOrders(rows);
  await answer('partly paid', 'OK');
  expect(await settling).toBe(true);
});
