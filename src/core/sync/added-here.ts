import { round4, toDecimals } from '../../order/engine/amounts.ts';
import { isHeld } from '../../order/engine/kitchen.ts';
import { isLive, isVoided } from '../../order/engine/line-facts.ts';
import type { OrderRecord, StoredPart } from '../../order/engine/order-record.ts';
import { isUnstored, isVoidedHere } from '../../order/engine/payment-facts.ts';

const storedOf = <P extends StoredPart>(parts: P[], { foliodetailunkid: id }: P) =>
  parts.find(({ foliodetailunkid }) => id && id === foliodetailunkid);

/** Of the device's copy only the dishes that others have voided, or moved to another order. */
export const takenOff = (own: OrderRecord, merged: OrderRecord): OrderRecord => ({
  ...own,
  paymentdata: [],
  orderdata: own.orderdata.filter((line) => {
    const theirs = storedOf(merged.orderdata, line);
    return !!theirs && isVoided(theirs);
  }),
});

/**
 * The dishes and payments that the device's copy holds beyond the back office's, as text. The kitchen makes all of a
 * dish that was held there and fired here.
 */
export function addedHere(own: OrderRecord, stored: OrderRecord, digits: number): string {
  const dishes = own.orderdata.filter(isLive).flatMap((line) => {
    const theirs = storedOf(stored.orderdata, line);
    const isKnown = !!theirs && (isHeld(line) || !isHeld(theirs));
    const added = round4(line.quantity - (isKnown ? theirs.quantity : 0));
    return added > 0 ? `${added} ${line.product_name}` : [];
  });
  // Of cash that was taken anew for a smaller bill, there is less than before.
  const takenHere = new Map<string, number>();
  for (const payment of own.paymentdata) {
    const isNew = isLive(payment) && !storedOf(stored.paymentdata, payment);
    const sign = isNew ? 1 : isVoidedHere(payment) && !isUnstored(payment) ? -1 : 0;
    const { paymentmethod, amount } = payment;
    takenHere.set(paymentmethod, round4((takenHere.get(paymentmethod) ?? 0) + sign * amount));
  }
  const payments = [...takenHere]
    .filter(([, amount]) => amount > 0)
    .map(([method, amount]) => `${method} ${toDecimals(amount, digits)}`);
  return [...dishes, ...payments].join(', ');
}

/** The mirror of it: what others had ordered more of a dish that was voided here, and nobody is billed for by now. */
export const addedBefore = (own: OrderRecord, before: OrderRecord, merged: OrderRecord): string =>
  before.orderdata
    .flatMap((line) => {
      const [here, now] = [storedOf(own.orderdata, line), storedOf(merged.orderdata, line)];
      const isLost = isLive(line) && !!here && isVoided(here) && !!now && isVoided(now);
      if (!isLost) return [];
      // What was voided earlier of the same dish has a line of its own.
      const parts = own.orderdata.filter(
        (part) => !part.foliodetailunkid && isVoided(part) && part.productunkid === line.productunkid,
      );
      const added = [here, ...parts].reduce((left, { quantity }) => round4(left - quantity), line.quantity);
      return added > 0 ? `${added} ${line.product_name}` : [];
    })
    .join(', ');
