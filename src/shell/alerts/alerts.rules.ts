import { memberOf } from '../../core/api/http.ts';
import { sameId } from '../../core/records/values.ts';
import { type HubOrder, statusOf } from '../../services/online-orders/hub-order.ts';
import type { ChannelNotice, QueueEntry } from '../../services/online-orders/online-topics.ts';
import type { PageName } from '../pages.ts';

export type SummaryType = 'dinein' | 'takeaway' | 'roomservice' | 'delivery' | 'mixed' | '';

export interface OrderAlert extends ChannelNotice {
  src: 'morvel' | 'contactless';
  /** In ms. */
  received_time: number;
  /** What `data` has turned out to be. */
  order?: HubOrder;
  entry?: QueueEntry;
  /** A guest's order that he has paid. */
  paid?: QueueEntry;
  /** The guests' orders that one card stands for: those that waited at the login. */
  waiting?: QueueEntry[];
  /** Being accepted or declined here, or done and waiting for the channel's echo. */
  isHandled?: boolean;
}

/** Companies whose alerts close at every status but "Placed". */
const HUB_COMPANIES = ['1305'];
const REPLACED = ['status_update', 'new_order', 'morvel_complaints'];
const RIDER_NEWS = ['rider_assigned', 'rider_arrived'];
const ENDED = ['completed', 'cancelled'];
const TO_ANSWER = ['new_order', 'updated_order'];
const ABOUT_LINE = [
  'socket_connection_closed',
  'pg_socket_connection_closed',
  'ask_system_reload',
  'ask_pg_system_reload',
];
const BY_TYPE_CODE: (SummaryType | undefined)[] = [
  undefined,
  'dinein',
  'takeaway',
  'roomservice',
  'delivery',
];

export const isAboutLine = ({ type }: ChannelNotice): boolean => ABOUT_LINE.includes(type);

/** Whether there is something to see behind it. */
export const leadsOn = (notice: ChannelNotice): boolean =>
  !isAboutLine(notice) && notice.type !== 'outlet_status_update';

/** Whether the order can be accepted or declined on its card. */
export const isToAnswer = ({ type }: ChannelNotice): boolean => TO_ANSWER.includes(type);

/** Whether the page lists the very orders of which the alert tells. */
export function isShownBy(
  page: PageName | undefined,
  { type, src, entry, waiting, paid }: OrderAlert,
): boolean {
  if (page === 'DeliveryManagerPage') return src === 'morvel' && ['new_order', 'new_orders'].includes(type);
  return page === 'ContactlessOrdersPage' && !!(entry ?? waiting ?? paid);
}

export function hubOrderOf(data: unknown): HubOrder | undefined {
  const isOrder = memberOf(memberOf(data, 'order'), 'details') && memberOf(data, 'customer');
  return isOrder ? (data as HubOrder) : undefined;
}

export const isAbout = (alert: OrderAlert, order: HubOrder): boolean =>
  !!alert.order && sameId(alert.order.order.details.ref_id, order.order.details.ref_id);

function closesAlert(order: HubOrder, company: string): boolean {
  return HUB_COMPANIES.includes(company) ? statusOf(order) !== 'placed' : statusOf(order) === 'acknowledged';
}

/** The list after a notice from the hub, which isn't in it when it only closes another. */
export function withHubAlert(list: OrderAlert[], alert: OrderAlert, company: string): OrderAlert[] {
  const { order, type } = alert;
  if (!order || type === 'rider_assigned') return [...list, alert];
  const replaced = ENDED.includes(statusOf(order)) ? [...REPLACED, ...RIDER_NEWS] : REPLACED;
  const kept = list.filter((listed) => !(isAbout(listed, order) && replaced.includes(listed.type)));
  if (type !== 'status_update' || !closesAlert(order, company)) return [...kept, alert];
  const first = kept.find((listed) => isAbout(listed, order));
  return kept.filter((listed) => listed !== first);
}

/** The list without the guests' orders that `goes` names, be they in a card of their own or in the login's. */
export function withoutGuestOrders(list: OrderAlert[], goes: (entry: QueueEntry) => boolean): OrderAlert[] {
  return list.flatMap((alert) => {
    if (alert.entry) return goes(alert.entry) ? [] : alert;
    if (!alert.waiting?.some(goes)) return alert;
    const waiting = alert.waiting.filter((entry) => !goes(entry));
    return waiting.length ? { ...alert, waiting } : [];
  });
}

export function summaryType(entries: QueueEntry[]): SummaryType {
  const types = new Set(entries.flatMap(({ orderInfo }) => BY_TYPE_CODE[orderInfo.guestdata.type] ?? []));
  return types.size > 1 ? 'mixed' : ([...types].at(0) ?? '');
}
