import { isOn, type Flag, type Numeric } from '../../../core/records/values.ts';

/** Whatever was typed or sent, as a number that can be added: 0 for what is none. */
export function numberOf(value: Numeric | null | undefined): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}

export const isLive = (line: { isvoid?: Flag }): boolean => !isOn(line.isvoid);
