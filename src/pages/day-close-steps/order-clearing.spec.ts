import { TestBed } from '@angular/core/testing';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { answer } from '../../order/items/taking-order.fixture.ts';
import { SettlementDialog } from '../../order/ports.ts';
import { DayCloseService } from '../../services/day-close/day-close.service.ts';
import { closeTill, foliosOf, Till } from '../../testing/till.ts';
import { OrderClearing } from './order-clearing.service.ts';

afterEach(closeTill);

async function rowsOf({ guestdata }: OrderRecord) {
  const { orders } = await TestBed.inject(DayCloseService).getOrderList(guestdata.outletunkid);
  return orders.filter((row) => row.foliounkid === guestdata.foliounkid);
}

it('a partly paid order is settled in the whole dialog, as the bulk settlement would refuse it', async () => {
  const open = (order: OrderRecord) => Promise.resolve({ action: 'CHANGE', data: till.pay(order) });
  const till: Till = await Till.open('manager', [{ provide: SettlementDialog, useValue: { open } }]);
  const order = await till.save(till.pay(await till.take(), 'CASH', { amount: 1 }));
  expect(await TestBed.inject(OrderClearing).settleOrders(await rowsOf(order))).toBe(true);
  expect((await foliosOf(order))[0].state).toBe('settled');
});

it('the list is read again when another terminal has settled one of its orders', async () => {
  const till = await Till.open();
  const order = await till.save(await till.take());
  const rows = await rowsOf(order);
  await till.save(till.pay(order));
  const settling = TestBed.inject(OrderClearing).settleOrders(rows);
  await answer('partly paid', 'OK');
  expect(await settling).toBe(true);
});
