// The back office sends numbers and switches now as text, now as numbers. These read either form.
import { isBlank as isEmpty, isOn, sameId } from '../../order/engine/amounts.ts';

export { isEmpty, isOn, sameId };

export type Id = string;
/** A number, or its text: read it with `Number`. */
export type Numeric = string | number;
/** A switch, on when it is 1 or "1": read it with `isOn`. */
export type Flag = string | number;
/** A record or list kept as text inside another record: read it with `parseJson`. */
export type JsonText = string;

/** Of what may be typed or chosen: a maximum that is empty or 0 is none. */
export const upperLimit = (maximum: Numeric | null | undefined): number => Number(maximum) || Infinity;

/** Present and other than 0, for the switches that count any such value as on. */
export function isNonZero(flag: Flag | boolean | null | undefined): boolean {
  return !isEmpty(flag) && Number(flag) !== 0;
}

/** The value of a JSON text; undefined when there is no text or it is no JSON. */
export function parseJson<T>(text: JsonText | null | undefined): T | undefined {
  if (!text) return undefined;
  try {
    return (JSON.parse(text) as T | null) ?? undefined;
  } catch {
    return undefined;
  }
}
