import type { Flag, Id } from '../../core/records/values.ts';

interface LocalOrder {
  /** Empty while the back office has never received the order. */
  foliounkid?: Id | number;
  updated?: Flag;
  order_datetime?: string;
}

export interface WaitingOrders {
  totalNewOrders: number;
  totalUpdatedOrder: number;
  /** "YYYY-MM-DD HH:MM:SS". */
  oldest?: string;
}

export function waitingOrders(rows: LocalOrder[]): WaitingOrders {
  return {
    totalNewOrders: rows.filter((row) => !row.foliounkid).length,
    totalUpdatedOrder: rows.filter((row) => row.foliounkid && Number(row.updated) !== 0).length,
    oldest: rows.map((row) => row.order_datetime).sort()[0],
  };
}
