import { describe, expect, test } from 'vitest';
import { firstProblem, newPasswordProblem } from './credentials.rules.ts';
import { accessOf, isAccepted, lacksRecoveryEmail, linkLogin, needsTerms } from './login.rules.ts';

/**
 * Builds a text of an exact length, for the values on either side of a limit.
 */
const x = (length: number) => 'x'.repeat(length);

// The rows go through the fields in their order: while the username is wrong, an empty password
// isn't mentioned. In the last row "  ab " passes as five characters and eight blanks pass as a
// password, because nothing is trimmed.
test.each([
  ['', '', '', { field: 'username', message: 'Please enter username.' }],
  [x(4), '', '', { field: 'username', message: 'Username must be from 5 to 16 characters.' }],
  [x(17), x(8), '1', { field: 'username', message: '' }],
  [x(5), '', '', { field: 'password', message: 'Please enter password.' }],
  [x(16), x(7), '', { field: 'password', message: 'Password must be from 8 to 16 characters.' }],
  [x(5), x(16), '', { field: 'hotelcode', message: 'Please enter restaurant code.' }],
  [x(5), x(8), '12a', { field: 'hotelcode', message: 'Restaurant code must be digits only.' }],
  ['  ab ', ' '.repeat(8), '1', undefined],
])('the first problem of "%s", "%s", "%s"', (username, password, hotelcode, problem) => {
  expect(firstProblem({ username, password, hotelcode })).toEqual(problem);
});

// With 8 and 5 characters both rules are broken, and the length is the one reported.
test.each([
  [x(8), x(8), undefined],
  [x(16), x(16), undefined],
  [x(7), x(7), 'length'],
  [x(17), x(17), 'length'],
  [x(8), x(5), 'length'],
  ['Password', 'password', 'do not match'],
])('the new password "%s" repeated as "%s"', (password, repeated, problem) => {
  // For an undefined problem the && hands on undefined itself, so one line serves the good and the
  // bad rows.
  expect(newPasswordProblem(password, repeated)).toEqual(problem && expect.stringContaining(problem));
});

// Code and status are compared strictly: a "200" that came as text is no success.
test.each([
  [200, 'success', true],
  ['200', 'success', false],
  [200, 'Success', false],
])('a login reply of %j and %s', (code, status, accepted) => {
  expect(isAccepted({ code, status })).toBe(accepted);
});

describe('a sign-in link', () => {
  const supportKey = btoa('sue/77/secret');

  // toMatchObject compares only the fields listed. The two encoded keys show that the "B" is
  // looked for after decoding as well: B12 is a single sign-on, k12 is a hand-over.
  test.each([
    [`ZQ2${supportKey}`, { key: supportKey, hotelcode: '77', authtype: '', snslogin: true }, true],
    ['B12-x', { key: 'B12-x', authtype: 'SECRETKEY', snslogin: false }, true],
    [btoa('B12'), { key: 'B12' }, true],
    [btoa('k12'), { key: 'k12', authtype: 'SECRETKEY' }, false],
  ])('%s', (id, request, singleSignOn) => {
    expect(linkLogin(id)).toMatchObject({ request, singleSignOn });
  });

  // "%" does not occur in base64, so decoding throws, with or without the support prefix.
  test.each(['%%%', 'ZQ2%%%'])('%s is no key', (id) => expect(linkLogin(id)).toBeUndefined());
});

// The last two columns differ only for null and the empty text: there but without a value, they
// ask for the terms at a hand-over alone. A missing flag never asks.
test.each([
  ['0', 1, true, true],
  [0, 0, false, false],
  [1, 1, false, false],
  [null, 1, false, true],
  ['', 1, false, true],
  [undefined, 1, false, false],
])('terms with the flag %j and own brand %j', (isagreetermscondition, NonOEM, byName, byHandOver) => {
  const login = { isagreetermscondition, NonOEM };
  expect([needsTerms(login, false), needsTerms(login, true)]).toEqual([byName, byHandOver]);
});

const front_office = { result: 'FRONT_LOGIN_SUCCESS' };
const withoutShift = { front_office, operationbyshift: '1', shiftdata: { shiftdetails: [] } };

// The first row shows that limitcross has no say once the front office login has succeeded; the
// fourth shows that it comes before the inventory flag.
test.each([
  ['granted', { front_office, limitcross: 'YES' }, []],
  ['granted', withoutShift, ['183']],
  ['noShift', withoutShift, []],
  ['pinDisabled', { limitcross: 'YES', is_inventory_enabled: 1 }, []],
  ['granted', { is_inventory_enabled: 1 }, []],
  ['backOfficeOnly', {}, ['47']],
])('access is %s for %j with %j', (access, login, privileges) => {
  expect(accessOf(login, privileges)).toBe(access);
});

// An empty or missing flag is not a no, so these users are left in peace.
test('only a plain no asks for a recovery address', () => {
  const asked = [0, '0', '1', '', undefined].map((issaved) => lacksRecoveryEmail({ issaved }));
  expect(asked).toEqual([true, true, false, false, false]);
});
