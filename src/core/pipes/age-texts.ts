/*
 * Turns a number of seconds into words. `ageText` takes the largest unit that fits and rounds
 * down; `elapsedText` walks up a ladder of limits, and mostly rounds to the nearest.
 */
import { padZero } from '../dates/date-forms.ts';

/**
 * Longest first: `ageText` takes the first unit that fits, so 691,200 seconds match `week` before
 * `day`.
 */
const SECONDS_IN = {
  year: 31_536_000,
  month: 2_592_000,
  week: 604_800,
  day: 86_400,
  hour: 3600,
  minute: 60,
  second: 1,
};
const JUST_NOW_SECONDS = 29;
const DAYS_IN_MONTH = 30.416;

/** "Just now", "3 days ago". */
export function ageText(seconds: number): string {
  const unit = Object.entries(SECONDS_IN).find(([, length]) => seconds >= length);
  if (!unit || seconds < JUST_NOW_SECONDS) return 'Just now';
  const count = Math.floor(seconds / unit[1]);
  return `${count} ${unit[0]}${count === 1 ? '' : 's'} ago`;
}

/** How long an order has been open: "7 Min", "01:05 Hr", "a day". */
export function elapsedText(seconds: number): string {
  const minutes = Math.round(seconds / 60);
  const hours = Math.round(minutes / 60);
  const days = Math.round(hours / 24);
  // NaN fails every comparison below and would end as "NaN years".
  if (isNaN(seconds)) return '';
  if (seconds <= 45) return 'a few seconds';
  if (seconds <= 59) return 'a minute';
  if (minutes <= 59) return `${minutes} Min`;
  // The branch goes by rounded hours, the text by whole ones: 3570 seconds round to 60 minutes,
  // yet show "00:59 Hr".
  if (hours < 24)
    return `${padZero(Math.floor(seconds / 3600))}:${padZero(Math.floor(seconds / 60) % 60)} Hr`;
  if (hours <= 36) return 'a day';
  if (days <= 25) return `${days} days`;
  if (days <= 45) return 'a month';
  if (days <= 345) return `${Math.round(days / DAYS_IN_MONTH)} months`;
  if (days <= 545) return 'a year';
  return `${Math.round(days / 365)} years`;
}
