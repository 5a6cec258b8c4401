import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import type { ShownTime } from '../../order/engine/settlement/settlement.ts';

/** In the user's formats; the working date and time unless another is given. */
export function shownTime(moment = DateTimeUtil.getWorkingDateTime()): ShownTime {
  return { displaydate: DateTimeUtil.formatedDate(moment), displaytime: DateTimeUtil.formatedTime(moment) };
}
