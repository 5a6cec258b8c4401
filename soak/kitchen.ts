import type { BackOffice } from '../e2e/back-office.ts';
import { type Printed, printedOn } from '../e2e/print-steps.ts';
import { isLive, MARK, markOf, type StoredFolio } from './ledger.ts';

const REPRINT = 'Re-print KOT';

/** All that the kitchen's printer has ever printed; the printer itself keeps only the latest. */
export class Kitchen {
  private readonly tickets = new Map<number, Printed>();

  async readTickets(office: BackOffice): Promise<void> {
    for (const ticket of await printedOn(office, 'Kitchen')) this.tickets.set(ticket.id, ticket);
  }

  /** Each stored dish must have come out once, or be on a ticket that says that it may be there twice. */
  compare(folios: StoredFolio[]): string[] {
    const marks = new Map(folios.map((folio) => [folio.guestdata.display_order_no, markOf(folio)]));
    const counts = new Map<string, { stored: number; printed: number; reprinted: number }>();
    const countOf = (mark: number | undefined, dish: string) => {
      const key = `${dish} of order ${mark}`;
      if (!counts.has(key)) counts.set(key, { stored: 0, printed: 0, reprinted: 0 });
      return counts.get(key)!;
    };
    for (const folio of folios.filter(isLive)) {
      for (const { product_name, quantity, devideBy } of folio.orderdata)
        countOf(markOf(folio), product_name).stored += quantity / (devideBy || 1);
    }
    const latest = new Map<string | undefined, number>();
    for (const { text } of this.tickets.values()) {
      const lines = [...text.matchAll(/^(\d+) ([^\d\n]+)$/gm)].map(([, count, dish]) => ({ count, dish }));
      const table = /^Table .+$/m.exec(text)?.[0];
      const own = lines.find(({ dish }) => dish === MARK)?.count;
      if (own) latest.set(table, Number(own));
      // A device that was killed before it was registered has no numbers yet.
      const mark = own
        ? Number(own)
        : (marks.get(/\n(\S+?)\*?\n/.exec(text)?.[1] ?? '') ?? latest.get(table));
      const kind = text.includes(REPRINT) ? 'reprinted' : 'printed';
      for (const { count, dish } of lines) countOf(mark, dish)[kind] += Number(count);
    }
    return [...counts].flatMap(([what, { stored, printed, reprinted }]) =>
      printed <= stored && printed + reprinted >= stored
        ? []
        : [`${what}: ${stored} stored, ${printed} printed, ${reprinted} printed again.`],
    );
  }
}
