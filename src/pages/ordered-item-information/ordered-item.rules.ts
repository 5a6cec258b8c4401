import { Privilege } from '../../core/privileges.ts';
import { isNonZero, isOn } from '../../core/records/values.ts';
import type { GuardedLine, LineRights } from '../../core/user-rights.ts';
import { num } from '../../order/engine/amounts.ts';
import { countedTax, divisorOf, isLive } from '../../order/engine/line-facts.ts';
import { type ModifierLine, type OrderItemLine, ReceiptType } from '../../order/engine/order-record.ts';

export type ShownLine = OrderItemLine | ModifierLine;

/** The unit prices of a line, and this order's share of its sums. */
export interface LineFigures {
  rate: number;
  basePrice: number;
  subtotal: number;
  totalTax: number;
  totalDiscount: number;
  total: number;
}

export function itemFigures(line: OrderItemLine): LineFigures {
  return {
    rate: num(line.apply_rate ?? line.price),
    basePrice: line.baseprice,
    subtotal: (line.baseprice * line.quantity) / divisorOf(line),
    total: line.totalprice / divisorOf(line),
    ...childsSummary(line),
  };
}

export function modifierFigures(line: ModifierLine, parent: OrderItemLine): LineFigures {
  return {
    rate: num(line.apply_rate ?? line.totalprice),
    basePrice: line.price,
    subtotal: (line.price * line.quantity * parent.quantity) / divisorOf(parent),
    total: line.totalmodprice / divisorOf(parent),
    ...childsSummary(line),
  };
}

function childsSummary({ tax, discount }: ShownLine): Pick<LineFigures, 'totalTax' | 'totalDiscount'> {
  const totalDiscount = discount.filter(isLive).reduce((sum, entry) => sum + num(entry.discountamount), 0);
  return { totalTax: countedTax(tax), totalDiscount };
}

/** This order's share of a split line: "2", or "1/2". */
export function shareText({ quantity, devideBy }: Pick<OrderItemLine, 'quantity' | 'devideBy'>): string {
  return quantity % devideBy === 0 ? String(quantity / devideBy) : `${quantity}/${devideBy}`;
}

/** After a hold or fire in the dialog each of the four takes only its own right, so that it can be undone. */
export function holdRights(
  line: GuardedLine,
  receiptType: number,
  has: (code: Privilege) => boolean,
): Pick<LineRights, 'canHold' | 'canFire' | 'canHoldCourse' | 'canFireCourse'> {
  const byCourse = receiptType === ReceiptType.bySeatAndCourse || receiptType === ReceiptType.byCourse;
  const mayWait = !isNonZero(line.addFlag) && !isNonZero(line.holdcourse);
  return {
    canHold: mayWait && !isNonZero(line.hold) && has(Privilege.holdItem),
    canFire: isOn(line.hold) && has(Privilege.fireItem),
    canHoldCourse: byCourse && mayWait && has(Privilege.holdCourse),
    canFireCourse: byCourse && isOn(line.holdcourse) && has(Privilege.fireCourse),
  };
}
