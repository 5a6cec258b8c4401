import type { Currency } from '../../../../core/records/master-data.ts';
import { num, round4, roundTo } from '../../../../order/engine/amounts.ts';
import { divisorOf, isLive } from '../../../../order/engine/line-facts.ts';
import type {
  OrderItemLine,
  OrderTotals,
  PaymentLine,
  SoldLine,
} from '../../../../order/engine/order-record.ts';

const SIGN_BEFORE_AMOUNT = 1;

const fixed = (value: number, digits: number) => roundTo(value, digits).toFixed(digits);

/** The portions on the order: with decimals only when they aren't whole, empty when there are none. */
export function totalItemCount(lines: readonly OrderItemLine[], digits: number): string {
  let sum = 0;
  for (const line of lines) if (isLive(line)) sum += line.quantity / divisorOf(line);
  const count = round4(sum);
  return Number.isInteger(count) ? String(count || '') : fixed(count, digits);
}

/**
 * The "|"-separated texts of a quick payment. Fields 3 and 4 of the description are the cash tendered and
 * the change. A hotel's `trail` must start at field 5 whatever the tender, or its charge can't be found again.
 */
export function paymentTexts(
  payment: Pick<PaymentLine, 'paymenttype' | 'description' | 'amount'>,
  currency: Pick<Currency, 'sign' | 'signplacement' | 'digitsafterdecimal'>,
  { note, trail }: { note?: string; trail?: string },
): Pick<PaymentLine, 'description' | 'paymentremarks'> {
  const { description } = payment;
  if (payment.paymenttype.toLowerCase() !== 'cash') {
    return { paymentremarks: '', description: trail ? `${description}|||${trail}` : description };
  }
  const amount = fixed(payment.amount, num(currency.digitsafterdecimal));
  const tendered =
    num(currency.signplacement) === SIGN_BEFORE_AMOUNT
      ? `${currency.sign} ${amount}`
      : `${amount} ${currency.sign}`;
  const tail = trail || note;
  return {
    paymentremarks: `0|${tendered}|0`,
    description: `${description}|${tendered}|0${tail ? `|${tail}` : ''}`,
  };
}

/** The amounts of a charge to a hotel account. The lines carry the hotel's category codes already. */
export function accountChargeAmounts(lines: readonly OrderItemLine[], totals: OrderTotals, digits: number) {
  const detail = (part: SoldLine, isModifier: boolean, base: number, total: number) => ({
    category: part.category_name,
    categorycode: part.cat_code,
    itemname: part.alternate_name,
    ismodifier: String(isModifier),
    qty: 1,
    rate: round4(base / divisorOf(part)),
    discountamount: fixed(
      part.discount.filter(isLive).reduce((sum, given) => sum + num(given.discountamount), 0),
      digits,
    ),
    totalamount: fixed(total / divisorOf(part), digits),
  });
  return {
    grossamount: fixed(totals.basepriceTotal, digits),
    totaldiscount: round4(totals.totalDiscount + totals.totalItemDiscount),
    totaltax: fixed(totals.taxTotal, digits),
    totaladjustment: fixed(totals.roundoffTotal, digits),
    tipamount: fixed(totals.totalTip, digits),
    chargeamount: fixed(totals.totalExtracharge, digits),
    totalamount: totals.finalTotal,
    itemdetail: lines
      .filter(isLive)
      .flatMap((line) => [
        ...line.modifier
          .filter(isLive)
          .map((part) => detail(part, true, part.quantity * line.quantity * part.price, part.totalmodprice)),
        detail(line, false, line.quantity * line.baseprice, line.totalprice),
      ]),
  };
}
