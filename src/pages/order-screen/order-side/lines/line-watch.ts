import { isLive } from '../../../../order/engine/line-facts.ts';
import type { OrderItemLine } from '../../../../order/engine/order-record.ts';

type Seen = Pick<OrderItemLine, 'quantity' | 'pax' | 'courseunkid'>;

/** Finds the line that has come, grown or moved, whoever changed it. */
export class LineWatch {
  private readonly seen = new WeakMap<OrderItemLine, Seen>();

  /** The last such line since the look before. */
  look(lines: readonly OrderItemLine[]): OrderItemLine | undefined {
    let changed: OrderItemLine | undefined;
    for (const line of lines) {
      const { quantity, pax, courseunkid } = line;
      const seen = this.seen.get(line);
      if (seen?.quantity === quantity && seen.pax === pax && seen.courseunkid === courseunkid) continue;
      this.seen.set(line, { quantity, pax, courseunkid });
      if (isLive(line)) changed = line;
    }
    return changed;
  }
}

/** Scrolls the list alone: `scrollIntoView` would also turn a phone from the menu to the card. */
export function revealLine(list: HTMLElement, itemorderid: string): void {
  const row = list.querySelector(`[data-line="${CSS.escape(itemorderid)}"]`);
  if (!row) return;
  const view = list.getBoundingClientRect();
  const { top, bottom } = row.getBoundingClientRect();
  const heading = row.closest('section')?.querySelector('.course')?.clientHeight ?? 0;
  const roomAbove = top - view.top - heading;
  const covered = parseFloat(getComputedStyle(list).paddingBlockEnd);
  const step = Math.min(roomAbove, Math.max(Math.ceil(bottom - view.bottom + covered), 0));
  if (step) list.scrollTop += step;
}
