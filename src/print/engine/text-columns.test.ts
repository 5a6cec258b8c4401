/*
 * Holds the text printer to its promise that nothing is cut, first with random bills on paper of
 * 20 to 64 characters, then with one layout whose lines are worked out by hand. Both go from
 * template sections through the renderer to an array of lines.
 */
import fc from 'fast-check';
import { seedOf, UNTIMED } from '../../order/engine/testing/random-order.fixture.ts';
import { row } from './layouts.ts';
import { lineOf, printedOrder, render } from './printing.fixture.ts';
import { randomBills } from './random-paper.fixture.ts';

const PAPERS = Number(process.env['RANDOM_ORDERS'] ?? 5000);

it('a text printer prints every word and amount whole, on any paper and by any template', UNTIMED, () => {
  const isWhole = fc.property(randomBills, fc.integer({ min: 20, max: 64 }), ({ given, print }, maxChar) => {
    const lines = print({ printStyle: 'TEXT', maxChar }) as string[];
    // The added blanks let a word at either edge of the line match, while "Tea" is not found
    // inside "Teapot".
    const printed = lines.map((line) => ` ${line} `);
    for (const one of given) {
      // Only what is longer than the paper goes on below.
      const isThere =
        one.length > maxChar
          ? lines.join('').includes(one)
          : printed.some((line) => line.includes(` ${one} `));
      expect(isThere, `${one} in\n${lines.join('\n')}`).toBe(true);
    }
    expect(Math.max(...lines.map((line) => line.length))).toBe(maxChar);
  });
  fc.assert(isWhole, { seed: seedOf(process.env['SEED']), numRuns: PAPERS });
});

it('wraps a remark below itself, and gives a sum the room of the name beside it', () => {
  const order = printedOrder({
    orderdata: [lineOf('Ribs for four', 1, { price: 12_500_000, remark: 'No onion, No salt, Nut allergy' })],
  });
  const sections = {
    ITEMDETAIL: [
      row([
        ['{qty}', 14, 'left'],
        ['{itemname}', 61, 'left'],
        ['{finalamount}', 25, 'right'],
      ]),
      row([
        ['', 14, 'left'],
        ['! {preparationremark}', 86, 'left'],
      ]),
    ],
  };
  // The line has 28 characters, so the columns start as 3, 17 and 9 with their gaps. The sum needs
  // 13 and a gap, so it takes 5 from the name, which then wraps at 11.
  expect(render(sections, order, { settings: { printStyle: 'TEXT', maxChar: 28 } })).toEqual([
    '1  Ribs for    12,500,000.00',
    '   four                     ',
    '   ! No onion, No salt, Nut ',
    '   allergy                  ',
    '',
  ]);
});
