import { setTimeout } from 'node:timers/promises';
import { panel } from '../../e2e/floor-steps.ts';
import { expect } from '../expect.ts';
import type { Job } from '../job.ts';
import { holds, isLive, type Items, itemsIn, PAID, type StoredFolio, sumOf } from '../ledger.ts';
import type { Waiter } from '../waiter.ts';

/** Between a colleague's save and the end of the line. */
const KEPT_AFTER_MS = 1000;

const ordersAt = async ({ evening }: Waiter, table: string): Promise<Items> =>
  dishesOf(
    (await evening.office.demo<StoredFolio[]>('table/folio?state=running'))
      .filter((folio) => isLive(folio) && folio.guestdata.table_name === table)
      .map(itemsIn),
  );

/** A card doesn't say what is paid. */
const dishesOf = (orders: Items[]): Items => ({ ...sumOf(orders), [PAID]: 0 });

/** What a table has shown, with a colleague's latest dishes, is there without a line; or it is said to be old. */
async function loseLine(waiter: Waiter): Promise<void> {
  const { page, dice, evening } = waiter;
  const table = dice.pick(evening.sharedTables);
  await evening.office.demo('faults', undefined, 'DELETE');
  const shown = dishesOf((await waiter.lookAt(table)).map(({ items }) => items));
  await setTimeout(KEPT_AFTER_MS);
  await waiter.setOnline(false);
  await expect(page.getByRole('button', { name: /^Status/ })).toHaveAccessibleName(/Offline/);

  let isSaidToBeOld = false;
  const seen = async () => void (isSaidToBeOld = await panel(page).getByRole('alert').first().isVisible());
  const kept = dishesOf((await waiter.lookAt(table, seen)).map(({ items }) => items));
  waiter.count('outages after a look');
  if (holds(kept, shown) || isSaidToBeOld) return;
  // The colleague may have been quicker than the end of the line.
  if (holds(await ordersAt(waiter, table), shown))
    throw new Error(`Offline, table ${table} shows ${JSON.stringify(kept)}, not ${JSON.stringify(shown)}.`);
}

export const outages: Job[] = [
  {
    name: 'lose the line',
    at: 'floor',
    weight: 2,
    fits: ({ evening, isWeb }) => evening.online && !isWeb,
    do: loseLine,
  },
];
