import { round4, toDecimals } from '../../order/engine/amounts.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type { OrderRecord, StoredPart } from '../../order/engine/order-record.ts';

/** The dishes and payments that the device's copy holds beyond the back office's, as text. */
export function addedHere(own: OrderRecord, stored: OrderRecord, digits: number): string {
  const storedOf = <P extends StoredPart>(parts: P[], { foliodetailunkid: id }: P) =>
    parts.find(({ foliodetailunkid }) => id && id === foliodetailunkid);
  const dishes = own.orderdata.filter(isLive).flatMap((line) => {
    const added = round4(line.quantity - (storedOf(stored.orderdata, line)?.quantity ?? 0));
    return added > 0 ? `${added} ${line.product_name}` : [];
  });
  const payments = own.paymentdata
    .filter((payment) => isLive(payment) && !storedOf(stored.paymentdata, payment))
    .map(({ paymentmethod, amount }) => `${paymentmethod} ${toDecimals(amount, digits)}`);
  return [...dishes, ...payments].join(', ');
}
