// Makes a fresh clone ready, or one with a new lock file, and does nothing on a ready one.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, resolve } from 'node:path';
import { findChromium } from './chromium.js';

const NODE_PACKAGES = 'scripts/node/node_modules';
/** Older ones leave out packages that were built for this system. */
const OWN_NPM = `node ${NODE_PACKAGES}/npm/bin/npm-cli.js`;

/** What tests need besides Chromium: a command that succeeds where it is there, and its Debian packages. */
const TEST_PACKAGES = {
  'command -v WebKitWebDriver': 'webkit2gtk-driver dbus-x11',
  'command -v xvfb-run': 'xvfb xauth',
  'command -v zbarimg': 'zbar-tools',
  'command -v pdftotext': 'poppler-utils',
  '/usr/bin/python3 -c "import openpyxl"': 'python3-openpyxl',
  'command -v redis-server': 'redis-server',
  'command -v ps': 'procps',
};

/** @param {string} command @param {'ignore' | 'inherit'} stdio */
const succeeds = (command, stdio = 'ignore') => spawnSync(command, { stdio, shell: true }).status === 0;

/** Only as root; nobody is asked for a password. @param {string} packages */
function installDebianPackages(packages) {
  if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) return false;
  const install = `apt-get install -y -qq --no-install-recommends ${packages}`;
  console.log(`> ${install}`);
  return succeeds(`DEBIAN_FRONTEND=noninteractive ${install}`, 'inherit');
}

/** @param {string} command */
function run(command) {
  console.log(`> ${command}`);
  const { status } = spawnSync(command, { stdio: 'inherit', shell: true });
  if (status !== 0) process.exit(status ?? 1);
}

/** Installs a folder's packages, unless its lock is the one that they came from. @param {string} folder */
function installPackages(folder, options = '--include=dev --include=optional', npm = OWN_NPM) {
  const stamp = `${folder}/node_modules/.installed`;
  const lock = createHash('sha256')
    .update(readFileSync(`${folder}/package-lock.json`))
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  run(`${npm} ci --prefix ${folder} --no-fund --no-audit --loglevel=error ${options}`);
  writeFileSync(stamp, lock);
}

function installForTests() {
  installPackages('e2e/readers', '--omit=optional --ignore-scripts');
  const missing = Object.entries(TEST_PACKAGES).filter(([probe]) => !succeeds(probe));
  const wanted = missing.map(([, packages]) => packages);
  if (!findChromium()) wanted.push('chromium-headless-shell fonts-liberation');
  if (!wanted.length) return;
  succeeds('apt-get update -qq');
  // Each by itself: where a system lacks one of them, the others are installed all the same.
  const failed = wanted.filter((packages) => !installDebianPackages(packages));
  if (failed.length)
    console.log(`Not installed: ${failed.join(' ')}. Tests that need them say so and are skipped.`);
  if (!findChromium()) run('npx playwright install chromium');
}

/** The full path of the project's own Node, or else of a machine's that would do. */
function findNode() {
  const packaged = readdirSync(NODE_PACKAGES)
    .flatMap((name) => ['node', 'node.exe'].map((file) => resolve(NODE_PACKAGES, name, 'bin', file)))
    .find((file) => existsSync(file));
  if (packaged) return packaged;
  if (process.features.typescript) return process.execPath;
  console.error('npm has no Node for this system that would do. Please install Node 24.15 or newer.');
  process.exit(1);
}

/** From here on, `node` is the project's own, here and in whatever this process starts. @param {boolean} forTests */
export function makeReady(forTests) {
  installPackages('scripts/node', '--include=optional', 'npm');
  process.env['PATH'] = [dirname(findNode()), process.env['PATH']].join(delimiter);
  installPackages('.');
  if (forTests) installForTests();
}
