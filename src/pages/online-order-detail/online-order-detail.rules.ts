import { isNonZero, sameId } from '../../core/records/values.ts';
import { type HubOrder, sourceOf, statusOf } from '../../services/online-orders/hub-order.ts';
import { hasExtraRider, isOwnDelivery } from '../shared/online-order/order-facts.rules.ts';

/** `held` and `completed` only say where the order stands. */
export type DetailAction = keyof ReturnType<typeof conditionsOf>;

function conditionsOf(order: HubOrder) {
  const { details } = order.order;
  const source = sourceOf(order);
  const is = (...statuses: string[]) => statuses.includes(statusOf(order));
  const record = order.veltraFormat;
  const hasLeft = record?.guestdata.ordertype === 'ROOMSERVICE' && !!record.checkedoutGuest;
  const isReady = is('prepared', 'foodready');
  return {
    block: is('placed') && source === 'contactless',
    accept: is('placed') && !hasLeft,
    decline:
      (is('placed') && source !== 'swiggy') || (!!order.time_to_penalty_map?.length && !is('completed')),
    callBack: source === 'swiggy' && !is('dispatched', 'completed', 'onhold', 'cancelled'),
    foodReady: (is('confirmed') && source !== 'contactless') || is('acknowledged'),
    additionalRider: !is('placed', 'cancelled') && isNonZero(details.is_bulk_order) && !hasExtraRider(order),
    dispatch: isReady && isOwnDelivery(order),
    assignDriver: is('prepared') && isOwnDelivery(order) && source === 'quenby',
    complete: (is('dispatched') && isOwnDelivery(order)) || (isReady && sameId(details.order_type, 2)),
    acceptReturn: is('returned'),
    held: is('onhold'),
    completed: is('completed'),
  };
}

export function allowedActions(order: HubOrder): DetailAction[] {
  const conditions = conditionsOf(order);
  return (Object.keys(conditions) as DetailAction[]).filter((action) => conditions[action]);
}

/** The first of the marketplace's warnings that hasn't expired. */
export function penaltyMessageAt(messages: HubOrder['order_messages'], now: number) {
  return (messages ?? [])
    .filter(({ message_exp_time }) => Number(message_exp_time) * 1000 > now)
    .sort((a, b) => Number(a.message_order) - Number(b.message_order))
    .at(0);
}

export interface Rider {
  isAdditional: boolean;
  name: string;
  phone: string;
  otp?: string;
}

/** A rider is sent as name, phone and one-time code in one text. */
export function ridersOf(order: HubOrder): Rider[] {
  const { drivername, driver_contact, additional_rider_data, return_details } = order.order.details;
  const isSwiggy = sourceOf(order) === 'swiggy';
  const riders: Rider[] = [];
  if (drivername) {
    const [name, phone = driver_contact ?? '', code] = drivername.split(' || ');
    const otp = isSwiggy && return_details ? String(return_details.opt ?? '') : code;
    riders.push({ isAdditional: false, name, phone: isSwiggy && code ? `${phone}, ${code}` : phone, otp });
  }
  if (additional_rider_data) {
    const [name, phone = ''] = additional_rider_data.split(' || ');
    riders.push({ isAdditional: true, name, phone });
  }
  return riders;
}
