import type { HubOrder, HubOrderDetails } from '../../../services/online-orders/hub-order.ts';

export const NOON = new Date(2026, 2, 4, 12).getTime();

/** A saved order of 20.00 that was taken at noon; of the hub unless its source is "call". */
export function hubOrder(
  source: string,
  status: string,
  details: Partial<HubOrderDetails> = {},
  rest = {},
): HubOrder {
  const usual = {
    ref_id: source === 'call' ? '' : '77',
    order_type: ['call', 'quenby'].includes(source) ? '4' : '',
    foliounkid: '1',
    guestunkid: String(NOON / 1000),
    ordered_time: status === 'Placed' ? '2026-03-04 12:00:00' : NOON,
    gross_total: '20.00',
    total_payment: 0,
  };
  const order = { details: { source, status, ...usual, ...details }, items: [] };
  return { customer: {}, payments: [], order, ...rest } as unknown as HubOrder;
}
