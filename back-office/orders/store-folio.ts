import { isDeepStrictEqual } from 'node:util';
import { num, round4, roundTo, text4 } from '../../src/order/engine/amounts.ts';
import { findOrderTotal } from '../../src/order/engine/find-order-total.ts';
import { isClosed } from '../../src/order/engine/is-settled.ts';
import { divisorOf, isLive } from '../../src/order/engine/line-facts.ts';
import { VoidKind, type OrderHeader, type StoredPart } from '../../src/order/engine/order-record.ts';
import { changeStock } from '../catalog/look-ups.ts';
import { now } from '../core/clock.ts';
import { bookTaking, runningShift } from '../shifts/running-shift.ts';
import { shifts } from '../shifts/tables.ts';
import { currencyDigits } from './master.ts';
import { folios, type Folio } from './tables.ts';

/**
 * The last step of every write: sums, state, version, time stamp and menu stock follow from the difference
 * to `before`. Only a change of substance renews the version that makes other copies stale.
 */
export function storeFolio(folio: Folio, before: Folio | undefined, time = now()): Folio {
  sumUp(folio);
  const header = folio.guestdata;
  const changed = before ? changesOf(folio, before) : [];
  if (!before || changed.length) header.hash_code++;
  for (const id of changed) folio.changedIn[id] = header.hash_code;
  // Devices compare this text, so two changes within a second must not share it.
  const earliest = before ? Date.parse(`${before.guestdata.updated_at}Z`) + 1000 : 0;
  header.updated_at = new Date(Math.max(time.getTime(), earliest))
    .toISOString()
    .slice(0, 19)
    .replace('T', ' ');
  moveStock(folio, before);
  if (before) moveCash(folio, before);
  return folios.save(folio);
}

/** For changes that the back office makes itself, such as a new waiter or a void. */
export function changeFolio(stored: Folio, change: (folio: Folio) => void): Folio {
  const folio = structuredClone(stored);
  change(folio);
  const substantial = folio.state !== stored.state || changesOf(folio, stored).length > 0;
  if (substantial) delete folio.lastSender;
  return storeFolio(folio, stored);
}

function sumUp(folio: Folio): void {
  const digits = currencyDigits();
  folio.sums = findOrderTotal(folio);
  // Line totals rebuilt from rounded parts may miss the terminal's by a ten-thousandth.
  const drift = round4(roundTo(folio.sums.finalTotal, digits) - folio.sums.finalTotal);
  if (drift && folio.roundoff.length) {
    folio.roundoff[0].amount = text4(num(folio.roundoff[0].amount) + drift);
    folio.sums = findOrderTotal(folio);
  }
  folio.state = folio.voided?.kind ?? (isClosed(folio, digits) ? 'settled' : 'running');
}

/** "header" and the ids of the parts that differ, came or went. */
function changesOf(folio: Folio, before: Folio): string[] {
  const [current, earlier] = [partsOf(folio), partsOf(before)];
  const ids = new Set([...current.keys(), ...earlier.keys()]);
  return [...ids].filter((id) => !isDeepStrictEqual(current.get(id), earlier.get(id)));
}

function partsOf(folio: Folio): Map<string, unknown> {
  const order = JSON.parse(JSON.stringify(folio)) as Folio;
  const modifiers = order.orderdata.flatMap((line) => line.modifier);
  const parts: StoredPart[] = [
    ...order.orderdata,
    ...modifiers,
    ...[...order.orderdata, ...modifiers].flatMap((line) => line.discount),
    ...order.discountdata,
    ...order.extrachargedata,
    ...order.paymentdata,
    ...order.tipdata,
  ];
  return new Map<string, unknown>([
    ['header', substanceOf(order.guestdata)],
    ...parts.map((part) => [part.foliodetailunkid ?? '', part] as const),
  ]);
}

function substanceOf(header: OrderHeader): object {
  const {
    hash_code,
    updated_at,
    modified_datetime,
    receipt_print_counter,
    guestcheck_print_counter,
    ...rest
  } = header;
  return rest;
}

/** What is given back leaves the drawer of whoever does it. The shift that has taken it counts what still stands. */
function moveCash(folio: Folio, before: Folio): void {
  if (folio.voided?.absorbedBy) return;
  const live = ({ voided, paymentdata }: Folio) => (voided ? [] : paymentdata.filter(isLive));
  const standing = new Set(live(folio).map(({ foliodetailunkid }) => foliodetailunkid));
  for (const payment of live(before).filter(({ foliodetailunkid }) => !standing.has(foliodetailunkid))) {
    const { voiduserunkid } =
      folio.paymentdata.find((line) => line.foliodetailunkid === payment.foliodetailunkid) ?? {};
    const taker = shifts.get(payment.shift ?? '');
    const giver = folio.voided?.teller ?? voiduserunkid ?? '';
    const isTakerOpen = !!taker && !taker.closed_time;
    const own = runningShift(giver);
    // Who works without a shift gives it from that drawer.
    if (own?.shiftunkid === taker?.shiftunkid || (!own && isTakerOpen)) continue;
    const taking = { ...payment, exchangeamount: num(payment.exchangeamount) };
    bookTaking(giver, taking, 'out');
    if (isTakerOpen) bookTaking(taker.userunkid, taking, 'in');
  }
}

function moveStock(folio: Folio, before: Folio | undefined): void {
  const changes = new Map<string, number>();
  const count = (order: Folio | undefined, sign: number) => {
    if (!order || order.state === 'voided') return;
    const add = (product: string, units: number) =>
      changes.set(product, (changes.get(product) ?? 0) + sign * units);
    // Wastage was made, so it stays used up.
    for (const line of order.orderdata.filter((item) => item.void !== VoidKind.voidItem)) {
      const share = line.quantity / divisorOf(line);
      add(line.productunkid, share);
      for (const modifier of line.modifier) {
        if (modifier.void !== VoidKind.voidItem) add(modifier.productunkid, modifier.quantity * share);
      }
    }
  };
  count(before, 1);
  count(folio, -1);
  for (const [product, change] of changes) if (change) changeStock(folio.outlet, product, change);
}
