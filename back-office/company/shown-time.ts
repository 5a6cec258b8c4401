import { companyDateText, readDate } from '../../src/core/dates/date-forms.ts';
import { company } from './tables.ts';

/** A day, with or without a time, as the company writes it. */
export const shownTime = (time: string): string =>
  time && `${companyDateText(readDate(time), company().DisDateFormat)} ${time.slice(11, 16)}`.trim();
