import { Injectable } from '@angular/core';
import { DateTimeUtil } from './date-time-util.ts';

export const APP_DATE_FORMATS = {
  parse: { dateInput: { month: 'short', year: 'numeric', day: 'numeric' } },
  display: {
    dateInput: 'input',
    monthYearLabel: { year: 'numeric', month: 'numeric' },
    dateA11yLabel: { year: 'numeric', month: 'long', day: 'numeric' },
    monthYearA11yLabel: { year: 'numeric', month: 'long' },
  },
} as const;

/** The texts of date fields and their pickers. */
@Injectable({ providedIn: 'root' })
export class AppDateAdapter {
  format(date: Date, displayFormat: 'input' | Intl.DateTimeFormatOptions): string {
    return displayFormat === 'input' ? DateTimeUtil.formatedDate(date) : date.toDateString();
  }
}
