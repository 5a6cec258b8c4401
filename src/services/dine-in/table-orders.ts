import { type Id, type Numeric, sameId } from '../../core/records/values.ts';

/** A running order of a table or a room, in short. The device's own cards lack the optional members. */
export interface TableOrderCard {
  /** Empty for an order that only this device has. */
  foliounkid: string;
  /** The client key, which is also the time of creation in seconds. */
  guestunkid: string;
  userunkid?: Id | null;
  display_order_no?: string;
  tableunkid?: Id | null;
  due?: Numeric;
  balancedue?: Numeric;
  order_datetime?: string;
  paymenttype?: string;
  morvel_ref_id?: string;
  pax?: Numeric | null;
  waiterunkid?: Id | null;
  notification_icon?: string | null;
  hold?: Numeric;
  holdcourse?: Numeric;
  guestprintcount?: Numeric;
  recprintcount?: Numeric;
}

export interface TableOrderEntry {
  /** Whom the back office has assigned to the table; the device doesn't say. */
  waiterunkid?: Id | null;
  guestdata?: TableOrderCard[];
}

/** By table. One that is missing has no orders. */
export type TableOrders = Partial<Record<Id, TableOrderEntry>>;

export const dueOf = (card: TableOrderCard): number => Number(card.due ?? card.balancedue);

/** The tables with the device's own cards in place of the same orders, wherever those stood. Paid ones are gone. */
export function withOwnCards(tables: TableOrders, own: readonly TableOrderCard[]): TableOrders {
  const isOwn = (card: TableOrderCard) =>
    own.some(({ foliounkid, guestunkid }) =>
      foliounkid ? sameId(foliounkid, card.foliounkid) : sameId(guestunkid, card.guestunkid),
    );
  const merged: TableOrders = {};
  for (const [id, entry] of Object.entries(tables)) {
    merged[id] = { ...entry, guestdata: entry?.guestdata?.filter((card) => !isOwn(card)) };
  }
  for (const card of own.filter((card) => dueOf(card) > 0)) {
    ((merged[String(card.tableunkid)] ??= {}).guestdata ??= []).push(card);
  }
  return merged;
}
