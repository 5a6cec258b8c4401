import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { isIP } from 'node:net';
import { hostname } from 'node:os';
import { text } from 'node:stream/consumers';
import { setTimeout } from 'node:timers/promises';
import { users } from '../company/tables.ts';
import { leadsToPrinter, serveForPrinter } from '../printers/doors.ts';
import { socketPortsScript } from '../sockets/servers.ts';
import { unwrap } from './call.ts';
import { runControl } from './controls.ts';
import { cut, faultsEnded, takeFault, type Fault } from './faults.ts';
import { Content, fileUnder, publicFile } from './files.ts';
import { replyText } from './json.ts';
import { loginOfToken } from './login.ts';
import { answer, registry, type Request } from './paths.ts';
import { Refusal } from './refusal.ts';
import { logRequest } from './request-log.ts';
import { asFields, asText, parsed, type Fields } from './values.ts';
import { developmentFile, WEB_PLATFORM } from './web-door.ts';

export interface HttpOptions {
  /** A built application to serve at "/". */
  app?: string;
  /** The control paths answer other computers too. */
  open?: boolean;
  quiet?: boolean;
  /** Serves the application as the web build, from `app` or else from this development server. */
  web?: { devServer?: string };
}

/** The image store's addresses of the development, staging and production builds. */
const IMAGE_PREFIX = /^(\/logo)?(\/+local)?\/*/;
const API = '/index.php/';
const LOOPBACK = /^((::ffff:)?127(\.\d+){3}|::1)$/;

export function createBackOffice(options: HttpOptions): Server {
  const server = createServer((request, response) => {
    route(request, response, options).catch((error: unknown) => {
      console.error(`${request.method} ${request.url}:`, error);
      send(response, { status: 'error', statusCode: 500, message: 'The demo back office failed.' }, 500);
    });
  });
  // Longer than browsers keep an idle connection, so that none is closed under a request.
  server.keepAliveTimeout = 600_000;
  return server;
}

async function route(
  request: IncomingMessage,
  response: ServerResponse,
  options: HttpOptions,
): Promise<void> {
  const url = new URL(`http://${request.headers.host ?? 'localhost'}${request.url}`);
  const address = url.pathname;
  response.setHeader('access-control-allow-origin', '*');
  response.setHeader('access-control-expose-headers', 'acid');
  if (request.method === 'OPTIONS') {
    response.setHeader('access-control-allow-methods', 'GET, POST, DELETE');
    response.setHeader(
      'access-control-allow-headers',
      request.headers['access-control-request-headers'] ?? '*',
    );
    response.writeHead(204, { 'access-control-max-age': '7200' }).end();
    return;
  }

  if (leadsToPrinter(address)) return serveForPrinter(request, response, options.open);

  const body = await bodyOf(request);
  if (/^\/demo(\/|$)/.test(address)) {
    if (!isTrusted(request, options.open)) return send(response, 'Only from this computer.', 403);
    return control(response, address.slice('/demo/'.length), {
      ...Object.fromEntries(url.searchParams),
      ...body,
    });
  }

  const outside = outsidePath(address);
  if (outside ?? address.includes(API)) {
    const outer = outside ?? address.slice(address.indexOf(API) + API.length);
    const token = asText(request.headers['acid'] ?? body['acid']).replace(/^Bearer /, '');
    const call = {
      ...unwrap(outer, body),
      ...(outside && { path: outside }),
      body,
      token,
      origin: url.origin,
    };
    if (!options.quiet) console.log(call.path);
    return serve(response, call, outer);
  }

  if (options.web && address.endsWith('/platform.js')) return send(response, WEB_PLATFORM);
  const file =
    (options.app ? fileUnder(options.app, address.replace(/^\/app2\//, '/')) : undefined) ??
    publicFile(address.replace(IMAGE_PREFIX, '/')) ??
    (options.web?.devServer ? await developmentFile(options.web.devServer, url) : undefined);
  if (file) send(response, address.endsWith('/environment.js') ? forThisServer(file, url) : file);
  else if (address === '/') response.writeHead(302, { location: '/demo' }).end();
  else send(response, 'Not found.', 404);
}

/** A page with any other name than localhost would look for its back office over https, at the usual port. */
function forThisServer({ type, bytes }: Content, { hostname }: URL): Content {
  const atThisAddress = hostname === 'localhost' ? '' : "globalThis.ENV = 'development';\n";
  return new Content(type, `${bytes.toString()}\n${atThisAddress}${socketPortsScript()}`);
}

