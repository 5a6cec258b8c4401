// The demo back office, and the application's development server, which passes requests on to it. Both take the next
// free port when theirs is taken.
// Options go to the back office: `npm start -- --port 9000 --products 10000 --printer Kitchen=192.168.1.50`.
// With `--open`, other devices in the network get in, too.
import { spawn } from 'node:child_process';
import { freePort } from './free-port.js';
import { networkAddresses } from './network-addresses.js';

const port = await freePort(4200);
const options = ['--quiet', '--dev-server', `http://localhost:${port}`, ...process.argv.slice(2)];
const isOpen = options.includes('--open');
const office = spawn(process.execPath, ['back-office/main.ts', ...options], {
  stdio: ['ignore', 'pipe', 'inherit'],
});
/** @type {import('node:child_process').ChildProcess | undefined} */
let application;
let officeAddress = '';
let isStopping = false;

office.stdout.on('data', (output) => {
  process.stdout.write(output);
  officeAddress ||= /http:\/\/\S+/.exec(String(output))?.[0] ?? '';
  if (officeAddress) application ??= startApplication();
});

// The application outlives its back office, as it does in a restaurant.
office.on('exit', (code) => {
  if (!application) process.exit(code ?? 1);
  if (isStopping) return;
  const again = ['npm run back-office --', ...options, '--port', new URL(officeAddress).port].join(' ');
  console.log(`The demo back office has stopped. Start it again with: ${again}`);
});

function startApplication() {
  console.log('Building the application ...');
  const ng = ['node_modules/@angular/cli/bin/ng.js', 'serve', ...(isOpen ? ['--host', '0.0.0.0'] : [])];
  const server = spawn(process.execPath, ng, {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, NO_COLOR: '1', PORT: String(port), BACK_OFFICE: officeAddress },
  });
  // The list of bundles would scroll the demo logins out of sight; errors come on the other stream.
  server.stdout.on('data', (output) => {
    const address = /Local:\s+(\S+)/.exec(String(output))?.[1];
    if (!address) return;
    console.log(`\nOpen ${address} and sign in with one of the logins above.`);
    const others = isOpen ? networkAddresses().map((host) => `http://${host}:${port}`) : [];
    if (others.length) console.log(`On a tablet or phone in the same network: ${others.join(' or ')}`);
  });
  server.on('exit', (code) => {
    process.exitCode = code ?? 0;
    // Its port is its own only once it has been built: another `npm start` may have been quicker.
    if (!isStopping) console.log('The application has stopped. `npm start` begins again, on a free port.');
    stop();
  });
  return server;
}

function stop() {
  isStopping = true;
  application?.kill();
  office.kill();
}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stop);
