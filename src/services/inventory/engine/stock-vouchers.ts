import { dateTimeText } from '../../../core/dates/date-forms.ts';
import type { InventoryItem } from '../../../core/records/master-data.ts';
import { isEmpty, sameId, type Id, type Numeric } from '../../../core/records/values.ts';
import { tidy, toDecimals } from '../../../order/engine/amounts.ts';
import type { Author } from './defaults.ts';
import type { ItemCatalog } from './item-catalog.ts';
import type { VoucherHeader, VoucherLine } from './records.ts';
import { numberOf } from './values.ts';

/** `quantity` is what was counted less what the books hold, and `amount` the worth of that. */
export interface PhysicalStockLine extends VoucherLine {
  physicalstock: Numeric;
  /** In base units. */
  bookstock?: Numeric | null;
  unit_bookstock?: number;
}

/** On the form `quantity` has no sign, and `amount` has. Stored, both are negative for a decrease. */
export interface StockAdjustmentLine extends VoucherLine {
  /** 1 increase, 0 decrease. */
  quantitytype: 0 | 1;
}

/** What an intermediate item costs to make, per base unit. */
export interface IngredientRate {
  Ratetotal: Numeric;
  BaseUnit: Id;
  Baseunitname: string;
}

export type ManufactureLine = VoucherLine & Partial<IngredientRate>;

/** The fields of a line that name its unit; nothing when the item lacks that unit. */
export function unitFields(catalog: ItemCatalog, itemId: Id, unitId: Id) {
  const unit = catalog.unit(itemId, unitId);
  if (!unit) return undefined;
  const { unitunkid, unit_name, c_factor, base_unitunkid } = unit;
  return { unitunkid, unit_name, c_factor, base_unitunkid };
}

/** One of the item in its own unit and at its own price, not computed yet. */
export function newVoucherLine(item: InventoryItem, catalog: ItemCatalog, { origin, now }: Author) {
  const { name, itemmasterunkid, unitunkid, units } = item;
  return {
    name,
    itemmasterunkid,
    unitunkid,
    units,
    ...unitFields(catalog, itemmasterunkid, unitunkid),
    quantity: 1,
    price: numberOf(item.purchaserate),
    amount: 0,
    lastpurchaserate: 0,
    lastpurchasedate: '',
    lastpurchaseunit: '',
    physicalstock: null,
    bookstock: null,
    stockunkid: null,
    voidreasonunkid: null,
    voiduserunkid: null,
    voiddatetime: null,
    userunkid: origin.userunkid,
    tran_datetime: now,
    updated: 0,
    isvoid: 0,
  };
}

export const OPENING_STOCK = { id: '1', value: 'Opening Stock' };
export const CLOSING_STOCK = { id: '2', value: 'Closing Stock' };

/** What the books held when a count is set beside them. */
export const STOCK_TYPES = [OPENING_STOCK, CLOSING_STOCK];

export const stockTypeName = ({ stockID }: Pick<VoucherHeader, 'stockID'>): string | undefined =>
  STOCK_TYPES.find(({ id }) => sameId(id, stockID))?.value;

export const isOfOpeningStock = ({ stockID }: Pick<VoucherHeader, 'stockID'>): boolean =>
  !sameId(stockID, CLOSING_STOCK.id);

/**
 * As of when a count's line stands beside the books, in its `tran_datetime`: the working date-time at which they were
 * read, or one of these when it was counted before.
 */
export const startOfDay = (day: string): string => `${day} 00:00:00`;
export const endOfDay = (day: string): string => `${day} 23:59:59`;

/** When the books were read after an early close: goods may have moved already on a day that has yet to begin. */
export const eveningBefore = (day: string): string => `${day} 00:00:01`;

/** After an early close the working date-time lies ahead. */
export function readingTime(workingTime: string, now: Date): string {
  const least = eveningBefore(workingTime.slice(0, 10));
  return workingTime > dateTimeText(now) || workingTime < least ? least : workingTime;
}

export function bookStockInUnit({ bookstock, c_factor }: PhysicalStockLine): number | undefined {
  return isEmpty(bookstock) ? undefined : tidy(numberOf(bookstock) / (numberOf(c_factor) || 1));
}

/** Without a book stock there is no difference to work out: the amount is the worth of the count. */
export function computeCount(line: PhysicalStockLine): void {
  const counted = (line.physicalstock = numberOf(line.physicalstock));
  const price = (line.price = numberOf(line.price));
  const book = (line.unit_bookstock = bookStockInUnit(line));
  if (book !== undefined) line.quantity = tidy(counted - book, book);
  line.amount = tidy(price * (book === undefined ? counted : numberOf(line.quantity)));
}

export function splitSign(line: StockAdjustmentLine): void {
  const stored = numberOf(line.quantity);
  line.quantitytype = stored < 0 ? 0 : 1;
  line.quantity = Math.abs(stored);
}

export const signedQuantity = ({ quantity, quantitytype }: StockAdjustmentLine): number =>
  quantitytype ? numberOf(quantity) : 0 - numberOf(quantity);

export function computeAdjustment(line: StockAdjustmentLine, digits: number): void {
  line.price = numberOf(line.price);
  line.amount = toDecimals(tidy(line.price * signedQuantity(line)), digits);
}

export function computeProduction(line: ManufactureLine, digits: number): void {
  line.quantity = numberOf(line.quantity) || 1;
  line.amount = toDecimals(tidy(numberOf(line.price) * line.quantity), digits);
}

/** A row of a count sheet, as the back office has validated it. */
export interface CountRow {
  ItemName: string;
  itemmasterunkid: Id;
  unitunkid: Id;
  Quantity?: Numeric | null;
  Price?: Numeric | null;
}

/**
 * Which rows of a sheet become lines, one for each item, and the names of those that can't. Rows of `counted`
 * items are dropped unless they are to replace; of the rows for a `repeated` item the last replaces, else the
 * first counts.
 */
export function sortCountRows(
  rows: CountRow[],
  catalog: ItemCatalog,
  counted: Set<string>,
  replaces: boolean,
): { taken: CountRow[]; repeated: string[]; leftOut: string[] } {
  const offered = new Set(catalog.active.map((item) => String(item.itemmasterunkid)));
  const idOf = (row: CountRow) => String(row.itemmasterunkid);
  const wanted = rows.filter((row) => replaces || !counted.has(idOf(row)));
  const taken = new Map<string, CountRow>();
  for (const row of wanted) {
    const id = idOf(row);
    const isSound = Math.min(numberOf(row.Quantity), numberOf(row.Price)) >= 0;
    const fits = isSound && offered.has(id) && catalog.unit(id, row.unitunkid);
    if (fits && (replaces || !taken.has(id))) taken.set(id, row);
  }
  const rest = wanted.filter((row) => taken.get(idOf(row)) !== row);
  const names = (isTaken: boolean) => [
    ...new Set(rest.filter((row) => taken.has(idOf(row)) === isTaken).map((row) => String(row.ItemName))),
  ];
  return { taken: [...taken.values()], repeated: names(true), leftOut: names(false) };
}
