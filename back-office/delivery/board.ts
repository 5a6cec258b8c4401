import type { HubOrder } from '../../src/services/online-orders/hub-order.ts';
import { reasons } from '../catalog/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { asFields, asText } from '../core/values.ts';
import { hubForm } from '../online/hub-form.ts';
import { marketOrders } from '../online/tables.ts';
import type { Folio } from '../orders/tables.ts';
import { changeFolio } from '../orders/store-folio.ts';
import { deliveries, type Driver, drivers } from './tables.ts';

/** The back office has its own words for two of the hub's. */
const OWN_WORDS: Partial<Record<string, string>> = { Acknowledged: 'Confirmed', FoodReady: 'Prepared' };
/** A marketplace that sends its own rider leaves the order without a type. */
const WITH_OWN_RIDERS = ['zomato', 'swiggy'];

const USUAL_MINUTES = 30;

/** A take-away is handed over when it is paid. */
export function statusOf(folio: Folio): string {
  if (folio.voided) return 'Cancelled';
  const market = marketOrders.get(folio.guestdata.morvel_ref_id);
  if (market) return OWN_WORDS[market.status] ?? market.status;
  if (folio.guestdata.ordertype === 'TAKEAWAY' && folio.state === 'settled') return 'Completed';
  return deliveries.get(folio.foliounkid)?.status ?? 'Confirmed';
}

/** An order as the delivery paths give it. */
export function boardForm(folio: Folio): HubOrder {
  const form = hubForm(folio);
  const { details } = form.order;
  const driver = drivers.get(asText(asFields(folio.guestdata)['driverunkid']));
  details.status = statusOf(folio);
  if (driver) Object.assign(details, { drivername: driver.drivername, driver_contact: driver.mobile });
  if (WITH_OWN_RIDERS.includes(details.source)) details.order_type = '';
  if (details.ref_id) return form;
  // The key of the first save: the order has been given another if that was taken.
  const createdAt = parseInt(folio.born) * 1000;
  const expected = createdAt + (folio.guestdata.expected_delivery_time || USUAL_MINUTES) * 60_000;
  Object.assign(details, {
    ordered_time: createdAt,
    expected_delivery_time: expected,
    expected_delivery_time1: dateTimeText(new Date(expected)),
    actual_delivery_time: deliveries.get(folio.foliounkid)?.actual_delivery_time,
    reason_name: reasons.get(folio.voided?.reasonunkid)?.reason_name,
  });
  return form;
}

/** In the header, where the order lists and the reports read it. */
export function giveDriver(folio: Folio, { driverid, drivername }: Driver): void {
  changeFolio(folio, ({ guestdata }) => void Object.assign(guestdata, { driverunkid: driverid, drivername }));
}
