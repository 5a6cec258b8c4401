import { Refusal } from '../../../core/api/refusal.ts';
import type { InventoryItem, InventoryUnit } from '../../../core/records/master-data.ts';
import { isNonZero, sameId, type Id, type Numeric } from '../../../core/records/values.ts';
import { tidy } from '../../../order/engine/amounts.ts';
import type { DocumentLine, LastPurchaseInfo, StockLevel, VendorPrice } from './records.ts';
import { numberOf, scalePrice } from './values.ts';

export interface ItemUnit extends InventoryUnit {
  /** Base units in one of this unit. */
  c_factor: number;
  base_unitunkid: Id;
  wastage: string;
  isActive: boolean;
}

/** Where the price of a new line may come from besides the item. */
export interface PriceSources {
  listed?: VendorPrice;
  last?: LastPurchaseInfo;
}

export interface StartPrice {
  rate: number;
  taxgroupunkid: Id;
}

type Amounts = Partial<Record<'qty' | 'quantity' | 'auth_qty' | 'rate' | 'baseamount', Numeric>>;

/** In the place of a unit that the item lacks, or no longer has. */
export const SELECT_UNIT = 'Select Unit';

/** For a save that needs the true factor of every line's unit. */
export const lacksUnit = ({ name }: { name: string }): Refusal => new Refusal(`${SELECT_UNIT}: ${name}`);

const entriesOf = (list: Numeric | undefined) => String(list ?? '').split(',');

/** Items and their units, with the one rule that converts quantities and prices between units. */
export class ItemCatalog {
  /** What pickers offer: not the items that `add` brings later. */
  readonly active: readonly InventoryItem[];
  private readonly items = new Map<string, InventoryItem>();
  private readonly units: readonly InventoryUnit[];

  constructor(items: readonly InventoryItem[] = [], units: readonly InventoryUnit[] = []) {
    this.active = items;
    this.units = units;
    this.add(items);
  }

  add(items: readonly InventoryItem[]): void {
    for (const item of items) this.items.set(String(item.itemmasterunkid), item);
  }

  item(id: Id): InventoryItem | undefined {
    return this.items.get(String(id));
  }

  /** In the order of the unit list. */
  unitsOf(itemId: Id): ItemUnit[] {
    const item = this.item(itemId);
    if (!item) return [];
    const [ids, factors, flags, wastages] = [item.units, item.c_factor, item.isactive, item.wastage].map(
      entriesOf,
    );
    return this.units.flatMap(({ unitunkid, unit_name }) => {
      const at = ids.indexOf(String(unitunkid));
      const c_factor = numberOf(factors[at]);
      if (c_factor <= 0) return [];
      const { base_unitunkid } = item;
      const wastage = wastages[at] ?? '0';
      return { unitunkid, unit_name, c_factor, base_unitunkid, wastage, isActive: flags[at] !== '0' };
    });
  }

  unit(itemId: Id, unitId: Id | undefined): ItemUnit | undefined {
    return this.unitsOf(itemId).find((unit) => sameId(unit.unitunkid, unitId));
  }

  /** 1 for an item or unit that is not known. */
  factor(itemId: Id, unitId: Id | undefined): number {
    return this.unit(itemId, unitId)?.c_factor ?? 1;
  }

  toBase(itemId: Id, quantity: Numeric, unitId: Id): number {
    return tidy(numberOf(quantity) * this.factor(itemId, unitId));
  }

  /** A price per `from` as a price per `to`; nothing when the item lacks one of two units. */
  convertPrice(itemId: Id, price: Numeric, from: Id | undefined, to: Id): number | undefined {
    if (sameId(from, to)) return numberOf(price);
    const [old, next] = [this.unit(itemId, from), this.unit(itemId, to)];
    return old && next && scalePrice(numberOf(price), next.c_factor / old.c_factor);
  }

  /** So many of the line's unit in the item's own, on which fixed taxes are set; as they are where it lacks one. */
  inOwnUnit(itemId: Id, quantity: number, unitId: Id): number {
    const [own, given] = [this.unit(itemId, this.item(itemId)?.unitunkid), this.unit(itemId, unitId)];
    return own && given ? tidy((quantity * given.c_factor) / own.c_factor) : quantity;
  }

  /**
   * What a vendor asks for one `unitId`; nothing when the item lacks his unit. A price without a unit is for the
   * unit that is asked about, and one without a tax group is taxed as the item is.
   */
  listedPrice({ id, price, unitunkid, taxgroupunkid }: VendorPrice, unitId: Id): StartPrice | undefined {
    const rate = this.convertPrice(id, price, isNonZero(unitunkid) ? unitunkid : unitId, unitId);
    if (rate === undefined) return undefined;
    const ownTaxes = this.item(id)?.taxgroupunkid ?? '';
    return { rate, taxgroupunkid: isNonZero(taxgroupunkid) ? taxgroupunkid : ownTaxes };
  }

  /** The price of a new line: the first source that can be converted to its unit, else the item's own. */
  startPrice(item: InventoryItem, { listed, last }: PriceSources, unitId = item.unitunkid): StartPrice {
    const ofVendor = listed && this.listedPrice(listed, unitId);
    if (ofVendor) return ofVendor;
    const { itemmasterunkid: id, purchaserate, unitunkid, taxgroupunkid } = item;
    const paid = last?.voucherno
      ? this.convertPrice(id, last.lastpurchaserate, last.lastpurchaseunit, unitId)
      : undefined;
    const rate = paid ?? this.convertPrice(id, purchaserate, unitunkid, unitId) ?? numberOf(purchaserate);
    return { rate, taxgroupunkid };
  }

  /** Moves a line from a deactivated unit to the base unit, keeping its worth. Tells whether it did. */
  leaveInactiveUnit(itemId: Id, line: DocumentLine & Amounts): boolean {
    const old = this.unit(itemId, line.unitunkid);
    if (!old || old.isActive) return false;
    for (const field of ['qty', 'quantity', 'auth_qty'] as const) {
      if (numberOf(line[field])) line[field] = tidy(numberOf(line[field]) * old.c_factor);
    }
    for (const field of ['rate', 'baseamount'] as const) {
      if (numberOf(line[field])) line[field] = scalePrice(numberOf(line[field]), 1 / old.c_factor);
    }
    line.unitunkid = old.base_unitunkid;
    line.unit_name = this.unit(itemId, old.base_unitunkid)?.unit_name ?? '';
    return true;
  }
}

/** Whether so many base units more ("MAX") or less ("MIN") take the stock past the outlet's limit. */
export function passesLimit(level: StockLevel, baseQuantity: number, limit: 'MAX' | 'MIN'): boolean {
  const stock = numberOf(level.stock_on_hand);
  const bound = numberOf(limit === 'MAX' ? level.max_qty : level.min_qty);
  if (bound <= 0) return false;
  return limit === 'MAX' ? tidy(stock + baseQuantity) > bound : tidy(stock - baseQuantity, stock) < bound;
}
