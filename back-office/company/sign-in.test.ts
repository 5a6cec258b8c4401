/*
 * Checks every way to sign in, and what ends a sign-in, by sending requests through a test
 * terminal. The terminal holds the current token: a sign-in replaces it, and the requests after it
 * are made with it. `demo` calls look behind the scenes, to read or change tables, read the outbox
 * or move the clock. The tests change passwords and settings, yet later ones sign in with
 * "demo-pass" again, so each needs freshly seeded data.
 */
import type { LoginResult } from '../../src/core/records/session-records.ts';
import { terminalForTests } from '../core/test-terminal.ts';

// With an application, or there is no web build to hand anybody over to.
const terminal = terminalForTests('--app', 'web');
const ACCEPTED = { code: 200, status: 'success' };
/**
 * Only the status is compared, so this fits refused sign-ins as well as refused resets, whatever
 * message they carry.
 */
const REFUSED = { status: 'error' };

/**
 * Asking isn't neutral: each login result issues a new PIN token and new hand-over credentials for
 * the current sign-in.
 */
const loginResult = async () =>
  (await terminal.post<{ data: LoginResult }>('authentication/getprivilege')).data;
/**
 * Without an `email` field this asks for the hint only; with one it asks for the link.
 */
const forgot = (fields = {}) =>
  terminal.post('authentication/forgotpassword', { username: 'waiter', companyid: '10001', ...fields });

/**
 * The leading space and the capitals are part of the check: the address must still be recognised.
 * The newest message is the last in the outbox, and cutting off the route leaves the bare data of
 * the link.
 */
async function resetLinkData(): Promise<string> {
  await forgot({ email: ' Wren.Okafor@brindlecove.example' });
  return String((await terminal.demo('outbox')).at(-1)?.['link']).replace('/#/reset-password/', '');
}

// Each request fails for a reason of its own: the password, the company code, an unknown name with
// an empty password, a PIN without a device token, and a key that was never issued.
it.each([
  { username: 'waiter', password: 'wrong-pass', hotelcode: '10001' },
  { username: 'waiter', password: 'demo-pass', hotelcode: '10002' },
  { username: 'nobody', password: '', hotelcode: '10001' },
  { authtype: 'PIN', pin: '4004', token: '' },
  { authtype: 'SECRETKEY', key: 'guessed' },
])('gives no token for %o', async (request) => {
  expect(await terminal.login(request)).toMatchObject(REFUSED);
  expect(await terminal.post('authentication/getprivilege')).toEqual({ error: 'invalid_token' });
});

// Every right PIN brings a new token, and the wrong one after it is counted on that token's pass.
// Five passes with one error each make 5 only because they share a series, so the test fails if
// the count is kept per token or set back by a success.
it('admits any PIN on a device after a first sign-in, until five were wrong, whatever was right between', async () => {
  await terminal.login('waiter');
  let { token } = await loginResult();
  const byPin = (pin: string) => terminal.login({ authtype: 'PIN', pin, token });
  for (let tries = 0; tries < 5; tries++) {
    expect(await byPin('3003')).toMatchObject({ ...ACCEPTED, user_name: 'cashier' });
    ({ token } = await loginResult());
    expect(await byPin('0000')).toMatchObject(REFUSED);
  }
  // At the limit the PIN is no longer looked at. The reply is for the user whose token was sent,
  // here the cashier, and that sign-in can do nothing but fetch the news of the lock.
  expect(await byPin('1001')).not.toMatchObject({ user_name: 'admin' });
  expect(await loginResult()).toEqual({ limitcross: 'YES', front_office: { result: 'FRONT_LOGIN_FAILED' } });
  expect(await terminal.call('frontservice/getRatePlan')).toEqual({ error: 'invalid_token' });
});

