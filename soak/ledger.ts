import type { Folio } from '../e2e/order-steps.ts';
import type { Book, Round } from './books.ts';
import type { Dish } from './menu.ts';

export const PAID = 'Paid';

/** Quantities by dish, and the money that was taken. */
export type Items = Partial<Record<string, number>>;

/** An order as a screen shows it. */
export interface Sheet {
  items: Items;
  /** By dish: its seat, whether the kitchen is to wait with it, and its remark. */
  notes: Partial<Record<string, string>>;
}

/** What one terminal has done with an order, from opening it to leaving it. */
interface Change {
  by: string;
  before: Sheet;
  after: Sheet;
  /** What the attempts before would have made of it. Any of them may be the one that has arrived. */
  earlier: Sheet[];
  /** The dishes of which some were taken off again. */
  lowered: Set<string>;
  /** A save that was cut off is "tried": it has happened as a whole or not at all. */
  fate: 'open' | 'tried' | 'told';
}

interface Attempt {
  becomes: (items: Items) => void;
  told: () => void;
  refused: () => void;
}

/** Orders that have had to do with each other: however they are split, merged and moved, nothing is lost between them. */
interface Party {
  /** What all were found to agree on; it holds every earlier change. */
  agreed: Items;
  changes: Change[];
  /** A screen shows only a part of it. */
  isDivided: boolean;
}

export interface StoredFolio extends Folio {
  guestdata: Folio['guestdata'] & { table_name?: string; ordertype: string };
  orderdata: (Folio['orderdata'][number] &
    Record<'devideBy' | 'holdcourse' | 'pax', number> &
    Record<'order_time' | 'modified_time', string>)[];
  voided?: { time: string };
}

/** A few cents may come from rounding; half a dish may not. */
const TOLERANCE = 0.04;
const EMPTY: Sheet = { items: {}, notes: {} };

export function sumOf(parts: Items[]): Items {
  const sum: Items = {};
  for (const [name, amount = 0] of parts.flatMap((part) => Object.entries(part)))
    sum[name] = (sum[name] ?? 0) + amount;
  return sum;
}

const scaled = (items: Items, keep: (amount: number) => number): Items =>
  Object.fromEntries(Object.entries(items).map(([name, amount = 0]) => [name, keep(amount)]));

export const holds = (items: Items, least: Items): boolean =>
  Object.entries(least).every(([name, amount = 0]) => (items[name] ?? 0) > amount - TOLERANCE);

const agree = (a: Items, b: Items): boolean => holds(a, b) && holds(b, a);

const gainOf = ({ before, after }: Pick<Change, 'before' | 'after'>): Items =>
  sumOf([after.items, scaled(before.items, (amount) => -amount)]);

const gainsOf = ({ before, after, earlier }: Change): Items[] =>
  [after, ...earlier].map((sheet) => gainOf({ before, after: sheet }));

/** All that may have become of changes of which nobody knows whether they have happened. */
function outcomes([first, ...others]: Change[]): Items[] {
  if (!first) return [{}];
  return outcomes(others).flatMap((items) => [items, ...gainsOf(first).map((gain) => sumOf([items, gain]))]);
}

/**
 * What the screens have told the waiters. Both may change one order at a time: refused changes count for nothing,
 * all others add up, in whatever order they arrive. For that, each takes off only what he has ordered himself.
 */
export class Ledger implements Book {
  menu: Dish[] = [];
  private readonly parties = new Map<string, Party>();
  /** By dish: what may be stored of it besides its quantity. */
  private readonly notes = new Map<string, Set<string>>();
  /** By dish: who has ordered it, and how often in all. */
  private readonly ordered = new Map<string, { by: string; count: number }>();

  /** No dish is ordered in two orders, so that each tells where it belongs, whatever keys that order has. */
  newDish(by: string): Dish {
    const dish = this.menu[this.ordered.size % this.menu.length];
    this.ordered.set(dish.name, { by, count: 1 });
    return dish;
  }

  oneMore(dish: string): void {
    this.ordered.get(dish)!.count++;
  }

  /** Of a dish of the order, or of what is paid on it. From now on, the order is also known by its other dishes. */
  oneLess(by: string, order: Items, what: string): void {
    const { changes } = this.partyOf(order);
    changes.findLast((change) => change.by === by)?.lowered.add(what);
  }

