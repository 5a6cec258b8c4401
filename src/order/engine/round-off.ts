import { toUnits } from './amounts.ts';
import type { Amount } from './order-record.ts';

/** What roundings to 4 places have added to an inclusive total: `signed`, give or take `blur`. */
export interface Drift {
  signed: number;
  blur: number;
}

export const NO_DRIFT: Drift = { signed: 0, blur: 0 };

/**
 * Rounds by a rule: "+N" up, "-N" down, "N" to the nearest, each to steps of 1/N. Without a rule, or with
 * one that names no step, the value is only taken to 4 places.
 * A value that only `drift` has carried off a step is on that step, whichever way the rule rounds.
 */
export function roundByRule(value: number, rule: Amount | null | undefined, drift = NO_DRIFT): number {
  const units = toUnits(value);
  const text = String(rule ?? '').trim();
  const perWhole = Math.abs(Number(text));
  if (!perWhole) return units / 1e4;

  const steps = (units * perWhole) / 1e4;
  let count = Math.floor(steps + 0.5);
  const offset = units * perWhole - count * 1e4;
  const reach = toUnits(drift.blur) + toUnits(Math.max(Math.sign(offset) * drift.signed, 0));
  if (Math.abs(offset) > reach * perWhole) {
    if (text.startsWith('+')) count = Math.ceil(steps);
    if (text.startsWith('-')) count = Math.floor(steps);
  }
  return toUnits(count / perWhole) / 1e4;
}

/** What can be added to a rounded total so that the total grows by just as much. */
export const inWholeSteps = (value: number, rule: Amount | null | undefined): number =>
  roundByRule(value, `-${Math.abs(Number(rule ?? 0))}`);
