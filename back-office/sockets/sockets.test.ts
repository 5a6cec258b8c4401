import { io, type Socket } from 'socket.io-client';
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
