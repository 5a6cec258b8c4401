// Every check: lint and types, plain TypeScript in Node, services and components in Chromium, then whole
// stories against the built application. With names after it (`npm test unit e2e`), only those steps; with
// paths (`npm test src/print e2e/printing.e2e.ts`), only the tests under them, or what the named steps check there.
import { spawn } from 'node:child_process';
import { existsSync, globSync, mkdirSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { findChromium } from './chromium.js';

const STEPS = ['lint', 'types', 'node', 'unit', 'e2e'];
const args = process.argv.slice(2);
const paths = args.filter((arg) => !STEPS.includes(arg));
const named = args.filter((arg) => STEPS.includes(arg));
const chosen = named.length ? named : paths.length ? ['node', 'unit', 'e2e'] : [...STEPS];

const unknown = paths.filter((path) => !existsSync(path));
if (unknown.length) {
  console.error(`There is no step or path "${unknown.join('", "')}". The steps are: ${STEPS.join(', ')}.`);
  process.exit(1);
}

/**
 * A step's command for the whole project, or else for the chosen paths' files with that ending, if there are any.
 * @param {string} ending @param {(files: string[]) => string} command
 */
function onFiles(ending, command) {
  const files = paths
    .flatMap((path) => (statSync(path).isDirectory() ? globSync(`${path}/**/*${ending}`) : [path]))
    .filter((file) => file.endsWith(ending));
  return paths.length && !files.length ? '' : command(files);
}

/** Where this run builds and leaves its screenshots: runs on paths may go on side by side. */
let output = 'dist';
if (paths.length) {
  mkdirSync('dist', { recursive: true });
  output = mkdtempSync('dist/run-');
}

const linted = paths.join(' ') || '.';

/**
 * The steps of one stage run side by side; the browser's have the machine to themselves, because they keep time.
 * @type {Record<string, () => string>[]}
 */
const stages = [
  {
    lint: () =>
      [
        `eslint --concurrency 3 --no-error-on-unmatched-pattern ${linted}`,
        `prettier --check --ignore-unknown --log-level warn ${linted}`,
        'node scripts/circles.js',
        'node scripts/texts.js --check',
        'node scripts/icons.js --check',
      ].join(' && '),
    types: () => 'tsc -p tsconfig.node.json && ngc -p tsconfig.app.json --noEmit',
    node: () => onFiles('.test.ts', (files) => `vitest run ${files.join(' ')}`),
    build: () => onFiles('.e2e.ts', () => `node scripts/build.js ${output}/app`),
  },
  {
    unit: () => onFiles('.spec.ts', (files) => ['ng test --watch=false', ...files].join(' --include ')),
  },
  { e2e: () => onFiles('.e2e.ts', (files) => `playwright test --output ${output}/e2e ${files.join(' ')}`) },
];

// The stories' build is made early, while a slow step leaves most processors idle. `APP_DIR` names one that is there.
if (chosen.includes('e2e') && !process.env['APP_DIR']) {
  process.env['APP_DIR'] = `${output}/app/browser`;
  chosen.push('build');
}

const chromium = findChromium();
if (chromium) process.env['CHROME_BIN'] = chromium;

/** @param {[string, () => string]} step @returns {Promise<boolean>} whether it passed */
async function run([name, commandOf]) {
  const command = commandOf();
  if (!command) return true;
  const started = Date.now();
  return new Promise((resolve) => {
    spawn(command, { stdio: 'inherit', shell: true }).on('close', (status) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      console.log(`${name}: ${status === 0 ? 'passed' : 'FAILED'} in ${seconds} s`);
      resolve(status === 0);
    });
  });
}

for (const stage of stages) {
  const steps = Object.entries(stage).filter(([name]) => chosen.includes(name));
  const passed = await Promise.all(steps.map(run));
  if (passed.includes(false)) process.exit(1);
}
if (output !== 'dist') rmSync(output, { recursive: true });
