// Every command of package.json starts here: `node scripts/run.js scripts/start.js --port 9000`. It makes the clone
// ready, then runs the file on the project's own Node, which also takes TypeScript. With `--browser`, what tests need
// is installed, too.
// Plain JavaScript without dependencies, since this much runs on the machine's Node, before anything is installed.
import { spawn } from 'node:child_process';
import { helpText } from './help.js';
import { makeReady } from './setup.js';
import { commandLine } from './start-options.js';

const args = process.argv.slice(2);
const forTests = args[0] === '--browser';
if (forTests) args.shift();

// Told at once, also where nothing is installed yet.
if (args[0] === 'scripts/start.js' && args.includes('--help')) {
  console.log(helpText('npm start -- [options]', commandLine.options));
  process.exit();
}

makeReady(forTests);
const child = spawn('node', args, { stdio: 'inherit' });
child.on('exit', (code) => process.exit(code ?? 1));

/** @type {NodeJS.Signals[]} */
const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'];
for (const signal of signals) process.on(signal, () => child.kill(signal));

// Whoever stops npm alone, as editors do, means all of it.
const parent = process.ppid;
setInterval(() => process.ppid !== parent && child.kill(), 1000).unref();
