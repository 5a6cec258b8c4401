import { isEmpty, type Numeric } from '../../core/records/values.ts';
import { FIRST_POSITION, isLive, POSITION_PREFIX } from '../engine/line-facts.ts';
import type { ModifierLine, OrderItemLine } from '../engine/order-record.ts';

/** The most that one line holds. */
export const MAX_QUANTITY = 999;
export const SMALLEST_WEIGHT = 0.0001;
/** Whatever the number of guests at the table. */
export const MAX_SEAT = 99;

/** The values of `addFlag`. */
export const LineState = { unsaved: 0, saved: 1, pendingVoid: -1 } as const;

/** One above the highest in use, so that no id repeats after a line was taken out. */
export function nextItemOrderId(lines: readonly Pick<OrderItemLine, 'itemorderid'>[]): string {
  return nextPosition(lines.map((line) => line.itemorderid));
}

export function nextModifierOrderId(modifiers: readonly Pick<ModifierLine, 'moditemorderid'>[]): string {
  return nextPosition(modifiers.map((modifier) => modifier.moditemorderid));
}

function nextPosition(ids: (string | undefined)[]): string {
  const numbers = ids.map((id) => Number(id?.slice(POSITION_PREFIX.length)) || 0);
  return POSITION_PREFIX + (Math.max(FIRST_POSITION - 1, ...numbers) + 1);
}

interface Counted {
  product_name: string;
  menu_stock?: Numeric | null;
  quantity: number;
  oldquantity: number;
  void: number;
}

/** False for a product whose stock isn't counted. */
export function isSoldOut({ menu_stock }: Pick<Counted, 'menu_stock'>): boolean {
  return !isEmpty(menu_stock) && Number(menu_stock) <= 0;
}

/**
 * Whether there is some stock, but too little for a new line or for merging it into `existing`.
 * What an order held at its last save has been taken off the stock already.
 */
export function exceedsStock(
  added: Pick<Counted, 'menu_stock' | 'quantity'>,
  existing?: Pick<Counted, 'quantity' | 'oldquantity'>,
): boolean {
  const stock = Number(added.menu_stock ?? 0);
  return stock > 0 && stock + (existing?.oldquantity ?? 0) < (existing?.quantity ?? 0) + added.quantity;
}

/** The names of what runs short when the line is raised by `amount`: the item, then its modifiers. */
export function shortOfStock(line: Counted & { modifier?: Counted[] }, amount: number): string[] {
  if (isEmpty(line.menu_stock)) return [];
  const isShort = isSoldOut(line) || Number(line.menu_stock) + line.oldquantity < line.quantity + amount;
  const shortModifiers = (line.modifier ?? []).filter(
    (modifier) =>
      isLive(modifier) &&
      !isEmpty(modifier.menu_stock) &&
      Number(modifier.menu_stock) + modifier.oldquantity * line.oldquantity <
        line.quantity * modifier.quantity + amount,
  );
  return [...(isShort ? [line] : []), ...shortModifiers].map((short) => short.product_name);
}

/** Why a typed name can't be a line's; undefined when it can. */
export function itemNameFault(name: string): string | undefined {
  if (!name.trim()) return "Item name can't be empty";
  return name.includes('|') ? 'Pipe (|) Sign not allowed!' : undefined;
}
