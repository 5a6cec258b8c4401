import type { Folio } from '../e2e/order-steps.ts';

/** Every order has one line of this, and its quantity tells the order from all others, whatever its keys. */
export const MARK = 'Beetroot and feta';
export const PAID = 'Paid';

/** Quantities by product name, and the money that was taken. */
export type Items = Partial<Record<string, number>>;

/** An order, or one half of it, as the screen shows it. */
export interface Sheet {
  mark: number;
  isHalf: boolean;
  items: Items;
}

/** What one terminal has done with an order, from opening it to leaving it. */
interface Change {
  by: string;
  before: Items;
  after: Items;
  /** A save that was cut off is "tried": it has happened as a whole or not at all. */
  fate: 'open' | 'tried' | 'told';
}

interface Entry {
  /** What all were found to agree on; it holds every earlier change. */
  agreed: Items;
  changes: Change[];
}

export interface StoredFolio extends Folio {
  orderdata: (Folio['orderdata'][number] & { devideBy: number })[];
}

/** A few cents may come from rounding; half a dish may not. */
const TOLERANCE = 0.04;

export function sumOf(parts: Items[]): Items {
  const sum: Items = {};
  for (const [name, amount = 0] of parts.flatMap((part) => Object.entries(part)))
    sum[name] = (sum[name] ?? 0) + amount;
  return sum;
}

const holds = (items: Items, least: Items): boolean =>
  Object.entries(least).every(([name, amount = 0]) => (items[name] ?? 0) > amount - TOLERANCE);

const agree = (a: Items, b: Items): boolean => holds(a, b) && holds(b, a);

const gainOf = ({ before, after }: Change): Items =>
  sumOf([after, Object.fromEntries(Object.entries(before).map(([name, amount = 0]) => [name, -amount]))]);

/** All that may have become of changes of which nobody knows whether they have happened. */
function outcomes([first, ...others]: Change[]): Items[] {
  if (!first) return [{}];
  return outcomes(others).flatMap((items) => [items, sumOf([items, gainOf(first)])]);
}

/**
 * What the screens have told the waiters. Both may change one order at a time: refused changes count for nothing,
 * all others add up, in whatever order they arrive. Waiters here only ever add.
 */
export class Ledger {
  private readonly entries = new Map<number, Entry>();

  /** The mark for the next order: odd, for the screen shows the half of 12 as 6, but that of 7 as 7/2. */
  open(by: string): number {
    const mark = 2 * this.entries.size + 3;
    this.entries.set(mark, { agreed: {}, changes: [{ by, before: {}, after: {}, fate: 'open' }] });
    return mark;
  }

  /** A terminal sees all that it has done itself, and nothing that nobody has done. */
  recalled(by: string, { mark, items, isHalf }: Sheet): void {
    const { agreed, changes } = this.entryOf(mark);
    const own = changes.filter((change) => change.by === by && change.fate === 'told');
    const least = sumOf([agreed, ...own.map(gainOf)]);
    const most = sumOf([agreed, ...changes.map(gainOf)]);
    if (!holds(most, items) || !(isHalf || holds(items, least)))
      throw new Error(`Order ${mark} shows ${text(items)}, not ${text(least)} to ${text(most)}.`);
    changes.push({ by, before: items, after: items, fate: 'open' });
  }

  /** Unsaved work that comes back must not be older than what was confirmed. */
  restored(by: string, { mark, items }: Sheet): void {
    const { agreed, changes } = this.entryOf(mark);
    const last = changes.findLast((change) => change.by === by);
    if (!last) changes.push({ by, before: agreed, after: agreed, fate: 'open' });
    const least = last?.fate === 'told' ? last.after : (last?.before ?? agreed);
    if (!holds(items, least))
      throw new Error(`Order ${mark} came back unsaved with ${text(items)}, older than ${text(least)}.`);
  }

  /** Notes a tap that saves, with what is stored if it succeeds. */
  attempt(by: string, { mark, items }: Sheet): { told: () => void; refused: () => void } {
    const { changes } = this.entryOf(mark);
    const change = changes.findLast((one) => one.by === by)!;
    const wasTried = change.fate === 'tried';
    if (change.fate !== 'told') change.fate = 'tried';
    else if (!agree(change.after, items))
      throw new Error(`Order ${mark} grew to ${text(items)} after it had been saved.`);
    change.after = items;
    return {
      told: () => (change.fate = 'told'),
      // An earlier attempt may have arrived all the same.
      refused: () => wasTried || change.fate === 'told' || changes.splice(changes.indexOf(change), 1),
    };
  }

  /** Everything in which the back office's orders differ from this book, once nothing is on its way any more. */
  compare(folios: StoredFolio[]): string[] {
    const found = Map.groupBy(folios.filter(isLive), markOf);
    const faults = [...new Set([...this.entries.keys(), ...found.keys()])].flatMap((mark) => {
      const held = sumOf((found.get(mark) ?? []).map(itemsIn));
      const entry = this.entries.get(mark);
      if (!entry) return [`Nobody took order ${mark}: ${text(held)}.`];
      const { agreed, changes } = entry;
      const sure = changes.filter(({ fate }) => fate === 'told').map(gainOf);
      const possible = outcomes(changes.filter(({ fate }) => fate === 'tried')).map((unsure) =>
        sumOf([agreed, ...sure, unsure]),
      );
      if (!possible.some((items) => agree(items, held)))
        return [`Order ${mark} is ${text(held)}, not ${possible.map(text).join(' or ')}.`];
      this.entries.set(mark, { agreed: held, changes: [] });
      return [];
    });
    for (const [number, holders] of Map.groupBy(folios, (folio) => folio.guestdata.display_order_no)) {
      if (!number || holders.length > 1) {
        const marks = holders.map((folio) => `${markOf(folio)} (${folio.state})`);
        faults.push(`The number "${number}" belongs to order ${marks.join(' and ')}.`);
      }
    }
    return faults;
  }

  private entryOf(mark: number): Entry {
    const entry = this.entries.get(mark);
    if (!entry) throw new Error(`The screen shows an order that nobody took: ${mark}.`);
    return entry;
  }
}

const text = (items: Items) => JSON.stringify(items);

/** A split order has given all that it had to its halves. */
export const isLive = ({ state }: Folio): boolean => state !== 'voided';

export const markOf = ({ orderdata }: Folio): number =>
  orderdata.find(({ product_name }) => product_name === MARK)?.quantity ?? 0;

const itemsIn = ({ orderdata, sums }: StoredFolio): Items =>
  sumOf([
    ...orderdata
      .filter((line) => !line.void)
      .map((line) => ({ [line.product_name]: line.quantity / (line.devideBy || 1) })),
    sums.totalPaid ? { [PAID]: sums.totalPaid } : {},
  ]);
