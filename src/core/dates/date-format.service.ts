import { Injectable } from '@angular/core';
import { StorageService } from '../records/storage.service.ts';
import * as forms from './date-forms.ts';
import { DateTimeUtil } from './date-time-util.ts';

const storage = new StorageService();

/** Dates as users see them, in the company's formats. Stateless: inject it or make one with `new`. */
@Injectable({ providedIn: 'root' })
export class DateFormatService {
  readonly formatForJsDate = forms.datePattern;
  readonly formatForJsTime = forms.timePattern;
  readonly commonDateTimeString = forms.dateTimeText;
  readonly getYMDDate = forms.dateText;

  /** Remembers the position of the company's date format among the codes. */
  setIndex(code: string | undefined): void {
    const index = forms.DATE_FORMAT_CODES.indexOf(code ?? '');
    if (index >= 0) storage.add('al_dateformat_index', index);
  }

  date(value: Date | string): string {
    return inCompanyFormat(value, (date) =>
      forms.companyDateText(date, storage.read('companySetting')?.dateFormat),
    );
  }

  currTime(value: Date | string): string {
    return inCompanyFormat(value, (date) =>
      forms.companyTimeText(date, storage.read('companySetting')?.timeFormat),
    );
  }

  commonDateString(date: Date): string {
    return forms.dateText(date);
  }

  /** The outlet's working date at the current time of day. */
  getWorkingdate(): Date {
    return DateTimeUtil.getWorkingDateTime();
  }

  /** The day with which the text begins, at the current time of day. */
  getYMD2Date(text: string): Date {
    return forms.onDay(text, new Date());
  }

  getDayBit(): number {
    return forms.dayBit(this.getWorkingdate());
  }

  MySQL2date(text: string): Date {
    return forms.readDate(text);
  }

  MySQL2Formatted(text: string): string {
    return this.date(text);
  }

  MySQL2FormattedTime(text: string): string {
    return this.currTime(text);
  }

  /** Not to be read back as a date: 7 ms are written ".07". */
  getDateTimeInMilliSec(): string {
    const now = new Date();
    const milliseconds = String(now.getMilliseconds()).padStart(2, '0');
    return `${forms.dateText(this.getWorkingdate())}T${forms.timeText(now)}.${milliseconds}`;
  }

  getUTCDateTime(): string {
    return DateTimeUtil.getUTCDateTimeString();
  }
}

/** What is no date shows as nothing. */
function inCompanyFormat(value: Date | string, write: (date: Date) => string): string {
  const date = forms.readDate(value);
  return isNaN(date.getTime()) ? '' : write(date);
}
