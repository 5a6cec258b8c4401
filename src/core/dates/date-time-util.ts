import type { OutletTime } from '../availability.ts';
import { StorageService } from '../records/storage.service.ts';
import { isEmpty } from '../records/values.ts';
import * as forms from './date-forms.ts';

export type DateValue = Date | number | string | null | undefined;

const storage = new StorageService();

/** Before the first login no patterns are stored. */
const DEFAULT_PATTERNS = {
  'js-date-format': 'dd/MM/yyyy',
  'js-time-format': 'HH:mm:ss',
  'js-date-time-format': 'dd/MM/yyyy HH:mm:ss',
};

/** What is no date shows as nothing. */
function display(value: DateValue, key: keyof typeof DEFAULT_PATTERNS): string {
  if (isEmpty(value)) return '';
  const date = forms.readDate(value);
  return isNaN(date.getTime()) ? '' : forms.patternText(date, storage.getRaw(key) || DEFAULT_PATTERNS[key]);
}

/** Dates to the fixed text forms and back, the working date-time, and the stored display patterns. */
export class DateTimeUtil {
  static readonly RGEX_Date = /^([0-9]{4})-([0-1][0-9])-([0-3][0-9])$/;
  static readonly RGEX_Time = /^([0-1][0-9]|[2][0-3]):([0-5][0-9]):([0-5][0-9])$/;
  static readonly RGEX_DateTime =
    /^([0-9]{4})-([0-1][0-9])-([0-3][0-9])\s([0-1][0-9]|[2][0-3]):([0-5][0-9]):([0-5][0-9])$/;

  static readonly padZero = forms.padZero;
  static readonly obj2strTime = forms.timeText;
  static readonly obj2strDateTime = forms.dateTimeText;
  static readonly formatForJsDate = forms.datePattern;
  static readonly formatForJsTime = forms.timePattern;
  static readonly getDayBit = forms.dayBit;

  static obj2strDate(date: Date): string {
    return forms.dateText(date);
  }

  /** Whole seconds since 1970. */
  static obj2strTimeStamp(date: Date): number {
    return Math.trunc(date.getTime() / 1000);
  }

  /** That day at the current time. */
  static str2objDate(text: string): Date {
    if (!DateTimeUtil.RGEX_Date.test(text)) throw new Error('Invalid date string');
    return forms.onDay(text, new Date());
  }

  static str2objDateTime(text: string): Date {
    if (!DateTimeUtil.RGEX_DateTime.test(text)) throw new Error('Invalid date time string');
    return forms.readDate(text);
  }

  /** The time of `text` on the day of `date`. */
  static repalceDateInString(text: string, date: Date): string {
    return `${forms.dateText(date)} ${forms.timeText(DateTimeUtil.str2objDateTime(text))}`;
  }

  static getWorkingDateTime(): Date {
    return forms.workingDateTime(storage.read('selectedTerminal')?.outletconfig?.general, new Date());
  }

  /** For `isActiveAt`. */
  static getOutletTime(): OutletTime {
    const now = DateTimeUtil.getWorkingDateTime();
    return { now, isLate: forms.dateText(now) < forms.dateText(new Date()) };
  }

  static getWorkingDateTimeString(): string {
    return forms.dateTimeText(DateTimeUtil.getWorkingDateTime());
  }

  /** The day on which something has been sold last: after midnight the evening's, also when that is closed already. */
  static reportDay(): Date {
    const [now, working] = [new Date(), DateTimeUtil.getWorkingDateTime()];
    return working < now ? working : now;
  }

  /** Up to which an account's ledger has entries: after an early day close they bear tomorrow's date. */
  static ledgerDay(): string {
    const [today, workingDay] = [new Date(), DateTimeUtil.getWorkingDateTime()].map((day) =>
      forms.dateText(day),
    );
    return workingDay > today ? workingDay : today;
  }

  static getUTCDateTimeString(): string {
    return forms.utcDateTimeText(new Date());
  }

  static formatedDate(value: DateValue): string {
    return display(value, 'js-date-format');
  }

  static formatedTime(value: DateValue): string {
    return display(value, 'js-time-format');
  }

  static formatedDateTime(value: DateValue): string {
    return display(value, 'js-date-time-format');
  }

  /** "5 Mar 2024 at 01:30 PM (India Standard Time)", for the maintenance notice. */
  static getDownTimeDate(value: number | string): string {
    const date = forms.readDate(value);
    const hour = date.getHours() > 12 ? date.getHours() - 12 : date.getHours();
    const time = `${forms.padZero(hour)}:${forms.padZero(date.getMinutes())} ${forms.halfOfDay(date)}`;
    const zone = new Intl.DateTimeFormat('en-US', { timeZoneName: 'long' })
      .formatToParts(date)
      .find(({ type }) => type === 'timeZoneName');
    return `${date.getDate()} ${forms.monthName(date)} ${date.getFullYear()} at ${time} (${zone?.value})`;
  }
}
