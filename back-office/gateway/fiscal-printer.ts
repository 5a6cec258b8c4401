import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { setTimeout } from 'node:timers/promises';
import { dateTimeText } from '../core/clock.ts';
import { cut, faultsEnded, takeDeviceFault } from '../core/faults.ts';
import { refuse } from '../core/refusal.ts';
import { asFields, asText, parsed } from '../core/values.ts';
import { terminals } from '../devices/tables.ts';
import { fiscalJournal, taxSales } from './tables.ts';

/** Terminals speak without TLS on this port only, so a second back office takes the next loopback address. */
const PORT = 3041;
const ADDRESSES = Array.from({ length: 32 }, (_, index) => `127.0.0.${index + 1}`);
const DEVICE_TYPE = 'FISCALPRINTER';
/** Of the faults that are meant for it. */
const FAULTY_PATH = 'fiscal';

/** It keeps its address while it is off: another back office's would get what is meant for this one. */
let device: { server: Server; fiscalip: string } | undefined;
let isOn = false;

const SALE = 14;
const VOID = 16;

/** It adds up sales and voids. False for the void of a sale that it doesn't hold, or of another amount. */
function book(command: Record<string, unknown>, code: string): boolean {
  const [amount, receiptno] = [Number(command['TotalAmount']), asText(command['VoucherNo'])];
  if (command['CommandId'] === SALE) taxSales.add({ by: 'printer', receiptno, amount, code, voided: false });
  if (command['CommandId'] !== VOID) return true;
  const sale = taxSales.find({ code: asText(command['ControlCode']) });
  if (!sale || sale.voided || sale.amount !== amount) return false;
  taxSales.save({ ...sale, voided: true });
  return true;
}

/** Gives the answer. */
function take(command: Record<string, unknown>): { status: number; answer: string } {
  const { id } = fiscalJournal.add({ time: dateTimeText(), command });
  const ControlCode = `CC-${id}`;
  if (!book(command, ControlCode)) return { status: 400, answer: 'There is no such sale.' };
  const Invoice = { DocumentNo: id, ControlCode, QRCode: `https://tax.example/${id}` };
  const Message = `TevinTims_Fiscal${JSON.stringify({ Invoice })}`;
  return { status: 200, answer: JSON.stringify({ AcknowledgmentNo: `ACK-${id}`, Message }) };
}

async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const command = asFields(parsed(await text(request)));
  const fault = takeDeviceFault(FAULTY_PATH);
  if (fault?.kind === 'lose-request') return cut(response);
  const { status, answer } =
    fault?.kind === 'http' ? { status: fault.status ?? 503, answer: 'No paper.' } : take(command);
  if (fault?.kind === 'delay') await setTimeout(fault.ms ?? 3000);
  if (fault?.kind === 'hold') await faultsEnded();
  if (fault?.kind === 'lose-reply') return cut(response);
  response.writeHead(status, { 'access-control-allow-origin': '*' });
  response.end(answer);
}

function createDevice(): Server {
  const server = createServer((request, response) => {
    serve(request, response).catch(console.error);
  });
  return server.on('connection', (socket) => isOn || socket.destroy());
}

async function listen(): Promise<NonNullable<typeof device>> {
  for (const fiscalip of ADDRESSES) {
    const server = createDevice().listen(PORT, fiscalip).unref();
    if (await once(server, 'listening').catch(() => false)) return { server, fiscalip };
  }
  return refuse(`Port ${PORT} is taken.`);
}

/** In the list of a terminal's devices, while it is on. */
export const fiscalEntries = (): Record<string, unknown>[] =>
  device && isOn
    ? [{ devicetype: DEVICE_TYPE, fiscalip: device.fiscalip, fiscalport: String(PORT), url: 'command' }]
    : [];

/** Every terminal has it from its next sign-in on. */
export async function switchOn(): Promise<object> {
  device ??= await listen();
  isOn = true;
  const [entry] = fiscalEntries();
  for (const terminal of terminals.all()) {
    const others = terminal.devicelist.filter(({ devicetype }) => devicetype !== DEVICE_TYPE);
    terminals.save({ ...terminal, devicelist: [...others, entry] });
  }
  return entry;
}

/** The terminals keep it in their lists, and find it dead. */
export function switchOff(): void {
  isOn = false;
  device?.server.closeAllConnections();
}
