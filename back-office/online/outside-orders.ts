import type { OrderHeader, OrderTypeName } from '../../src/order/engine/order-record.ts';
import { menus, products, type Product } from '../catalog/tables.ts';
import { frozenOf } from '../catalog/look-ups.ts';
import { users, type Outlet } from '../company/tables.ts';
import { dateTimeText, now, workingDate } from '../core/clock.ts';
import { refuse } from '../core/refusal.ts';
import { asFields, asList, asText } from '../core/values.ts';
import { OrderComposer } from '../orders/compose.ts';

const DISHES_OFFERED = 12;
const MOST_UNITS = 99;

let lastKey = 0;

/** The first of the menu, unless `most` says more. */
export function dishesOf(outlet: Outlet, most = DISHES_OFFERED): Product[] {
  const frozen = frozenOf(outlet.outletunkid).map(({ unkid }) => unkid);
  return (menus.get(outlet.menuunkid)?.groups ?? [])
    .flatMap((group) => group.subgroups.flatMap((subgroup) => subgroup.entries))
    .slice(0, most)
    .flatMap(({ productunkid }) => products.get(productunkid) ?? [])
    .filter((dish) => !dish.members && Number(dish.price) > 0 && !frozen.includes(dish.productunkid));
}

/** An order that begins outside the restaurant, in the name of the company's first user. */
export function openOrder(
  outlet: Outlet,
  ordertype: OrderTypeName,
  header: Partial<OrderHeader>,
): OrderComposer {
  // Screens read from the key how long an order has waited.
  const seconds = Math.floor(now().getTime() / 1000);
  lastKey = Math.abs(lastKey - seconds) < 60 ? Math.max(lastKey + 1, seconds) : seconds;
  const time = `${workingDate(outlet)}${dateTimeText().slice(10)}`;
  const { userunkid } = users.all()[0];
  return new OrderComposer(outlet, { guestunkid: String(lastKey), ordertype, time, userunkid, ...header });
}

/** `items` are `{name, quantity?, remark?}`; without any, two of the first dish and one of the second. */
export function addItems(composer: OrderComposer, outlet: Outlet, items: unknown): OrderComposer {
  const dishes = dishesOf(outlet, asList(items).length ? Infinity : undefined);
  const usual = dishes.slice(0, 2).map((dish, index) => ({ name: dish.product_name, quantity: 2 - index }));
  for (const { name, quantity = 1, remark } of (asList(items).length ? asList(items) : usual).map(asFields)) {
    const dish =
      dishes.find(({ product_name }) => product_name === name) ??
      refuse(`${asText(name)} is not on the menu.`);
    if (!(Number(quantity) > 0 && Number(quantity) <= MOST_UNITS)) refuse('This quantity is not possible.');
    const lines = composer.add(dish, Number(quantity)).order.orderdata;
    lines[lines.length - 1].remark = asText(remark);
  }
  composer.totals();
  return composer;
}
