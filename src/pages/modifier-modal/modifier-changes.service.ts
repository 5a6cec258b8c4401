import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { Privilege } from '../../core/privileges.ts';
import type { ActiveTime } from '../../core/records/menu-records.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { DiscountOffers } from '../../order/discounts/discount-offers.ts';
import { text4 } from '../../order/engine/amounts.ts';
import { divisorOf, isLive } from '../../order/engine/line-facts.ts';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import type { ModifierLine } from '../../order/engine/order-record.ts';
import { CurrentOrder, FREE_OF_CHARGE } from '../../order/items/current-order.ts';
import type { ModifierDialogParams } from '../../order/items/item-dialogs.ts';
import type { ModifierChoice } from '../../order/items/item-records.ts';
import { ItemService } from '../../order/items/item.service.ts';
import { MenuStore } from '../../order/items/menu-store.ts';
import { ProductAvailability } from '../../order/items/product-availability.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { isSaved, mayGrow, type ModifierGroup } from './modifier.rules.ts';

type Parent = ModifierDialogParams['parentItem'];

/** Adds, raises, removes and voids the modifiers of one line, with the questions that go with it. */
@Injectable({ providedIn: 'root' })
export class ModifierChangesService {
  private readonly zqAlert = inject(AlertService);
  private readonly managerGate = inject(ManagerGate);
  private readonly itemService = inject(ItemService);
  private readonly availability = inject(ProductAvailability);
  private readonly offers = inject(DiscountOffers);
  private readonly current = inject(CurrentOrder);
  private readonly store = inject(MenuStore);
  private readonly common = new Common();
  private readonly itemModel = new OrderItemModel(storedMaster);

  /** One unit more of `offered`. False when it was refused or given up: nothing has changed then. */
  async addModifier(
    parent: Parent,
    group: ModifierGroup,
    offered: ModifierChoice,
    word: string,
  ): Promise<boolean> {
    const choice = this.atOrderPrice(offered);
    const existing = linesOf(parent, choice).at(0);
    if (!(await this.isAvailable(parent, group, choice))) return false;
    if (existing && !mayGrow(existing, choice, group)) {
      void this.zqAlert.showAlertMessage('Warning', 'Maximum quantity for this item has been added!');
      return false;
    }
    const price = await unlessDismissed(this.itemService.getModifierPrice(choice));
    if (price === undefined) return false;

    const line = this.itemService.getPreparedModifierItem(group.id, { ...choice, price }, parent);
    if (existing && (!isOn(choice.applyrateonsale) || costsTheSame(existing, line))) {
      if (!(await this.offers.allowsMore(existing, 1))) return false;
      this.updateModifierQty(parent, existing);
    } else {
      parent.modifier.push({ ...line, short_name: word, printed: 1 });
    }
    this.markChanged(parent);
    return true;
  }

  /** Puts the word on an ingredient that the dish has with another one: "No", and not one more of it. */
  changeWord(parent: Parent, choice: ModifierChoice, word: string): boolean {
    const lines = linesOf(parent, choice).filter(({ short_name }) => (short_name ?? '') !== word);
    for (const line of lines) {
      line.short_name = word;
      this.markChanged(line);
    }
    if (lines.length > 0) this.markChanged(parent);
    return lines.length > 0;
  }

  /** A saved modifier stays in the list, voided. Like any void, that takes the right or a manager. */
  async deleteModifierItem(parent: Parent, line: ModifierLine): Promise<void> {
    if (!isSaved(line)) {
      parent.modifier = parent.modifier.filter((other) => other !== line);
      return;
    }
    // The dish's name alone would read as if the whole dish were voided.
    const name = `${parent.product_name} (${line.product_name})`;
    const mayVoid = this.common.hasPrivilege(Privilege.voidItem);
    const voider = await this.managerGate.authorize(mayVoid, 'VoidItem', name);
    const answer = voider && (await unlessDismissed(this.itemService.askVoidReason(name)));
    if (!answer?.reasonunkid) return;
    Object.assign(line, {
      void: answer.voidType,
      reason: answer.reasonunkid,
      voidtime: DateTimeUtil.getWorkingDateTimeString(),
      voiduserunkid: voider?.userunkid ?? '',
      printed: 1,
    } satisfies Partial<ModifierLine>);
    markWithParts(line);
  }

  private atOrderPrice(offered: ModifierChoice): ModifierChoice {
    const choice = { ...offered };
    const { ratePlan, pricesNothing } = this.current;
    this.store.applyRatePlan(ratePlan, choice);
    return pricesNothing ? Object.assign(choice, FREE_OF_CHARGE) : choice;
  }

  private async isAvailable(parent: Parent, group: ModifierGroup, choice: ModifierChoice): Promise<boolean> {
    // An edited line is a copy of one on the order.
    const others = this.current.order.orderdata.filter(
      (line) => !('itemorderid' in parent) || line.itemorderid !== parent.itemorderid,
    );
    const withOneMore = { ...parent, modifier: [...parent.modifier, { ...choice, quantity: 1 }] };
    const short = this.availability.shortOfStock([choice], [...others, withOneMore]);
    return (
      (!isOn(choice.isfreeze) || (await this.availability.confirmFrozen(choice.freezeReason))) &&
      (!short.length || (await this.availability.confirmOutOfStock(short))) &&
      (await this.checkActiveTime(group.rule, 'front_common.lbl_modifiergrouptimeoverwantorder')) &&
      (await this.checkActiveTime(choice, 'front_common.lbl_modifiertimeoverwantorder'))
    );
  }

  private async checkActiveTime(record: ActiveTime, question: TextKey): Promise<boolean> {
    if (this.common.checkTiming(record)) return true;
    return !!(await unlessDismissed(this.zqAlert.confirm(text(question), 'Confirmation')));
  }

  private updateModifierQty(parent: Parent, line: ModifierLine): void {
    line.quantity += 1;
    this.itemModel.processItemDiscount(line, true, parent.quantity, divisorOf(parent), true);
    this.markChanged(line);
    if (isSaved(line)) markWithParts(line);
  }

  private markChanged(line: Parent | ModifierLine): void {
    const stamp = {
      modified_time: DateTimeUtil.getWorkingDateTimeString(),
      modifiedBy: this.common.getUserID(),
    };
    Object.assign(line, stamp, 'addFlag' in line && isSaved(line) && { updated: 1 });
  }
}

function linesOf(parent: Parent, { modifieritemtranunkid }: ModifierChoice): ModifierLine[] {
  return parent.modifier.filter(
    (line) => isLive(line) && sameId(line.modifieritemtranunkid, modifieritemtranunkid),
  );
}

function costsTheSame(existing: ModifierLine, added: ModifierLine): boolean {
  return existing.discount.length === 0 && text4(existing.price) === text4(added.price);
}

function markWithParts(line: ModifierLine): void {
  for (const part of [line, ...line.tax, ...line.discount]) part.updated = 1;
}
