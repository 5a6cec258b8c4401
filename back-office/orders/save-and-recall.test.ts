/*
 * Checks that an order survives being reduced to its sent form and rebuilt from master data.
 * Random shops are written to the back office tables, random orders are built, sent through JSON
 * and rebuilt, and the amounts of both sides are compared. One random generator feeds shops and
 * plans alike, so a seed replays the whole run.
 */
import { deepStrictEqual } from 'node:assert';
import { OrderDataFilter } from '../../src/order/engine/order-data-filter.ts';
import { OrderItemModel } from '../../src/order/engine/order-item-model.ts';
import type { OrderMaster } from '../../src/order/engine/order-master.ts';
import type { OrderRecord } from '../../src/order/engine/order-record.ts';
import { OrderTotalsCalculator } from '../../src/order/engine/order-totals.ts';
import { readOrder } from '../../src/order/engine/read-order.ts';
import {
  amountsOf,
  buildOrder,
  Random,
  randomPlan,
  randomShop,
  seedOf,
  UNTIMED,
  type Catalog,
} from '../../src/order/engine/testing/random-order.fixture.ts';
import { discounts, extraCharges, modifierGroups, products, taxGroups } from '../catalog/tables.ts';
import { loadDomains, openData } from '../core/domains.ts';
import { WHOLE } from './merge.ts';
import { rebuildParts } from './rebuild.ts';

/**
 * Orders come in full shops of 100, so 150 runs 200. An empty variable counts as 0 and runs none.
 */
const ORDERS = Number(process.env['RANDOM_ORDERS'] ?? 2000);
const ORDERS_PER_SHOP = 100;

await loadDomains();
openData({ seed: 'demo', products: 0, history: 0 });

/**
 * The trip through JSON drops undefined fields and cuts all ties to the original, so later changes
 * to one copy can't reach the other.
 */
const travelled = (order: object) => readOrder(JSON.parse(JSON.stringify(order)) as OrderRecord);

/** The shop's rows hold only what pricing needs, which is all that is read here. */
function stock(catalog: Catalog, master: OrderMaster): void {
  const save = (table: { save(row: never): unknown }, rows: object[]) =>
    rows.map((row) => table.save(row as never));
  save(
    taxGroups,
    ['1', '2', '3'].map((taxgroupunkid) => ({ taxgroupunkid, ...master.taxGroup(taxgroupunkid) })),
  );
  save(products, [...catalog.products, ...catalog.modifiers]);
  save(modifierGroups, [{ modifiergroupunkid: '1', entries: catalog.modifiers }]);
  save(discounts, [...catalog.itemDiscounts, ...catalog.orderDiscounts]);
  save(extraCharges, catalog.charges);
}

it(`${ORDERS} random orders come back from their sent form with the same amounts`, UNTIMED, () => {
  const seed = seedOf(process.env['SEED']);
  console.log(`Save and recall: replay with SEED=${seed}`);
  const random = new Random(seed);
  for (let count = 0; count < ORDERS;) {
    const { master, catalog } = randomShop(random);
    const [model, calculator] = [new OrderItemModel(master), new OrderTotalsCalculator(master)];
    // Must come before rebuildParts, which looks up in these tables what the sent form lacks.
    stock(catalog, master);
    for (const end = count + ORDERS_PER_SHOP; count < end; count++) {
      const plan = randomPlan(random, catalog);
      const order = buildOrder(plan, master);
      // The calculation comes first because amountsOf reads the copy after it.
      const state = (copy: OrderRecord) => [calculator.calculateOrderAmount(copy), amountsOf(copy)];
      const sent = travelled(OrderDataFilter.filterOrderData(order));
      // Without a stored order nothing can be taken from an earlier save, so each missing field
      // has to come from the master data.
      const parts = rebuildParts(undefined, sent, { ...WHOLE, foliounkid: '1', userunkid: master.userId });
      const recalled = { guestdata: sent.guestdata, ...parts };
      try {
        const expected = state(order);
        deepStrictEqual(state(recalled), expected);
        // What the sent form leaves out must come back too, or the next change of quantity goes wrong.
        for (const line of recalled.orderdata) model.recalculateLine(line);
        deepStrictEqual(state(recalled), expected);
      } catch (cause) {
        // The message holds what a replay needs, and the cause keeps the differing amounts.
        throw new Error(`Order ${count} of RANDOM_ORDERS=${ORDERS} SEED=${seed}: ${JSON.stringify(plan)}`, {
          cause,
        });
      }
    }
  }
});
