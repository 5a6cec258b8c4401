import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import type { Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { DiscountOffers } from '../discounts/discount-offers.ts';
import { round4 } from '../engine/amounts.ts';
import { holdCourse } from '../engine/kitchen.ts';
import { isLive, isReward, isSoldByWeight } from '../engine/line-facts.ts';
import { OrderItemModel } from '../engine/order-item-model.ts';
import type { Bit, ModifierLine, OrderItemLine } from '../engine/order-record.ts';
import { storedMaster } from '../stored-master.ts';
import { AddItemChain } from './add-item-chain.ts';
import { CurrentOrder } from './current-order.ts';
import { hasLine, type LineActionContext, type LineChangeResult } from './line-action.ts';
import { LineEntry } from './line-entry.ts';
import { isUnsaved, LineVoids, pendingVoidOf } from './line-voids.ts';
import { LineState, MAX_QUANTITY, SMALLEST_WEIGHT } from './line.rules.ts';
import { PendingVoids } from './pending-voids.ts';
import { ProductAvailability } from './product-availability.ts';

/** Quantity, void and hold of the lines on the order. A refused or cancelled change resolves with undefined. */
@Injectable({ providedIn: 'root' })
export class LineChanges {
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly current = inject(CurrentOrder);
  private readonly availability = inject(ProductAvailability);
  private readonly voids = inject(LineVoids);
  private readonly offers = inject(DiscountOffers);
  private readonly chain = inject(AddItemChain);
  private readonly entry = inject(LineEntry);
  private readonly pendingVoids = new PendingVoids(storedMaster);
  private readonly common = new Common();
  private readonly itemModel = new OrderItemModel(storedMaster);

  validateQuntity(context: LineActionContext): Promise<LineChangeResult | undefined> {
    return this.updateQuantity(context, 1);
  }

  async askQuntity(context: LineActionContext): Promise<LineChangeResult | undefined> {
    if (!context.itemPrivileges.canEditQty) {
      return void this.zqAlert.showAlertMessage('Warning', "You don't have permission.");
    }
    const { item } = context;
    const soldByWeight = isSoldByWeight(item);
    const entered = await unlessDismissed(
      this.modalCtrl.openKeypadModal({
        title: 'Quantity',
        action: 'qty',
        min: soldByWeight ? SMALLEST_WEIGHT : 1,
        max: MAX_QUANTITY,
        initVal: item.quantity,
        showDot: soldByWeight,
        soldByWeight,
        actualPrice: item.price,
      }),
    );
    const change = entered ? round4(Number(entered.value) - item.quantity) : 0;
    if (change === 0) return undefined;
    context.action = change > 0 ? 'add' : 'remove';
    return this.updateQuantity(context, Math.abs(change));
  }

  async validateVoiditem<Line extends OrderItemLine | ModifierLine>(
    context: LineActionContext<Line>,
  ): Promise<LineChangeResult<Line> | undefined> {
    return (await this.voids.voidLine(context)) ? this.prepareResponse(context, true) : undefined;
  }

  prepareResponse<Line extends OrderItemLine | ModifierLine>(
    { item, originalItem, index, other_data }: LineActionContext<Line>,
    isVoid = false,
  ): LineChangeResult<Line> {
    const hasChanges = JSON.stringify(item) !== JSON.stringify(originalItem);
    if (hasChanges) {
      this.itemModel.updateItemFlag(item);
      if (hasLine(other_data)) this.itemModel.updateItemFlag(other_data);
    }
    return { hasChanges, action: isVoid ? 'void' : '', item, index, other_data };
  }

  doHoldCourse(courseunkid: Id | null | undefined, hold: Bit, alsoHold: boolean): void {
    const stamp = {
      modified_time: DateTimeUtil.getWorkingDateTimeString(),
      modifiedBy: this.common.getUserID(),
    };
    for (const line of holdCourse(this.current.order.orderdata, courseunkid, hold, alsoHold)) {
      Object.assign(line, stamp, line.addFlag === LineState.saved && { updated: 1 });
    }
  }

  private async updateQuantity(
    context: LineActionContext,
    amount: number,
  ): Promise<LineChangeResult | undefined> {
    const { item, action } = context;
    if (isReward(item) && (action === 'add' || amount < item.quantity)) {
      return void this.zqAlert.showAlertMessage('Warning', text('order.lbl_reward_quantity'));
    }
    const changed = await (context.action === 'add'
      ? this.raise(context, amount)
      : this.lower(context, amount));
    return changed ? this.prepareResponse(context) : undefined;
  }

  private async raise(context: LineActionContext, amount: number): Promise<boolean> {
    const { item } = context;
    if (item.quantity + amount > MAX_QUANTITY) {
      this.availability.tellLineIsFull();
      return false;
    }
    // The menu doesn't offer a frozen dish: its line is no way around that.
    const { freezeStatus, freezeReason } = this.common.checkIsItemFreeze({ productunkid: item.productunkid });
    if (freezeStatus && !(await this.availability.confirmFrozen(freezeReason))) return false;
    const raised = { ...item, quantity: item.quantity + amount };
    const lines = this.current.order.orderdata.map((line) => (line === item ? raised : line));
    const short = this.availability.shortOfStock([item, ...item.modifier.filter(isLive)], lines);
    if (short.length > 0 && !(await this.availability.confirmOutOfStock(short))) return false;
    if (!(await this.offers.allowsMore(item, amount))) return false;
    const pending = pendingVoidOf(context);
    // What was voided since the last save comes back at its own price.
    const back = pending ? Math.min(amount, pending.quantity) : 0;
    const further = amount > back ? this.chain.atNewPrice(item, round4(amount - back)) : undefined;
    if (pending) context.other_data = this.pendingVoids.resize(pending, item, -amount) ?? {};
    if (back || !further) this.itemModel.addQuantity(item, further ? back : amount);
    if (further) {
      this.entry.addLike(item, further);
      this.zqAlert.showNotification(text('order.lbl_price_changed'));
    }
    return true;
  }

  /** Only what goes below the saved quantity is a void; a line with nothing left is voided whole. */
  private async lower(context: LineActionContext, amount: number): Promise<boolean> {
    const { item } = context;
    const left = round4(item.quantity - amount);
    if (left <= 0) return this.voids.voidLine(context);
    const voided = isUnsaved(context) ? 0 : Math.min(amount, round4(context.originalItem.oldquantity - left));
    if (voided > 0 && !(await this.voids.addVoidedItem(context, voided))) return false;
    this.itemModel.removeQuantity(item, amount);
    return true;
  }
}