  isOwn(by: string, dish: string): boolean {
    return this.ordered.get(dish)?.by === by;
  }

  /** A terminal sees all that it has done itself, and nothing that nobody has done. */
  recalled(by: string, sheet: Sheet, isCard = false): void {
    const { agreed, changes, isDivided } = this.partyOf(sheet.items);
    const isOwn = (change: Change) => change.by === by && change.fate === 'told';
    const own = sumOf([agreed, ...changes.filter(isOwn).map(gainOf)]);
    const others = changes.filter((change) => !isOwn(change)).flatMap(gainsOf);
    const least = sumOf([own, ...others.map((gain) => scaled(gain, (amount) => Math.min(amount, 0)))]);
    const most = sumOf([own, ...others.map((gain) => scaled(gain, (amount) => Math.max(amount, 0)))]);
    if (isCard) delete least[PAID];
    if (!holds(most, sheet.items) || !(isDivided || holds(sheet.items, least)))
      throw new Error(`An order shows ${text(sheet.items)}, not ${text(least)} to ${text(most)}.`);
    this.begin(by, sheet);
  }

  /** Unsaved work that comes back must not be older than what was confirmed. */
  restored(by: string, sheet: Sheet): void {
    const { agreed, changes } = this.partyOf(sheet.items);
    const last = changes.findLast((change) => change.by === by);
    const least = { ...(last?.fate === 'told' ? last.after : last?.before)?.items };
    for (const dish of last?.lowered ?? []) delete least[dish];
    if (!holds(sheet.items, least))
      throw new Error(`An order came back unsaved with ${text(sheet.items)}, older than ${text(least)}.`);
    // The page has died before it could forget what was saved. What follows is another change.
    const isSaved = last ? last.fate === 'told' : Object.keys(agreed).length > 0;
    if (isSaved) this.begin(by, sheet);
  }

  /** Notes a tap that saves, with what is stored if it succeeds. A question on the way may change that. */
  attempt(by: string, shown: Sheet, after = shown): Attempt {
    const { changes, isDivided } = this.partyOf(shown.items);
    let change = changes.findLast((one) => one.by === by);
    if (!change)
      changes.push((change = { by, before: EMPTY, after, earlier: [], lowered: new Set(), fate: 'open' }));
    const wasTried = change.fate === 'tried';
    if (wasTried) change.earlier.push(change.after);
    if (change.fate !== 'told') change.fate = 'tried';
    else if (!agree(change.after.items, after.items))
      throw new Error(`${text(change.after.items)} became ${text(after.items)} after it had been saved.`);
    change.after = after;
    const { notes } = change.before;
    const said = Object.entries(after.notes).filter(([dish, note]) => notes[dish] !== note);
    // Of what was known before, a refusal takes nothing back.
    const added = said.filter(([dish, note = '']) => !this.notesOf(dish).has(note));
    for (const [dish, note = ''] of added) this.notesOf(dish).add(note);
    return {
      becomes: (items) => void (change.after = { ...change.after, items }),
      told: () => {
        // A room may have paid what came back unsaved.
        const paid = change.earlier.find(({ items }) => PAID in items)?.items[PAID];
        const isInDoubt = paid !== undefined && !(PAID in after.items);
        change.fate = isInDoubt ? 'tried' : 'told';
        change.earlier = isInDoubt ? [{ ...after, items: { ...after.items, [PAID]: paid } }] : [];
        for (const [dish, note = ''] of said) if (!isDivided) this.notes.set(dish, new Set([note]));
      },
      refused: () => {
        // An earlier attempt may have arrived all the same.
        if (wasTried) change.after = change.earlier.pop()!;
        if (wasTried || change.fate === 'told') return;
        changes.splice(changes.indexOf(change), 1);
        for (const [dish, note = ''] of added) this.notesOf(dish).delete(note);
      },
    };
  }

  /** What is about to be split, merged or moved. Whether that happens makes no difference here. */
  regroup(orders: Items[]): void {
    const [first, ...others] = new Set(orders.map((items) => this.partyOf(items)));
    first.isDivided = true;
    first.agreed = sumOf([first, ...others].map(({ agreed }) => agreed));
    first.changes.push(...others.flatMap(({ changes }) => changes));
    for (const [dish, party] of this.parties) if (others.includes(party)) this.parties.set(dish, first);
  }

