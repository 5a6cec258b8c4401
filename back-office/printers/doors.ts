// The ways from a web page to a printer: the bridge, the print service and the ePOS address.
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { encodeDrawerPulse, encodeRaster, encodeText } from '../../src/platform/printing/esc-pos.ts';
import { showOnDisplay } from '../devices/displays.ts';
import { linesOfMarkup } from './paper.ts';
import { listenNear, type Printer, printers, sendTo, startPrinters } from './test-printers.ts';

const USUAL_PORT = 8990;
const PRINT_SERVICE_PORT = 8006;
const EPOS = '/cgi-bin/epos/service.cgi';
const LARGEST_BODY = 4 * 1024 * 1024;
const LOOPBACK = /^((::ffff:)?127(\.\d+){3}|::1)$/;

/** A fixed list: comparing `Origin` with `Host` would let in any name that points at this computer. */
const ownPages = new Set<string>();
export const printService = { port: 0 };

/** `real` are printers, each "Name=ADDRESS"; `pages` are the addresses at which the application is served. */
export async function startPrinting(
  port: number,
  real: string[] = [],
  pages: (string | undefined)[] = [],
): Promise<void> {
  for (const page of pages) if (page) ownPages.add(page);
  const isUsual = port === USUAL_PORT;
  await startPrinters(real, isUsual);
  const service = createServer((request, response) => {
    response.setHeader('access-control-allow-origin', '*');
    answer(request, response, serviceJob).catch(() => response.destroy());
  });
  printService.port = (await listenNear(service, '127.0.0.1', isUsual ? PRINT_SERVICE_PORT : 0)).port;
}

export const leadsToPrinter = (address: string): boolean => address.startsWith('/dev/') || address === EPOS;

/** `open`: also for other computers. */
export function serveForPrinter(
  request: IncomingMessage,
  response: ServerResponse,
  open = false,
): Promise<void> {
  const work = (url: URL, body: Buffer): Answer | Promise<Answer> => {
    if (url.pathname === '/dev/printers')
      return [200, JSON.stringify([...new Set(printers.map(({ name }) => name))].map((name) => ({ name })))];
    if (url.pathname === '/dev/display') return [showOnDisplay(body.toString()) ? 204 : 502];
    if (url.pathname === '/dev/tcp') return bridge(url.searchParams, body);
    return url.pathname === EPOS ? epos(body) : [403];
  };
  return answer(request, response, work, open);
}

type Answer = [status: number, body?: string];

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  work: (url: URL, body: Buffer) => Answer | Promise<Answer>,
  open = false,
): Promise<void> {
  const { method, socket, headers } = request;
  const isNear = open || LOOPBACK.test(socket.remoteAddress ?? '');
  const isOwn = method === 'POST' && isNear && ownPages.has(headers.origin ?? '');
  const fits = Number(headers['content-length'] ?? Infinity) <= LARGEST_BODY;
  const [status, body] =
    isOwn && fits
      ? await work(
          new URL(`http://${headers.host}${request.url}`),
          Buffer.concat((await request.toArray()) as Buffer[]),
        )
      : [403];
  response.writeHead(status).end(body);
}

const named = (name: string | null) => printers.find((printer) => printer.name === name);

const STATUS = { sent: 204, 'not reached': 502, stopped: 504 };

async function pass(printer: Printer | undefined, bytes: Uint8Array, caption?: string): Promise<number> {
  if (!printer) return 403;
  return STATUS[await sendTo(printer, bytes, caption)];
}

/** The first `bytes` of the body are the printer's; the rest says what its picture shows. */
async function bridge(query: URLSearchParams, body: Buffer): Promise<Answer> {
  const printer = printers.find(({ ip }) => ip === query.get('ip')) ?? named(query.get('name'));
  const length = Number(query.get('bytes') ?? body.length);
  return [await pass(printer, body.subarray(0, length), body.subarray(length).toString())];
}

/** It has no browser to draw a page with, so it prints the page's words. */
async function serviceJob({ pathname }: URL, body: Buffer): Promise<Answer> {
  const [name, ...rest] = body.toString().split('|');
  const content = rest.join('|');
  const bytes =
    pathname === '/opencashdrawer' ? encodeDrawerPulse(content) : encodeText([linesOfMarkup(content)]);
  const status = await pass(named(name), bytes);
  return [status === 204 ? 200 : status];
}

const EPOS_PICTURE = /<image width="(\d+)" height="(\d+)"[^>]*>([^<]*)<\/image>/;

/** The first test printer also speaks ePOS, at the back office's own address. */
async function epos(body: Buffer): Promise<Answer> {
  const content = body.toString();
  const [, width, height, dots] = EPOS_PICTURE.exec(content) ?? [];
  const bytes = dots
    ? encodeRaster({ width: Number(width), height: Number(height), dots: Buffer.from(dots, 'base64') })
    : encodeText([linesOfMarkup(content)]);
  const status = await pass(
    printers.find(({ state }) => state),
    bytes,
  );
  return [200, `<response success="${status === 204}" code="${status === 204 ? '' : 'EX_TIMEOUT'}"/>`];
}
