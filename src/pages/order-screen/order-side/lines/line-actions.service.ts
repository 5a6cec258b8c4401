import { inject, Injectable } from '@angular/core';
import { Common } from '../../../../core/common.ts';
import { EventBus } from '../../../../core/event-bus.ts';
import { isVoided } from '../../../../order/engine/line-facts.ts';
import type { ModifierLine, OrderItemLine, OrderRecord } from '../../../../order/engine/order-record.ts';
import { ItemService } from '../../../../order/items/item.service.ts';
import type { LineActionContext, LineChangeResult } from '../../../../order/items/line-action.ts';
import { OrderService } from '../../../../order/order.service.ts';
import { PoleDisplayService } from '../../../../services/peripherals/pole-display.service.ts';
import { CardDialogs } from '../card-dialogs.ts';
import type { LineActionEvent } from '../order-side.types.ts';
import { dropVoidedLine, dropVoidedModifier, keepPendingVoid, noteTakenOff } from './line-result.rules.ts';

type Line = OrderItemLine | ModifierLine;

/** Turns a tap on a row into a change of the order. The item service or the dialog changes the line itself. */
@Injectable({ providedIn: 'root' })
export class LineActionsService {
  private readonly eventListener = inject(EventBus);
  private readonly orderOp = inject(OrderService);
  private readonly itemService = inject(ItemService);
  private readonly poleDisplayService = inject(PoleDisplayService);
  private readonly cardDialogs = inject(CardDialogs);
  private readonly common = new Common();

  async run(order: OrderRecord, layout: number, event: LineActionEvent): Promise<void> {
    // Found beforehand: the action may change the line so that the two no longer match.
    let pending = event.product ? undefined : this.itemService.findPendingVoid(event.item, layout);
    const restoreStock = this.refreshStock(event.item);
    const { quantity } = event.item;
    const result = await this.ask({
      ...this.prepareEventdata(order, layout, event, pending),
      onPendingVoid: (part) => (pending = keepPendingVoid(order.orderdata, pending, part)),
    });
    if (!result) return restoreStock();

    const voided = result.action === 'void' || isVoided(event.item);
    if (!event.product) noteTakenOff(order, event.item, quantity - (voided ? 0 : event.item.quantity));
    if (!event.product) {
      keepPendingVoid(order.orderdata, pending, result.other_data);
      if (voided) dropVoidedLine(order, event.item);
    } else if (voided) dropVoidedModifier(event.product, event.item);

    this.showOnPole(order, (voided ? '(Removed) ' : '') + event.item.product_name);
    this.eventListener.publish('items-changed', order.orderdata);
  }

  /** Answers how to take it back: a look at a line, or a refused action, must not make the order a changed one. */
  private refreshStock(item: Line): () => void {
    const { menu_stock } = item;
    this.itemService.addMenuStock(item);
    return () => (item.menu_stock = menu_stock);
  }

  private prepareEventdata(
    { guestdata }: OrderRecord,
    layout: number,
    { action, item, index, product }: LineActionEvent,
    pending: OrderItemLine | undefined,
  ): LineActionContext<Line> {
    return {
      index,
      action,
      itemPrivileges: this.common.itemPrivileges(item, guestdata.ordertype, layout),
      guestdata,
      item,
      originalItem: structuredClone(item),
      other_data: structuredClone(pending) ?? {},
      original_other_data: structuredClone(pending) ?? {},
      modalData: { seats: guestdata.pax, product },
    };
  }

  private ask(context: LineActionContext<Line>): Promise<LineChangeResult<Line> | undefined> {
    switch (context.action) {
      case 'add':
      case 'remove':
        return this.itemService.validateQuntity(context as LineActionContext);
      case 'askquantity':
        return this.itemService.askQuntity(context as LineActionContext);
      case 'voiditem':
        return this.itemService.validateVoiditem(context);
      default:
        return this.cardDialogs.editLine(context);
    }
  }

  private showOnPole(order: OrderRecord, firstRow: string): void {
    if (!this.poleDisplayService.isDisplayConnected) return;
    this.poleDisplayService.displayOnPole(
      firstRow,
      `Total: ${this.orderOp.calculateOrderAmount(order).finalTotal}`,
    );
  }
}
