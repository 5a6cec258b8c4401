import { inject, Injectable } from '@angular/core';
import type { MenuGroup, MenuSubGroup } from '../../core/records/menu-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, sameId } from '../../core/records/values.ts';
import { isLive } from '../engine/line-facts.ts';
import { type OrderItemLine, ReceiptType } from '../engine/order-record.ts';
import { CurrentOrder } from './current-order.ts';
import type { MenuScreen, MenuTab, ProductTile } from './item-records.ts';
import { MAX_QUANTITY } from './line.rules.ts';
import { MenuStore, subGroupsOf } from './menu-store.ts';
import { ModifierLines } from './modifier-lines.ts';
import { ProductAvailability } from './product-availability.ts';
import { ProductIndex } from './product-index.ts';

/** The tabs, tiles and product lists that the menu offers for the current order. */
@Injectable({ providedIn: 'root' })
export class MenuSide {
  private readonly storage = inject(StorageService);
  private readonly store = inject(MenuStore);
  private readonly current = inject(CurrentOrder);
  private readonly availability = inject(ProductAvailability);
  private readonly modifiers = inject(ModifierLines);

  readonly screen: MenuScreen = {
    menugroup: [],
    submenugroup: [],
    products: [],
    orderType: 0,
    receiptType: ReceiptType.plain,
  };
  allProducts: ProductTile[] = [];
  searchList = new ProductIndex();
  private group?: MenuGroup;
  private subGroup?: MenuSubGroup;
  private listedFor?: { orderType: number; ratePlan: Id };
  /** The products whose tiles carry the ordered mark. */
  private marked = new Set<Id>();

  /** Starts on the first tabs. */
  build(): void {
    this.loadMenugroup();
    this.getAllProducts();
    this.initReceiptType();
    this.changeOrderdFlag(this.current.order.orderdata);
  }

  /** After a change of order: the chosen tabs stay; what depends on order type and rate plan follows. */
  followOrder(): void {
    this.initReceiptType();
    if (!this.listedFor) return;
    const otherType = this.listedFor.orderType !== this.current.orderType;
    if (otherType && this.subGroup) this.loadItems(this.subGroup);
    if (otherType || this.listedFor.ratePlan !== this.current.ratePlan) this.getAllProducts();
    this.changeOrderdFlag(this.current.order.orderdata);
  }

  initReceiptType(): void {
    this.screen.orderType = this.current.orderType;
    this.screen.receiptType = this.current.receiptType;
  }

  /** One of a record's two names, as the outlet wants them shown. */
  shownName(name: string, alternate: string | null | undefined): string {
    const setting = this.storage.read('orderConfig')?.showItemName ?? 'DEFAULT';
    return (setting !== 'DEFAULT' && alternate) || name;
  }

  loadMenugroup(): void {
    this.screen.menugroup = Object.values(this.store.menu.menugroup ?? {}).map((group, index) => ({
      id: group.menugroupunkid,
      value: this.shownName(group.menugroup_name, group.alternate_name),
      clicked: 0,
      type: 'MENUGROUP',
      sortkey: group.sortkey,
      index,
    }));
    this.refreshSubMenuGroupList(this.screen.menugroup.at(0));
  }

  refreshSubMenuGroupList(tab: MenuTab | undefined): void {
    choose(this.screen.menugroup, tab);
    this.group = tab && this.store.menu.menugroup?.[tab.sortkey];
    this.screen.submenugroup = Object.values(this.group?.menusubgroup ?? {})
      .filter(this.availability.offeredNow())
      .map((subGroup, index) => ({
        id: subGroup.menusubgroupunkid,
        value: this.shownName(subGroup.menusubgroup_name, subGroup.alternate_name),
        clicked: 0,
        type: 'SUBMENUGROUP',
        sortkey: subGroup.sortkey,
        index,
      }));
    this.refreshSubMenugroupChange(this.screen.submenugroup.at(0));
  }

  refreshSubMenugroupChange(tab: MenuTab | undefined): void {
    choose(this.screen.submenugroup, tab);
    this.loadItems(tab && this.group?.menusubgroup[tab.sortkey]);
  }

  loadItems(subGroup: MenuSubGroup | undefined): void {
    this.subGroup = subGroup;
    this.screen.products = this.prepareItems(Object.values(subGroup?.products ?? {}));
  }

  getAllProducts(): void {
    const { orderType, ratePlan } = this.current;
    const isOffered = this.availability.offeredNow();
    this.listedFor = { orderType, ratePlan };
    this.allProducts = [];
    this.searchList = new ProductIndex();
    for (const subGroup of subGroupsOf(this.store.menu).filter(isOffered)) {
      for (const product of Object.values(subGroup.products ?? {})) {
        if (isOn(product.isitemgroup)) this.listItemGroup(product, ratePlan);
        else if (isOffered(product)) this.list(product, ratePlan);
      }
    }
  }

  /** Touches only the products that are on the order or just were, whatever the size of the menu. */
  changeOrderdFlag(lines: readonly OrderItemLine[]): void {
    for (const id of this.marked) this.mark(id, undefined);
    this.marked = new Set();
    for (const line of lines) {
      if (!isLive(line) || this.marked.has(line.productunkid)) continue;
      this.marked.add(line.productunkid);
      this.mark(line.productunkid, line);
    }
  }

  private mark(productunkid: Id, line: OrderItemLine | undefined): void {
    for (const tile of this.store.entriesOf(productunkid)) {
      tile.ordered = !!line;
      tile.orderAllQty = line?.quantity === MAX_QUANTITY;
    }
  }

  private prepareItems(products: ProductTile[]): ProductTile[] {
    const isOffered = this.availability.offeredNow();
    const { ratePlan, order } = this.current;
    const ordered = new Set(order.orderdata.filter(isLive).map((line) => line.productunkid));
    const tiles = products.filter((product) => !this.current.hides(product) && isOffered(product));
    tiles.forEach((tile, index) => {
      Object.assign(tile, {
        clicked: 0,
        index,
        modifier: [],
        ordered: ordered.has(String(tile.productunkid)),
      });
      this.price(tile, ratePlan);
      this.availability.refresh(tile);
      this.modifiers.markSetMenu(tile);
    });
    return tiles;
  }

  /** Its members are listed whatever their active time. */
  private listItemGroup(itemGroup: ProductTile, ratePlan: Id): void {
    if (!this.current.hides(itemGroup)) this.searchList.add(itemGroup);
    for (const member of Object.values(itemGroup.products ?? {})) this.list(member, ratePlan);
  }

  private list(product: ProductTile, ratePlan: Id): void {
    if (this.current.hides(product)) return;
    this.price(product, ratePlan);
    this.availability.addMenuStock(product);
    this.searchList.add(product);
    this.allProducts.push(product);
  }

  private price(product: ProductTile, ratePlan: Id): void {
    product.type = 'PRODUCT';
    product.display_price = this.store.rateOf(ratePlan, product.productunkid)?.price ?? product.price;
  }
}

function choose(row: MenuTab[], chosen: MenuTab | undefined): void {
  for (const tab of row) tab.clicked = sameId(tab.sortkey, chosen?.sortkey) ? 1 : 0;
}
