/*
 * Takes a tapped product through the checks that can stop it and hands what is left to `LineEntry`
 * as an order line. The steps run in a fixed order: sub-group time, empty group, freeze, active
 * time, stock, wizard, modifiers. Each gets the same working item and the rules worked out for it
 * at the start, and simply returns to end the chain. An item group branches off after the freeze
 * check, and the member picked from it rejoins there with a working item and rules of its own.
 */
import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isEmpty, isOn, sameId } from '../../core/records/values.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { num } from '../engine/amounts.ts';
import { divisorOf, isSoldByWeight } from '../engine/line-facts.ts';
import type { OrderItemLine } from '../engine/order-record.ts';
import { BASE_PRICES } from '../engine/rate-plan-resolver.ts';
import { CurrentOrder, FREE_OF_CHARGE } from './current-order.ts';
import { ItemDialogs, type ItemWizardAnswers } from './item-dialogs.ts';
import { ItemOrderRules, type ItemRuleResult, needsWizard } from './item-order-rules.ts';
import type { ProductTile, WorkingItem } from './item-records.ts';
import { LineEntry } from './line-entry.ts';
import { isSoldOut } from './line.rules.ts';
import { MenuSide } from './menu-side.ts';
import { MenuStore } from './menu-store.ts';
import { ModifierLines } from './modifier-lines.ts';
import { ProductAvailability } from './product-availability.ts';

const SUB_GROUP_INACTIVE = 'The active time of subgroup is over,Are you sure you want to order?';
const ITEM_INACTIVE = 'The Active Time of this Item is Over, Are You sure You Want to Order ?';

/**
 * The checks and questions between a tap and a line. Each step hands on to the next or ends the chain.
 * No step awaits anything unless it asks the user, so a plain item is on the order before the tap returns.
 */
@Injectable({ providedIn: 'root' })
export class AddItemChain {
  private readonly dialogs = inject(ItemDialogs);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly store = inject(MenuStore);
  private readonly current = inject(CurrentOrder);
  private readonly menuSide = inject(MenuSide);
  private readonly availability = inject(ProductAvailability);
  private readonly modifiers = inject(ModifierLines);
  private readonly entry = inject(LineEntry);
  private readonly common = new Common();
  private readonly orderRules = new ItemOrderRules(this.common);

  async start(tile: ProductTile): Promise<void> {
    if (tile.type !== 'PRODUCT' || tile.orderAllQty) return;
    const item = this.setItemAsPerRatePlan(tile);
    // Applied after the rate plan, which would otherwise set a price again.
    if (this.current.pricesNothing) Object.assign(item, FREE_OF_CHARGE, { menupriceunkid: BASE_PRICES });
    return this.checkForSubgroup(item, this.rulesFor(item));
  }

  /** More of a line whose dish has another price by now; undefined while the line's own still holds. */
  atNewPrice(line: OrderItemLine, quantity: number): WorkingItem | undefined {
    // Gives up when the dish is no longer on the menu, when nothing is priced, or when the line is
    // weighed or split, and then the caller gets undefined.
    const product = this.menuSide.allProducts.find((one) => sameId(one.productunkid, line.productunkid));
    if (!product || this.current.pricesNothing || isSoldByWeight(line) || divisorOf(line) !== 1)
      return undefined;
    const item = this.setItemAsPerRatePlan(product);
    // An open price is typed in by the user, so a difference from the menu says nothing about a
    // price change.
    const isTyped = isOn(item.isopenprice) || isOn(item.isopenitem);
    // Both sides go through `num`, so the text "4.50" and the number 4.5 count as the same price.
    if (isTyped || num(item.price) === num(line.price)) return undefined;
    return { ...item, modifier: this.modifiers.atPricesOfNow(line), quantity };
  }

  /** A working copy at the price, the stock and the freeze state of this moment. */
  private setItemAsPerRatePlan(product: ProductTile): WorkingItem {
    // Only a loyalty product brings its own quantity; others start at 1.
    const quantity = product.isLoyalty ? Number(product.quantity ?? 1) : 1;
    // The tile is spread into a new object with its own modifier list, so the steps can write to
    // the item without changing the tile. The calls below fill in this copy and need it complete.
    const item: WorkingItem = {
      ...product,
      kotunkid: product.kot_deviceunkid,
      devideBy: 1,
      modifier: [],
      quantity,
    };
    this.availability.refresh(item);
    this.modifiers.markSetMenu(item);
    this.store.applyRatePlan(this.current.ratePlan, item);
    return item;
  }

  private rulesFor(item: WorkingItem): ItemRuleResult {
    return this.orderRules.canOrderItem(
      item,
      this.current.receiptType,
      this.storage.read('APP_productsmodifier'),
    );
  }

  /** The item's own sub-group: a search result needn't stand in the one on the screen. */
  private async checkForSubgroup(item: WorkingItem, rules: ItemRuleResult): Promise<void> {
    const subGroup = this.store.subGroupOf(item);
    // An item without a sub-group passes. Because of `&&`, the `await` is reached only when the
    // time is over, which keeps the plain path free of waiting.
    const isOver = subGroup && !this.common.checkTiming(subGroup);
    if (isOver && !(await this.availability.confirmInactive(SUB_GROUP_INACTIVE))) return;
    return this.checkIsItemGroup(item, rules);
  }

  private async checkIsItemGroup(item: WorkingItem, rules: ItemRuleResult): Promise<void> {
    // A group with nothing in it stops here, before any question about its freeze state is asked.
    return rules.isItemGroup && !rules.hasProduct
      ? this.tellGroupIsEmpty()
      : this.checkForFreeze(item, rules);
  }

