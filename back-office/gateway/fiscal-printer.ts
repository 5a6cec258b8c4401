import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { text } from 'node:stream/consumers';
import { dateTimeText } from '../core/clock.ts';
import { refuse } from '../core/refusal.ts';
import { asFields, parsed } from '../core/values.ts';
import { terminals } from '../devices/tables.ts';
import { fiscalJournal } from './tables.ts';

/** Terminals speak without TLS on this port only, so a second back office takes the next loopback address. */
const PORT = 3041;
const ADDRESSES = Array.from({ length: 32 }, (_, index) => `127.0.0.${index + 1}`);
const DEVICE_TYPE = 'FISCALPRINTER';

let device: { server: Server; fiscalip: string } | undefined;

function createDevice(): Server {
  return createServer((request, response) => {
    void text(request).then((body) => {
      const { id } = fiscalJournal.add({ time: dateTimeText(), command: asFields(parsed(body)) });
      const Invoice = { DocumentNo: id, ControlCode: `CC-${id}`, QRCode: `https://tax.example/${id}` };
      const Message = `TevinTims_Fiscal${JSON.stringify({ Invoice })}`;
      response.writeHead(200, { 'access-control-allow-origin': '*' });
      response.end(JSON.stringify({ AcknowledgmentNo: `ACK-${id}`, Message }));
    }, console.error);
  });
}

async function listen(): Promise<NonNullable<typeof device>> {
  for (const fiscalip of ADDRESSES) {
    const server = createDevice().listen(PORT, fiscalip).unref();
    if (await once(server, 'listening').catch(() => false)) return { server, fiscalip };
  }
  return refuse(`Port ${PORT} is taken.`);
}

/** Every terminal has it from its next sign-in on. */
export async function switchOn(): Promise<object> {
  device ??= await listen();
  const entry = {
    devicetype: DEVICE_TYPE,
    fiscalip: device.fiscalip,
    fiscalport: String(PORT),
    url: 'command',
  };
  for (const terminal of terminals.all()) {
    const others = terminal.devicelist.filter(({ devicetype }) => devicetype !== DEVICE_TYPE);
    terminals.save({ ...terminal, devicelist: [...others, entry] });
  }
  return entry;
}

/** The terminals keep it in their lists, and find it dead. */
export function switchOff(): void {
  device?.server.close().closeAllConnections();
  device = undefined;
}
