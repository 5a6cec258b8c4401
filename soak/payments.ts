import type { BackOffice } from '../e2e/back-office.ts';
import { toDecimals } from '../src/order/engine/amounts.ts';
import type { OrderRecord, PaymentLine } from '../src/order/engine/order-record.ts';
import type { Book, Round } from './books.ts';
import { isLive, type StoredFolio } from './ledger.ts';
import { Tally } from './tally.ts';

/** What orders have been paid with. How much of each is paid is in the ledger. */
export interface PaidFolio extends StoredFolio {
  guestdata: StoredFolio['guestdata'] &
    Pick<OrderRecord['guestdata'], 'morvel_ref_id' | 'gstin_number' | 'FISCAL'>;
  paymentdata: (PaymentLine & { shift?: string })[];
  tipdata: { amount: number; void: number }[];
}

/** Each payment is stored as it was taken: with its tender, its currency and its tip. */
export class Payments implements Book {
  private readonly tally = new Tally();
  private readonly takers = new Map<string, Set<string>>();
  private parts = 0;

  /** No two part payments or tips are alike, so that each can be told from all others. */
  newPart(): string {
    return ((101 + this.parts++) / 100).toFixed(2);
  }

  /** As `Tally.note`. */
  take(by: string, what: string): () => void {
    this.takers.set(what, (this.takers.get(what) ?? new Set()).add(by));
    return this.tally.note(what);
  }

  takeBack(what: string): void {
    this.tally.undo(what);
  }

  /** Two who take back the same payment would do it once. */
  isOwn(by: string, what: string): boolean {
    const takers = this.takers.get(what);
    return takers?.size === 1 && takers.has(by);
  }

  async compare({ folios, office }: Round): Promise<string[]> {
    const signs = await signsIn(office);
    const stored = (folios as PaidFolio[]).filter(isLive).flatMap((folio) => takenOn(folio, signs));
    return this.tally.compare(stored);
  }
}

type Signs = Map<string, string>;

export async function signsIn(office: BackOffice): Promise<Signs> {
  const currencies = await office.demo<{ currencyunkid: string; sign: string }[]>('table/currency');
  return new Map(currencies.map(({ currencyunkid, sign }) => [currencyunkid, sign]));
}

/** All that counts, as `take` notes it. */
export const takenOn = ({ paymentdata, tipdata }: PaidFolio, signs: Signs): string[] => [
  ...paymentdata
    .filter((line) => !line.void)
    .map(({ paymentmethod, currencyunkid = '', exchangeamount, amount }) =>
      paid(paymentmethod, Number(exchangeamount) || amount, signs.get(currencyunkid)),
    ),
  ...tipdata.filter((line) => !line.void).map(({ amount }) => paid('Tip', amount)),
];

export const paid = (tender: string, amount: number | string, sign = '$'): string =>
  `${tender} ${sign}${toDecimals(Number(amount), 2)}`;
