import type { BackOffice } from '../e2e/back-office.ts';
import { toDecimals } from '../src/order/engine/amounts.ts';
import type { OrderRecord, PaymentLine } from '../src/order/engine/order-record.ts';
import type { Book, Round } from './books.ts';
import type { CashPaid } from './drawers.ts';
import { isLive, itemsIn, PAID, type StoredFolio } from './ledger.ts';
import type { Shown } from './sheet.ts';
import { Tally } from './tally.ts';

/** What orders have been paid with. How much of each is paid is in the ledger. */
export interface PaidFolio extends StoredFolio {
  guestdata: StoredFolio['guestdata'] &
    Pick<OrderRecord['guestdata'], 'morvel_ref_id' | 'gstin_number' | 'FISCAL' | 'room_no' | 'fname'>;
  paymentdata: (PaymentLine & { shift?: string })[];
  tipdata: { amount: number; void: number }[];
  sums: StoredFolio['sums'] & { baldue: number };
}

/** What is left of a payment in another currency. */
const TOLERANCE = 0.04;

/** Each payment is stored as it was taken: with its tender, its currency and its tip. */
export class Payments implements Book {
  private readonly tally = new Tally();
  private readonly takers = new Map<string, Set<string>>();
  /** By dish: who has had the cash of its order taken anew, for less. The screen doesn't say in which amounts. */
  private readonly corrected = new Map<string, string>();
  /** The numbers of the orders that had been paid elsewhere before, as their waiters were told. */
  private readonly paidTwice = new Set<string>();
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

  async correct(by: string, order: Shown, office: BackOffice): Promise<void> {
    const signs = await signsIn(office);
    const stored = await storedAs(order, office);
    for (const what of stored ? takenOn(stored, signs).filter(isCash) : []) this.takeBack(what);
    for (const dish of Object.keys(order.items)) if (dish !== PAID) this.corrected.set(dish, by);
  }

  tell(message: string): void {
    const [, orders = ''] = /gets money back: (.*)/.exec(message) ?? [];
    for (const [, number] of orders.matchAll(/#([\w-]+)/g)) this.paidTwice.add(number);
  }

  /**
   * The tip of a payment that was taken back stays on its order, and goes when that is voided or merged. Neither is done while
   * one of the orders has a payment.
   */
  async giveUpTips(orders: Shown[], office: BackOffice): Promise<void> {
    const stored = await Promise.all(orders.map((order) => storedAs(order, office)));
    const ended = stored.filter((order) => !!order);
    if (ended.some(({ paymentdata }) => paymentdata.some((line) => !line.void))) return;
    for (const what of ended.flatMap(tipsOn)) this.takeBack(what);
  }

  /** Two who take back the same payment would do it once. */
  isOwn(by: string, what: string): boolean {
    const takers = this.takers.get(what);
    return takers?.size === 1 && takers.has(by);
  }

  /** Whether nobody else has taken money for it. */
  areOwn(by: string, folio: PaidFolio, signs: Signs): boolean {
    const corrector = this.correctorOf(folio);
    return takenOn(folio, signs).every((what) => this.isOwn(by, what) || (corrector === by && isCash(what)));
  }

  async compare({ folios, office }: Round): Promise<string[]> {
    const signs = await signsIn(office);
    const orders = (folios as PaidFolio[]).filter(isLive);
    const stored = orders.flatMap((folio) =>
      takenOn(folio, signs).map((what) => ({ what, isAnew: isCash(what) && !!this.correctorOf(folio) })),
    );
    const [others, named] = [true, false].map((isAnew) =>
      stored.filter((one) => one.isAnew === isAnew).map(({ what }) => what),
    );
    const paidOnce = orders.filter(({ guestdata }) => !this.paidTwice.has(guestdata.display_order_no));
    return [...this.tally.compare(named, others), ...paidOnce.flatMap(cashKept)];
  }

  private correctorOf(folio: PaidFolio): string | undefined {
    return Object.keys(itemsIn(folio))
      .map((dish) => this.corrected.get(dish))
      .find(Boolean);
  }
}

/** What was paid too much in cash goes back, and doesn't stand there for the next dish. */
function cashKept({ guestdata, sums, paymentdata }: PaidFolio): string[] {
  const hasCash = paymentdata.some((line) => !line.void && isCash(`${line.paymentmethod} `));
  return hasCash && sums.baldue < -TOLERANCE
    ? [`#${guestdata.display_order_no} was paid ${-sums.baldue} too much, some of it in cash.`]
    : [];
}

/** Where the back office gives the numbers, an order whose first save got no answer is still without one. */
async function storedAs({ number, items }: Shown, office: BackOffice): Promise<PaidFolio | undefined> {
  const orders = (await office.demo<PaidFolio[]>('table/folio')).filter(isLive);
  return (
    orders.find(({ guestdata }) => guestdata.display_order_no === number) ??
    orders.find((folio) => Object.keys(itemsIn(folio)).some((dish) => dish !== PAID && dish in items))
  );
}

/** What the back office has of it in cash; undefined if that is nothing. */
export async function cashOn(order: Shown, office: BackOffice): Promise<CashPaid | undefined> {
  const stored = await storedAs(order, office);
  const cash = stored ? takenOn(stored, await signsIn(office)).filter(isCash) : [];
  const sums = Map.groupBy(cash, (what) => what.slice(0, SIGNED));
  const sumOf = (all: string[]) => all.reduce((sum, what) => sum + Number(what.slice(SIGNED)), 0);
  return cash.length
    ? { number: stored!.guestdata.display_order_no, sums: [...sums.values()].map(sumOf) }
    : undefined;
}

type Signs = Map<string, string>;

const isCash = (what: string): boolean => what.startsWith('Cash ');
/** "Cash $". */
const SIGNED = 6;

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
  ...tipsOn({ tipdata }),
];

const tipsOn = ({ tipdata }: Pick<PaidFolio, 'tipdata'>): string[] =>
  tipdata.filter((line) => !line.void).map(({ amount }) => paid('Tip', amount));

export const paid = (tender: string, amount: number | string, sign = '$'): string =>
  `${tender} ${sign}${toDecimals(Number(amount), 2)}`;
