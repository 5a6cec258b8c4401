import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import type {
  MenuConfig,
  MenuProduct,
  MenuSubGroup,
  ProductPrice,
  RateMatrix,
} from '../../core/records/menu-records.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { BASE_PRICES } from '../engine/rate-plan-resolver.ts';
import type { ProductTile } from './item-records.ts';

const RATE_FIELDS = [
  'price',
  'isopenprice',
  'minimum_price',
  'maximum_price',
  'israteinclusive',
  'taxgroupunkid',
  'discountable',
  'productpriceunkid',
  'menupriceunkid',
  'auto_apply_modifier_discount',
] as const satisfies (keyof ProductPrice)[];

/** The menu and the rate matrix in memory, indexed, so that no tap waits for the database. */
@Injectable({ providedIn: 'root' })
export class MenuStore {
  private readonly databaseService = inject(DatabaseService);
  private readonly common = new Common();

  menu: MenuConfig = {};
  private rateMatrix: RateMatrix = {};
  private byProduct = new Map<Id, ProductTile[]>();
  private subGroups = new Map<Id, MenuSubGroup>();
  private readonly indexed = new WeakSet<MenuSubGroup>();
  private readonly reads = new Map<string, { version: string; value: Promise<unknown> }>();

  async loadMenu(): Promise<void> {
    const menu = (await this.read<MenuConfig>('APP_menuconfig')) ?? {};
    if (menu === this.menu) return;
    this.menu = menu;
    this.byProduct = new Map();
    this.subGroups = new Map();
  }

  async loadRateMatrix(): Promise<void> {
    this.rateMatrix = (await this.read<RateMatrix>('APP_ratematrix')) ?? {};
  }

  /** The two look-ups below know a sub-group once it has been opened. True the first time. */
  open(subGroup: MenuSubGroup): boolean {
    if (this.indexed.has(subGroup)) return false;
    this.indexed.add(subGroup);
    this.index(subGroup, subGroup.products);
    return true;
  }

  /** Every place at which the product stands. */
  entriesOf(productunkid: Id): readonly ProductTile[] {
    return this.byProduct.get(String(productunkid)) ?? [];
  }

  subGroupOf(entry: Pick<ProductTile, 'menutranunkid'>): MenuSubGroup | undefined {
    return this.subGroups.get(String(entry.menutranunkid));
  }

  /** Also where no menu is on the screen. Undefined if the outlet doesn't offer it, or can't say. */
  async findProduct(productunkid: Id): Promise<MenuProduct | undefined> {
    const menu = await this.read<MenuConfig>('APP_menuconfig').catch(() => undefined);
    for (const { products } of subGroupsOf(menu ?? {}))
      for (const product of Object.values(products ?? {})) {
        const places = [product, ...Object.values(product.products ?? {})];
        const found = places.find((place) => sameId(place.productunkid, productunkid));
        if (found) return found;
      }
    return undefined;
  }

  /** Undefined where the product keeps its own price. */
  rateOf(ratePlan: Id, productunkid: Id): ProductPrice | undefined {
    return ratePlan === BASE_PRICES ? undefined : this.rateMatrix[ratePlan]?.[productunkid];
  }

  /** Puts the plan's price, and all that goes with it, on the product. */
  applyRatePlan(ratePlan: Id, product: { productunkid: Id }): void {
    const rate = this.rateOf(ratePlan, product.productunkid);
    if (rate) Object.assign(product, Object.fromEntries(RATE_FIELDS.map((field) => [field, rate[field]])));
  }

  /** Goes to the database only when something was stored there, or the outlet has changed, since the last time. */
  private read<Value>(key: string): Promise<Value | undefined> {
    const version = `${this.common.getOutletID()} ${this.databaseService.configurationRevision}`;
    let read = this.reads.get(key);
    if (read?.version !== version) {
      read = { version, value: this.databaseService.getConfiguration(key) };
      read.value.catch(() => this.reads.delete(key));
      this.reads.set(key, read);
    }
    return read.value as Promise<Value | undefined>;
  }

  private index(subGroup: MenuSubGroup, products: Record<string, ProductTile> | undefined): void {
    for (const product of Object.values(products ?? {})) {
      const id = String(product.productunkid);
      const entries = this.byProduct.get(id);
      if (entries) entries.push(product);
      else this.byProduct.set(id, [product]);
      this.subGroups.set(String(product.menutranunkid), subGroup);
      if (product.products) this.index(subGroup, product.products);
    }
  }
}

export function subGroupsOf(menu: MenuConfig): MenuSubGroup[] {
  return Object.values(menu.menugroup ?? {}).flatMap((group) => Object.values(group.menusubgroup ?? {}));
}
