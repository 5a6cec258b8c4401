// Run before `npm start` and `npm test`: makes a fresh clone ready, and does nothing on a ready one.
// Plain JavaScript without dependencies, since it runs on the machine's own Node before `npm ci`.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { findChromium } from './chromium.js';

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
  return succeeds(`apt-get update -qq && DEBIAN_FRONTEND=noninteractive ${install}`, 'inherit');
}

/** @param {string} command */
function run(command) {
  console.log(`> ${command}`);
  const { status } = spawnSync(command, { stdio: 'inherit', shell: true });
  if (status !== 0) process.exit(status ?? 1);
}

/** Installs a folder's packages, unless its lock is the one that they came from. @param {string} folder */
function installPackages(folder, options = '') {
  const stamp = `${folder}/node_modules/.installed`;
  const lock = createHash('sha256')
    .update(readFileSync(`${folder}/package-lock.json`))
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  run(`npm ci --prefix ${folder} --no-fund --no-audit --loglevel=error ${options}`.trim());
  writeFileSync(stamp, lock);
}

installPackages('.');

if (process.argv.includes('--browser')) {
  installPackages('e2e/readers', '--omit=optional --ignore-scripts');
  const missing = Object.entries(TEST_PACKAGES).filter(([probe]) => !succeeds(probe));
  const packages = [
    ...(findChromium() ? [] : ['chromium-headless-shell fonts-liberation']),
    ...missing.map(([, names]) => names),
  ].join(' ');
  if (packages && !installDebianPackages(packages)) {
    console.log(`Not installed: ${packages}. Tests that need them say so and are skipped.`);
    if (!findChromium()) run('npx playwright install chromium');
  }
}
