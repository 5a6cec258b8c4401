import type { Currency } from '../../../core/records/master-data.ts';
import { type Id, sameId } from '../../../core/records/values.ts';
import { isOn, num, tidy, toDecimals } from '../amounts.ts';
import type { Amount } from '../order-record.ts';

/** `exchangerate1` units of a currency are worth `exchangerate2` units of the base currency. */
type Rates = Pick<Currency, 'exchangerate1' | 'exchangerate2'>;

interface Taking {
  /** In the base currency. */
  amount: Amount;
  currencyunkid?: Id | null;
  exchangeamount?: Amount;
}

const SIGN_AFTER_AMOUNT = 2;

export function toBaseCurrency(amount: Amount, { exchangerate1, exchangerate2 }: Rates): number {
  return tidy((num(exchangerate2) * num(amount)) / num(exchangerate1));
}

export function toOtherCurrency(amount: Amount, { exchangerate1, exchangerate2 }: Rates): number {
  return tidy((num(exchangerate1) * num(amount)) / num(exchangerate2));
}

/** What of a payment was taken in this currency. One that names none was taken in the base currency. */
export function takenIn(currency: Currency, { currencyunkid, amount, exchangeamount }: Taking): number {
  const isBase = isOn(currency.isbasecurrency);
  if (currencyunkid ? !sameId(currencyunkid, currency.currencyunkid) : !isBase) return 0;
  return isBase ? num(amount) : num(exchangeamount) || toOtherCurrency(amount, currency);
}

/** Nothing can be paid in a currency whose rate was never entered. */
export const hasRates = (currency: Rates): boolean =>
  num(currency.exchangerate1) > 0 && num(currency.exchangerate2) > 0;

/** As the currency's notes and coins can pay it, so as it is typed, shown and compared. */
export const inCoins = (
  amount: Amount,
  { digitsafterdecimal }: Pick<Currency, 'digitsafterdecimal'>,
): string => toDecimals(num(amount), num(digitsafterdecimal));

/** "$ 12.50" or "5.000 BD". */
export function withSign(amount: Amount, currency: Currency): string {
  const { sign, signplacement } = currency;
  const digits = inCoins(amount, currency);
  return num(signplacement) === SIGN_AFTER_AMOUNT ? `${digits} ${sign}` : `${sign} ${digits}`;
}
