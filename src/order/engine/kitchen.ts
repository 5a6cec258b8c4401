// What the kitchen has been told of an order, and what it has yet to hear. Nobody else writes `difference`.
import { isOn, num, round4, sameId } from './amounts.ts';
import { isLive, isVoided } from './line-facts.ts';
import type { Bit, Flag, ModifierLine, OrderItemLine, SoldLine } from './order-record.ts';

export interface News {
  kind: 'new' | 'added' | 'voided';
  /** Not yet divided by the line's divisor. */
  units: number;
}

/** In milliseconds. After so long, the kitchen has heard some other way of what may not have reached it. */
export const OWED_FOR_MS = 60 * 60_000;

export const isHeld = (line: SoldLine): boolean => isOn(line.hold) || isOn(line.holdcourse);

/** A held line has news as well: a checker's ticket lists it, all others leave it out. */
export function newsOf(line: OrderItemLine): News | undefined {
  const [quantity, untold] = [num(line.quantity), Math.max(num(line.difference), 0)];
  const news = (kind: News['kind'], units: number) => (units > 0 ? { kind, units } : undefined);
  if (line.canPrintVoidKOT) return news('voided', quantity);
  if (line.addFlag === -1) return news('voided', toldUnits(line));
  return line.addFlag === 0 ? news('new', quantity) : news('added', untold);
}

export const isNews = (line: OrderItemLine): boolean => !isHeld(line) && !!newsOf(line);

/** Sets the quantity, and with it what the kitchen hasn't heard: all of it, where it has heard nothing so far. */
export function setQuantity(line: OrderItemLine, quantity: number): void {
  const untold = round4(quantity - (isUntold(line) ? 0 : num(line.oldquantity)));
  // What was taken off is told by the voided part.
  line.difference = quantity < num(line.quantity) ? Math.max(untold, 0) : untold;
  line.quantity = quantity;
}

/** Lets the kitchen have a line. Of one that was held back it has heard nothing, whatever was saved. */
export function fire(line: OrderItemLine | ModifierLine): void {
  if (!isLive(line)) return;
  if (isHeld(line) || isUntold(line)) line.difference = line.quantity;
  line.hold = line.holdcourse = 0;
}

/**
 * Holds back what is new of a course, or fires what was held, and gives the lines that it changed.
 * Without `withLines` only the mark of the course goes, and lines that are held by themselves stay so.
 */
export function holdCourse(
  lines: readonly OrderItemLine[],
  courseunkid: Flag | null | undefined,
  hold: Bit,
  withLines: boolean,
): OrderItemLine[] {
  const changed = lines.filter((line) => {
    const inCourse = courseunkid ? sameId(line.courseunkid, courseunkid) : !line.courseunkid;
    // A line that was saved offline has no id yet, but the kitchen has it all the same.
    const isSaved = !!line.foliodetailunkid || line.addFlag !== 0;
    return inCourse && isLive(line) && (hold ? !isSaved : isHeld(line));
  });
  for (const line of changed) {
    if (hold) Object.assign(line, { holdcourse: 1 }, withLines && { hold: 1 });
    else if (withLines || !isOn(line.hold)) fire(line);
    else line.holdcourse = 0;
  }
  return changed;
}

const TAKEN_BACK = { void: 1, addFlag: -1, difference: 0, hold: 0, holdcourse: 0 } as const;

const wantedUnits = (line: OrderItemLine): number => (isLive(line) ? num(line.quantity) : 0);

/**
 * Two terminals may work on one held dish unknown to each other: one changes its quantity, the other fires it. Gives
 * how many the kitchen has heard of then, by the lines' ids.
 */
export function heardFromOne(
  lines: readonly OrderItemLine[],
  others: readonly OrderItemLine[],
): Record<string, number> {
  const heard = lines.flatMap((line) => {
    const { foliodetailunkid: id } = line;
    const other = id && others.find(({ foliodetailunkid }) => foliodetailunkid === id);
    if (!other || isHeld(line) === isHeld(other)) return [];
    return [[id, wantedUnits(isHeld(line) ? other : line)] as const];
  });
  return Object.fromEntries(heard);
}

/**
 * What is left of `heard`, noted before a push that got no answer: whoever has voided some since has told the kitchen,
 * unless they were still held for him.
 */
export const stillHeard = (
  heard: Record<string, number> = {},
  lines: readonly OrderItemLine[],
): Record<string, number> =>
  Object.fromEntries(
    Object.entries(heard).map(([id, units]) => {
      const line = lines.find(({ foliodetailunkid }) => foliodetailunkid === id);
      return [id, line && !isHeld(line) ? Math.min(units, wantedUnits(line)) : units];
    }),
  );

/** Of the same lines once both changes have been merged: what the kitchen hasn't heard of, or makes in vain. */
export const unheardOf = (lines: readonly OrderItemLine[], heard: Record<string, number>): OrderItemLine[] =>
  lines.flatMap((line) => {
    const difference = round4(wantedUnits(line) - heard[line.foliodetailunkid ?? '']);
    if (difference < 0) return { ...line, ...TAKEN_BACK, quantity: -difference };
    return difference > 0 && !isHeld(line) ? { ...line, difference } : [];
  });

/** Copies of the lines that a ticket prints whole, whatever the kitchen has heard before. */
export const asUntold = (lines: readonly OrderItemLine[]): OrderItemLine[] =>
  lines.map((line) => ({ ...structuredClone(line), difference: line.quantity }));

/** After a save the kitchen has heard of everything that isn't held. */
export function markTold(line: OrderItemLine): void {
  line.difference = 0;
  delete line.heard;
  for (const modifier of line.modifier) delete modifier.difference;
}

/** Notes on the saved lines what their last ticket said, before somebody changes them. */
export function noteWords(lines: readonly OrderItemLine[]): void {
  for (const line of lines) if (line.addFlag === 1) line.heard = wordsOf(line);
}

/** Whether a dish that is being made has been given another name or remark, or other toppings: no ticket says so. */
export const isChanged = (line: OrderItemLine): boolean =>
  isLive(line) &&
  !isHeld(line) &&
  isOn(line.printon_kot) &&
  line.heard !== undefined &&
  line.heard !== wordsOf(line) &&
  toldUnits(line) > 0;

/** What a cook reads besides the quantity. */
function wordsOf({ product_name, remark, modifier }: OrderItemLine): string {
  const toppings = modifier
    .filter((one) => !isVoided(one) && isOn(one.printon_kot))
    .map((one) => [one.quantity, one.short_name ?? '', one.product_name].join(' ').trim());
  return [product_name, remark || '', ...toppings.sort()].join('\n');
}

/** Without the news of its next ticket. */
export const toldUnits = ({ quantity, difference }: OrderItemLine): number =>
  round4(num(quantity) - Math.max(num(difference), 0));

const isUntold = ({ addFlag, quantity, difference }: OrderItemLine | ModifierLine): boolean =>
  addFlag === 0 || num(difference) >= num(quantity);
