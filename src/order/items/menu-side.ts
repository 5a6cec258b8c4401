import { inject, Injectable, NgZone } from '@angular/core';
import { Common } from '../../core/common.ts';
import type { ActiveTime, MenuGroup, MenuSubGroup } from '../../core/records/menu-records.ts';
import { type Id, isOn, sameId } from '../../core/records/values.ts';
import { whenIdle } from '../../platform/idle.ts';
import { isLive } from '../engine/line-facts.ts';
import { type OrderItemLine, ReceiptType } from '../engine/order-record.ts';
import { CurrentOrder } from './current-order.ts';
import type { MenuScreen, MenuTab, ProductTile } from './item-records.ts';
import { MAX_QUANTITY } from './line.rules.ts';
import { MenuStore, subGroupsOf } from './menu-store.ts';
import { ModifierLines } from './modifier-lines.ts';
import { ProductAvailability } from './product-availability.ts';
import { ProductIndex } from './product-index.ts';

/** How long the product lists grow at a stretch, and how long that waits at most for a quiet moment. */
const LISTING_SLICE_MS = 4;
const LISTING_WAIT_MS = 200;

/** The tabs, tiles and product lists that the menu offers for the current order. */
@Injectable({ providedIn: 'root' })
export class MenuSide {
  private readonly store = inject(MenuStore);
  private readonly current = inject(CurrentOrder);
  private readonly availability = inject(ProductAvailability);
  private readonly modifiers = inject(ModifierLines);
  private readonly zone = inject(NgZone);
  private readonly common = new Common();

  readonly screen: MenuScreen = {
    menugroup: [],
    submenugroup: [],
    products: [],
    orderType: 0,
    receiptType: ReceiptType.plain,
  };
  private products: ProductTile[] = [];
  private index = new ProductIndex();
  /** The sub-groups that aren't in those two yet. */
  private unlisted: MenuSubGroup[] = [];
  private group?: MenuGroup;
  private subGroup?: MenuSubGroup;
  private listedFor?: { orderType: number; ratePlan: Id; isOffered: (record: ActiveTime) => boolean };
  /** The products whose tiles carry the ordered mark, each with its first line. */
  private marked = new Map<Id, OrderItemLine>();
  /** What the search shows: copies, which the marks above don't reach. */
  private found: ProductTile[] = [];

  get allProducts(): ProductTile[] {
    this.listUntil(Infinity);
    return this.products;
  }

  get searchList(): ProductIndex {
    this.listUntil(Infinity);
    return this.index;
  }

  search(text: string): ProductTile[] {
    this.found = this.searchList.search(text);
    this.availability.refreshAll(this.found);
    this.markFound();
    return this.found;
  }

  /** Starts on the first tabs. They don't wait for the lists of a large menu, which grow between the frames. */
  build(): void {
    this.loadMenugroup();
    this.beginLists();
    this.zone.runOutsideAngular(() => this.listWhenIdle());
    this.initReceiptType();
    this.changeOrderdFlag(this.current.order.orderdata);
  }

  /** After a change of order: the chosen tabs stay; what depends on order type and rate plan follows. */
  followOrder(): void {
    this.initReceiptType();
    if (!this.listedFor) return;
    const otherType = this.listedFor.orderType !== this.current.orderType;
    // A till stays on this screen all day. It catches up with the clock between orders, when no tile is aimed at.
    const otherHours = !this.current.order.orderdata.length && this.offerHasChanged(this.listedFor.isOffered);
    if (otherType || otherHours) this.reloadTabs();
    if (otherType || otherHours || this.listedFor.ratePlan !== this.current.ratePlan) this.getAllProducts();
    this.changeOrderdFlag(this.current.order.orderdata);
  }

  initReceiptType(): void {
    this.screen.orderType = this.current.orderType;
    this.screen.receiptType = this.current.receiptType;
  }

  /** One of a record's two names, as the outlet wants them shown. */
  shownName(name: string, alternate: string | null | undefined): string {
    return (!this.common.showDefaultName() && alternate) || name;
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
    this.screen.products = this.prepareItems(this.productsOf(subGroup));
  }

  getAllProducts(): void {
    this.beginLists();
    this.listUntil(Infinity);
  }

