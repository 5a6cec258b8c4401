// Every check: lint and types, plain TypeScript in Node, services and components in Chromium, then whole
// stories against the built application. With names after it (`npm test unit e2e`), only those.
import { spawn } from 'node:child_process';
import { findChromium } from './chromium.js';

/**
 * The steps of one stage run side by side; the browser's have the machine to themselves, because they keep time.
 * @type {Record<string, string>[]}
 */
const stages = [
  {
    lint: [
      'eslint .',
      'prettier --check --log-level warn .',
      'node scripts/circles.js',
      'node scripts/texts.js --check',
      'node scripts/icons.js --check',
    ].join(' && '),
    types: 'tsc -p tsconfig.node.json && ngc -p tsconfig.app.json --noEmit',
    node: 'vitest run',
  },
  { unit: 'ng test --watch=false' },
  {
    e2e: [
      'node scripts/build.js',
      'playwright test --grep-invert @timed',
      'playwright test --grep @timed --workers=1',
    ].join(' && '),
  },
];

const chromium = findChromium();
const env = { ...process.env, ...(chromium && { CHROME_BIN: chromium }) };

/** @param {[string, string]} step @returns {Promise<boolean>} whether it passed */
function run([name, command]) {
  const started = Date.now();
  return new Promise((resolve) => {
    spawn(command, { stdio: 'inherit', shell: true, env }).on('close', (status) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      console.log(`${name}: ${status === 0 ? 'passed' : 'FAILED'} in ${seconds} s`);
      resolve(status === 0);
    });
  });
}

const names = stages.flatMap(Object.keys);
const chosen = process.argv.length > 2 ? process.argv.slice(2) : names;
const unknown = chosen.filter((name) => !names.includes(name));
if (unknown.length) {
  console.error(`There is no step "${unknown.join('", "')}". The steps are: ${names.join(', ')}.`);
  process.exit(1);
}

for (const stage of stages) {
  const steps = Object.entries(stage).filter(([name]) => chosen.includes(name));
  const passed = await Promise.all(steps.map(run));
  if (passed.includes(false)) process.exit(1);
}
