import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';
import { dateTimeText } from '../core/clock.ts';
import { refuse } from '../core/refusal.ts';
import { type Paper, readPaper } from './paper.ts';

export const PRINTER_STATES = ['on', 'off', 'hang'] as const;

export interface Printer {
  name: string;
  /** The address by which devices know it. */
  ip: string;
  /** Where it really listens. */
  at: { host: string; port: number };
  /** Only test printers have one. "hang" takes the connection and nothing else. */
  state?: (typeof PRINTER_STATES)[number];
}

/** What one connection brought. */
export interface Printed extends Paper {
  id: number;
  printer: string;
  time: string;
  /** When its first byte came, in milliseconds since 1970. */
  at: number;
  /** Base64. */
  bytes: string;
}

const RAW_PORT = 9100;
const TEST_PRINTERS = ['Kitchen', 'Bar', 'Receipt', 'Labels'];
const KEPT_PRINTS = 200;
/** A printer that is silent for so long has failed. */
const SILENCE_MS = 8000;

/** The only ones that anything is ever sent to. A name belongs to the first that has it. */
export const printers: Printer[] = [];
export const printed: Printed[] = [];
/** What the pictures on their way say, by the sender's port. */
const captions = new Map<number | undefined, string>();
let lastId = 0;

/** Listens at the wanted place, or else on a free port of this computer. */
export async function listenNear(server: Server, host: string, port: number): Promise<Printer['at']> {
  await once(server.listen(port, host), 'listening').catch(() =>
    once(server.listen(0, '127.0.0.1'), 'listening'),
  );
  const { address, port: taken } = server.address() as AddressInfo;
  return { host: address, port: taken };
}

/** `named` are real ones, each "Name=ADDRESS". Without `usualPorts` the test printers take free ones. */
export async function startPrinters(named: string[], usualPorts: boolean): Promise<void> {
  for (const option of named) {
    const [, name, ip] = /^(.+)=([\w.-]+)$/.exec(option) ?? [];
    if (!ip) refuse(`Write --printer Name=ADDRESS, not "${option}".`);
    if (!TEST_PRINTERS.includes(name))
      console.log(`The demo's devices print on ${TEST_PRINTERS.join(', ')}. None uses "${name}" yet.`);
    printers.push({ name, ip, at: { host: ip, port: RAW_PORT } });
  }
  for (const [index, name] of TEST_PRINTERS.entries()) {
    const ip = `127.0.0.${index + 1}`;
    const server = createServer({ allowHalfOpen: true }, (socket) => receive(printer, socket));
    const at = await (usualPorts ? listenNear(server, ip, RAW_PORT) : listenNear(server, '127.0.0.1', 0));
    const printer: Printer = { name, ip, at, state: 'on' };
    printers.push(printer);
  }
}

export function resetPrinters(): void {
  printed.length = 0;
  for (const printer of printers) printer.state &&= 'on';
}

function receive(printer: Printer, socket: Socket): void {
  socket.on('error', () => undefined);
  if (printer.state === 'off') return void socket.resetAndDestroy();
  socket.setTimeout(2 * SILENCE_MS, () => socket.destroy());
  if (printer.state === 'hang') return;
  const chunks: Buffer[] = [];
  let at = 0;
  socket.on('data', (chunk: Buffer) => {
    at ||= Date.now();
    chunks.push(chunk);
  });
  socket.on('end', () => {
    const bytes = Buffer.concat(chunks);
    const paper = readPaper(bytes);
    const text = paper.text || (captions.get(socket.remotePort) ?? '');
    const entry = { id: ++lastId, printer: printer.name, time: dateTimeText(), at, ...paper, text };
    if (bytes.length) printed.push({ ...entry, bytes: bytes.toString('base64') });
    printed.splice(0, printed.length - KEPT_PRINTS);
    socket.end();
  });
}

/** "stopped": it had answered, and may have got some of the bytes. */
export type SendResult = 'sent' | 'not reached' | 'stopped';

/** Sends the bytes and waits until the printer closes the connection. Nothing that it says is passed on. */
export function sendTo({ at, state }: Printer, bytes: Uint8Array, caption = ''): Promise<SendResult> {
  if (state === 'off') return Promise.resolve('not reached');
  return new Promise((resolve) => {
    let failure: SendResult = 'not reached';
    const socket = connect({ ...at, timeout: SILENCE_MS }, () => {
      failure = 'stopped';
      const { localPort } = socket;
      captions.set(localPort, caption);
      socket.once('close', () => captions.delete(localPort)).end(bytes);
    });
    socket.on('timeout', () => socket.destroy(new Error('The printer is silent.')));
    socket.on('error', () => undefined);
    socket.on('close', (hadError) => resolve(hadError ? failure : 'sent'));
    socket.resume();
  });
}
