import type { OrderTypeKey } from '../../core/records/outlet-records.ts';
import { ORDER_TYPE_NAMES, type OrderTypeName } from './order-record.ts';

export function orderTypeName(type: number | string): OrderTypeName | undefined {
  return (ORDER_TYPE_NAMES as Partial<Record<number, OrderTypeName>>)[Number(type)];
}

/** The name under which the settings know the type. */
export function orderTypeKey(name: OrderTypeName): OrderTypeKey {
  return name.toLowerCase() as OrderTypeKey;
}
