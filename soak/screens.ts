import type { Book, Round } from './books.ts';
import { isLive, type Items, itemsIn, PAID } from './ledger.ts';

/** What every terminal shows of the tables must be what the back office has. */
export class Screens implements Book {
  async compare({ folios, waiters }: Round): Promise<string[]> {
    const faults: string[] = [];
    for (const waiter of waiters) {
      for (const table of [...waiter.evening.ownTables, ...waiter.evening.sharedTables]) {
        const stored = folios
          .filter((folio) => folio.state === 'running' && folio.guestdata.table_name === table)
          .filter(isLive)
          .map((folio) => sorted(itemsIn(folio)));
        const shown = (await waiter.lookAt(table)).map(({ items }) => sorted(items));
        if (shown.sort().join() !== stored.sort().join())
          faults.push(
            `${waiter.evening.user.login} sees at table ${table}: ${shown.join()}; stored is ${stored.join()}.`,
          );
      }
    }
    return faults;
  }
}

/** A card doesn't say what is paid. */
const sorted = ({ [PAID]: _, ...dishes }: Items) =>
  JSON.stringify(Object.fromEntries(Object.entries(dishes).sort()));