it('admits a card only with the token for cards, which the company must have switched on', async () => {
  const byCard = (pin: string, token?: string) => terminal.login({ authtype: 'SWIPECARD', pin, token });
  await terminal.login('waiter');
  const without = await loginResult();
  // While cards are switched off `swipeToken` is empty, and the PIN token doesn't help, because a
  // pass counts for its own kind only.
  expect(await byCard('6011003003', without.swipeToken)).toMatchObject(REFUSED);
  expect(await byCard('6011003003', without.token)).toMatchObject(REFUSED);

  await terminal.demo('table/company', { set: { enableSwipeCard: '1' } });
  const { swipeToken } = await loginResult();
  // The cashier's PIN isn't accepted in place of the card number. The line break after the number
  // below must be trimmed before the comparison.
  expect(await byCard('3003', swipeToken)).toMatchObject(REFUSED);
  expect(await byCard('6011003003\n', swipeToken)).toMatchObject({ ...ACCEPTED, user_name: 'cashier' });
});

// The hint keeps the first letter of the name and of the domain. Sending the hint back must not
// pass for the address, and neither request may leave a mail in the outbox.
it('masks the e-mail hint and sends the link only for the whole address', async () => {
  expect(await forgot()).toMatchObject({ data: { email: 'w*****@b*****.example' } });
  expect(await forgot({ email: 'w*****@b*****.example' })).toMatchObject(REFUSED);
  expect(await terminal.demo('outbox')).toEqual([]);
});

it('lets a reset link work once, and ends the old password with its sign-ins', async () => {
  await terminal.login('waiter');
  const url_data = await resetLinkData();
  const reset = (new_password: string) =>
    terminal.post('authentication/resetpassword', { url_data, new_password });
  // A password that is refused must not use up the link, or the next reset would fail.
  expect(await reset('short')).toMatchObject(REFUSED);
  expect(await reset('fresh-pass')).toMatchObject({ status: 'success' });
  expect(await reset('second-pass')).toMatchObject(REFUSED);

  // The terminal still holds the token from before the reset, so this shows that the reset ended
  // that sign-in too.
  expect(await terminal.post('authentication/getprivilege')).toEqual({ error: 'invalid_token' });
  expect(await terminal.login('waiter')).toMatchObject(REFUSED);
  expect(await terminal.login('waiter', 'fresh-pass')).toMatchObject(ACCEPTED);
});

// The first status check shows that the link was good, so that the refusal after it comes from the
// day that passed.
it('lets a reset link expire', async () => {
  const urlData = await resetLinkData();
  expect(await terminal.post('authentication/linkstatus', { urlData })).toMatchObject({ status: 'success' });
  await terminal.demo('clock', { days: 1 });
  expect(await terminal.post('authentication/linkstatus', { urlData })).toMatchObject(REFUSED);
});

// Every request names the admin, in its arguments and in its envelope. The token alone must
// decide: the waiter is refused, the new user changes only their own password, and the admin's old
// one still works at the end.
it("changes the expired password of the token's user only, who can do nothing else", async () => {
  const [{ userunkid }] = await terminal.demo('table/user?username=admin');
  const change = (new_password: string) =>
    terminal.call(
      'user/expiredpasswordChange',
      { new_password, userunkid, username: 'admin' },
      { userunkid },
    );
  await terminal.login('waiter');
  expect(await change('taken-over')).toMatchObject(REFUSED);

  expect(await terminal.login('newhire')).toMatchObject({ ...ACCEPTED, forcereset: '1' });
  // With `forcereset` the sign-in is good for the password change alone, so even the login result
  // is denied.
  expect(await terminal.post('authentication/getprivilege')).toEqual({ error: 'invalid_token' });
  expect(await change('demo-pass')).toMatchObject({ status: 'warning', msg: 'PASSWORD_SAME_AS_OLD' });
  expect(await change('fresh-pass')).toMatchObject({ status: 'success' });
  expect(await terminal.login('admin')).toMatchObject(ACCEPTED);
  expect(await terminal.login('newhire', 'fresh-pass')).toMatchObject({ ...ACCEPTED, forcereset: '0' });
});

// Nobody signs in here. The user id in the envelope is a real one, but must not stand in for a
// token.
it('believes nobody without a token, also in the tunnels of the synchronisation', async () => {
  const [{ userunkid }] = await terminal.demo('table/user?username=admin');
  for (const [tunnel, url] of [
    ['sync/post', 'order/sync_list'],
    ['sync/post', 'order/get'],
    ['sync/orders', 'order/saveall'],
  ])
    expect(await terminal.post(tunnel, { url, userunkid, data: '{}' })).toEqual({ error: 'invalid_token' });
});

