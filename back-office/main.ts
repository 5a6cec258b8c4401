/*
 * Starts the demo back office from the command line, or only prints help or the list of paths.
 * `start` opens the data first, then the HTTP server, and then what needs its real address: socket
 * servers, the optional web door and the printers. Errors on the way end up in the one `catch` at
 * the bottom, which prints them and ends the process.
 */
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import { parseArgs } from 'node:util';
import { freePort } from '../scripts/free-port.js';
import { helpText } from '../scripts/help.js';
import { networkAddresses } from '../scripts/network-addresses.js';
import { commandLine } from '../scripts/start-options.js';
import { prepareMenus } from './catalog/menu.ts';
import { demoLogins } from './company/demo-logins.ts';
import { loadDomains, openData } from './core/domains.ts';
import { line } from './core/faults.ts';
import { createBackOffice, isTrusted } from './core/http.ts';
import { registry } from './core/paths.ts';
import { Refusal } from './core/refusal.ts';
import { openWebDoor, webOrigin } from './core/web-door.ts';
import { startPrinting } from './printers/doors.ts';
import { startSocketServers } from './sockets/servers.ts';

type Options = ReturnType<typeof parseArgs<typeof commandLine>>['values'];

/**
 * Prints one line per path, sorted: the path, the word for success, then notes. Falsy notes drop
 * out, so an entry with just `open` and `once` reads "open, once".
 */
function printPaths(): void {
  for (const [path, entry] of [...registry()].sort(([a], [b]) => a.localeCompare(b))) {
    const right =
      typeof entry.right === 'function' ? 'right varies' : entry.right && `right ${String(entry.right)}`;
    const notes = [
      entry.open && 'open',
      entry.once && 'once',
      right,
      entry.approval && `or ${entry.approval}`,
    ];
    const word = entry.bare ? '(bare)' : (entry.ok ?? 'success');
    console.log(`${path.padEnd(52)}${word.padEnd(9)}${notes.filter(Boolean).join(', ')}`.trimEnd());
  }
}

/**
 * Makes the folder too, because SQLite does not create a missing one.
 */
function keptFile(named: string | undefined): string {
  const file = named ?? join(import.meta.dirname, 'data/demo.sqlite');
  mkdirSync(dirname(file), { recursive: true });
  return file;
}

async function start(options: Options, fileName?: string): Promise<void> {
  // `Number(undefined)` is NaN, so a missing option is passed on as undefined.
  const history = options.history === undefined ? undefined : Number(options.history);
  const seed = {
    seed: options.seed,
    products: Number(options.products),
    history,
    guestOrders: options['guest-orders'],
  };
  openData(seed, options.keep ? keptFile(fileName) : undefined);
  const web = { devServer: options['dev-server'] };
  // Tests and scripts want the port that they name; under `npm start` any will do.
  const wanted = web.devServer ? await freePort(Number(options.port)) : Number(options.port);
  const server = createBackOffice(options);
  // `once` rejects if the server emits an error, which brings a taken port to the `catch` below.
  // Without `host`, `open` listens on all interfaces, and otherwise only this machine can connect.
  await once(server.listen(wanted, options.host ?? (options.open ? undefined : '127.0.0.1')), 'listening');
  // The check runs per request, so a later change of `line.isCut` takes effect.
  await startSocketServers(
    server.address() as AddressInfo,
    (request) => !line.isCut && isTrusted(request, options.open),
  );
  const { address, port } = server.address() as AddressInfo;
  if (options.app ?? web.devServer) await openWebDoor(createBackOffice({ ...options, web }), address);
  const hosts = ['localhost', '127.0.0.1', ...(options.open ? networkAddresses() : [])];
  const served = [`http://localhost:${port}`, web.devServer, webOrigin('http://localhost')];
  // Repeats each page address under each host name, so two hosts and three pages give six entries.
  const pages = hosts.flatMap((name) => served.map((page) => page?.replace('localhost', name)));
  await startPrinting(port, options.printer, [...pages, ...(options.origin ?? [])]);
  const url = `http://${options.host ?? 'localhost'}:${port}`;
  console.log(`Demo back office at ${url} (faults and controls under /demo)\n${demoLogins(options.seed)}`);
  // Runs after the address has been printed, so the menus do not delay it.
  setImmediate(prepareMenus);
}

try {
  const { values: options, positionals } = parseArgs(commandLine);
  if (options.help) {
    console.log(helpText('npm start -- [options]', commandLine.options));
    process.exit();
  }
  await loadDomains();
  if (options.paths) printPaths();
  else await start(options, positionals[0]);
} catch (error) {
  const { code = '', message, port } = error as NodeJS.ErrnoException & { port?: number };
  // Errors with a code, such as an unknown option from `parseArgs`, and refusals need just their
  // message; others are printed whole, with their stack.
  const isMistyped = code || error instanceof Refusal;
  if (code === 'EADDRINUSE') console.error(`Port ${port} is taken: is another demo back office running?`);
  else console.error(isMistyped ? message : error);
  // Some servers may stand already.
  process.exit(1);
}
