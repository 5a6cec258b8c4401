import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import type { ModifierItemRecord, ProductModifierRule } from '../../core/records/menu-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, type Numeric, sameId } from '../../core/records/values.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { num } from '../engine/amounts.ts';
import { divisorOf, isLive } from '../engine/line-facts.ts';
import { OrderItemModel } from '../engine/order-item-model.ts';
import type { ModifierLine, OrderItemLine } from '../engine/order-record.ts';
import { storedMaster } from '../stored-master.ts';
import { CurrentOrder, FREE_OF_CHARGE } from './current-order.ts';
import type { ModifierChoice, ModifierGroupEntry, ModifierParent, ProductTile } from './item-records.ts';
import { nextModifierOrderId, priceLimits } from './line.rules.ts';
import { MenuStore } from './menu-store.ts';
import { ProductAvailability } from './product-availability.ts';

/** The modifiers that a product offers, and the lines that chosen ones become. */
@Injectable({ providedIn: 'root' })
export class ModifierLines {
  private readonly storage = inject(StorageService);
  private readonly modalCtrl = inject(ModalService);
  private readonly store = inject(MenuStore);
  private readonly current = inject(CurrentOrder);
  private readonly availability = inject(ProductAvailability);
  private readonly common = new Common();
  private readonly itemModel = new OrderItemModel(storedMaster);

  getModifierGroup(item: ModifierParent): ModifierGroupEntry[] {
    return Object.entries(this.rulesOf(item)).map(([id, rule]) => ({
      id,
      value: this.storage.read('APP_modifiers')?.[id]?.modifiergroup_name ?? '',
      isforcemodifier: rule.isforcemodifier,
      active_time_from: rule.active_time_from,
      active_time_to: rule.active_time_to,
    }));
  }

  getModifierItem(groupId: Id, item: Pick<ModifierParent, 'modifier'>): ModifierChoice[] {
    const { ratePlan } = this.current;
    const chosen = (item.modifier ?? []).filter(isLive);
    return this.offeredIn(groupId).map((record) => {
      const price = this.store.rateOf(ratePlan, record.productunkid)?.price ?? record.price;
      const choice: ModifierChoice = {
        ...record,
        ordered: chosen.some((line) => sameId(line.modifieritemtranunkid, record.modifieritemtranunkid)),
        display_price: isOn(record.applyrateonsale) ? price : 0,
      };
      this.availability.addMenuStock(choice);
      const { freezeStatus, freezeReason } = this.common.checkIsItemFreeze(choice);
      return freezeStatus ? { ...choice, isfreeze: 1, freezeReason } : choice;
    });
  }

  /** A product with modifier groups is a set menu when any of them offers a set-menu part. */
  markSetMenu(product: ProductTile): void {
    const groupIds = Object.keys(this.rulesOf(product));
    if (groupIds.length === 0) return;
    product.setmenuitem = groupIds.some((id) => this.offeredIn(id).some(isSetMenuPart)) ? 1 : 0;
  }

  async getModifierPrice(choice: ModifierItemRecord): Promise<Numeric> {
    if (!isOn(choice.applyrateonsale) || !isOn(choice.isopenprice) || isSetMenuPart(choice))
      return fixedPrice(choice);
    const { value } = await this.modalCtrl.openKeypadModal({
      title: 'Enter Price',
      action: 'price',
      ...priceLimits(choice),
      initVal: Number(choice.minimum_price ?? 0),
      showDot: true,
    });
    return value;
  }

  getPreparedModifierItem(groupId: Id, choice: ModifierItemRecord, item: ModifierParent): ModifierLine {
    const modifier = {
      ...choice,
      short_name: '',
      moditemorderid: nextModifierOrderId(item.modifier ?? []),
    };
    return this.itemModel.prepareModifierItem(modifier, Number(item.quantity), divisorOf(item));
  }

  /** The line's modifiers for more of its dish. One whose price was typed, or that is gone from the menu, keeps it. */
  atPricesOfNow(line: OrderItemLine): ModifierLine[] {
    return line.modifier.filter(isLive).map((modifier) => {
      const choice = this.getModifierItem(modifier.modifiergroupunkid ?? '', line).find((one) =>
        sameId(one.modifieritemtranunkid, modifier.modifieritemtranunkid),
      );
      const totalprice =
        choice && !isOn(choice.isopenprice) ? num(choice.display_price) : modifier.totalprice;
      return { ...modifier, totalprice, addFlag: 0, oldquantity: 0 };
    });
  }

  /** The set-menu parts of the groups that aren't forced. No right lifts their active times. */
  setDefaultModifier(item: ModifierParent): ModifierLine[] {
    const modifier: ModifierLine[] = [];
    for (const [groupId, rule] of Object.entries(this.rulesOf(item))) {
      if (isOn(rule.isforcemodifier) || !this.common.checkTiming(rule)) continue;
      for (const choice of this.getModifierItem(groupId, item)) {
        if (!isSetMenuPart(choice) || !this.common.checkTiming(choice)) continue;
        this.store.applyRatePlan(this.current.ratePlan, choice);
        choice.price = fixedPrice(choice);
        if (this.current.pricesNothing) Object.assign(choice, FREE_OF_CHARGE);
        modifier.push(this.getPreparedModifierItem(groupId, choice, { ...item, modifier }));
      }
    }
    return modifier;
  }

  private rulesOf({ productunkid }: ModifierParent): Record<Id, ProductModifierRule> {
    return this.storage.read('APP_productsmodifier')?.[productunkid] ?? {};
  }

  private offeredIn(groupId: Id): ModifierItemRecord[] {
    return (this.storage.read('APP_modifiers')?.[groupId]?.products ?? []).filter(
      this.availability.offeredNow(),
    );
  }
}

function isSetMenuPart(choice: ModifierItemRecord): boolean {
  return isOn(choice.setmenuitem);
}

function fixedPrice(choice: ModifierItemRecord): Numeric {
  return isOn(choice.applyrateonsale) ? choice.price : 0;
}