// The password change hands out a new `encPass` and makes the earlier one useless, though the user
// and `usName` stay the same.
it('switches to the front with the credentials of the newest password', async () => {
  await terminal.login('manager');
  const { encUsn: usName, encPass: old } = await loginResult();
  const { encPass } = await terminal.call('user/passwordChange', {
    oldpass: 'demo-pass',
    newpass: 'fresh-pass',
  });
  expect(await terminal.post('authentication/switch', { usName, usPass: old })).toMatchObject(REFUSED);
  expect(await terminal.post('authentication/switch', { usName, usPass: encPass })).toMatchObject(ACCEPTED);
});

it('ends token and hand-over at the logout, but not at the one of an outlet change', async () => {
  await terminal.login('manager');
  const { encUsn: usName, encPass: usPass } = await loginResult();
  const [{ terminalunkid }] = await terminal.demo('table/terminal');
  // Opening a second outlet after the first makes this an outlet change, so the next logout
  // belongs to the change and leaves the token valid. Only the second logout really signs out.
  for (const { outletunkid } of (await terminal.demo('table/outlet')).slice(0, 2))
    await terminal.call('frontservice/getFrontData', { outletunkid, terminalunkid });
  await terminal.call('appdevice/logout');
  expect(await loginResult()).toBeDefined();

  await terminal.call('appdevice/logout');
  expect(await terminal.post('authentication/getprivilege')).toEqual({ error: 'invalid_token' });
  expect(await terminal.post('authentication/switch', { usName, usPass })).toMatchObject(REFUSED);
});

it('ends what was opened beside the till with the sign-in there', async () => {
  await terminal.login('manager');
  const { encUsn: user_name, encPass: password } = await loginResult();
  // Signing in by the link replaces the terminal's token, so the one of the till is kept in order
  // to log out there later.
  const atTill = terminal.token;
  const request = { user_name, password, access_to: 'REPORT' };
  const { redirect_url } = await terminal.send<{ redirect_url: string }>(
    '/app/cloudPOS/sl/ext/index.php/processlogin',
    request,
  );
  await terminal.login({ authtype: 'SECRETKEY', key: atob(redirect_url.split('/').at(-1)!) });
  expect(await loginResult()).toMatchObject({ login_with: { module: 'REPORT' } });

  const inReports = terminal.token;
  terminal.token = atTill;
  await terminal.call('appdevice/logout');
  terminal.token = inReports;
  expect(await terminal.post('authentication/getprivilege')).toEqual({ error: 'invalid_token' });
});

// The same key is sent twice: the first sign-in uses it up.
it('signs in once by a link and names its module', async () => {
  const link = { as: 'token', do: 'link', user: 'auditor', module: 'REPORT' };
  const key = atob((await terminal.demo<{ id: string }>('play', link)).id);
  expect(await terminal.login({ authtype: 'SECRETKEY', key })).toMatchObject(ACCEPTED);
  expect(await loginResult()).toMatchObject({ login_src: 'R4', login_with: { module: 'REPORT' } });
  expect(await terminal.login({ authtype: 'SECRETKEY', key })).toMatchObject(REFUSED);
});

// Covers a right password with the privilege, a wrong password, and a right password without the
// privilege. The last two must differ in their message. The waiter stays signed in and only asks
// with the other user's credentials.
it.each([
  [
    'manager',
    'demo-pass',
    { status: 'success', data: { privileges: expect.arrayContaining(['85']) as unknown } },
  ],
  ['manager', 'wrong-pass', { ...REFUSED, data: { message: 'failureuserpass' } }],
  ['cashier', 'demo-pass', { ...REFUSED, data: { message: 'failureprivilege' } }],
])('asks %s with %s to allow a discount', async (username, password, reply) => {
  await terminal.login('waiter');
  const operation = 'OrderDiscount';
  expect(await terminal.call('frontservice/checkuserpass', { username, password, operation })).toMatchObject(
    reply,
  );
});
