import { DefaultOrderColumns } from '../../core/records/default-order-columns.ts';
import type { OrderColumn, OrderColumnLayout } from '../../core/records/master-data.ts';
import type { Numeric } from '../../core/records/values.ts';

/** The percent of a row that tick box, order number and action leave to the columns. */
const ROOM_FOR_COLUMNS = 77;
export const MOST_COLUMNS = 8;

/** The code of the user's order list that offers a column. The others are offered to everybody. */
const OFFERED_WITH: Partial<Record<string, string>> = {
  remark: '332',
  mobile: '333',
  phone: '334',
  address: '335',
  updated_at: '336',
  pax: '337',
  drivername: '338',
  waitername: '339',
  due: '340',
  regno: '341',
  email: '342',
  payment_method: '343',
  paymenttype: '344',
};

const AMOUNTS = new Set(['due']);

/** It stands right, with the currency's decimals. */
export const isAmount = (id: string): boolean => AMOUNTS.has(id);

const isOfType = (type: Numeric) => (layout: OrderColumnLayout) => String(layout.order_type) === String(type);

export function defaultColumns(type: Numeric): OrderColumn[] {
  return (DefaultOrderColumns.find(isOfType(type)) ?? DefaultOrderColumns[0]).custom_column;
}

export function columnsOf(layouts: OrderColumnLayout[], type: Numeric): OrderColumn[] {
  return layouts.find(isOfType(type))?.custom_column ?? defaultColumns(type);
}

export function withColumns(
  layouts: OrderColumnLayout[],
  type: Numeric,
  custom_column: OrderColumn[],
): OrderColumnLayout[] {
  const layout = { order_type: String(type), custom_column };
  const position = layouts.findIndex(isOfType(type));
  return position < 0 ? [...layouts, layout] : layouts.with(position, layout);
}

/** In the user's arrangement. A column that was saved away before its right was granted comes back at the end. */
export function offeredColumns(columns: OrderColumn[], holds: (code: string) => boolean): OrderColumn[] {
  const known = defaultColumns('');
  const has = (list: OrderColumn[], id: string) => list.some((column) => column.id === id);
  const lost = known.filter(({ id }) => !has(columns, id)).map((column) => ({ ...column, selected: false }));
  return [...columns, ...lost].filter(({ id }) => {
    const code = OFFERED_WITH[id];
    return code ? holds(code) : has(known, id);
  });
}

/** The shown columns share the room by their sizes. */
export function withWidths(columns: OrderColumn[]): OrderColumn[] {
  const sizeOf = ({ selected, size }: OrderColumn) =>
    selected ? Number(size.find(({ checked }) => checked)?.value ?? 2) : 0;
  const sum = columns.reduce((total, column) => total + sizeOf(column), 0);
  return columns.map((column) => ({ ...column, width: (sizeOf(column) * ROOM_FOR_COLUMNS) / sum }));
}
