import type { BackOffice } from '../e2e/back-office.ts';
import { type Printed, printedOn } from '../e2e/print-steps.ts';
import type { Book } from './books.ts';

const NUMBER = /^Receipt (\d+)$/m;
/** What is printed without a line has no number of its own yet, and the order's has a "*" behind it. */
const ORDER = /^Order [\w-]+/m;
const COPY = /^COPY$/m;
const VOIDED = /^Voided Receipt$/m;
/** The total, and what it was paid with. */
const PAYMENT = /^Total [^]*?(?=^Thank you)/m;
const AMOUNTS = /^(?!Tendered|Change).* ([\d.]+)$/gm;

/** What a print is about, if it is the receipt of a bill that is paid. The tax office's code may come later. */
function billOf(text: string): string | undefined {
  const payment = PAYMENT.exec(text)?.[0] ?? '';
  const [total, ...paid] = Array.from(payment.matchAll(AMOUNTS), ([, amount]) => Number(amount));
  const isPaid = paid.reduce((sum, amount) => sum + amount, 0) > total - 0.01;
  return isPaid && !VOIDED.test(text) ? `${ORDER.exec(text)![0]}: ${paid.join(' + ')}` : undefined;
}

/** A guest can't hand in a copy: what comes out first for a bill and its payments is none. */
export class Receipts implements Book {
  private readonly prints = new Map<number, Printed>();

  /** As they came out. */
  get all(): string[] {
    return Array.from(this.prints.values(), ({ text }) => text);
  }

  async readOn(office: BackOffice): Promise<void> {
    for (const print of await printedOn(office, 'Receipt')) this.prints.set(print.id, print);
  }

  compare(): string[] {
    const bills = Map.groupBy(this.prints.values(), ({ text }) => billOf(text));
    bills.delete(undefined);
    return [...bills].flatMap(([bill, [first]]) =>
      COPY.test(first.text) ? [`The first print of "${bill}" is a copy.`] : [],
    );
  }

  /** For a day on which each receipt was printed once: what is wrong with their numbers. */
  gaps(count: number): string[] {
    const numbers = [...this.prints.values()].flatMap(({ text }) => Number(NUMBER.exec(text)?.[1]) || []);
    const first = Math.min(...numbers);
    return Array.from({ length: count }, (_, index) => first + index).flatMap((number) => {
      const times = numbers.filter((one) => one === number).length;
      return times === 1 ? [] : [`Receipt ${number} was printed ${times} times.`];
    });
  }
}
