import { readDate } from '../../core/dates/date-forms.ts';
import type { GeneralConfig } from '../../core/records/outlet-records.ts';
import { isOn } from '../../core/records/values.ts';

export const AFTER_HOURS = 'canOrderAfterDayCloseHours';
/** Empty: the general reminder to close the day. */
export type GatedOperation = typeof AFTER_HOURS | '';

const DEFAULT_HOUR = '10:00';

export const dayOf = (dateTime: string | undefined): string => dateTime?.slice(0, 10) ?? '';

/** Whether the gate applies to the operation and the working day's allowed hours are over. */
export function isPastDayCloseHours(general: GeneralConfig, operation: GatedOperation): boolean {
  const watched =
    isOn(general.notifydayclose) || (operation === AFTER_HOURS && isOn(general.workingtrandate));
  if (!isOn(general.activatedayclose) || !watched || !general.workingdate || !general.systemdate)
    return false;
  const [hours, minutes = 0] = (general.notifyafterhours || DEFAULT_HOUR).split(':').map(Number);
  const limit = readDate(dayOf(general.workingdate)).setHours(hours, minutes);
  return limit < readDate(general.systemdate).getTime();
}
