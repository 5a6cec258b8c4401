import { expect, test } from 'vitest';
import { isDayClosed, startLink, syncMinutes } from './session.rules.ts';

test.each([
  [null, 4],
  ['abc', 4],
  ['0', 4],
  ['-3', 4],
  ['7', 7],
  ['25', 10],
])('the setting %s synchronises every %i minutes', (setting, minutes) => {
  expect(syncMinutes(setting)).toBe(minutes);
});

test.each([
  ['2024-03-04', '2024-03-05', true],
  ['2024-03-04', '2024-03-04 00:00:00', false],
  ['2024-03-04', '2024-03-03', false],
  ['2024-03-04', undefined, false],
])('working on %s while the back office is on %s: closed is %s', (workingdate, current, closed) => {
  expect(isDayClosed({ workingdate }, current)).toBe(closed);
});

test.each([
  ['#/login/a%2Bb/c==', { page: 'LoginPage', id: 'a+b/c==' }],
  ['#/reset-password/abc?from=mail', { page: 'ResetPasswordPage', data: 'abc' }],
  ['#/reset-password/abc%2', { page: 'ResetPasswordPage', data: 'abc%2' }],
  ['#/reset-password/', { page: 'ResetPasswordPage', data: '' }],
  ['#/login/', undefined],
  ['', undefined],
])('the address %s', (hash, link) => {
  expect(startLink(hash)).toEqual(link);
});
