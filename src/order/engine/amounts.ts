import type { Amount, Flag } from './order-record.ts';

const POWERS_OF_TEN = [1, 10, 100, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8];
/** ".0000" to ".9999", each made when first needed. */
const PLACES = new Array<string | undefined>(1e4);
const EXACT_DIGITS = 15;
const ZERO = '0'.charCodeAt(0);
const POINT = '.'.charCodeAt(0);

/**
 * The relative error that a short chain of binary operations can leave, about 16 units in the last place.
 * What misses a tie by less than this is the tie: 1.005 is held as 1.00499999999999989.
 */
const NOISE = 2 ** -48;
/** Keeps the allowance from swallowing real digits of amounts in the hundreds of millions. */
const LARGEST_ALLOWANCE = 0.004;

/** The value as a number; 0 when it is missing or empty. */
export function num(value: Amount | null | undefined): number {
  return typeof value === 'number'
    ? value
    : typeof value === 'string'
      ? parseAmount(value)
      : Number(value ?? 0);
}

/** Gives what `Number` gives, but sooner for plain short decimals: rates and taxes are text. */
function parseAmount(text: string): number {
  if (text.length > EXACT_DIGITS) return Number(text);
  let digits = 0;
  let scale = 0;
  for (let at = 0; at < text.length; at++) {
    const digit = text.charCodeAt(at) - ZERO;
    if (digit >= 0 && digit <= 9) {
      digits = digits * 10 + digit;
      scale *= 10;
    } else if (digit === POINT - ZERO && scale === 0 && at > 0) scale = 1;
    else return Number(text);
  }
  return scale ? digits / scale : digits;
}

/** Whether a switch is 1, "1" or true. */
export function isOn(flag: Flag | boolean | null | undefined): boolean {
  return flag === '1' || flag === 1 || flag === true;
}

/** Missing, null or the empty text; 0 and false are values. */
export function isBlank(value: unknown): value is '' | null | undefined {
  return value === undefined || value === null || value === '';
}

/** Ids are equal as text or number; a missing id equals only a missing one. */
export function sameId(a: Flag | null | undefined, b: Flag | null | undefined): boolean {
  return typeof a === typeof b ? a === b : a?.toString() === b?.toString();
}

function steps(value: number, perUnit: number, magnitude: number): number {
  const size = Math.abs(value);
  const allowance = Math.min(Math.max(size, Math.abs(magnitude)) * perUnit * NOISE, LARGEST_ALLOWANCE);
  const count = Math.floor(size * perUnit + 0.5 + allowance);
  return value < 0 ? 0 - count : count;
}

/**
 * Rounds halves away from zero, as decimal arithmetic would.
 * After a subtraction give the largest operand as `magnitude`: the result carries that operand's error.
 */
export function roundTo(value: number, digits: number, magnitude = 0): number {
  const perUnit = POWERS_OF_TEN[digits] ?? 10 ** digits;
  return steps(value, perUnit, magnitude) / perUnit;
}

/** The value as text with so many decimals. Unlike `toFixed`, it makes 1.01 of 1.005. */
export function toDecimals(value: number, digits: number): string {
  return roundTo(value, digits).toFixed(digits);
}

export function round4(value: number, magnitude = 0): number {
  return steps(value, 1e4, magnitude) / 1e4;
}

/** The value in whole ten-thousandths. */
export function toUnits(value: number, magnitude = 0): number {
  return steps(value, 1e4, magnitude);
}

/**
 * So many percent of an amount, in whole ten-thousandths. Where both have at most 4 places this is integer
 * arithmetic, exact at any size; the share of a weighed or split line can have more.
 */
export function percentInUnits(amount: number, percent: number, magnitude = 0): number {
  const size = Math.abs(amount) * 1e4;
  const units = Math.floor(size + 0.5);
  const rate = Math.floor(percent * 1e4 + 0.5);
  const whole = Math.abs(size - units) <= Math.max(size, magnitude * 1e4) * NOISE && rate / 1e4 === percent;
  if (!whole || rate < 0) return toUnits((amount * percent) / 100, magnitude);

  // In two halves, so that no product passes the largest exact integer.
  const millions = Math.floor(units / 1e6);
  const count = millions * rate + Math.floor(((units - millions * 1e6) * rate + 5e5) / 1e6);
  return amount < 0 ? 0 - count : count;
}

/** So many percent of an amount, rounded to 4 places. */
export function percentOf(amount: number, percent: number, magnitude = 0): number {
  return percentInUnits(amount, percent, magnitude) / 1e4;
}

/** Whole ten-thousandths as text with 4 places; several times faster than `toFixed`. */
export function unitsToText(units: number): string {
  if (units < 0) return `-${unitsToText(-units)}`;
  if (!Number.isFinite(units)) return String(units);
  const whole = Math.floor(units / 1e4);
  const places = (units - whole * 1e4) | 0;
  return whole + (PLACES[places] ??= `.${String(places).padStart(4, '0')}`);
}

/** The value rounded to 4 places, as text. */
export function text4(value: number, magnitude = 0): string {
  return unitsToText(toUnits(value, magnitude));
}

/** Takes binary noise off an amount that is not to be rounded: 198.00000000000003 is 198, a third stays. */
export function tidy(value: number, magnitude = 0): number {
  const short = Math.round(value * 1e8) / 1e8;
  return Math.abs(short - value) <= Math.max(Math.abs(value), Math.abs(magnitude)) * NOISE
    ? short + 0
    : value;
}

/** A sum that carries its rounding error along, so that it is as exact after 500 terms as after one. */
export class Sum {
  private total = 0;
  private lost = 0;

  add(term: number): void {
    const total = this.total + term;
    const taken = total - this.total;
    this.lost += this.total - (total - taken) + (term - taken);
    this.total = total;
  }

  get value(): number {
    return this.total + this.lost;
  }
}
