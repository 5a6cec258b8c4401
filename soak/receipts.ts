import type { BackOffice } from '../e2e/back-office.ts';
import { type Printed, printedOn } from '../e2e/print-steps.ts';
import type { Book } from './books.ts';

const NUMBER = /^Receipt (\d+)$/m;
const COPY = /^COPY$/m;

/** A guest can't hand in a copy: what comes out first for a receipt's number is none. */
export class Receipts implements Book {
  private readonly prints = new Map<number, Printed>();

  async readOn(office: BackOffice): Promise<void> {
    for (const print of await printedOn(office, 'Receipt')) this.prints.set(print.id, print);
  }

  compare(): string[] {
    const receipts = [...this.prints.values()].filter(({ text }) => NUMBER.test(text));
    return [...Map.groupBy(receipts, ({ text }) => NUMBER.exec(text)![1])].flatMap(([number, [first]]) =>
      COPY.test(first.text) ? [`The first print of receipt ${number} is a copy.`] : [],
    );
  }
}
