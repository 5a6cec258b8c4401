import { isOn, type Flag, type Numeric } from '../../../core/records/values.ts';
import { roundTo, toDecimals } from '../../../order/engine/amounts.ts';

/** Decimals of a price. Those of the currency would leave nothing of a gram's; only amounts are rounded to them. */
export const PRICE_DIGITS = 6;

/** Whatever was typed or sent, as a number that can be added: 0 for what is none. */
export function numberOf(value: Numeric | null | undefined): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}

/** With the currency's decimals, or with all that it has. */
export function priceText(price: Numeric, digits: number): string {
  const rounded = roundTo(numberOf(price), PRICE_DIGITS);
  const short = toDecimals(rounded, digits);
  return Number(short) === rounded ? short : String(rounded);
}

/** With the line's own decimals, or with all that it has; only the endless ones of a division are cut. */
export function quantityText(quantity: Numeric | undefined, dad?: Numeric): string {
  const value = numberOf(quantity);
  const short = toDecimals(value, Number(dad ?? 2));
  const full = roundTo(value, 6);
  const isEndless = Math.abs(full - value) > 1e-9;
  return isEndless || Number(short) === full ? short : String(full);
}

/**
 * The price of so many times as much. What the old price lost in rounding isn't made larger with it: from 0.070833
 * for a bottle, a box of 12 costs 0.85.
 */
export function scalePrice(price: number, factor: number): number {
  const scaled = price * factor;
  const lost = (factor * 10 ** -PRICE_DIGITS) / 2;
  for (let digits = 2; digits < PRICE_DIGITS; digits++) {
    const short = roundTo(scaled, digits);
    if (Math.abs(short - scaled) <= lost) return short;
  }
  return roundTo(scaled, PRICE_DIGITS);
}

export const isLive = (line: { isvoid?: Flag }): boolean => !isOn(line.isvoid);
