/*
 * Shows dates and times in templates. Three pipes leave reading and formatting to `DateTimeUtil`;
 * the fourth reads its value as UTC and moves it to the stored zone before formatting. All are
 * pure, so a changed setting shows only once a pipe gets another value or is created anew.
 */
import { Pipe, type PipeTransform } from '@angular/core';
import { asSeenIn, readUtc } from '../dates/date-forms.ts';
import { DateTimeUtil, type DateValue } from '../dates/date-time-util.ts';
import { StorageService } from '../records/storage.service.ts';

const storage = new StorageService();

@Pipe({ name: 'appDate' })
export class AppDatePipe implements PipeTransform {
  transform(value: DateValue, _format?: string): string {
    return DateTimeUtil.formatedDate(value);
  }
}

@Pipe({ name: 'appTime' })
export class AppTimePipe implements PipeTransform {
  transform(value: DateValue, _format?: string): string {
    return DateTimeUtil.formatedTime(value);
  }
}

@Pipe({ name: 'appDateTime' })
export class AppDateTimePipe implements PipeTransform {
  transform(value: DateValue, _format?: string): string {
    return DateTimeUtil.formatedDateTime(value);
  }
}

/** A server time in UTC, shown in the company's time zone; in the device's when that names no zone. */
@Pipe({ name: 'appUtcDateTime' })
export class AppUtcDateTimePipe implements PipeTransform {
  transform(value: string | null | undefined): string {
    const instant = readUtc(value);
    // An unreadable time has NaN for its milliseconds and ends here, before any zone is applied.
    if (isNaN(instant.getTime())) return '';
    return DateTimeUtil.formatedDateTime(asSeenIn(storage.getRaw('js-timezone'), instant));
  }
}
