import { inject, Injectable } from '@angular/core';
import { type Flag, type Id, isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { isLive } from '../engine/line-facts.ts';
import type { ItemDiscountLine, OrderDiscountLine } from '../engine/order-record.ts';
import { type AnyDiscount, rewardsIn } from '../engine/rewards.ts';
import { chargeTaxesAgain, recalculate, voidDiscount } from './discount-entries.ts';
import {
  checkDiscountExist,
  type Dish,
  type DiscountableLine,
  followingModifiers,
  ownTarget,
} from './discount.rules.ts';
import { spentRewards } from './spent-rewards.ts';

interface DiscountChoice {
  id: Id;
  value: string;
  istaxexempted?: Flag;
}

/** Takes discounts off lines and off the order. */
@Injectable({ providedIn: 'root' })
export class DiscountVoids {
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);

  async voidItemDiscount(line: DiscountableLine, entry: ItemDiscountLine, dish?: Dish): Promise<true> {
    if (!(await this.confirmVoid(text('order.lbl_void_item_discount'), [entry]))) throw false;
    const restoreTaxes = await this.askConfirmationForRemoveTaxExempt(isOn(entry.istaxexempted));
    proceedforVoidDiscount(line, entry.discountunkid, restoreTaxes, dish);
    return true;
  }

  async voidBulkItemDiscount(lines: readonly DiscountableLine[]): Promise<boolean> {
    const data = getDiscountfromItems(lines);
    if (data.length === 0) {
      void this.zqAlert.showAlertMessage(
        text('common.lbl_notcontinue'),
        text('order.lbl_discount_not_found'),
      );
      throw false;
    }
    const title = text('order.lbl8');
    const chosen = await this.modalCtrl.pickMany({
      title,
      data,
      showSelectAll: true,
      saveCaption: text('order.lbl48'),
    });
    const isChosen = ({ discountunkid }: ItemDiscountLine) => chosen.some(({ id }) => id === discountunkid);
    const going = lines.flatMap((line) => line.discount.filter(isChosen));
    if (!going.length || !(await this.confirmVoid(text('order.lbl_void_item_discount'), going))) return false;
    const restoreTaxes = await this.askConfirmationForRemoveTaxExempt(
      chosen.some((row) => isOn(row.istaxexempted)),
    );
    for (const line of lines) {
      for (const { discountunkid } of line.discount.filter(isChosen))
        proceedforVoidDiscount(line, discountunkid, restoreTaxes);
    }
    return true;
  }

  async voidOrderDiscount(
    entries: OrderDiscountLine[],
    entry: OrderDiscountLine,
  ): Promise<OrderDiscountLine[]> {
    if (!(await this.confirmVoid(text('order.lbl_void_order_discount'), [entry]))) throw undefined;
    voidDiscount(entries, entry);
    return entries;
  }

  private confirmVoid(title: string, discounts: readonly AnyDiscount[]): Promise<boolean> {
    const message = text('order.lbl_void_discount_msg') + spentRewards(rewardsIn(discounts));
    return this.zqAlert.askConfirmation({ title, message, primaryButton: text('order.lbl48'), danger: true });
  }

  /** Whether the taxes that the discount had exempted are to be charged again. */
  private async askConfirmationForRemoveTaxExempt(ask: boolean): Promise<boolean> {
    if (!ask) return false;
    const [question, title] = [text('order.lbl_taxExemptedMsg'), text('order.lbl_taxExempted')];
    return !!(await unlessDismissed(this.zqAlert.confirm(question, title, { orNo: true })));
  }
}

/** Each live discount of the lines once. */
function getDiscountfromItems(lines: readonly DiscountableLine[]): DiscountChoice[] {
  const choices = new Map<Id, DiscountChoice>();
  for (const { discountunkid: id, discount_name, istaxexempted } of lines.flatMap((line) =>
    line.discount.filter(isLive),
  )) {
    if (!choices.has(id)) choices.set(id, { id, value: discount_name, istaxexempted });
  }
  return [...choices.values()];
}

/** Off the line, and off the modifiers that follow it. */
function proceedforVoidDiscount(line: DiscountableLine, id: Id, restoreTaxes: boolean, dish?: Dish): void {
  if (!checkDiscountExist(line.discount, id)) return;
  for (const target of [ownTarget(line, dish), ...followingModifiers(line)]) {
    const entry = checkDiscountExist(target.line.discount, id);
    if (!entry) continue;
    voidDiscount(target.line.discount, entry);
    recalculate(target);
    if (restoreTaxes && isOn(entry.istaxexempted)) chargeTaxesAgain(target);
  }
}