/** The entry outside the API that an address ends in. A ping carries six random characters behind it. */
function outsidePath(address: string): string | undefined {
  const plain = address.replace(/\/torv\/\w*$/, '/torv');
  return [...registry().keys()].find((path) => path.startsWith('/') && plain.endsWith(path));
}

/**
 * Whether a request may use the controls or a socket: from this computer, unless the back office is `open`, and from no
 * page of another site. Such a page may have had its own name pointed at this computer, so the name counts, too.
 */
export function isTrusted({ socket, headers }: IncomingMessage, open = false): boolean {
  const nameIn = (address: string) => URL.parse(address)?.hostname.replace(/[[\]]/g, '') ?? '';
  const host = nameIn(`http://${headers.host ?? 'localhost'}`);
  const page = headers.origin === undefined ? host : nameIn(headers.origin);
  return (
    (open || LOOPBACK.test(socket.remoteAddress ?? '')) &&
    (isIP(host) > 0 || ['localhost', hostname().toLowerCase()].includes(host)) &&
    (page === host || page === 'localhost' || LOOPBACK.test(page))
  );
}

/** JSON whatever the content type says, else an HTML form. */
async function bodyOf(request: IncomingMessage): Promise<Fields> {
  const sent = await text(request);
  return sent.startsWith('{') ? asFields(parsed(sent)) : Object.fromEntries(new URLSearchParams(sent));
}

async function control(response: ServerResponse, address: string, args: Fields): Promise<void> {
  try {
    send(response, await runControl(response.req.method ?? 'GET', address, args));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    send(response, { status: 'error', message: error.message }, 400);
  }
}

async function serve(response: ServerResponse, call: Request, outer: string): Promise<void> {
  const user = users.get(loginOfToken(call.token)?.user ?? asText(call.body['userunkid']));
  const fault = takeFault(call.path, user ? [user.username, user.userunkid] : []);
  const logged = logRequest({
    path: call.path,
    outer,
    args: call.data === call.args ? { ...call.args, data: undefined } : call.data,
    body: { ...call.body, data: undefined },
    user: user?.username ?? '',
    fault: fault?.kind,
  });
  if (fault?.kind === 'delay') await setTimeout(fault.ms ?? 3000);
  if (fault?.kind === 'hold') await faultsEnded();
  if (fault?.kind === 'lose-request') return cut(response);
  logged.answer = replyUnder(fault, call);
  if (fault?.kind === 'lose-reply') return cut(response);
  send(response, logged.answer, fault?.kind === 'http' ? (fault.status ?? 500) : 200);
}

function replyUnder(fault: Fault | undefined, call: Request): unknown {
  if (fault?.kind === 'reply' || fault?.kind === 'http') return fault.reply ?? { status: 'error' };
  if (fault?.kind !== 'twice') return answer(call);
  answer(structuredClone(call));
  return answer(call);
}

function send(response: ServerResponse, reply: unknown, status = 200): void {
  const isFile = reply instanceof Content;
  const content = isFile ? reply : new Content('application/json', replyText(reply));
  const acceptsGzip = response.req.headers['accept-encoding']?.includes('gzip');
  const packed = acceptsGzip ? content.gzipped(isFile ? 6 : 1) : undefined;
  response.writeHead(status, {
    'content-type': content.type,
    'content-length': (packed ?? content.bytes).length,
    'cache-control': content.type.startsWith('image/') ? 'max-age=3600' : 'no-cache',
    ...(content.fileName && { 'content-disposition': `attachment; filename="${content.fileName}"` }),
    ...(packed && { 'content-encoding': 'gzip' }),
  });
  response.end(packed ?? content.bytes);
}