  private async checkForFreeze(item: WorkingItem, rules: ItemRuleResult): Promise<void> {
    // Comes before the split into groups and single items, so a frozen group is asked about as a
    // group and the picked member once more for itself.
    if (rules.isFreeze && !(await this.availability.confirmFrozen(item.freeze_reason))) return;
    return rules.isItemGroup ? this.openItemGroupModal(item) : this.checkForActive(item, rules);
  }

  private async openItemGroupModal(itemGroup: WorkingItem): Promise<void> {
    // Members hidden for this order are dropped first, then those not offered at this time.
    const members = Object.values(itemGroup.products ?? {}).filter((member) => !this.current.hides(member));
    const { ratePlan } = this.current;
    // Members are copied because the price shown and the refreshed stock are written to them. A
    // member without a rate in the current plan shows its own price.
    const data: ProductTile[] = members.filter(this.availability.offeredNow()).map((member) => ({
      ...member,
      display_price: this.store.rateOf(ratePlan, member.productunkid)?.price ?? member.price,
    }));
    // The group may have products and still offer none right now, which ends in the same message
    // as an empty one.
    if (data.length === 0) return this.tellGroupIsEmpty();
    for (const member of data) this.availability.refresh(member);

    const title = this.menuSide.shownName(itemGroup.product_name, itemGroup.alternate_name);
    const picked = await unlessDismissed(
      this.dialogs.openItemGroup({ title, data, orderType: this.current.orderType }),
    );
    if (!picked || isEmpty(picked.menutranunkid)) return;
    // The pick is looked up among the offered members by id, so the chain goes on with the record
    // from this list and not with the dialog's own object.
    const member = data.find((offered) => sameId(offered.menutranunkid, picked.menutranunkid));
    if (!member) return void this.zqAlert.showAlertMessage('Error', 'Something went wrong!');
    // The member is priced afresh, as the rate shown in the dialog was only for display. Its own
    // rules replace the group's, so its active time, stock and wizard are checked as for a tapped
    // item.
    const item = this.setItemAsPerRatePlan(member);
    return this.checkForFreeze(item, this.rulesFor(item));
  }

  private async checkForActive(item: WorkingItem, rules: ItemRuleResult): Promise<void> {
    if (!rules.isActive && !(await this.availability.confirmInactive(ITEM_INACTIVE))) return;
    return this.checkForItemStock(item, rules);
  }

  private async checkForItemStock(item: WorkingItem, rules: ItemRuleResult): Promise<void> {
    // An item that is out of stock matters only while stock keeping is switched on.
    const soldOut = this.common.menuitemstockisactive() && isSoldOut(item.menu_stock);
    if (soldOut && !(await this.availability.confirmOutOfStock([item.product_name]))) return;
    return this.openItemWizard(item, rules);
  }

  private async openItemWizard(item: WorkingItem, rules: ItemRuleResult): Promise<void> {
    if (needsWizard(rules)) {
      const { pax } = this.current.order.guestdata;
      // The sub-group's course is passed on only if the item has none of its own.
      const subGroupCourse = isEmpty(item.courseunkid) ? this.store.subGroupOf(item)?.courseunkid : undefined;
      const result = await unlessDismissed(
        this.dialogs.openItemWizard({ item, checkPoint: rules, pax, subGroupCourse }),
      );
      // Leaving the wizard without answers drops the item altogether.
      if (!result?.data) return;
      takeAnswers(item, result.data);
    }
    // Must follow the answers, which can change both price and quantity. A price of "4.50" and a
    // quantity of 3 give 13.5.
    item.totalprice = Number(item.price) * item.quantity;
    // The modifier dialog finishes the chain by itself, so a set menu gets its default modifiers
    // only when there is nothing to choose.
    if (rules.hasModifiers) return this.openModifiers(item);
    if (isOn(item.setmenuitem)) {
      item.modifier = this.modifiers.setDefaultModifier(item);
      // The defaults were not picked by the user, so frozen or short ones are asked about here,
      // each kind in one question.
      const frozen = this.availability.frozenAmong(item.modifier);
      if (frozen.length > 0 && !(await this.availability.confirmFrozen(frozen.join(', ')))) return;
      // The item isn't on the order yet, so it is added to the lines that the stock is counted
      // against.
      const short = this.availability.shortOfStock(item.modifier, [...this.current.order.orderdata, item]);
      if (short.length > 0 && !(await this.availability.confirmOutOfStock(short))) return;
    }
    return this.entry.processItem(item);
  }

  private async openModifiers(item: WorkingItem): Promise<void> {
    const { guestdata } = this.current.order;
    const result = await unlessDismissed(
      this.dialogs.openModifiers({ parentItem: item, guestdata, add: true }),
    );
    // Any other way of closing the dialog drops the item, even if modifiers were picked.
    if (result?.action !== 'save') return;
    item.modifier = result.data;
    return this.entry.processItem(item);
  }

  private tellGroupIsEmpty(): void {
    // The message is not waited for, as nothing follows it.
    void this.zqAlert.showAlertMessage('Oops', 'No item is configured in this item group.');
  }
}

function takeAnswers(item: WorkingItem, answers: ItemWizardAnswers): void {
  // Empty answers leave the item's own values alone.
  for (const field of ['product_name', 'alternate_name', 'courseunkid'] as const) {
    if (!isEmpty(answers[field])) item[field] = answers[field];
  }
  // Taken over even when empty, unlike the other fields.
  item.alternate_name_print = answers.alternate_name_print;
  if (!isEmpty(answers.price)) item.price = answers.price;
  if (!isEmpty(answers.quantity)) item.quantity = Number(answers.quantity);
  if (!isEmpty(answers.seat)) item.pax = Number(answers.seat);
}
