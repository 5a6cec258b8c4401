// npm run soak: see the README of this folder.
import { execFileSync } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { parseArgs } from 'node:util';
import { BackOffice } from '../e2e/back-office.ts';
import { helpText } from '../scripts/help.js';
import { LONG_MENU } from './menu.ts';
import { rush } from './rush.ts';
import { Soak } from './soak.ts';
import { STAFF } from './staff.ts';

const options = {
  kills: {
    type: 'string',
    default: '100',
    value: 'N',
    about: 'how often a browser is killed; else 100 times',
  },
  terminals: {
    type: 'string',
    default: '2',
    value: 'N',
    about: `how many waiters work, up to ${STAFF.length}; else 2`,
  },
  seed: {
    type: 'string',
    default: String(randomInt(1_000_000)),
    value: 'N',
    about: 'plays an evening again; else a new one',
  },
  sales: {
    type: 'string',
    value: 'N',
    about: 'instead, three tills sell so often by "Quick pay", as fast as they can',
  },
  help: { type: 'boolean', about: 'lists these options, and ends' },
} as const;
const { values } = parseArgs({ options });
if (values.help) {
  console.log(helpText('npm run soak -- [options]', options));
  process.exit();
}
const [kills, terminals, sales] = [values.kills, values.terminals, values.sales ?? 1].map(Number);
const areCounts = [kills, terminals, sales].every((count) => Number.isInteger(count) && count > 0);
if (!areCounts || terminals > STAFF.length) {
  console.error(
    `--kills, --terminals and --sales take a whole number above 0, and --terminals none above ${STAFF.length}.`,
  );
  process.exit(2);
}

if (!process.env['APP_DIR']) execFileSync(process.execPath, ['scripts/build.js'], { stdio: 'inherit' });
const replay = values.sales
  ? `npm run soak -- --sales ${sales}`
  : `npm run soak -- --seed ${values.seed} --kills ${kills} --terminals ${terminals}`;
console.log(`To play it again: ${replay}`);

const started = Date.now();
const office = new BackOffice(LONG_MENU);
const soak = new Soak(office, values.seed, terminals);
await office.start();
try {
  if (values.sales) await rush(office, sales);
  else await soak.run(kills, (done) => console.log(`All agrees after ${done} of ${kills}.`));
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
} finally {
  await office.stop();
}
console.table({ seconds: Math.round((Date.now() - started) / 1000), ...soak.counts });
console.log(process.exitCode ? `FAILED. ${replay}` : 'Nothing lost, doubled or half-written.');
