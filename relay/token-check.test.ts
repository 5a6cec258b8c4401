/*
 * Tests the token check with a relay in this process and a back office that is asked over HTTP.
 * `beforeEach` starts a new relay for each test, while `office`, `heard` and `refusals` are
 * shared; of these it empties only `refusals`. `join` opens a connection, registers it and at once
 * sends an answer for the phone, and `cutOff` waits until the relay has closed those it refused.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { WebSocket } from 'ws';
import { terminalForTests } from '../back-office/core/test-terminal.ts';
import { ContactlessRelayServer } from './contactless-relay-server.ts';
import { knownTo } from './token-check.ts';

const ANSWER = { event: 'order_status_update', data: { device_id: 'phone', status: 'REJECTED' } };

const office = terminalForTests();
const heard: Record<string, Set<string>> = {};
/**
 * A set, so three refusals for the same reason count as one line.
 */
const refusals = new Set<string>();
let port: number;
let outlet: unknown;

beforeEach(async () => {
  // The relay's own patience with the back office would be used up on a busy machine.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(new AbortController().signal);
  const server = createServer();
  const relay = new ContactlessRelayServer(server, {
    log: (_, line) => line.startsWith('Registration refused') && refusals.add(line),
    admits: knownTo(`${office.url}/v53/sl/service/index.php`),
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => (relay.close(), void server.close()));
  port = (server.address() as AddressInfo).port;
  refusals.clear();
  outlet = (await office.demo('table/outlet'))[0]['outletunkid'];
});

async function join(name: string, event: string, data: object): Promise<WebSocket> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}`);
  onTestFinished(() => socket.terminate());
  // Looked up by name at each message, so clients of one name share the latest set.
  heard[name] = new Set();
  socket.on('message', (bytes: Buffer) =>
    heard[name].add((JSON.parse(bytes.toString()) as { event: string }).event),
  );
  await once(socket, 'open');
  // The answer doesn't wait for the registration's result, so the till's must outlast the token
  // check to reach the phone.
  for (const message of [{ event, data }, ANSWER]) socket.send(JSON.stringify(message));
  return socket;
}

const register = (name: string, acid?: string) =>
  join(name, 'veltra_reg_outlet', { outlet_id: outlet, acid });

async function cutOff(strangers: Promise<WebSocket>[]): Promise<void> {
  // A socket may have closed while the others were still opening, and its `close` wouldn't come a
  // second time.
  for (const stranger of await Promise.all(strangers))
    if (stranger.readyState !== WebSocket.CLOSED) await once(stranger, 'close');
}

it("lets only signed-in terminals hear guests' orders, and answer them", async () => {
  await office.login('manager');
  const phone = await join('phone', 'cld_reg_device', { device_id: 'phone' });
  const strangers = ['nobody', undefined, office.token.slice(1)].map((acid) => register('stranger', acid));
  await register('till', office.token);
  const order = { event: 'new_order', data: { outletunkid: outlet } };
  // Repeated, because an order sent before the till is admitted wouldn't reach it.
  const ring = setInterval(() => phone.send(JSON.stringify(order)), 5);
  onTestFinished(() => clearInterval(ring));
  await cutOff(strangers);
  await expect
    .poll(() => heard)
    .toEqual({ phone: new Set([ANSWER.event]), stranger: new Set(), till: new Set([order.event]) });
  expect([...refusals]).toEqual(['Registration refused: the back office does not know its token']);
});

it('lets nobody register while the back office does not answer, and says why', async () => {
  await office.login('manager');
  await office.demo('faults', { path: 'contactless/getordercount', kind: 'lose-request' });
  // Even the manager's valid token is refused, since the check fails rather than says no.
  await cutOff([register('till', office.token)]);
  expect([...refusals]).toEqual([expect.stringContaining('the back office could not be asked')]);
});
