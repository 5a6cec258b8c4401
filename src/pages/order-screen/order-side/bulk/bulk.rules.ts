import { fire } from '../../../../order/engine/kitchen.ts';
import type { Bit, OrderItemLine } from '../../../../order/engine/order-record.ts';
import { LineState } from '../../../../order/items/line.rules.ts';

const isUnsent = (line: OrderItemLine) => line.addFlag === LineState.unsaved;

/** Whether holding (1) or firing (0) would do anything to the line. */
export function qualifies(line: OrderItemLine, mode: Bit): boolean {
  return mode ? isUnsent(line) && !line.hold : !!line.hold;
}

/** Holds (1) or fires (0) what the kitchen doesn't have yet, and answers those lines. */
export function holdOrFire(lines: readonly OrderItemLine[], mode: Bit): OrderItemLine[] {
  const changed = lines.filter((line) => isUnsent(line) || qualifies(line, mode));
  for (const line of changed) {
    if (mode) line.hold = 1;
    else fire(line);
  }
  return changed;
}

export function moveToSeat(
  lines: readonly OrderItemLine[],
  seat: number,
  stamp: Pick<OrderItemLine, 'modified_time' | 'modifiedBy'>,
): void {
  for (const line of lines) {
    if (Number(line.pax) === seat) continue;
    Object.assign(line, stamp, { pax: seat });
    // A line that was saved offline has no id yet, and may get one before this change goes up.
    if (line.foliodetailunkid || !isUnsent(line)) line.updated = 1;
  }
}
