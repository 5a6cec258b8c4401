import { TestBed } from '@angular/core/testing';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { SettlementDialog } from '../../order/ports.ts';
import { DayCloseService } from '../../services/day-close/day-close.service.ts';
import { closeTill, foliosOf, Till } from '../../testing/till.ts';
import { OpenOrders } from './open-orders.service.ts';

afterEach(closeTill);

it('a partly paid order is settled in the whole dialog, as the bulk settlement would refuse it', async () => {
  // Uses `till` before its declaration, which works because the dialog is opened only after the
  // till has been assigned.
  const open = (order: OrderRecord) => Promise.resolve({ action: 'CHANGE', data: till.pay(order) });
  const till: Till = await Till.open('manager', [{ provide: SettlementDialog, useValue: { open } }]);
  // One unit in cash leaves a balance, so the saved order is partly paid.
  const order = await till.save(till.pay(await till.take(), 'CASH', { amount: 1 }));
  const { foliounkid, outletunkid } = order.guestdata;
  const { orders } = await TestBed.inject(DayCloseService).getOrderList(outletunkid);

  // The outlet's list may hold other orders; a second row would take away the case of a single
  // one.
  const rows = orders.filter((row) => row.foliounkid === foliounkid);
  expect(await TestBed.inject(OpenOrders).settleOrders(rows)).toBe(true);
  expect((await foliosOf(order))[0].state).toBe('settled');
});
