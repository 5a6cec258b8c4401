import { isActiveAt } from './availability.ts';

const MONDAY = 2;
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
  expect(isActiveAt(record, new Date(`2024-03-04T${time}:30`))).toBe(active);
});
