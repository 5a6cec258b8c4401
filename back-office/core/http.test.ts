import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';
import { isTrusted } from './http.ts';
import { terminalForTests } from './test-terminal.ts';

const terminal = terminalForTests('--app', 'back-office/desk');
const addReason = (envelope = {}) =>
  terminal.call('reason/add', { reasonname: 'Burnt', reasontype: 3 }, envelope);
const stored = async () => (await terminal.demo('table/reason?reason_name=Burnt')).length;
const fault = (fields: object) => terminal.demo('faults', { path: 'reason/add', ...fields });

beforeEach(() => terminal.login('waiter'));

it.each([
  ['lose-request', 0],
  ['lose-reply', 1],
  ['http', 0],
])('fails once under the fault %s, and remembers nothing of it', async (kind, rows) => {
  await fault({ kind });
  await expect(addReason()).rejects.toThrow();
  expect(await stored()).toBe(rows);
  expect(await addReason({ apiCallCount: 1 })).toMatchObject({ message: rows ? 'Duplicate' : 'Success' });
});

it('carries a request out twice, as when a browser repeats it unseen', async () => {
  await fault({ kind: 'twice' });
  expect(await addReason()).toMatchObject({ message: 'Duplicate' });
});

it('keeps a fault to its user and its turns', async () => {
  await fault({ path: '*', kind: 'reply', reply: 'no session', user: 'cashier', skip: 1, times: 2 });
  const ask = async () => typeof (await terminal.call('frontservice/getRatePlan'));
  expect(await ask()).toBe('object');
  await terminal.login('cashier');
  expect([await ask(), await ask(), await ask(), await ask()]).toEqual([
    'object',
    'string',
    'string',
    'object',
  ]);
});

it('forgets rows, changed settings, faults and tokens at a reset', async () => {
  const outlets = await terminal.demo('table/outlet');
  await addReason();
  const set = { outletconfiglist: { takeaway: { guestname: '1' } } };
  const changed = await terminal.demo('table/outlet', { where: { outlet_name: 'Garden Bar' }, set });
  expect(changed).toMatchObject([{ outletconfiglist: { takeaway: { guestname: '1', isactivated: '1' } } }]);
  await fault({ kind: 'http' });

  await terminal.demo('reset', {});
  expect(await stored()).toBe(0);
  expect(await terminal.demo('table/outlet')).toEqual(outlets);
  expect(await addReason()).toEqual({ error: 'invalid_token' });
});

it('logs requests without their secrets', async () => {
  await terminal.call('user/passwordChange', { oldpass: 'demo-pass', newpass: 'other-pass' });
  const log = JSON.stringify(await terminal.demo('requests'));
  expect(log).toContain('user/passwordChange');
  for (const secret of ['demo-pass', 'other-pass', terminal.token]) expect(log).not.toContain(secret);
});

it.each([
  ['/desk.html', 200],
  ['/logo//outlets/brindlecove.svg', 200],
  ['/..%2Fmain.ts', 404],
])('answers %s with %i', async (address, status) => {
  expect((await fetch(terminal.url + address)).status).toBe(status);
});

it.each<[remoteAddress: string, headers: IncomingHttpHeaders, locally: boolean, open: boolean]>([
  ['127.0.0.1', {}, true, true],
  ['::1', { host: '[::1]:8990', origin: 'http://[::1]:8990' }, true, true],
  ['127.0.0.1', { host: 'localhost:8990', origin: 'http://localhost:4200' }, true, true],
  ['127.0.0.1', { host: 'localhost:8990', origin: 'https://elsewhere.example' }, false, false],
  ['127.0.0.1', { host: 'elsewhere.example:8990' }, false, false],
  ['127.0.0.1', { host: 'elsewhere.example:8990', origin: 'http://elsewhere.example:8990' }, false, false],
  ['127.0.0.1', { host: 'localhost:8990', origin: 'null' }, false, false],
  ['192.168.1.7', { host: '192.168.1.2:8990', origin: 'http://192.168.1.2:8990' }, false, true],
  ['192.168.1.7', { host: '192.168.1.2:8990', origin: 'http://192.168.1.66' }, false, false],
])(
  'trusts a request from %s with %o: %o, and when it is open: %o',
  (remoteAddress, headers, locally, open) => {
    const request = { socket: { remoteAddress }, headers } as IncomingMessage;
    expect([isTrusted(request), isTrusted(request, true)]).toEqual([locally, open]);
  },
);
