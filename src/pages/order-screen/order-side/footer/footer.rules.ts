import type { Currency } from '../../../../core/records/master-data.ts';
import { num, round4, roundTo } from '../../../../order/engine/amounts.ts';
import { divisorOf, isLive } from '../../../../order/engine/line-facts.ts';
import {
  DiscountKind,
  type OrderItemLine,
  type PaymentLine,
  type SoldLine,
} from '../../../../order/engine/order-record.ts';
import { kindOf } from '../../../../order/engine/settlement/tenders.ts';

const SIGN_BEFORE_AMOUNT = 1;

const fixed = (value: number, digits: number) => roundTo(value, digits).toFixed(digits);

/** The portions on the order: with decimals only when they aren't whole, empty when there are none. */
export function totalItemCount(lines: readonly OrderItemLine[], digits: number): string {
  let sum = 0;
  for (const line of lines) if (isLive(line)) sum += line.quantity / divisorOf(line);
  const count = round4(sum);
  return Number.isInteger(count) ? String(count || '') : fixed(count, digits);
}

/** Of the promotions, those that lowered a price: the subtotal is without them already. */
export function promotionsInPrices(lines: readonly OrderItemLine[]): number {
  const sum = lines
    .filter(isLive)
    .flatMap((line): SoldLine[] => [line, ...line.modifier.filter(isLive)])
    .flatMap((sold) => sold.discount)
    .filter((given) => isLive(given) && num(given.ispromodiscount) === DiscountKind.lowersPrice)
    .reduce((total, given) => total + num(given.discountamount), 0);
  return round4(sum);
}

/** The "|"-separated texts of a quick payment. Fields 3 and 4 of the description are the cash tendered and the change. */
export function paymentTexts(
  payment: Pick<PaymentLine, 'paymenttype' | 'description' | 'amount'>,
  currency: Pick<Currency, 'sign' | 'signplacement' | 'digitsafterdecimal'>,
  note?: string,
): Pick<PaymentLine, 'description' | 'paymentremarks'> {
  const { description } = payment;
  if (kindOf(payment) !== 'CASH') return { paymentremarks: '', description };
  const amount = fixed(payment.amount, num(currency.digitsafterdecimal));
  const tendered =
    num(currency.signplacement) === SIGN_BEFORE_AMOUNT
      ? `${currency.sign} ${amount}`
      : `${amount} ${currency.sign}`;
  return {
    paymentremarks: `0|${tendered}|0`,
    description: `${description}|${tendered}|0${note ? `|${note}` : ''}`,
  };
}
