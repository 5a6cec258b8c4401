import { once } from 'node:events';
import { io, type Socket } from 'socket.io-client';
import { WebSocket } from 'ws';
import { startBackOffice } from '../../scripts/back-office.js';
import { terminalForTests } from '../core/test-terminal.ts';

const office = terminalForTests();

const next = (socket: Socket, event: string) => new Promise((resolve) => socket.once(event, resolve));

async function connect(server: string, origin = 'http://localhost:4200'): Promise<Socket> {
  const ports = await office.demo<Record<string, number>>('sockets');
  const socket = io(`http://127.0.0.1:${ports[server]}`, { forceNew: true, extraHeaders: { origin } });
  onTestFinished(() => void socket.disconnect());
  return socket;
}

it("passes a job to the outlet's print terminal only, and says so when there is none", async () => {
  const terminal = async (terminalunkid: string, outletunkid: string, outletunkids: string[]) => {
    const socket = await connect('cloudprintNotification');
    socket.emit('addCloudPrintUser', { terminalunkid, outletunkid, outletunkids }).emit('getCloudPrintUsers');
    return { socket, servers: await next(socket, 'cloudPrintServerStatus') };
  };
  await terminal('9', 'bar', ['bar']);
  const till = await terminal('1', 'hall', ['hall']);
  const { socket: tablet, servers } = await terminal('2', 'hall', []);
  expect(servers).toEqual(['1']);

  tablet.emit('initCloudPrint', { type: 'kot' });
  expect(await next(till.socket, 'startCloudPrint')).toEqual({ param: { type: 'kot' }, sender: tablet.id });
  till.socket.emit('printResponse', { sender: tablet.id, message: 'No paper' });
  expect(await next(tablet, 'showPrintResponse')).toBe('No paper');

  till.socket.disconnect();
  expect(await next(tablet, 'cloudPrintUserLeft')).toBe('1');
  tablet.emit('initCloudPrint', { type: 'kot' });
  expect(await next(tablet, 'showPrintResponse')).toContain('not available');
});

it("lets only signed-in terminals hear guests' orders, and answer them", async () => {
  const { contactlessNotification: port } = await office.demo<Record<string, number>>('sockets');
  const [{ outletunkid }] = await office.demo('table/outlet');
  const heard: Record<string, Set<string>> = {};
  const join = async (name: string, event: string, data: object, ...more: object[]) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}`);
    onTestFinished(() => socket.terminate());
    heard[name] = new Set();
    socket.on('message', (bytes: Buffer) =>
      heard[name].add((JSON.parse(bytes.toString()) as { event: string }).event),
    );
    await once(socket, 'open');
    for (const message of [{ event, data }, ...more]) socket.send(JSON.stringify(message));
    return socket;
  };
  const answer = { event: 'order_status_update', data: { device_id: 'phone', status: 'REJECTED' } };
  const order = { event: 'new_order', data: { outletunkid } };

  await office.login('manager');
  const phone = await join('phone', 'cld_reg_device', { device_id: 'phone' });
  const strangers = ['nobody', undefined, office.token.slice(1)].map((acid) =>
    join('stranger', 'veltra_reg_outlet', { outlet_id: outletunkid, acid }, answer),
  );
  await join('till', 'veltra_reg_outlet', { outlet_id: outletunkid, acid: office.token }, answer);
  const ring = setInterval(() => phone.send(JSON.stringify(order)), 5);
  onTestFinished(() => clearInterval(ring));
  for (const stranger of await Promise.all(strangers))
    if (stranger.readyState !== WebSocket.CLOSED) await once(stranger, 'close');
  await expect
    .poll(() => heard)
    .toEqual({ phone: new Set([answer.event]), stranger: new Set(), till: new Set([order.event]) });
});

it('keeps out the pages of other sites', async () => {
  const socket = await connect('cloudprintNotification', 'https://elsewhere.test');
  expect(await next(socket, 'connect_error')).toBeInstanceOf(Error);
});

it('has its sockets on the same ports after a restart', async () => {
  const portsOf = async (url: string) => (await fetch(`${url}/demo/sockets`)).text();
  const first = await startBackOffice('--seed', 'empty');
  const before = await portsOf(first.url);
  await first.stop();
  const second = await startBackOffice('--seed', 'empty', '--port', new URL(first.url).port);
  onTestFinished(second.stop);
  expect(await portsOf(second.url)).toBe(before);
});
