import { TestBed } from '@angular/core/testing';
import { closeTill, Till } from '../../testing/till.ts';
import type { OrderItemLine } from '../engine/order-record.ts';
import { OrderPrinter } from '../ports.ts';
import { GuestDishes } from './guest-dishes.ts';

afterEach(closeTill);

it("sends each dish to the kitchen once that a guest ordered past all terminals, and no colleague's", async () => {
  const till = await Till.open();
  const order = await till.save(await till.take());
  const [dish] = order.orderdata;
  order.guestdata.contactless = { iscontactless: 1 };
  const print = vi.spyOn(TestBed.inject(OrderPrinter), 'printKot');
  const line = (foliodetailunkid: string, quantity: number, more: Partial<OrderItemLine> = {}) => ({
    ...dish,
    ...{ foliodetailunkid, quantity, userunkid: order.guestdata.userunkid },
    ...more,
  });
  const printedOf = (...orderdata: OrderItemLine[]) => {
    print.mockClear();
    const saved = { ...order, orderdata };
    TestBed.inject(GuestDishes).tellKitchen(saved);
    return print.mock.calls.flatMap(([ticket]) =>
      ticket.orderdata.map(({ foliodetailunkid, difference }) => `${foliodetailunkid}: ${difference}`),
    );
  };

  expect(printedOf(line('soup', 1), line('tea', 1, { userunkid: 'colleague' }))).toEqual(['soup: 1']);
  expect(printedOf(line('soup', 1))).toEqual([]);
  expect(printedOf(line('soup', 3), line('cake', 1), line('pie', 1, { hold: 1 }))).toEqual([
    'soup: 2',
    'cake: 1',
  ]);
  expect(printedOf(line('soup', 2), line('cake', 1), line('pie', 1))).toEqual(['pie: 1']);
});
