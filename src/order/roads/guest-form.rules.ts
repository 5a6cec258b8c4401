import { OrderTypeCode } from '../../core/enumerations.ts';
import type { GuestField, OrderTypeConfig } from '../../core/records/outlet-records.ts';
import { isOn } from '../../core/records/values.ts';
import type { OrderHeader } from '../engine/order-record.ts';

/** The outlet's switch that shows a field; with "mandatory" before it, the one that requires it. */
const SWITCHES = {
  waiterunkid: 'waiter',
  pax: 'paxwise',
  fname: 'guestname',
  email: 'emailinfo',
  phone: 'phoneinfo',
  mobile: 'mobile',
  gstin_number: 'gstin_number',
  zipcode: 'zipcode',
  city: 'city',
  address: 'address',
  remarks: 'remark',
  businesssourceunkid: 'businesssource',
  ref_no: 'referenceno',
  notificationtypeunkid: 'partytype',
} as const satisfies Partial<Record<keyof OrderHeader, GuestField>>;

const UNSWITCHED = ['nochargeaccount', 'servercode', 'expected_delivery_time', 'contractunkid'] as const;

export type Field = keyof typeof SWITCHES | (typeof UNSWITCHED)[number];

export const FIELDS = [...Object.keys(SWITCHES), ...UNSWITCHED] as Field[];
const SHOWN_FOR_DELIVERY: Field[] = ['mobile', 'zipcode', 'city', 'address', 'expected_delivery_time'];

/** In the order of the screen. */
export const GUEST_FIELDS = [
  'fname',
  'email',
  'phone',
  'mobile',
  'gstin_number',
  'zipcode',
  'city',
  'address',
  'remarks',
  'expected_delivery_time',
  'businesssourceunkid',
  'ref_no',
] as const satisfies Field[];

export interface OrderTypeSettings {
  orderType: number;
  config: OrderTypeConfig;
}

export function switchOf(field: Field): GuestField | undefined {
  return (SWITCHES as Partial<Record<Field, GuestField>>)[field];
}

function isSwitchedOn(field: Field, { orderType, config }: OrderTypeSettings): boolean {
  const name = switchOf(field);
  const isOnInOutlet = !!name && isOn(config[name]);
  const isDelivery = orderType === OrderTypeCode.Delivery;
  switch (field) {
    case 'nochargeaccount':
      return orderType === OrderTypeCode.NoCharge;
    case 'fname':
      return isOnInOutlet || orderType === OrderTypeCode.RoomService;
    case 'pax':
      return isOnInOutlet && !isDelivery && orderType !== OrderTypeCode.TakeAway;
    case 'notificationtypeunkid':
      return isOnInOutlet && orderType === OrderTypeCode.DineIn;
    default:
      return isOnInOutlet || (isDelivery && SHOWN_FOR_DELIVERY.includes(field));
  }
}

export function shownFields(settings: OrderTypeSettings): Set<Field> {
  const shown = new Set(FIELDS.filter((field) => isSwitchedOn(field, settings)));
  const opensGuestSection = GUEST_FIELDS.some(
    (field) => shown.has(field) && field !== 'zipcode' && field !== 'city',
  );
  if (!opensGuestSection) for (const field of GUEST_FIELDS) shown.delete(field);
  return shown;
}

/** Whether an order of that type has a question about its guest. */
export function asksAboutGuest(settings: OrderTypeSettings): boolean {
  const { orderType, config } = settings;
  if (orderType === OrderTypeCode.NoCharge || orderType === OrderTypeCode.RoomService) return true;
  return [...shownFields(settings)].some((field) => {
    const name = switchOf(field);
    return !!name && isOn(config[name]);
  });
}
