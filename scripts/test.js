// Every test: plain TypeScript in Node, components in Chromium, then whole screens against the built application.
// With names after it (`npm test unit e2e`), only those.
import { spawnSync } from 'node:child_process';
import { findChromium } from './chromium.js';

/** @type {Record<string, string>} */
const steps = {
  lint: [
    'eslint .',
    'prettier --check --log-level warn .',
    'node scripts/circles.js',
    'node scripts/texts.js --check',
    'node scripts/icons.js --check',
  ].join(' && '),
  types: 'tsc -p tsconfig.node.json && ngc -p tsconfig.app.json --noEmit',
  node: 'vitest run',
  unit: 'ng test --watch=false',
  e2e: 'node scripts/build.js && playwright test',
};

const chosen = process.argv.slice(2);
const chromium = findChromium();
const env = { ...process.env, ...(chromium && { CHROME_BIN: chromium }) };
for (const [name, command] of Object.entries(steps)) {
  if (chosen.length && !chosen.includes(name)) continue;
  const started = Date.now();
  const { status } = spawnSync(command, { stdio: 'inherit', shell: true, env });
  console.log(
    `${name}: ${status === 0 ? 'passed' : 'FAILED'} in ${((Date.now() - started) / 1000).toFixed(1)} s`,
  );
  if (status !== 0) process.exit(status ?? 1);
}
