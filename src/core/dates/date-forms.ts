// The fixed forms in which dates travel, and the company's display formats. Plain TypeScript.
import type { GeneralConfig } from '../records/outlet-records.ts';
import { isOn } from '../records/values.ts';

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const PATTERN_LETTERS: Record<string, string> = { d: 'dd', m: 'MM', M: 'MMM', Y: 'yyyy', y: 'yy' };
const TIME_PATTERNS: Partial<Record<string, string>> = { 'H:i:s': 'HH:mm:ss', 'h:i:s A': 'hh:mm:ss aa' };

/** The 24 date format codes. Their positions are stored, so the order stays. */
export const DATE_FORMAT_CODES: readonly string[] = 'dmY dMY dmy dMy mdY MdY mdy Mdy Ymd YMd ymd yMd'
  .split(' ')
  .flatMap((letters) => ['/', '-'].map((separator) => [...letters].join(separator)));

export const padZero = (value: number | string): string => `0${value}`.slice(-2);

export const monthName = (date: Date): string => MONTHS[date.getMonth()];

/** "YYYY-MM-DD". */
export function dateText(date: Date, separator = '-'): string {
  return [date.getFullYear(), padZero(date.getMonth() + 1), padZero(date.getDate())].join(separator);
}

/** "HH:MM:SS". */
export function timeText(date: Date): string {
  return [date.getHours(), date.getMinutes(), date.getSeconds()].map(padZero).join(':');
}

export const dateTimeText = (date: Date): string => `${dateText(date)} ${timeText(date)}`;

export const utcDateTimeText = (date: Date): string => date.toISOString().slice(0, 19).replace('T', ' ');

/** Reads the fixed form as UTC; an invalid date when the text is none. */
export const readUtc = (text: string | null | undefined): Date => new Date(`${text?.replace(' ', 'T')}Z`);

/** Sunday 1, Monday 2, Tuesday 4 ... Saturday 64. */
export const dayBit = (date: Date): number => 1 << date.getDay();

/** The day with which `text` begins, at the hour, minute and second of `clock`. */
export function onDay(text: string, clock: Date): Date {
  const [year, month, day] = text.split('-').map((part) => parseInt(part, 10));
  return new Date(year, month - 1, day, clock.getHours(), clock.getMinutes(), clock.getSeconds());
}

/** Reads the fixed forms, also with slashes, as local time; a bare date is not UTC as it is for `Date`. */
export function readDate(value: Date | string | number): Date {
  const parts = /^(\d{4})[-/](\d\d?)[-/](\d\d?)(?:\s(\d\d?):(\d\d)(?::(\d\d))?)?$/.exec(
    typeof value === 'string' ? value : '',
  );
  if (!parts) return new Date(value);
  const [year, month, day, hour, minute, second] = parts.slice(1).map((part) => Number(part ?? 0));
  return new Date(year, month - 1, day, hour, minute, second);
}

/** `now`, moved to the outlet's working date while its transactions are dated on that. */
export function workingDateTime(general: GeneralConfig | undefined, now: Date): Date {
  return general?.workingdate && isOn(general.activatedayclose) && isOn(general.workingtrandate)
    ? onDay(general.workingdate, now)
    : now;
}

const knownCode = (code = '') => (DATE_FORMAT_CODES.includes(code) ? code : 'd/m/Y');

/** "d-M-y" gives "dd-MMM-yy". */
export function datePattern(code: string | undefined): string {
  return knownCode(code).replace(/\w/g, (letter) => PATTERN_LETTERS[letter]);
}

export const timePattern = (code: string | undefined): string | undefined => TIME_PATTERNS[code ?? ''];

export function companyDateText(date: Date, code: string | undefined): string {
  const parts: Record<string, string | number> = {
    d: padZero(date.getDate()),
    m: padZero(date.getMonth() + 1),
    M: monthName(date),
    Y: date.getFullYear(),
    y: date.getFullYear() - 2000,
  };
  return knownCode(code).replace(/\w/g, (letter) => String(parts[letter]));
}

export const halfOfDay = (date: Date): string => (date.getHours() < 12 ? 'AM' : 'PM');

export function companyTimeText(date: Date, code: string | undefined): string {
  if (code === 'H:i:s') return timeText(date);
  if (code === 'h:i:s A') return `${date.getHours() % 12 || 12}${timeText(date).slice(2)} ${halfOfDay(date)}`;
  return '';
}

/** Writes a date by one of the display patterns, in English. */
export function patternText(date: Date, pattern: string): string {
  const parts: Record<string, string> = {
    yyyy: String(date.getFullYear()),
    yy: padZero(date.getFullYear()),
    MMM: monthName(date),
    MM: padZero(date.getMonth() + 1),
    dd: padZero(date.getDate()),
    HH: padZero(date.getHours()),
    hh: padZero(date.getHours() % 12 || 12),
    mm: padZero(date.getMinutes()),
    ss: padZero(date.getSeconds()),
    aa: halfOfDay(date),
  };
  return pattern.replace(/yyyy|yy|MMM|MM|dd|HH|hh|mm|ss|aa/g, (field) => parts[field]);
}

/** Making a formatter costs far more than using one. Undefined for a text that names no zone. */
const zoneClocks = new Map<string, Intl.DateTimeFormat | undefined>();

function clockOf(timeZone: string): Intl.DateTimeFormat | undefined {
  if (!zoneClocks.has(timeZone)) {
    try {
      // Swedish writes dates in the fixed form.
      zoneClocks.set(
        timeZone,
        new Intl.DateTimeFormat('sv', { timeZone, dateStyle: 'short', timeStyle: 'medium' }),
      );
    } catch {
      zoneClocks.set(timeZone, undefined);
    }
  }
  return zoneClocks.get(timeZone);
}

/** A local date that reads as the clocks of `zone` ("Asia/Kolkata", "+05:30") do at that instant. */
export function asSeenIn(zone: string | null, instant: Date): Date {
  const clock = zone ? clockOf(zone) : undefined;
  return clock ? readDate(clock.format(instant)) : instant;
}
