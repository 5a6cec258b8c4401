import { button, fillLogin, setFirstPage } from '../e2e/steps.ts';
import { median } from './figures.ts';
import { TILE, timeTap } from './first-paint.ts';
import type { Row } from './row.ts';
import { LARGE_MENU, pause, Terminal } from './terminal.ts';

const ROUNDS = 3;
/** Nobody types name, password and code faster. */
const TYPING_MS = 1500;

/** On a device that has never been signed in, from the tap until the menu's tiles are painted. */
async function login({ page, office }: Terminal): Promise<number> {
  await setFirstPage(office, 'waiter', '2');
  await fillLogin(page, 'waiter');
  await pause(TYPING_MS);
  return timeTap(button(page, 'Sign In'), TILE);
}

export default async function logins(): Promise<Row[]> {
  const rows: Row[] = [];
  for (const [menu, officeOptions, limit] of [
    ['the demo menu', [], 1000],
    ['10,000 products', LARGE_MENU, 2000],
  ] as const) {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++) times.push(await Terminal.use([...officeOptions], login));
    rows.push({
      measured: `Login to the tiles, ${menu}`,
      value: median(times),
      unit: 'ms',
      goal: `under ${limit / 1000} s`,
      met: median(times) < limit,
    });
  }
  return rows;
}
