import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import { parseArgs } from 'node:util';
import { prepareMenus } from './catalog/menu.ts';
import { demoLogins } from './company/demo-logins.ts';
import { loadDomains, openData } from './core/domains.ts';
import { createBackOffice, isLocal } from './core/http.ts';
import { registry } from './core/paths.ts';
import { openWebDoor } from './core/web-door.ts';
import { startPrinting } from './printers/doors.ts';
import { startSocketServers } from './sockets/servers.ts';

const { values: options, positionals } = parseArgs({
  allowPositionals: true,
  allowNegative: true,
  options: {
    port: { type: 'string', default: '8990' },
    host: { type: 'string' },
    app: { type: 'string' },
    'dev-server': { type: 'string' },
    seed: { type: 'string', default: 'demo' },
    keep: { type: 'boolean' },
    products: { type: 'string', default: '0' },
    history: { type: 'string' },
    'guest-orders': { type: 'boolean', default: true },
    printer: { type: 'string', multiple: true },
    origin: { type: 'string', multiple: true },
    open: { type: 'boolean' },
    quiet: { type: 'boolean' },
    paths: { type: 'boolean' },
  },
});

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

function keptFile(): string {
  const file = positionals[0] ?? join(import.meta.dirname, 'data/demo.sqlite');
  mkdirSync(dirname(file), { recursive: true });
  return file;
}

async function start(): Promise<void> {
  const history = options.history === undefined ? undefined : Number(options.history);
  const seed = {
    seed: options.seed,
    products: Number(options.products),
    history,
    guestOrders: options['guest-orders'],
  };
  openData(seed, options.keep ? keptFile() : undefined);
  const server = createBackOffice(options);
  await once(
    server.listen(Number(options.port), options.host ?? (options.open ? undefined : '127.0.0.1')),
    'listening',
  );
  await startSocketServers(server.address() as AddressInfo, (request) => !!options.open || isLocal(request));
  const { address, port } = server.address() as AddressInfo;
  const web = { devServer: options['dev-server'] };
  if (options.app ?? web.devServer) await openWebDoor(createBackOffice({ ...options, web }), address);
  await startPrinting(port, options);
  const url = `http://${options.host ?? 'localhost'}:${port}`;
  console.log(`Demo back office at ${url} (faults and controls under /demo)\n${demoLogins(options.seed)}`);
  setImmediate(prepareMenus);
}

try {
  await loadDomains();
  if (options.paths) printPaths();
  else await start();
} catch (error) {
  const portTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
  console.error(portTaken ? `Port ${options.port} is taken: is another demo back office running?` : error);
  process.exitCode = 1;
}
