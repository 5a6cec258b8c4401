import { dateText, onDay, readDate } from '../../core/dates/date-forms.ts';
import type { GeneralConfig } from '../../core/records/outlet-records.ts';
import { isOn } from '../../core/records/values.ts';
import type { OrderHeader, OrderRecord } from '../engine/order-record.ts';

export const AFTER_HOURS = 'canOrderAfterDayCloseHours';
/** Empty: the general reminder to close the day. */
export type GatedOperation = typeof AFTER_HOURS | '';

const MIDNIGHT = '24:00';
const NOON = 12;

export const dayOf = (dateTime: string | undefined): string => dateTime?.slice(0, 10) ?? '';

/** A new order that waits for the next day would be refused for ever, since its own is closed. */
export function bringToDay(
  header: Pick<OrderHeader, 'isNewOrder' | 'time' | 'earlierDays'>,
  now: string,
): void {
  if (!isOn(header.isNewOrder) || dayOf(header.time) === dayOf(now)) return;
  header.earlierDays = [...(header.earlierDays ?? []), dayOf(header.time)];
  header.time = now;
}

/** A new order that has been left without a dish since an earlier day. Its key is the second in which it was made. */
export const isLeftOvernight = (
  { guestdata, orderdata }: Pick<OrderRecord, 'guestdata' | 'orderdata'>,
  clock = new Date(),
): boolean =>
  !orderdata.length &&
  isOn(guestdata.isNewOrder) &&
  dateText(new Date(Number(guestdata.guestunkid) * 1000)) < dateText(clock);

/** Whether the gate applies to the operation and the working day's allowed hours are over. */
export function isPastDayCloseHours(
  general: GeneralConfig,
  operation: GatedOperation,
  clock = new Date(),
): boolean {
  const watched =
    isOn(general.notifydayclose) || (operation === AFTER_HOURS && isOn(general.workingtrandate));
  if (!isOn(general.activatedayclose) || !watched || !general.workingdate || !general.systemdate)
    return false;
  const [hours, minutes = 0] = (general.notifyafterhours || MIDNIGHT).split(':').map(Number);
  // A bar that closes its days at 04:00 means the next morning.
  const limit = readDate(dayOf(general.workingdate)).setHours(hours < NOON ? hours + 24 : hours, minutes);
  const hasTime = general.systemdate.includes(':');
  const signIn = hasTime ? readDate(general.systemdate) : onDay(general.systemdate, clock);
  // A till may stay signed in for days.
  return limit < Math.max(signIn.getTime(), clock.getTime());
}
