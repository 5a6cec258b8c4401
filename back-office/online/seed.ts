/*
 * Loads the online part of a seed: portals first, then marketplace orders and guests' phone
 * orders. The portals must come first, because `placeOrder` refuses an order whose portal it
 * cannot find. A seed without this section changes nothing, and orders for an unknown outlet are
 * skipped.
 */
import { outlets } from '../company/tables.ts';
import type { Seed } from '../core/seed.ts';
import type { Fields } from '../core/values.ts';
import { enableGuestOrders, queueOrder } from './guest-phone.ts';
import { placeOrder } from './marketplace.ts';
import { type Portal, portals } from './tables.ts';

type Waiting = Fields & { outlet: string };

interface OnlineSeed {
  portals: Partial<Portal>[];
  marketplace: Waiting[];
  guests: Waiting[];
}

export const after = ['orders', 'hotel'];

export function seed(source: Seed): void {
  const plan = source.section<OnlineSeed>('online');
  if (!plan) return;
  if (source.options.guestOrders) enableGuestOrders();
  source.load(portals, plan.portals, { outlet_delivery_status: 1, reason: '', username: '' });
  for (const [orders, place] of [
    [plan.marketplace, placeOrder],
    [plan.guests, queueOrder],
  ] as const) {
    for (const order of orders) {
      const outlet = outlets.get(order.outlet);
      if (outlet) place(outlet, order);
    }
  }
}
