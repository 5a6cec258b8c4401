/*
 * Adds up the live parts of a stored order, relying on the prices and taxes saved in its lines.
 * Item and modifier lines feed a base and a running total; charges, tips, order discounts and the
 * roundoff lead from the running total to the final one, and payments leave the balance due.
 */
import { isOn, num, round4, Sum } from './amounts.ts';
import { chargesOf, countedTax, divisorOf, isLive } from './line-facts.ts';
import type { OrderRecord, StoredTotals } from './order-record.ts';

/** Sums an order as it is stored, without recalculating any part of it. */
export function findOrderTotal(order: Partial<Omit<OrderRecord, 'guestdata'>>): StoredTotals {
  const base = new Sum();
  const running = new Sum();
  let taxes = 0;
  let charges = 0;
  let paid = 0;

  for (const line of live(order.orderdata)) {
    const divisor = divisorOf(line);
    // Lines are stored undivided: 3 units split by 2 count as 1.5 here.
    const share = num(line.quantity) / divisor;
    base.add(num(line.baseprice) * share);
    running.add(num(line.totalprice) / divisor);
    // Reported in `taxTotal` only; the line's taxes reach the final total through `totalprice`.
    taxes += countedTax(line.tax) + chargesOf(line);
    for (const modifier of live(line.modifier)) {
      if (!isOn(modifier.applyrateonsale)) continue;
      // The modifier's quantity is per item unit: 2 on each of those 1.5 units make 3.
      // `totalmodprice` below already covers the item's quantity and is only divided.
      base.add(num(modifier.price) * num(modifier.quantity) * share);
      running.add(num(modifier.totalmodprice) / divisor);
      taxes += countedTax(modifier.tax);
    }
  }
  for (const charge of live(order.extrachargedata)) {
    charges += num(charge.total);
    taxes += countedTax(charge.tax);
  }
  for (const payment of live(order.paymentdata)) {
    paid += num(payment.amount);
    // Sits inside the payment loop, so a voided payment takes its surcharges with it.
    for (const surcharge of live(payment.extracharge)) charges += num(surcharge.total);
  }
  const tips = live(order.tipdata).reduce((sum, tip) => sum + num(tip.amount), 0);
  const discounts = live(order.discountdata).reduce((sum, line) => sum + num(line.discountamount), 0);

  const gross = running.value + charges + tips;
  const roundoffTotal = round4(num(order.roundoff?.[0]?.amount));
  const finalTotal = round4(round4(gross - discounts, Math.max(gross, base.value)) + roundoffTotal);
  return {
    basepriceTotal: round4(base.value),
    taxTotal: round4(taxes),
    roundoffTotal,
    totalPaid: round4(paid),
    totalTip: round4(tips),
    totalExtracharge: round4(charges),
    finalTotal,
    baldue: round4(finalTotal - round4(paid)),
  };
}

/**
 * A missing list counts as empty, which lets partial orders be summed.
 */
function live<T extends { void: number }>(parts: T[] | undefined): T[] {
  return parts?.filter(isLive) ?? [];
}
