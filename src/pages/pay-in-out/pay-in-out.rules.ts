import type { Currency } from '../../core/records/master-data.ts';
import { text4 } from '../../order/engine/amounts.ts';
import { inCoins, toOtherCurrency } from '../../order/engine/settlement/exchange.ts';
import { inBase, typedAmount } from '../../services/shifts/shift.rules.ts';

/** The amount in its field, and what it is worth in the base currency. */
export interface Money {
  currency: Currency;
  currencyamount: string;
  baseamount: string;
}

export function typedIn(currency: Currency, currencyamount: string): Money {
  return { currency, currencyamount, baseamount: text4(inBase(typedAmount(currencyamount) ?? 0, currency)) };
}

/** The worth stays, and the field follows it as far as there are coins for it. */
export function changedTo(currency: Currency, { baseamount }: Pick<Money, 'baseamount'>): Money {
  const currencyamount = Number(baseamount) ? inCoins(toOtherCurrency(baseamount, currency), currency) : '';
  return { currency, currencyamount, baseamount };
}

export const isCheque = (method = ''): boolean => ['check', 'cheque'].includes(method.toLowerCase());

/** A stored remark is split at its bars, to find the hotel's id and parameters. */
export const withoutBars = (remark: string): string => remark.replaceAll('|', '/');
