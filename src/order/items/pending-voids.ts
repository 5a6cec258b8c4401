import { round4, sameId } from '../engine/amounts.ts';
import { isLive } from '../engine/line-facts.ts';
import { sameRemark } from '../engine/line-matching.ts';
import { OrderItemModel } from '../engine/order-item-model.ts';
import type { OrderMaster } from '../engine/order-master.ts';
import type { OrderItemLine, VoidKind } from '../engine/order-record.ts';
import { LineState } from './line.rules.ts';

/** Kind, reason, time and user of a void. */
export interface VoidMarks {
  void: VoidKind;
  reason?: string;
  voidtime?: string;
  voiduserunkid?: string;
}

/** The voided part of a saved line stands beside it as a line of its own until the next save. */
export class PendingVoids {
  private readonly itemModel: OrderItemModel;

  constructor(master: OrderMaster) {
    this.itemModel = new OrderItemModel(master);
  }

  /** Never a saved line that was voided as a whole: it looks alike, but taking from it would undo that void. */
  find(receiptType: number, lines: readonly OrderItemLine[], line: OrderItemLine): OrderItemLine | undefined {
    if (line.addFlag === LineState.unsaved) return undefined;
    // Of two equal lines, each has a voided part of its own.
    const parts = lines.filter(
      (other) => other !== line && isPendingVoid(other) && other.oldquantity === line.oldquantity,
    );
    const own = parts.filter((part) => sameRemark(part, line));
    // The line's remark may have changed since, but another one's part stays with that one.
    const unclaimed = parts.filter(
      (part) =>
        !lines.some(
          (other) =>
            isLive(other) && sameId(other.productunkid, part.productunkid) && sameRemark(other, part),
        ),
    );
    const candidates = [...own, ...unclaimed];
    const index = this.itemModel.getIndexOfVoidItem(receiptType, candidates, line);
    return index < 0 ? undefined : candidates[index];
  }

  /** `quantity` of the live `line` as a voided line that the back office doesn't know yet. */
  create(line: OrderItemLine, quantity: number, marks: VoidMarks): OrderItemLine {
    const part = structuredClone(line);
    this.itemModel.removeQuantity(part, part.quantity - quantity);
    const { void: kind, reason, voidtime, voiduserunkid } = marks;
    Object.assign(part, { void: kind, reason, voidtime, voiduserunkid, addFlag: LineState.pendingVoid });
    this.itemModel.updateItemFlag(part);
    return this.itemModel.removeFoliodetailIds(part);
  }

  /**
   * The pending line with `change` more units, or undefined when none are left. It is made anew from
   * the live line, because a voided line is never recalculated and would keep its old amounts.
   */
  resize(pending: OrderItemLine, line: OrderItemLine, change: number): OrderItemLine | undefined {
    const quantity = round4(pending.quantity + change);
    if (quantity <= 0) return undefined;
    return { ...this.create(line, quantity, pending), itemorderid: pending.itemorderid };
  }
}

/** A line that was saved offline and then voided whole has no id either, but it holds all that was saved. */
export function isPendingVoid(line: OrderItemLine): boolean {
  return line.addFlag === LineState.pendingVoid && !line.foliodetailunkid && line.quantity < line.oldquantity;
}
