import { toUnits } from './amounts.ts';
import type { Amount } from './order-record.ts';

/**
 * Rounds by a rule: "+N" up, "-N" down, "N" to the nearest, each to steps of 1/N. Without a rule, or with
 * one that names no step, the value is only taken to 4 places.
 * A value within `slack` of a step is on that step, whichever way the rule rounds.
 */
export function roundByRule(value: number, rule: Amount | null | undefined, slack = 0): number {
  const units = toUnits(value);
  const text = String(rule ?? '').trim();
  const perWhole = Math.abs(Number(text));
  if (!perWhole) return units / 1e4;

  const steps = (units * perWhole) / 1e4;
  let count = Math.floor(steps + 0.5);
  if (Math.abs(units * perWhole - count * 1e4) > toUnits(slack) * perWhole) {
    if (text.startsWith('+')) count = Math.ceil(steps);
    if (text.startsWith('-')) count = Math.floor(steps);
  }
  return toUnits(count / perWhole) / 1e4;
}
