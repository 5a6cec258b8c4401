// The key-value storage takes about five million characters, and the modifier rules of 10,000 products
// are more. But they say the same few things over and over: each is stored once and then named by number.
import type { ProductModifierRule, ProductModifiers } from './menu-records.ts';
import type { Id } from './values.ts';

type Field = [name: string, value: unknown];

interface PackedRules {
  fields: Field[];
  /** For each rule, the positions of its fields. */
  rules: Record<Id, Record<Id, number[]>>;
}

export function pack(modifiers: ProductModifiers): PackedRules {
  const fields: Field[] = [];
  const positions = new Map<string, Map<unknown, number>>();
  const positionOf = ([name, value]: Field): number => {
    let ofName = positions.get(name);
    if (!ofName) positions.set(name, (ofName = new Map<unknown, number>()));
    if (!ofName.has(value)) ofName.set(value, fields.push([name, value]) - 1);
    return ofName.get(value)!;
  };
  const packRule = (rule: ProductModifierRule) => Object.entries(rule).map(positionOf);
  return { fields, rules: mapValues(modifiers, (groups) => mapValues(groups, packRule)) };
}

export function isPacked(value: unknown): value is PackedRules {
  return Array.isArray((value as Partial<PackedRules> | undefined)?.fields);
}

export function unpack({ fields, rules }: PackedRules): ProductModifiers {
  const unpackRule = (positions: number[]) => {
    const rule: Record<string, unknown> = {};
    for (const at of positions) rule[fields[at][0]] = fields[at][1];
    return rule as unknown as ProductModifierRule;
  };
  return mapValues(rules, (groups) => mapValues(groups, unpackRule));
}

/** Plain loops, because a start runs this thousands of times. */
function mapValues<A, B>(record: Record<Id, A> | null, change: (value: A) => B): Record<Id, B> {
  const changed: Record<Id, B> = {};
  for (const key in record) changed[key] = change(record[key]);
  return changed;
}
