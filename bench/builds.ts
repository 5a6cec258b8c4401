import { execFileSync } from 'node:child_process';

const run = (...command: string[]) =>
  execFileSync(process.execPath, command, { stdio: ['ignore', 'ignore', 'inherit'] });

/** The folder of the production build: the setting APP_DIR, or else a new build. */
export function application(): string {
  return (process.env['APP_DIR'] ??= buildApplication());
}

/** The folder of the empty frame: the setting FRAME_DIR, or else a new build. */
export function emptyFrame(): string {
  return (process.env['FRAME_DIR'] ??= buildFrame());
}

function buildApplication(): string {
  console.error('Building the application ...');
  run('scripts/build.js', 'dist/bench/app');
  return 'dist/bench/app/browser';
}

function buildFrame(): string {
  console.error('Building the empty frame ...');
  const sources = ['--browser=bench/frame/main.ts', '--ts-config=bench/frame/tsconfig.json'];
  run('scripts/build.js', 'dist/bench/frame', ...sources);
  return 'dist/bench/frame/browser';
}
