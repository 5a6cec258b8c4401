import { round4 } from '../../../../order/engine/amounts.ts';
import { isVoided } from '../../../../order/engine/line-facts.ts';
import type { ModifierLine, OrderItemLine, OrderRecord } from '../../../../order/engine/order-record.ts';
import { hasLine, type PendingVoidLine } from '../../../../order/items/line-action.ts';
import { LineState, nextItemOrderId } from '../../../../order/items/line.rules.ts';

/** Keeps `after`, the voided part of a line as an action left it, in the place of `before`. Gives the kept line. */
export function keepPendingVoid(
  lines: OrderItemLine[],
  before: OrderItemLine | undefined,
  after: PendingVoidLine,
): OrderItemLine | undefined {
  if (!hasLine(after)) return void remove(lines, before);
  const index = before ? lines.indexOf(before) : -1;
  const kept = { ...after, itemorderid: index < 0 ? nextItemOrderId(lines) : lines[index].itemorderid };
  lines[index < 0 ? lines.length : index] = kept;
  return kept;
}

/** A saved line stays, for the back office and the kitchen to hear of. An unsaved one leaves only a mark. */
export function dropVoidedLine(order: OrderRecord, line: OrderItemLine): void {
  if (line.addFlag === LineState.unsaved) {
    remove(order.orderdata, line);
    order.guestdata.isItemVoid = 1;
  } else if (isVoided(line)) line.addFlag = LineState.pendingVoid;
}

/** Of a saved line, the void tells. */
export function noteTakenOff(
  { guestdata }: OrderRecord,
  line: OrderItemLine | ModifierLine,
  units: number,
): void {
  if (line.addFlag !== LineState.unsaved || units <= 0) return;
  const { product_name } = line;
  const known = (guestdata.takenOff ??= []).find((taken) => taken.product_name === product_name);
  if (known) known.quantity = round4(known.quantity + units);
  else guestdata.takenOff.push({ product_name, quantity: units });
}

/** On a saved line the voided modifier stays. */
export function dropVoidedModifier(line: OrderItemLine, modifier: ModifierLine): void {
  if (line.addFlag === LineState.unsaved) remove(line.modifier, modifier);
}

function remove<T>(list: T[], record: T | undefined): void {
  const index = record ? list.indexOf(record) : -1;
  if (index >= 0) list.splice(index, 1);
}
