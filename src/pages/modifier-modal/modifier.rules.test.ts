import { expect, it } from 'vitest';
import type { ProductModifierRule } from '../../core/records/menu-records.ts';
import type { VoidKind } from '../../order/engine/order-record.ts';
import {
  capacityOf,
  firstShortGroup,
  jumpTarget,
  mayGrow,
  offeredGroups,
  toGroup,
} from './modifier.rules.ts';

const group = (id: string, rule: Partial<ProductModifierRule>, rests = false) =>
  toGroup(id, id, { isforcemodifier: '0', ...rule }, rests);
const units = (modifiergroupunkid: string, quantity: number, kind: VoidKind = 0) => ({
  modifiergroupunkid,
  quantity,
  void: kind,
});

const RESTING_BREAD = group('bread', { isforcemodifier: '1', minimum_modifier: '1' }, true);
const groups = [
  group('sides', { isforcemodifier: '1', minimum_modifier: '1', maximum_modifier: '2', jump_next: '1' }),
  group('sauce', { minimum_modifier: '2', maximum_modifier: '2' }),
  group('bread', { isforcemodifier: 1 }),
  group('drink', { isforcemodifier: '1', maximum_modifier: 1, jump_next: 1 }),
];

it.each([
  ['0', '0', Infinity],
  ['1', '', Infinity],
  ['1', '2', 2],
  ['3', '2', 3],
])('a group of "%s" to "%s" takes %d', (minimum_modifier, maximum_modifier, most) => {
  expect(capacityOf(group('any', { minimum_modifier, maximum_modifier }))).toBe(most);
});

it.each([
  ['nothing chosen', true, [], 'sides'],
  ['a voided line counts for nothing', true, [units('sides', 1, 3)], 'sides'],
  ['a new line owes only its forced groups', true, [units('sides', 1)], undefined],
  ['an edited line owes all', false, [units('sides', 1), units('sauce', 1)], 'sauce'],
  ['units count, not lines', false, [units('sides', 1), units('sauce', 2)], undefined],
])('minimum: %s', (_, adding, lines, short) => {
  expect(firstShortGroup(offeredGroups(groups, adding), lines)?.id).toBe(short);
});

it('forces nobody to choose from a group that rests, neither on a new line nor on an edited one', () => {
  expect(offeredGroups([RESTING_BREAD], true)).toEqual([]);
  expect(firstShortGroup(offeredGroups([RESTING_BREAD], false), [])).toBeUndefined();
});

it.each([
  ['not before the group is full', false, 0, 1, groups[2], undefined],
  ['to the next group', false, 0, 2, groups[2], 'sauce'],
  ['on a new line, to the next forced one', true, 0, 2, groups[2], 'bread'],
  ['past a group that rests', true, 0, 2, RESTING_BREAD, 'drink'],
  ['only when the group says so', false, 1, 2, RESTING_BREAD, undefined],
  ['never backwards', false, 3, 1, groups[2], undefined],
])('jump: %s', (_, adding, from, count, bread, target) => {
  const shown = groups[from];
  const offered = offeredGroups(groups.with(2, bread), adding);
  expect(jumpTarget(offered, shown, [units(shown.id, count)])?.id).toBe(target);
});

it.each([
  ['0', 5, '0', true],
  ['1', 1, '0', true],
  ['1', 2, '0', false],
  ['0', 3, '3', false],
])(
  'with calcsep %s and maxcalc 2, %i in a group of at most %s may grow: %s',
  (calcsep, quantity, maximum_modifier, may) => {
    expect(mayGrow({ calcsep, quantity }, { maxcalc: '2' }, group('any', { maximum_modifier }))).toBe(may);
  },
);
