import type { OutletConfig } from '../../core/records/outlet-records.ts';
import { type Id, parseJson } from '../../core/records/values.ts';
import type { OrderTypeName } from '../../order/engine/order-record.ts';

/** With the ids of the discounts that the outlet has set aside for rewards. */
export interface LoyaltySetting {
  isActiveLoyalty: boolean;
  loyalty_name: string;
  merchant_id: string;
  order_amount_discount: Id;
  order_percentage_discount: Id;
  item_amount_discount: Id;
  item_percentage_discount: Id;
}

type StoredSetting = Partial<LoyaltySetting> & { inactive_order_type?: string | string[] | null };

/** The setting of the outlet's provider, or of the one that is named, for an order of that type. */
export function loyaltySettingOf(
  other: OutletConfig['other'] | undefined,
  orderType: OrderTypeName,
  loyalty_name = other?.third_party_loyalty_name ?? '',
): LoyaltySetting {
  const json = loyalty_name ? other?.[`${loyalty_name}_loyalty_setting`] : undefined;
  const stored = typeof json === 'string' ? parseJson<StoredSetting>(json) : undefined;
  return {
    isActiveLoyalty: !!stored && !stored.inactive_order_type?.includes(orderType),
    loyalty_name,
    merchant_id: stored?.merchant_id ?? '',
    order_amount_discount: stored?.order_amount_discount ?? '',
    order_percentage_discount: stored?.order_percentage_discount ?? '',
    item_amount_discount: stored?.item_amount_discount ?? '',
    item_percentage_discount: stored?.item_percentage_discount ?? '',
  };
}
