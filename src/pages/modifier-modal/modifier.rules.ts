import type { ModifierItemRecord, ProductModifierRule } from '../../core/records/menu-records.ts';
import { type Id, isNonZero, isOn, sameId, upperLimit } from '../../core/records/values.ts';
import { num } from '../../order/engine/amounts.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type { ModifierLine } from '../../order/engine/order-record.ts';
import { LineState } from '../../order/items/line.rules.ts';

/** A modifier group as one product uses it. */
export interface ModifierGroup {
  id: Id;
  name: string;
  rule: ProductModifierRule;
  /** Not on offer now: nothing need be chosen from it. */
  rests: boolean;
  min: number;
  /** Infinity when there is no limit. */
  max: number;
}

type CountedLine = Pick<ModifierLine, 'modifiergroupunkid' | 'quantity' | 'void'>;

export function toGroup(id: Id, name: string, rule: ProductModifierRule, rests = false): ModifierGroup {
  const min = rests ? 0 : num(rule.minimum_modifier);
  return { id, name, rule, rests, min, max: upperLimit(rule.maximum_modifier) };
}

/** A new line is asked only for its forced groups. */
export function offeredGroups(groups: readonly ModifierGroup[], adding: boolean): ModifierGroup[] {
  return groups.filter(({ rule, rests }) => !adding || (isOn(rule.isforcemodifier) && !rests));
}

export function liveLinesOf<Line extends CountedLine>(group: ModifierGroup, lines: readonly Line[]): Line[] {
  return lines.filter((line) => isLive(line) && sameId(line.modifiergroupunkid, group.id));
}

/** Limits count units, not lines. */
export function getModifierCount(group: ModifierGroup, lines: readonly CountedLine[]): number {
  return liveLinesOf(group, lines).reduce((sum, line) => sum + num(line.quantity), 0);
}

/** A minimum above the maximum holds, or the line could never be saved. */
export function capacityOf({ min, max }: ModifierGroup): number {
  return Math.max(min, max);
}

export function mayGrow(
  line: Pick<ModifierLine, 'calcsep' | 'quantity'>,
  { maxcalc }: Pick<ModifierItemRecord, 'maxcalc'>,
  { max }: ModifierGroup,
): boolean {
  return (!isNonZero(line.calcsep) || line.quantity < num(maxcalc)) && line.quantity < max;
}

export function firstShortGroup(
  offered: readonly ModifierGroup[],
  lines: readonly CountedLine[],
): ModifierGroup | undefined {
  return offered.find((group) => getModifierCount(group, lines) < group.min);
}

/** Where a group that has just become full leads on to: never backwards, nor to a group that rests. */
export function jumpTarget(
  offered: readonly ModifierGroup[],
  shown: ModifierGroup,
  lines: readonly CountedLine[],
): ModifierGroup | undefined {
  if (!isOn(shown.rule.jump_next) || getModifierCount(shown, lines) !== shown.max) return undefined;
  return offered.slice(offered.indexOf(shown) + 1).find(({ rests }) => !rests);
}

/** What was saved offline has no id yet, but the kitchen has it all the same. */
export function isSaved(line: { foliodetailunkid?: string; addFlag?: number }): boolean {
  return !!line.foliodetailunkid || line.addFlag === LineState.saved;
}
