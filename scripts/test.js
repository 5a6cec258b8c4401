// Every check: lint and types, plain TypeScript in Node, services and components in Chromium, then whole
// stories against the built application. With names after it (`npm test unit e2e`), only those steps; with
// paths (`npm test src/print e2e/printing.e2e.ts`), only the tests under them, or what the named steps check there.
// A source file stands for the tests that import it. `npm test watch PATH` runs them again after each save.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, globSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { basename } from 'node:path';
import { findChromium } from './chromium.js';

const STEPS = ['lint', 'types', 'node', 'unit', 'e2e'];
const SOURCE = /(?<!\.(test|spec|e2e))\.[tj]s$/;
const isWatching = process.argv[2] === 'watch';
const args = process.argv.slice(isWatching ? 3 : 2);
const paths = args.filter((arg) => !STEPS.includes(arg));
const named = args.filter((arg) => STEPS.includes(arg));

/** @param {string} message @returns {never} */
function refuse(message) {
  console.error(message);
  process.exit(1);
}

const unknown = paths.filter((path) => !existsSync(path));
if (unknown.length)
  refuse(`There is no step or path "${unknown.join('", "')}". The steps are: ${STEPS.join(', ')}.`);
if (isWatching && !paths.length) refuse('Name the paths to watch: `npm test watch src/print`.');

const sources = paths.filter((path) => SOURCE.test(path));

/** @param {string} file */
const importsSource = (file) => {
  const content = readFileSync(file, 'utf8');
  return sources.some((source) => content.includes(`/${basename(source)}'`));
};

/** The chosen paths' files with this ending. @param {string} ending */
const chosenFiles = (ending) =>
  paths
    .flatMap((path) => (statSync(path).isDirectory() ? globSync(`${path}/**/*${ending}`) : [path]))
    .filter((file) => file.endsWith(ending));

/** @type {Record<string, string[]>} */
const tests = {
  node: [...chosenFiles('.test.ts'), ...sources],
  unit: [
    ...chosenFiles('.spec.ts'),
    ...(sources.length ? globSync('src/**/*.spec.ts').filter(importsSource) : []),
  ],
  e2e: isWatching ? [] : chosenFiles('.e2e.ts'),
};
const wanted = named.length ? named : paths.length ? Object.keys(tests) : STEPS;
const chosen = wanted.filter((step) => !paths.length || !tests[step] || tests[step].length);
if (!chosen.length) refuse(`There are no tests under ${paths.join(', ')}.`);

/** Runs on paths may go on side by side, so each leaves its screenshots in a folder of its own. */
let output = 'dist';
if (paths.length) {
  mkdirSync('dist', { recursive: true });
  output = mkdtempSync('dist/run-');
}

/** Named after all that the build is made of: while only a story changes, the one that is there will do. */
function buildFolder() {
  const content = createHash('sha256');
  const parts = globSync(['{src,web,scripts}/**/*.*', '*.json'], {
    exclude: ['**/node_modules', '**/*.{test,spec}.ts'],
  });
  for (const file of parts.sort()) if (statSync(file).isFile()) content.update(readFileSync(file));
  return `dist/build-${content.digest('hex').slice(0, 12)}`;
}
const build = paths.length ? buildFolder() : 'dist/app';
const yesterday = Date.now() - 24 * 3600_000;
for (const old of globSync('dist/{build,run}-*'))
  if (statSync(old).mtimeMs < yesterday) rmSync(old, { recursive: true });

const linted = paths.join(' ') || '.';

/**
 * The steps of one stage run side by side; the browser's have the machine to themselves, because they keep time.
 * @type {Record<string, string>[]}
 */
const stages = [
  {
    lint: [
      `eslint --concurrency 3 --no-error-on-unmatched-pattern ${linted}`,
      `prettier --check --ignore-unknown --log-level warn ${linted}`,
      'node scripts/circles.js',
      'node scripts/texts.js --check',
      'node scripts/icons.js --check',
    ].join(' && '),
    types: 'tsc -p tsconfig.node.json && ngc -p tsconfig.app.json --noEmit',
    node: [
      `vitest ${sources.length ? 'related' : ''} --watch=${isWatching} --passWithNoTests=${!!tests.unit.length}`,
      ...tests.node,
    ].join(' '),
    build: `node scripts/build.js ${build}`,
  },
  { unit: [`ng test --watch=${isWatching}`, ...tests.unit].join(' --include ') },
  { e2e: ['playwright test --output', `${output}/e2e`, ...tests.e2e].join(' ') },
];

// The stories' build is made early, while a slow step leaves most processors idle. `APP_DIR` names one that is there.
if (chosen.includes('e2e') && !process.env['APP_DIR']) {
  process.env['APP_DIR'] = `${build}/browser`;
  if (!paths.length || !existsSync(build)) chosen.push('build');
}

/** Away from UTC, where a date that slips by a day shows, and from midnight, when a story's "today" would end. */
function quietZone() {
  const [timeZone, beyond] = ['America/Los_Angeles', 'Asia/Tokyo'];
  const hour = Number(new Date().toLocaleString('en', { timeZone, hour: 'numeric', hourCycle: 'h23' }));
  return hour < 21 ? timeZone : beyond;
}
// Whatever the machine's own zone is: there it may be midnight.
process.env['TZ'] = quietZone();
const chromium = findChromium();
if (chromium) process.env['CHROME_BIN'] = chromium;

/** @param {[string, string]} step @returns {Promise<boolean>} whether it passed */
async function run([name, command]) {
  const started = Date.now();
  return new Promise((resolve) => {
    spawn(command, { stdio: 'inherit', shell: true }).on('close', (status) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      console.log(`${name}: ${status === 0 ? 'passed' : 'FAILED'} in ${seconds} s`);
      resolve(status === 0);
    });
  });
}

for (const stage of isWatching ? [Object.assign({}, ...stages)] : stages) {
  const steps = Object.entries(stage).filter(([name]) => chosen.includes(name));
  const passed = await Promise.all(steps.map(run));
  if (passed.includes(false)) process.exit(1);
}
if (output !== 'dist') rmSync(output, { recursive: true });
