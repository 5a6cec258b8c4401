import { inject, Injectable } from '@angular/core';
import { DatabaseService } from '../../core/database/database.service.ts';
import type { MenuConfig, MenuSubGroup, ModifierItemRecord } from '../../core/records/menu-records.ts';
import type { Id, Numeric } from '../../core/records/values.ts';
import { isSoldByWeight } from '../engine/line-facts.ts';
import type { Bit, ModifierLine, OrderItemLine, OrderRecord } from '../engine/order-record.ts';
import { isOrder, markOf } from '../engine/stored-ids.ts';
import { DayCloseGate } from '../roads/day-close-gate.ts';
import { isLeftOvernight } from '../roads/day-close.rules.ts';
import { storedMaster } from '../stored-master.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { AddItemChain } from './add-item-chain.ts';
import { CurrentOrder } from './current-order.ts';
import type {
  MenuScreen,
  MenuTab,
  ModifierChoice,
  ModifierGroupEntry,
  ModifierParent,
  ProductTile,
} from './item-records.ts';
import type { LineActionContext, LineChangeResult } from './line-action.ts';
import { LineChanges } from './line-changes.ts';
import { LineEntry } from './line-entry.ts';
import { LineVoids, type VoidAnswer } from './line-voids.ts';
import { MenuSide } from './menu-side.ts';
import { MenuStore } from './menu-store.ts';
import { ModifierLines } from './modifier-lines.ts';
import { PendingVoids } from './pending-voids.ts';
import { ProductAvailability } from './product-availability.ts';

export interface LoadedMenu {
  menu: MenuConfig;
  screen: MenuScreen;
  allProducts: ProductTile[];
  itemSubGroupMenuProducts: ProductTile[];
}

const LOG_TAG = 'ITEMSERVICE';

/** How the order screen shows the menu, puts items on its order and changes their lines. Injected as `itemService`. */
@Injectable({ providedIn: 'root' })
export class ItemService {
  private readonly databaseService = inject(DatabaseService);
  private readonly store = inject(MenuStore);
  private readonly current = inject(CurrentOrder);
  private readonly menuSide = inject(MenuSide);
  private readonly availability = inject(ProductAvailability);
  private readonly modifiers = inject(ModifierLines);
  private readonly chain = inject(AddItemChain);
  private readonly entry = inject(LineEntry);
  private readonly changes = inject(LineChanges);
  private readonly voids = inject(LineVoids);
  private readonly dayCloseGate = inject(DayCloseGate);
  private readonly pendingVoids = new PendingVoids(storedMaster);
  /** The key of the last order that was left overnight, and may be begun today. */
  private admitted?: string;
  /** Settles when the last tap so far has been dealt with. */
  private lastTap?: Promise<void>;

  readonly screen = this.menuSide.screen;
  readonly isSoldByWeight = isSoldByWeight;

  get order(): OrderRecord {
    return this.current.order;
  }

  /** Every product that can be ordered. A new list after `getAllProducts`, which `setOrder` may run too. */
  get allProducts(): ProductTile[] {
    return this.menuSide.allProducts;
  }

  /** The search list: products and item groups. */
  get itemSubGroupMenuProducts(): ProductTile[] {
    return this.menuSide.searchList.entries;
  }

  /** The service changes this very record from now on. Call it again when the order's type or table changes. */
  setOrder(order: OrderRecord): void {
    this.current.order = order;
    this.menuSide.followOrder();
  }

  /** Builds tabs, tiles and lists for the order that was set. Rejects without a reason when the database fails. */
  async callOnInit(): Promise<LoadedMenu> {
    try {
      await Promise.all([this.store.loadMenu(), this.setRateMatrix()]);
    } catch (error) {
      this.databaseService.logIt('ERROR', error, LOG_TAG);
      throw undefined;
    }
    this.menuSide.build();
    const { menuSide } = this;
    return {
      menu: this.store.menu,
      screen: this.screen,
      get allProducts() {
        return menuSide.allProducts;
      },
      get itemSubGroupMenuProducts() {
        return menuSide.searchList.entries;
      },
    };
  }

  /** Takes up a rate matrix that has been stored since the last load. */
  setRateMatrix(): Promise<void> {
    return this.store.loadRateMatrix();
  }

  getAllProducts(): void {
    this.menuSide.getAllProducts();
  }

  loadMenugroup(): void {
    this.menuSide.loadMenugroup();
  }

  refreshSubMenuGroupList(tab: MenuTab): void {
    this.menuSide.refreshSubMenuGroupList(tab);
  }

  refreshSubMenugroupChange(tab: MenuTab): void {
    this.menuSide.refreshSubMenugroupChange(tab);
  }

  loadItems(subGroup: MenuSubGroup): void {
    this.menuSide.loadItems(subGroup);
  }

  initReceiptType(): void {
    this.menuSide.initReceiptType();
  }

