import type { Printed } from '../back-office/printers/test-printers.ts';
import type { BackOffice } from './back-office.ts';
import { expect } from './expect.ts';

export type { Printed };

/** Food goes to "Kitchen" and drinks to "Bar"; bills, reports and the drawer are on "Receipt". */
export type TestPrinter = 'Kitchen' | 'Bar' | 'Receipt' | 'Labels';

/** All that a test printer has got so far, drawer pulses included. */
export const printedOn = (office: BackOffice, printer: TestPrinter): Promise<Printed[]> =>
  office.demo<Printed[]>(`printed?printer=${printer}`);

/** What its tickets say, a line for each row, whether they came as text or as pictures. */
export async function ticketsOf(office: BackOffice, printer: TestPrinter): Promise<string[]> {
  return (await printedOn(office, printer)).filter(({ cuts }) => cuts > 0).map(({ text }) => text);
}

/** Waits until the printer has printed just so many tickets, each with its words in it; gives their texts. */
export async function expectTickets(
  office: BackOffice,
  printer: TestPrinter,
  ...words: (string | RegExp)[]
): Promise<string[]> {
  const wanted = words.map((one) =>
    typeof one === 'string' ? expect.stringContaining(one) : expect.stringMatching(one),
  );
  await expect.poll(() => ticketsOf(office, printer)).toEqual(wanted);
  return ticketsOf(office, printer);
}

export async function drawerOpenings(office: BackOffice): Promise<number> {
  return (await office.demo<Printed[]>('printed')).filter(({ drawer }) => drawer).length;
}

/** Forgets what has been printed. */
export const tearOff = (office: BackOffice): Promise<unknown> => office.demo('printed', {}, 'DELETE');

export const switchPrinter = (
  office: BackOffice,
  name: TestPrinter,
  state: 'on' | 'off' | 'hang',
): Promise<unknown> => office.demo('printers', { name, state });
