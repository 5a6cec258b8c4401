// The demo back office, and the application's development server, which passes requests on to it.
// Options go to the back office: `npm start -- --keep --products 10000 --printer Kitchen=192.168.1.50`.
import { spawn } from 'node:child_process';

const options = ['--quiet', '--dev-server', 'http://localhost:4200', ...process.argv.slice(2)];
const office = spawn(process.execPath, ['back-office/main.ts', ...options], {
  stdio: 'inherit',
});
const application = spawn(process.execPath, ['node_modules/@angular/cli/bin/ng.js', 'serve'], {
  stdio: ['ignore', 'pipe', 'inherit'],
  env: { ...process.env, NO_COLOR: '1' },
});

// The list of bundles would scroll the demo logins out of sight; errors come on the other stream.
console.log('Building the application ...');
application.stdout.on('data', (output) => {
  const address = /Local:\s+(\S+)/.exec(String(output))?.[1];
  if (address) console.log(`\nOpen ${address} and sign in with one of the logins above.`);
});

// The application outlives its back office, as it does in a restaurant.
office.on('exit', () => {
  if (!application.killed)
    console.log('The demo back office has stopped. `npm run back-office` starts it again.');
});

function stop() {
  application.kill();
  office.kill();
}
application.on('exit', (code) => {
  process.exitCode = code ?? 0;
  stop();
});
process.on('SIGINT', stop).on('SIGTERM', stop);