  changeOrderdFlag(lines: readonly OrderItemLine[]): void {
    this.menuSide.changeOrderdFlag(lines);
  }

  /** Gives a product, a line or a modifier the outlet's current `menu_stock`, where that is counted. */
  addMenuStock(product: { productunkid: Id; menu_stock?: Numeric | null }): void {
    this.availability.addMenuStock(product);
  }

  /** False for a product that is hidden in the order's type. */
  checkInOrderType(product: Pick<ProductTile, 'inorder_type'>): boolean {
    return !this.current.hides(product);
  }

  /** The entries whose name, alternate name or SKU contains the text, with their current freeze mark and stock. */
  searchProducts(text: string): ProductTile[] {
    return this.menuSide.search(text);
  }

  /** The first entry with that SKU, ignoring case and blanks around the code. */
  findBySku(code: string): ProductTile | undefined {
    return this.menuSide.searchList.findBySku(code);
  }

  /**
   * Resolves when the item is on the order, or was refused or given up. Taps that come while an earlier
   * one is still asking something wait their turn.
   */
  addItem(tile: ProductTile): Promise<void> {
    const mark = markOf(this.order.guestdata);
    const isShown = () => isOrder(this.order.guestdata, mark);
    const run = async () => {
      const begins = isShown() && isLeftOvernight(this.order);
      if ((!begins || (await this.mayBegin())) && isShown()) return this.chain.start(tile);
    };
    const added = this.lastTap ? this.lastTap.then(run) : run();
    const turn: Promise<void> = added
      .catch((error: unknown) => this.databaseService.logIt('ERROR', error, LOG_TAG))
      .then(() => {
        if (this.lastTap === turn) this.lastTap = undefined;
      });
    this.lastTap = turn;
    // A failure is the caller's too, and so reaches the global handler when nobody waits for it.
    return turn.then(() => added);
  }

  processLoyaltyItem(line: OrderItemLine): void {
    this.entry.processLoyaltyItem(line);
  }

  getModifierGroup(item: ModifierParent): ModifierGroupEntry[] {
    return this.modifiers.getModifierGroup(item);
  }

  getModifierItem(groupId: Id, item: Pick<ModifierParent, 'modifier'>): ModifierChoice[] {
    return this.modifiers.getModifierItem(groupId, item);
  }

  /** 0, the choice's price, or what the user types for an open price; rejects when the keypad is dismissed. */
  getModifierPrice(choice: ModifierItemRecord): Promise<Numeric> {
    return this.modifiers.getModifierPrice(choice);
  }

  /** `choice` carries its sale price already. The line isn't appended to the item. */
  getPreparedModifierItem(groupId: Id, choice: ModifierItemRecord, item: ModifierParent): ModifierLine {
    return this.modifiers.getPreparedModifierItem(groupId, choice, item);
  }

  /** The line on the order that holds the voided part of a saved `line`. */
  findPendingVoid(line: OrderItemLine, receiptType = this.current.receiptType): OrderItemLine | undefined {
    return this.pendingVoids.find(receiptType, this.order.orderdata, line);
  }

  /** One more or one less, by the context's `action`. Undefined when refused or cancelled, as with the next two. */
  validateQuntity(context: LineActionContext): Promise<LineChangeResult | undefined> {
    return this.changes.validateQuntity(context);
  }

  askQuntity(context: LineActionContext): Promise<LineChangeResult | undefined> {
    return this.changes.askQuntity(context);
  }

  validateVoiditem<Line extends OrderItemLine | ModifierLine>(
    context: LineActionContext<Line>,
  ): Promise<LineChangeResult<Line> | undefined> {
    return this.changes.validateVoiditem(context);
  }

  /** Rejects without a reason when the user cancels. */
  askVoidReason(productName: string): Promise<VoidAnswer> {
    return this.voids.askVoidReason(productName);
  }

  prepareResponse<Line extends OrderItemLine | ModifierLine>(
    context: LineActionContext<Line>,
    isVoid = false,
  ): LineChangeResult<Line> {
    return this.changes.prepareResponse(context, isVoid);
  }

  /** Holds (1) or fires (0) a course. Without `alsoHold` only the lines' course flag changes, not their own. */
  doHoldCourse(courseunkid: Id | null | undefined, hold: Bit, alsoHold = true): void {
    this.changes.doHoldCourse(courseunkid, hold, alsoHold);
  }

  /** An order that has waited for its first dish since yesterday passes the gate as if it began now, once. */
  private async mayBegin(): Promise<boolean> {
    const { guestunkid, type } = this.order.guestdata;
    if (this.admitted === guestunkid) return true;
    const isAdmitted = !!(await unlessDismissed(this.dayCloseGate.admit(type).then(() => true)));
    if (isAdmitted) this.admitted = guestunkid;
    return isAdmitted;
  }
}
