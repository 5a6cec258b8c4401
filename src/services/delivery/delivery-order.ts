/*
 * Reads from a hub order what the delivery steps need: whose it is, its folio and its open amount.
 */
import { isEmpty } from '../../core/records/values.ts';
import { num, round4 } from '../../order/engine/amounts.ts';
import type { HubOrder } from '../online-orders/hub-order.ts';

/** Taken in the outlet: the hub doesn't know it. */
export const isLocal = ({ order }: HubOrder): boolean => isEmpty(order.details.ref_id);

export const folioOf = ({ order }: HubOrder): string => String(order.details.foliounkid ?? '');

/**
 * A gross total of 500 with 200 paid gives 300; an overpaid order gives a negative amount.
 */
export const dueOf = ({ order: { details } }: HubOrder): number =>
  round4(num(details.gross_total) - num(details.total_payment));
