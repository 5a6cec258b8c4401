import { inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { isHeld } from '../engine/kitchen.ts';
import { isLive } from '../engine/line-facts.ts';
import { OrderItemModel } from '../engine/order-item-model.ts';
import type { OrderItemLine } from '../engine/order-record.ts';
import { pick } from '../engine/pick.ts';
import { storedMaster } from '../stored-master.ts';
import { CurrentOrder } from './current-order.ts';
import type { WorkingItem } from './item-records.ts';
import { isSoldOut, MAX_QUANTITY, nextItemOrderId } from './line.rules.ts';
import { MenuSide } from './menu-side.ts';
import { PendingVoids } from './pending-voids.ts';
import { ProductAvailability } from './product-availability.ts';

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    'orderaction:setSelectAll': boolean;
    'item:showCheckBoxForBulkOperation': boolean;
    'item:resetOrderAction': undefined;
    /** The item as it was entered, after it was added or merged. */
    'item:punchedItem': WorkingItem;
    /** A reward's line, to be discounted and handed to `processLoyaltyItem`. */
    'item:loyaltyItemAdded': OrderItemLine;
  }
}

/** What was said of a dish when it was ordered, and holds for more of it. */
const AS_ORDERED = [
  'product_name',
  'alternate_name',
  'alternate_name_print',
  'pax',
  'courseunkid',
  'remark',
  'hold',
  'holdcourse',
] as const;

/** Puts an item whose questions are all answered on the order: as a new line, or into an equal one. */
@Injectable({ providedIn: 'root' })
export class LineEntry {
  private readonly eventListener = inject(EventBus);
  private readonly current = inject(CurrentOrder);
  private readonly menuSide = inject(MenuSide);
  private readonly availability = inject(ProductAvailability);
  private readonly pendingVoids = new PendingVoids(storedMaster);
  private readonly itemModel = new OrderItemModel(storedMaster);

  async processItem(item: WorkingItem): Promise<void> {
    const lines = this.current.order.orderdata;
    const line = this.itemModel.prepareItem(item);
    if (item.isLoyalty) {
      return this.eventListener.publish('item:loyaltyItemAdded', {
        ...line,
        itemorderid: nextItemOrderId(lines),
      });
    }
    const equal = this.equalOf(line);
    // About one that is sold out the user was asked before all other questions.
    const short = isSoldOut(line.menu_stock) ? [] : this.availability.shortOfStock([line], [...lines, line]);
    if (short.length > 0 && !(await this.availability.confirmOutOfStock(short))) return;
    this.processItemnext(line, equal, item);
  }

  /** More of a dish that is on the order, at another price. About the stock the user was asked. */
  addLike(ordered: OrderItemLine, item: WorkingItem): void {
    const line = Object.assign(this.itemModel.prepareItem(item), pick(ordered, AS_ORDERED));
    line.discount = structuredClone(ordered.discount.filter(isLive));
    this.itemModel.recalculateLine(this.itemModel.removeFoliodetailIds(line));
    // Joined with a fired line, a held one would reach the kitchen at once.
    const alike = this.current.order.orderdata.filter((other) => isHeld(other) === isHeld(line));
    this.processItemnext(line, this.equalOf(line, alike), item);
  }

  processLoyaltyItem(line: OrderItemLine): void {
    // Other lines may have come since the reward was prepared.
    this.append(line);
    this.announce();
  }

  private equalOf(line: OrderItemLine, lines = this.current.order.orderdata): OrderItemLine | undefined {
    return lines[this.itemModel.getIndexOfItem(this.current.receiptType, lines, line)];
  }

  private processItemnext(line: OrderItemLine, equal: OrderItemLine | undefined, item: WorkingItem): void {
    if (!equal) {
      line.waiterunkid = this.current.order.guestdata.waiterunkid;
      this.append(line);
    } else if (equal.quantity + line.quantity > MAX_QUANTITY) {
      return this.availability.tellLineIsFull();
    } else {
      this.takeBackVoided(equal, line.quantity);
      this.itemModel.addQuantity(equal, line.quantity);
    }
    this.announce();
    this.eventListener.publish('item:punchedItem', item);
  }

  private append(line: OrderItemLine): void {
    const lines = this.current.order.orderdata;
    line.itemorderid = nextItemOrderId(lines);
    lines.push(line);
    this.menuSide.changeOrderdFlag(lines);
  }

  /** What was voided since the last save, and is wanted again, the kitchen is still making. */
  private takeBackVoided(line: OrderItemLine, quantity: number): void {
    const lines = this.current.order.orderdata;
    const pending = this.pendingVoids.find(this.current.receiptType, lines, line);
    if (!pending) return;
    const rest = this.pendingVoids.resize(pending, line, -quantity);
    lines.splice(lines.indexOf(pending), 1, ...(rest ? [rest] : []));
  }

  /** A change of lines ends any selection of lines. */
  private announce(): void {
    this.eventListener.publish('orderaction:setSelectAll', false);
    this.eventListener.publish('item:showCheckBoxForBulkOperation', false);
    this.eventListener.publish('item:resetOrderAction');
  }
}
