import type { BackOffice } from '../e2e/back-office.ts';
import type { Folio } from '../e2e/order-steps.ts';
import { type Printed, printedOn } from '../e2e/print-steps.ts';
import { readDate } from '../src/core/dates/date-forms.ts';
import type { Book, Round } from './books.ts';
import { isLive, liveLines, type StoredFolio } from './ledger.ts';
import { now } from './terminal.ts';

const HOUR_MS = 60 * 60_000;
const DAY_MS = 24 * HOUR_MS;
const REPRINT = 'Re-print KOT';
/** Tells where dishes have gone that were ordered before. */
const MOVED = /moved from/;
/** A row, which may have the word that it is off beneath it. */
const ROW = /^(\d+)(?:\/(\d+))? (.+ No\. \d+)$(\nVOID)?/gm;

/** How many of a dish. Tickets that are marked as reprints may say what others have said. */
interface Heard {
  made: number;
  perhapsMade: number;
  off: number;
  perhapsOff: number;
}

type Line = StoredFolio['orderdata'][number];

const orderedAt = ({ modified_time, order_time }: Line) => modified_time || order_time;
const nameOf = (line: Line) => `${line.product_name} ${orderedAt(line)}`;

const SILENCE: Heard = { made: 0, perhapsMade: 0, off: 0, perhapsOff: 0 };

/** All that the kitchen's printer has ever printed; the printer itself keeps only the latest. */
export class Kitchen implements Book {
  private readonly tickets = new Map<number, Printed>();
  /** When paid dishes were last seen as they are. */
  private readonly paid = new Map<string, number>();

  get all(): string[] {
    return [...this.tickets.values()].map(({ id, text }) => `--- ${id}\n${text}`);
  }

  async readOn(office: BackOffice): Promise<void> {
    for (const ticket of await printedOn(office, 'Kitchen')) this.tickets.set(ticket.id, ticket);
  }

  /** What has come out and was not taken back is what stands on the orders and doesn't wait. */
  async compare({ folios, office, waiters }: Round): Promise<string[]> {
    for (const waiter of waiters) await waiter.printMissing();
    const waiting = await office.demo<{ foliounkid: string }[]>('table/market_order?status=Placed');
    const isAccepted = (folio: Folio) => waiting.every(({ foliounkid }) => foliounkid !== folio.foliounkid);
    const heard = new Map<string, Heard>();
    for (const { text } of this.tickets.values()) {
      if (MOVED.test(text)) continue;
      const isReprint = text.includes(REPRINT);
      for (const [, count, divisor = 1, dish, isOff] of text.matchAll(ROW)) {
        const sums = heard.get(dish) ?? { ...SILENCE };
        const [sure, perhaps] = isOff ? (['off', 'perhapsOff'] as const) : (['made', 'perhapsMade'] as const);
        sums[isReprint ? perhaps : sure] += Number(count) / Number(divisor);
        heard.set(dish, sums);
      }
    }
    const wanted = new Map([...heard.keys()].map((dish) => [dish, 0]));
    for (const line of folios.filter(isLive).filter(isAccepted).flatMap(liveLines)) {
      const dish = line.product_name;
      const due = line.hold || line.holdcourse ? 0 : line.quantity / (line.devideBy || 1);
      wanted.set(dish, (wanted.get(dish) ?? 0) + due);
    }
    const unheard = new Map<string, number>();
    for (const folio of folios)
      for (const line of folio.orderdata.filter(
        (one) => (one.void || !isLive(folio)) && this.isLongMade(one, folio),
      )) {
        const count = line.quantity / (line.devideBy || 1);
        unheard.set(line.product_name, (unheard.get(line.product_name) ?? 0) + count);
      }
    for (const line of folios.filter(({ state }) => state === 'settled').flatMap(liveLines))
      this.paid.set(nameOf(line), now());
    return [...wanted].flatMap(([dish, count]) => {
      const { made, perhapsMade, off, perhapsOff } = heard.get(dish) ?? SILENCE;
      const most = count + (unheard.get(dish) ?? 0);
      const isRight = made - off - perhapsOff <= most + 0.01 && made + perhapsMade - off >= count - 0.01;
      return isRight ? [] : [`${dish}: ${count} to be made, ${JSON.stringify(heard.get(dish))} on tickets.`];
    });
  }

  /**
   * Within an hour, a dish is made: of its void, nobody has to hear any more. Only the time of day is the device's, so that one
   * of yesterday's may look new again by now, but not when it was voided, or was paid before the night.
   */
  private isLongMade(line: Line, { voided }: StoredFolio): boolean {
    const ordered = readDate(orderedAt(line)).getTime();
    const isLong = (time: number) => (time - ordered + DAY_MS) % DAY_MS > HOUR_MS;
    if (isLong(now())) return true;
    if (!voided) return false;
    const time = readDate(voided.time).getTime();
    return isLong(time) || time - (this.paid.get(nameOf(line)) ?? time) > HOUR_MS;
  }
}
