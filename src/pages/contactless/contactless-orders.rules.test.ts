import * as fc from 'fast-check';
import { OrderTotalsCalculator } from '../../order/engine/order-totals.ts';
import { testMaster } from '../../order/engine/testing/master.fixture.ts';
import { seedOf } from '../../order/engine/testing/random-order.fixture.ts';
import { listRowsOf } from './contactless-orders.rules.ts';

const totals = new OrderTotalsCalculator(testMaster());
const junkIn = (...fields: string[]) => fc.dictionary(fc.constantFrom(...fields), fc.anything());

it("lists guests' orders whatever a phone has put into one", () => {
  const header = junkIn(
    'type',
    'table_name',
    'roominfo',
    'address',
    'fname',
    'mobile',
    'time',
    'orderSource',
  );
  const line = junkIn('product_name', 'price', 'quantity', 'pax', 'void', 'modifier', 'tax', 'discount');
  const payment = junkIn('amount', 'void', 'extracharge');
  const order = fc.record({ orderdata: fc.array(line), paymentdata: fc.array(payment) });
  fc.assert(
    fc.property(fc.nat(5), header, order, (type, odd, parts) => {
      const order_info = JSON.stringify({ guestdata: { type, ...odd, guestunkid: '1' }, ...parts });
      const row = {
        cldorderqueueunkid: '7',
        device_UUID: 'A',
        outletunkid: '1',
        status: 'PENDING',
        order_info,
      };
      for (const { place, words } of listRowsOf(row, (shown) => totals.calculateOrderAmount(shown)))
        expect([typeof place, words.includes('[object')]).toEqual(['string', false]);
    }),
    {
      numRuns: 200,
      seed: seedOf(process.env['SEED']),
      examples: [[0, {}, { orderdata: [{ void: { toString: 0 } }], paymentdata: [] }]],
    },
  );
});
