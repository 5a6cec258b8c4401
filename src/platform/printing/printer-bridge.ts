// A browser has no sockets. The server that `npm start` runs passes bytes on to the printers that it was given.
import { isPageLeft } from '../page-left.ts';
import { settings } from '../settings.ts';

/** Longer than the server waits for a printer. */
const TIMEOUT_MS = 15_000;
/** The printer had answered, but didn't take everything. */
const STOPPED = 504;

export const NOT_REACHED = 'we are unable to connect to the printer with the provided details';

/** The printer has got nothing, so the job may be sent again as if for the first time. */
export class NotReached extends Error {
  constructor(cause?: unknown) {
    super(NOT_REACHED, { cause });
  }
}

export async function post(path: string, body?: Blob): Promise<Response> {
  const reply = await fetch(`${settings.zqHostName ?? ''}/dev/${path}`, {
    method: 'POST',
    body,
    credentials: 'omit',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  }).catch((error: unknown) => {
    const isCutOff = isPageLeft() || navigator.onLine;
    throw isCutOff ? new Error(NOT_REACHED, { cause: error }) : new NotReached(error);
  });
  if (reply.status === STOPPED) throw new Error(NOT_REACHED);
  // Any other web server may answer an unknown address with its start page.
  if (reply.status !== (body ? 204 : 200)) throw new NotReached();
  return reply;
}

export async function bridgedPrinters(): Promise<{ name: string }[]> {
  return (await post('printers')).json() as Promise<{ name: string }[]>;
}

/** `caption` says what a picture shows. It follows the bytes in the request and never reaches the printer. */
export async function sendOverBridge(
  printer: { ip: string } | { name: string },
  bytes: Uint8Array,
  caption = '',
): Promise<void> {
  const query = new URLSearchParams({ ...printer, bytes: String(bytes.length) });
  await post(`tcp?${query}`, new Blob([bytes as BlobPart, caption]));
}
