import { isDeepStrictEqual } from 'node:util';
import type { Folio } from '../e2e/order-steps.ts';

/** Every order has one line of this, and its weight tells the order from all others, whatever its keys. */
export const MARK = 'Salad bar, by the kilo';

/** Quantities by product name. */
export type Items = Record<string, number>;
/** Undefined: the order was never stored. */
type State = { items: Items; paid: boolean } | undefined;

export function itemsOf(lines: [name: string, quantity: number][]): Items {
  const items: Items = {};
  for (const [name, quantity] of lines) items[name] = (items[name] ?? 0) + quantity;
  return items;
}

/**
 * What the screen has told the waiter. A confirmed order has one state; a save that was cut off may or may not
 * have happened, but never by half.
 */
export class Ledger {
  private readonly states = new Map<number, State[]>();

  /** The weight for the next order. */
  open(): number {
    const mark = (this.states.size + 1) / 100;
    this.states.set(mark, [undefined]);
    return mark;
  }

  mayBePaid(items: Items): boolean {
    return this.statesOf(items).some((state) => state?.paid);
  }

  /** Notes a tap on Save or Quick pay. Call the result once the screen has confirmed it. */
  attempt(items: Items, pays: boolean): () => void {
    const before = this.statesOf(items);
    const after = [...new Set(before.map((state) => pays || !!state?.paid))].map((paid) => ({ items, paid }));
    this.states.set(items[MARK], [...before, ...after]);
    return () => this.states.set(items[MARK], after);
  }

  checkRecalled(items: Items): void {
    const states = this.statesOf(items);
    if (!states.some((state) => isDeepStrictEqual(state?.items, items))) {
      throw new Error(`A recall shows ${JSON.stringify(items)} in place of ${JSON.stringify(states)}.`);
    }
  }

  /** Unsaved work that comes back must not be older than what was confirmed. Waiters here only ever add. */
  checkRestored(items: Items): void {
    const states = this.statesOf(items);
    const isHeld = (state: State) =>
      Object.entries(state?.items ?? {}).every(([name, n]) => items[name] >= n);
    if (!states.some(isHeld)) {
      throw new Error(`${JSON.stringify(items)} came back as unsaved, older than ${JSON.stringify(states)}.`);
    }
  }

  /** Everything in which the back office's orders differ from this book. */
  compare(folios: Folio[]): string[] {
    const found = Map.groupBy(folios, (folio) => itemsIn(folio)[MARK]);
    const faults = [...new Set([...this.states.keys(), ...found.keys()])].flatMap((mark) => {
      const [copies, states] = [(found.get(mark) ?? []).map(stateOf), this.states.get(mark) ?? []];
      if (copies.length <= 1 && states.some((state) => isDeepStrictEqual(state, copies[0]))) return [];
      const fault = copies.length > 1 ? 'doubled' : copies.length ? 'wrong' : 'lost';
      return `Order ${mark} is ${fault}: ${JSON.stringify(copies)} in place of ${JSON.stringify(states)}.`;
    });
    for (const [number, holders] of Map.groupBy(folios, (folio) => folio.guestdata.display_order_no)) {
      if (!number || holders.length > 1) faults.push(`${holders.length} orders have the number "${number}".`);
    }
    for (const { sums, guestdata } of folios) {
      if (sums.totalPaid && sums.totalPaid !== sums.finalTotal)
        faults.push(`${guestdata.display_order_no} is paid with ${sums.totalPaid} of ${sums.finalTotal}.`);
    }
    return faults;
  }

  private statesOf(items: Items): State[] {
    const states = this.states.get(items[MARK]);
    if (!states) throw new Error(`The screen shows an order that nobody took: ${JSON.stringify(items)}.`);
    return states;
  }
}

const itemsIn = ({ orderdata }: Folio) =>
  itemsOf(orderdata.filter((line) => !line.void).map((line) => [line.product_name, line.quantity]));

const stateOf = (folio: Folio): State => ({ items: itemsIn(folio), paid: folio.state === 'settled' });
