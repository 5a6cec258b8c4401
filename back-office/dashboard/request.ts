import { dateText } from '../core/clock.ts';
import { type Call, refuse } from '../core/paths.ts';
import { asText } from '../core/values.ts';
import type { Fact } from '../reports/columns.ts';
import type { Period } from '../reports/order-facts.ts';

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const NO_CHARGE = '5';

/** The dashboard writes its days in the company's format, which it names in `format`. */
function dayOf(call: Call, field: string): string {
  const [letters, values] = [call.text('format') || 'd/m/Y', call.text(field)].map((text) =>
    text.split(/[/-]/),
  );
  const part = (letter: string) => values[letters.indexOf(letter)];
  const year = Number(part('Y')) || 2000 + Number(part('y'));
  const month = Number(part('m')) || MONTHS.indexOf(part('M')) + 1;
  const date = new Date(year, month - 1, Number(part('d')));
  return month && !isNaN(date.getTime()) ? dateText(date) : refuse('The report needs a date.');
}

export function periodOf(call: Call): Period {
  const from = dayOf(call, 'startDate');
  return { from, to: call.text('endDate') ? dayOf(call, 'endDate') : from };
}

export function outletsOf(call: Call): string[] {
  const { sysdefined, outlets } = call.user;
  const named = call.text('outletunkid').split(',');
  return sysdefined === '1' || named.every((id) => outlets.includes(id))
    ? named
    : refuse('You may not see the reports of this outlet.');
}

/** The facts of the asked days and outlets. No-charge orders are no sales here, and are only ever listed apart. */
export function asked(call: Call, source: (period: Period) => Fact[], uncharged = false): Fact[] {
  const outlets = outletsOf(call);
  return source(periodOf(call)).filter(
    (fact) => outlets.includes(asText(fact['outletId'])) && (fact['typeId'] === NO_CHARGE) === uncharged,
  );
}

export const sum = (facts: Fact[], field: string): number =>
  facts.reduce((total, fact) => total + Number(fact[field] ?? 0), 0);

/** Amounts and counts travel as texts. */
export const decimal = (value: number): string => value.toFixed(4);

/** The facts by the values of a field, the largest sum of `rank` first. */
export function grouped(facts: Fact[], field: string, rank: string): [string, Fact[]][] {
  return [...Map.groupBy(facts, (fact) => asText(fact[field]))].sort(
    ([, a], [, b]) => sum(b, rank) - sum(a, rank),
  );
}
