import type { OrderHeader } from './order-record.ts';

type Named = Partial<Pick<OrderHeader, 'display_order_no' | 'table_name' | 'room_no' | 'fname'>>;

/** As a waiter knows an order. New ones are numbered from 1 for each type, so the number alone may also be another's. */
export function orderName({ display_order_no, table_name, room_no, fname }: Named): string {
  const place = table_name || room_no || fname;
  return [display_order_no, place && `(${place})`].filter(Boolean).join(' ');
}
