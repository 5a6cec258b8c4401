/*
 * Fills the store with drivers and with delivery orders taken some minutes ago, as the seed's
 * section lists them. Drivers are loaded first because each order looks up its own. Outlets and
 * guests must already exist, since an order that lacks either is skipped without an error.
 */
import { outlets } from '../company/tables.ts';
import { dateTimeText, now } from '../core/clock.ts';
import type { Seed } from '../core/seed.ts';
import { guests } from '../guests/tables.ts';
import { addItems, openOrder } from '../online/outside-orders.ts';
import { saveOrder } from '../orders/save-order.ts';
import { giveDriver } from './board.ts';
import { deliveries, type Driver, drivers } from './tables.ts';

interface CallOrder {
  outlet: string;
  user: string;
  /** The mobile number of a known guest. */
  mobile: string;
  /** Since it was taken. */
  minutes: number;
  /** With one, the order is on its way. */
  driver?: string;
}

export const after = ['online'];

export function seed(source: Seed): void {
  const plan = source.section<{ drivers: Partial<Driver>[]; calls: CallOrder[] }>('delivery');
  source.load(drivers, plan?.drivers);
  plan?.calls.forEach(takeCall);
}

function takeCall(call: CallOrder): void {
  const [outlet, guest] = [outlets.get(call.outlet), guests.find({ mobile: call.mobile })];
  if (!outlet || !guest) return;
  const { contractunkid, name: fname, mobile, address, city, zipcode } = guest;
  const takenAt = new Date(now().getTime() - call.minutes * 60_000);
  // The key is the moment of taking in seconds. The time is passed only if it falls on today's
  // date: at 00:10, an order taken 30 minutes ago goes without it.
  const composer = openOrder(outlet, 'DELIVERY', {
    ...{ contractunkid, fname, mobile, address, city, zipcode },
    guestunkid: String(Math.floor(takenAt.getTime() / 1000)),
    userunkid: call.user,
    expected_delivery_time: 30,
    ...(takenAt.getDate() === now().getDate() && { time: dateTimeText(takenAt) }),
  });
  const folio = saveOrder(addItems(composer, outlet, []).order, { userunkid: call.user, source: 'seed' });
  const driver = drivers.get(call.driver);
  // Without a known driver no delivery is saved, and `statusOf` falls back to Confirmed.
  if (!driver) return;
  giveDriver(folio, driver);
  deliveries.save({ foliounkid: folio.foliounkid, status: 'Dispatched' });
}
