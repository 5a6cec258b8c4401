// npm run soak -- [--kills 100] [--seed N] [--terminals 2]: see the README of this folder.
import { execFileSync } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { parseArgs } from 'node:util';
import { BackOffice } from '../e2e/back-office.ts';
import { NO_HISTORY } from '../e2e/order-steps.ts';
import { Soak } from './soak.ts';

const { values } = parseArgs({
  options: {
    kills: { type: 'string', default: '100' },
    seed: { type: 'string', default: String(randomInt(1_000_000)) },
    terminals: { type: 'string', default: '2' },
  },
});
const [kills, terminals] = [Number(values.kills), Number(values.terminals)];
if (![kills, terminals].every((count) => Number.isInteger(count) && count > 0)) {
  console.error('--kills and --terminals take a whole number above 0.');
  process.exit(2);
}

async function runTerminal(index: number): Promise<Soak> {
  const share = Math.ceil((kills - index) / terminals);
  const office = new BackOffice(NO_HISTORY);
  const soak = new Soak(office, `${values.seed}-${index + 1}`);
  await office.start();
  try {
    await office.demo('table/folio', undefined, 'DELETE');
    await soak.run(share, (done) =>
      console.log(`Terminal ${index + 1}: all agrees after ${done} of ${share}.`),
    );
  } catch (error) {
    console.error((error as Error).message);
    process.exitCode = 1;
  } finally {
    await office.stop();
  }
  return soak;
}

if (!process.env['APP_DIR']) execFileSync(process.execPath, ['scripts/build.js'], { stdio: 'inherit' });
const replay = `npm run soak -- --seed ${values.seed} --kills ${kills} --terminals ${terminals}`;
console.log(`Seed ${values.seed}. To play it again: ${replay}`);

const started = Date.now();
const soaks = await Promise.all(Array.from({ length: Math.min(terminals, kills) }, (_, i) => runTerminal(i)));
const totals: Record<string, number> = { seconds: Math.round((Date.now() - started) / 1000) };
for (const [event, count] of soaks.flatMap((soak) => Object.entries(soak.counts))) {
  totals[event] = (totals[event] ?? 0) + count;
}
console.table(totals);
console.log(
  process.exitCode ? `FAILED. ${replay}` : 'Nothing lost, doubled or half-written; it always started.',
);