  /** A card in the panel of a table doesn't say what is paid. */
  mayBePaid(items: Items): boolean {
    const { agreed, changes } = this.partyOf(items);
    const sheets = changes.flatMap(({ after, earlier }) => [after, ...earlier]);
    return [agreed, ...sheets.map(({ items: one }) => one)].some((one) => PAID in one);
  }

  /** Everything in which the back office's orders differ from this book. */
  compare({ folios }: Round): string[] {
    const live = folios.filter(isLive);
    const parts = Map.groupBy(live, (folio) => this.partyOf(itemsIn(folio)));
    const faults = [...new Set(this.parties.values())].flatMap((party) => {
      const held = sumOf((parts.get(party) ?? []).map(itemsIn));
      const sure = party.changes.filter(({ fate }) => fate === 'told').map(gainOf);
      const possible = outcomes(party.changes.filter(({ fate }) => fate === 'tried')).map((unsure) =>
        sumOf([party.agreed, ...sure, unsure]),
      );
      if (possible.some((items) => agree(items, held))) return [];
      return [`Stored is ${text(held)}, not ${possible.map(text).join(' or ')}.`];
    });
    for (const [dish, note] of live.flatMap((folio) => Object.entries(notesIn(folio)))) {
      if (!this.notesOf(dish).has(note!))
        faults.push(`${dish} is stored as "${note}", not "${[...this.notesOf(dish)].join('" or "')}".`);
    }
    if (!faults.length) this.startAgain(live);
    return faults;
  }

  /** With what is stored by now, so that orders which have parted are looked at one by one. */
  private startAgain(live: StoredFolio[]): void {
    this.parties.clear();
    for (const folio of live) {
      const items = itemsIn(folio);
      const halves = Object.keys(items).filter((dish) => this.parties.has(dish));
      // It may have been merged from parts of several.
      if (halves.length) this.regroup(halves.map((dish) => ({ [dish]: 1 })));
      const party = this.partyOf(items);
      party.agreed = sumOf([party.agreed, items]);
      for (const [dish, note = ''] of Object.entries(notesIn(folio)))
        this.notes.set(dish, new Set([note, ...(halves.includes(dish) ? this.notesOf(dish) : [])]));
    }
  }

  private begin(by: string, sheet: Sheet): void {
    const { changes } = this.partyOf(sheet.items);
    changes.push({ by, before: sheet, after: sheet, earlier: [], lowered: new Set(), fate: 'open' });
  }

  private partyOf(items: Items): Party {
    const dishes = Object.keys(items).filter((name) => name !== PAID);
    if (!dishes.length || dishes.some((dish) => !this.ordered.has(dish)))
      throw new Error(`Nobody has ordered ${text(items)}.`);
    const [party = { agreed: {}, changes: [], isDivided: false }, other] = new Set(
      dishes.flatMap((dish) => this.parties.get(dish) ?? []),
    );
    if (other) throw new Error(`Several orders have got mixed up in ${text(items)}.`);
    for (const dish of dishes) this.parties.set(dish, party);
    return party;
  }

  private notesOf(dish: string): Set<string> {
    if (!this.notes.has(dish)) this.notes.set(dish, new Set());
    return this.notes.get(dish)!;
  }
}

const text = (items: Items) => JSON.stringify(items);

/** A split order has given all that it had to its parts. */
export const isLive = ({ state }: Folio): boolean => state !== 'voided';

/** Stands in the notes of a dish with which the kitchen is to wait. */
export const HELD = ' (held)';

export const noteOf = (seat: number, isHeld: boolean, remark: string): string =>
  `seat ${seat}${isHeld ? HELD : ''} ${remark}`.trim();

export const liveLines = ({ orderdata }: StoredFolio) => orderdata.filter((line) => !line.void);

export const itemsIn = (folio: StoredFolio): Items =>
  sumOf([
    ...liveLines(folio).map((line) => ({ [line.product_name]: line.quantity / (line.devideBy || 1) })),
    folio.sums.totalPaid ? { [PAID]: folio.sums.totalPaid } : {},
  ]);

const notesIn = (folio: StoredFolio): Sheet['notes'] =>
  Object.fromEntries(
    liveLines(folio).map((line) => [
      line.product_name,
      noteOf(
        folio.guestdata.ordertype === 'DINEIN' ? line.pax : 0,
        !!(Number(line.hold) || Number(line.holdcourse)),
        line.remark,
      ),
    ]),
  );
