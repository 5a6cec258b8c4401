/*
 * Checks opening hours, inactive days and their interplay after midnight. The first table stays
 * within one Monday; the second follows hours that run from one evening into the next morning.
 */
import { isActiveAt } from './availability.ts';

/**
 * Each weekday is one bit of `inactive_days`, and 127 sets all seven. So 127 - MONDAY, or 125,
 * leaves Monday as the one active day.
 */
const [SUNDAY, MONDAY] = [1, 2];
const DAY = { active_time_from: '10:00:00', active_time_to: '22:00' };

it.each([
  [DAY, '09:59', false],
  [DAY, '10:00', true],
  [DAY, '21:59', true],
  [DAY, '22:00', false],
  [{ active_time_from: '10:00', active_time_to: '10:00' }, '10:00', false],
  [{ ...DAY, inactive_days: String(MONDAY + 64) }, '12:00', false],
  [{ ...DAY, inactive_days: 127 - MONDAY }, '12:00', true],
  [{ ...DAY, inactive_days: MONDAY, isitemgroup: '1' }, '23:00', true],
  [{ ...DAY, isitemgroup: '0' }, '23:00', false],
  [{}, '23:59', true],
])('%o on a Monday at %s is active: %s', (record, time, active) => {
  expect(isActiveAt(record, { now: new Date(`2024-03-04T${time}:30`), isLate: false })).toBe(active);
});

// A bar that closes its day after the last guest still has Monday's working date on Tuesday at 01:00.
it.each([
  ['Monday 20:00', '04T20:00', false, [true, true, false]],
  ['Monday 19:59', '04T19:59', false, [false, false, false]],
  ['Tuesday 01:59', '05T01:59', false, [true, true, false]],
  ['Tuesday 02:00', '05T02:00', false, [false, false, false]],
  ["Tuesday 01:59, on Monday's date", '04T01:59', true, [true, true, false]],
  ['Monday 01:59', '04T01:59', false, [true, false, true]],
])('at %s hours from 20:00 to 02:00 belong to the day on which they began', (_, time, isLate, active) => {
  const night = { active_time_from: '20:00', active_time_to: '02:00' };
  // The three masks mean active daily, on Mondays only and on Sundays only. Monday at 01:59
  // belongs to Sunday's night, hence true, false, true.
  const days = [0, 127 - MONDAY, 127 - SUNDAY];
  const now = new Date(`2024-03-${time}`);
  expect(days.map((inactive_days) => isActiveAt({ ...night, inactive_days }, { now, isLate }))).toEqual(
    active,
  );
});