  /** Touches only the products that are on the order or just were, whatever the size of the menu. */
  changeOrderdFlag(lines: readonly OrderItemLine[]): void {
    for (const id of this.marked.keys()) this.mark(id, undefined);
    this.marked = new Map();
    for (const line of lines) {
      if (!isLive(line) || this.marked.has(line.productunkid)) continue;
      this.marked.set(line.productunkid, line);
      this.mark(line.productunkid, line);
    }
    this.markFound();
  }

  /** A sub-group that is opened for the first time catches up with the marks. */
  private productsOf(subGroup: MenuSubGroup | undefined): ProductTile[] {
    if (subGroup && this.store.open(subGroup)) this.marked.forEach((line, id) => this.mark(id, line));
    return Object.values(subGroup?.products ?? {});
  }

  private offerHasChanged(wasOffered: (record: ActiveTime) => boolean): boolean {
    const isOffered = this.availability.offeredNow();
    const hasChanged = (record: ActiveTime) => isOffered(record) !== wasOffered(record);
    return subGroupsOf(this.store.menu).some(
      (subGroup) => hasChanged(subGroup) || Object.values(subGroup.products ?? {}).some(hasChanged),
    );
  }

  /** The chosen sub-group stays chosen while it is on offer. */
  private reloadTabs(): void {
    const chosen = this.subGroup?.menusubgroupunkid;
    this.refreshSubMenuGroupList(this.screen.menugroup.find((tab) => tab.clicked));
    const tab = this.screen.submenugroup.find(({ id }) => sameId(id, chosen));
    if (tab) this.refreshSubMenugroupChange(tab);
  }

  private mark(productunkid: Id, line: OrderItemLine | undefined): void {
    for (const tile of this.store.entriesOf(productunkid)) setMark(tile, line);
  }

  private markFound(): void {
    const lines = new Map([...this.marked].map(([id, line]) => [String(id), line]));
    for (const tile of this.found) setMark(tile, lines.get(String(tile.productunkid)));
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

  private beginLists(): void {
    const { orderType, ratePlan } = this.current;
    const isOffered = this.availability.offeredNow();
    this.listedFor = { orderType, ratePlan, isOffered };
    this.products = [];
    this.index = new ProductIndex();
    this.unlisted = subGroupsOf(this.store.menu).filter(isOffered);
  }

  private listWhenIdle(): void {
    whenIdle(() => {
      this.listUntil(performance.now() + LISTING_SLICE_MS);
      if (this.unlisted.length) this.listWhenIdle();
    }, LISTING_WAIT_MS);
  }

  private listUntil(deadline: number): void {
    while (this.listedFor && this.unlisted.length && performance.now() < deadline) {
      const { ratePlan, isOffered } = this.listedFor;
      for (const product of this.productsOf(this.unlisted.shift())) {
        if (isOn(product.isitemgroup)) this.listItemGroup(product, ratePlan);
        else if (isOffered(product)) this.list(product, ratePlan);
      }
    }
  }

  /** Its members are listed whatever their active time. */
  private listItemGroup(itemGroup: ProductTile, ratePlan: Id): void {
    if (!this.current.hides(itemGroup)) this.index.add(itemGroup);
    for (const member of Object.values(itemGroup.products ?? {})) this.list(member, ratePlan);
  }

  private list(product: ProductTile, ratePlan: Id): void {
    if (this.current.hides(product)) return;
    this.price(product, ratePlan);
    this.availability.addMenuStock(product);
    this.index.add(product);
    this.products.push(product);
  }

  private price(product: ProductTile, ratePlan: Id): void {
    product.type = 'PRODUCT';
    product.display_price = this.store.rateOf(ratePlan, product.productunkid)?.price ?? product.price;
  }
}

function choose(row: MenuTab[], chosen: MenuTab | undefined): void {
  for (const tab of row) tab.clicked = sameId(tab.sortkey, chosen?.sortkey) ? 1 : 0;
}

function setMark(tile: ProductTile, line: OrderItemLine | undefined): void {
  tile.ordered = !!line;
  tile.orderAllQty = line?.quantity === MAX_QUANTITY;
}
