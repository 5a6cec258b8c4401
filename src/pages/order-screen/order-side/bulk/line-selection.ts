import { Injectable } from '@angular/core';
import { isLive } from '../../../../order/engine/line-facts.ts';
import type { OrderItemLine } from '../../../../order/engine/order-record.ts';

/** Bulk mode and its ticks. The order card provides one for its header, its rows and its bar. */
@Injectable()
export class LineSelection {
  active = false;
  private readonly selectedItemIDs = new Set<string>();

  setActive(active: boolean): void {
    this.active = active;
    if (!active) this.selectedItemIDs.clear();
  }

  has(line: OrderItemLine): boolean {
    return this.selectedItemIDs.has(line.itemorderid);
  }

  toggle({ itemorderid }: OrderItemLine): void {
    if (!this.selectedItemIDs.delete(itemorderid)) this.selectedItemIDs.add(itemorderid);
  }

  setAll(lines: readonly OrderItemLine[], ticked: boolean): void {
    this.selectedItemIDs.clear();
    if (ticked) for (const line of lines) this.selectedItemIDs.add(line.itemorderid);
  }

  hasAll(lines: readonly OrderItemLine[]): boolean {
    return lines.every((line) => !isLive(line) || this.has(line));
  }

  /** The ticked lines among these, in their order. */
  among(lines: readonly OrderItemLine[]): OrderItemLine[] {
    return lines.filter((line) => isLive(line) && this.has(line));
  }
}
