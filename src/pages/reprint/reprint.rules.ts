import { isBlank, isOn, num } from '../../order/engine/amounts.ts';
import { asUntold, fire } from '../../order/engine/kitchen.ts';
import { divisorOf, isLive, isVoided } from '../../order/engine/line-facts.ts';
import { type OrderItemLine, VoidKind } from '../../order/engine/order-record.ts';

export type BlockKind = 'active' | 'void' | 'wastage' | 'label' | 'noKot' | 'voidNoKot' | 'noLabel';

/** Lines under one heading. */
export interface ReprintBlock {
  kind: BlockKind;
  selectable: boolean;
  lines: OrderItemLine[];
}

type BlockRule = [BlockKind, selectable: boolean, takes: (line: OrderItemLine) => boolean];

const onKot = (line: OrderItemLine) => isOn(line.printon_kot);
const onLabel = (line: OrderItemLine) => line.label_deviceunkid !== '';
const isKind = (line: OrderItemLine, kind: VoidKind) => num(line.void) === kind;
/** What has moved to another order is void here, but without a reason. The kitchen goes on with it. */
const isCalledOff = (line: OrderItemLine) => isKind(line, VoidKind.voidItem) && !isBlank(line.reason);

const KITCHEN: BlockRule[] = [
  ['active', true, (line) => onKot(line) && !isVoided(line)],
  ['void', true, (line) => onKot(line) && isCalledOff(line)],
  ['wastage', true, (line) => onKot(line) && isKind(line, VoidKind.wastageItem)],
  ['noKot', false, (line) => !onKot(line) && !isVoided(line)],
  ['voidNoKot', false, (line) => !onKot(line) && isCalledOff(line)],
];
const LABEL: BlockRule[] = [
  ['label', true, onLabel],
  ['noLabel', false, (line) => !onLabel(line) && isLive(line)],
];

/** The blocks that have lines, for the label printers or for those of the kitchen and the captain. */
export function blocksOf(lines: readonly OrderItemLine[], forLabels: boolean): ReprintBlock[] {
  return (forLabels ? LABEL : KITCHEN)
    .map(([kind, selectable, takes]) => ({ kind, selectable, lines: lines.filter(takes) }))
    .filter((block) => block.lines.length);
}

/** The share of a split line reads "3/2". */
export function quantityText(line: OrderItemLine): string {
  const [quantity, divisor] = [num(line.quantity), divisorOf(line)];
  if (isOn(line.soldbyweight) || divisor === 1) return String(quantity);
  return quantity % divisor ? `${quantity}/${divisor}` : String(quantity / divisor);
}

/** Whether printing the line lets the kitchen have it. */
export const isFiredByPrint = (line: OrderItemLine): boolean => isOn(line.hold) && isLive(line);

/** A copy for the printer, which prints it whole. A held line is fired. */
export function readyToPrint(
  chosen: OrderItemLine,
  markChanged: (line: OrderItemLine) => void,
): OrderItemLine {
  const [line] = asUntold([chosen]);
  if (isFiredByPrint(chosen)) {
    fire(line);
    markChanged(line);
  } else if (isOn(chosen.hold)) line.hold = line.holdcourse = 0;
  return line;
}
