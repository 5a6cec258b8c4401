import { isEmpty, isNonZero, sameId } from '../../../core/records/values.ts';
import type { HubComplaint, HubItem, HubOrder } from '../../../services/online-orders/hub-order.ts';

export function addressOf({ customer }: HubOrder): string {
  const { address_line_1, address_line_2, sub_locality, city, pincode } = customer;
  const place = [address_line_1, address_line_2, sub_locality, city].filter(Boolean).join(', ');
  return customer.delivery_address ?? [place, pincode].filter(Boolean).join(' - ');
}

export const hasExtraRider = ({ order }: HubOrder): boolean => isNonZero(order.details.rider_request);

/** The outlet's own drivers take it, not a marketplace's. */
export function isOwnDelivery({ order: { details } }: HubOrder): boolean {
  return sameId(details.order_type, 4) && /^(call|quenby)$/i.test(details.source);
}

/** An option is named by a complaint's `external_id` only; an item also by its variant. */
export function complaintAbout(
  { ref_id }: HubItem,
  complaints: HubComplaint[],
  isOption: boolean,
): HubComplaint | undefined {
  if (isEmpty(ref_id)) return undefined;
  return complaints.find(({ external_id, external_variant_id }) =>
    sameId(isEmpty(external_id) && !isOption ? external_variant_id : external_id, ref_id),
  );
}
