import { type Flag, type Id, isEmpty, type Numeric } from '../../../core/records/values.ts';
import { num, round4 } from '../../../order/engine/amounts.ts';

/** What a tile reads of a product, an item group's member or a modifier choice. */
export interface TileRecord {
  product_name: string;
  alternate_name?: string;
  variant_name?: string;
  groupItem?: boolean;
  color?: string;
  image?: string;
  food_type?: string;
  menu_stock?: Numeric | null;
  display_price?: Numeric;
  isfreeze?: Flag;
  ordered?: boolean;
  /** Its line is full: the tile is disabled. */
  orderAllQty?: boolean;
  menutranunkid?: Id;
  modifieritemtranunkid?: Id;
}

export interface TileDisplay {
  /** Tiles in a row; `DEFAULT_COLUMNS` leaves that to the width of the screen. */
  column: number;
  /** Twice the number of text lines; 0 for as many as the name needs. */
  noOfLines: number;
}

export const DEFAULT_COLUMNS = 5;

/** Rows drawn beyond each edge, so that a flick shows no gap. A list at its top, as at each letter of a search, has one. */
const SPARE_ROWS = 2;

export function fullName(record: TileRecord, showDefaultName: boolean): string {
  return (!showDefaultName && record.alternate_name) || record.product_name;
}

/** Inside its item group a member goes by its variant, such as "Large". */
export function gridName(record: TileRecord, showDefaultName: boolean): string {
  return (record.groupItem && record.variant_name) || fullName(record, showDefaultName);
}

/** Without the zeros of "17.00", which would read as a price. */
export function stockText(stock: TileRecord['menu_stock']): string {
  return isEmpty(stock) ? '' : String(round4(num(stock)));
}

export function keyOf(record: TileRecord): unknown {
  return record.modifieritemtranunkid ?? record.menutranunkid ?? record;
}

/** Whether two lists offer the same things in the same places, be it as other copies. */
export function sameTiles(a: readonly TileRecord[], b: readonly TileRecord[]): boolean {
  return a.length === b.length && a.every((record, index) => keyOf(record) === keyOf(b[index]));
}

/** In px; `rowPitch` is a row with the gap under it. */
export interface Viewport {
  columns: number;
  rowPitch: number;
  height: number;
  scrollTop: number;
}

/** The tiles from `start` to before `end` are drawn; `above` and `below` px stand in for the others. */
export interface TileWindow {
  start: number;
  end: number;
  above: number;
  below: number;
}

export function tileWindow(count: number, { columns, rowPitch, height, scrollTop }: Viewport): TileWindow {
  const rows = Math.ceil(count / columns);
  const top = Math.max(0, Math.min(scrollTop, rows * rowPitch - height));
  const first = Math.max(0, Math.floor(top / rowPitch) - SPARE_ROWS);
  const last = Math.min(rows, Math.ceil((top + height) / rowPitch) + (top ? SPARE_ROWS : 1));
  return {
    start: first * columns,
    end: Math.min(count, last * columns),
    above: first * rowPitch,
    below: (rows - last) * rowPitch,
  };
}
