/*
 * Draws random bills for tests of how text fits on paper. Each has one dish with random words and
 * price, and a template of random cells whose widths need not add up to 100. A bill carries the
 * texts to look for together with a function that prints it under the settings a test chooses.
 */
import fc from 'fast-check';
import { PrintFormatHelper } from './format-helper.ts';
import { row } from './layouts.ts';
import { lineOf, printedOrder, recordsOf, render } from './printing.fixture.ts';
import type { Page, TemplateSettings } from './template.ts';

const TAGS = ['{qty}', '{itemname}', '! {preparationremark}', '{amountwithtax}', '{finalamount}', ''];
/**
 * A narrow cell for a long sum: the highest price, 20,000,000 times 3, has to fit into a width of
 * 10.
 */
const TOTAL = row([
  ['{finalbillamount}', 10, 'right'],
  ['Due', 90, 'left'],
]);

const word = fc.string({ unit: fc.constantFrom(...'aeinorsté'), minLength: 1, maxLength: 26 });
const words = (maxLength: number) => fc.array(word, { minLength: 1, maxLength });
const cell = (value: string) =>
  fc.tuple(
    fc.constant(value),
    fc.constantFrom(5, 14, 25, 50, 86, 100),
    fc.constantFrom('left', 'center', 'right'),
  );
/**
 * Takes one to six different tags in random order, and gives each its own width and alignment.
 */
const rows = fc
  .shuffledSubarray(TAGS, { minLength: 1 })
  .chain((tags) => fc.tuple(...tags.map(cell)))
  .map((cells) => row(cells, { fontSize: '7' }));

export interface RandomBill {
  /** What a reader must find, each in one piece. */
  given: string[];
  print: (settings: TemplateSettings) => Page;
}

/** A dish with any name, remark and price, on a bill whose template has rows of any cells. */
export const randomBills: fc.Arbitrary<RandomBill> = fc
  .record({
    name: words(4),
    remark: words(12),
    price: fc.integer({ min: 1, max: 2_000_000_000 }).map((cents) => cents / 100),
    template: fc.array(rows, { minLength: 1, maxLength: 3 }),
  })
  .map(({ name, remark, price, template }) => {
    const records = recordsOf({ currencySetting: { sign: 'Rs.', placement: 2, decimalpoint: 2 } });
    const line = lineOf(name.join(' '), 3, { price, remark: remark.join(' ') });
    // Texts are expected just when the template has a tag for them. The total is expected
    // regardless, as its row is added to each bill.
    const used = JSON.stringify(template);
    const format = new PrintFormatHelper(records);
    return {
      given: [
        format.amount2currency(3 * price),
        ...(used.includes('amount') ? [format.amount2currency(3 * price, '', true)] : []),
        ...(used.includes('{itemname}') ? name : []),
        ...(used.includes('remark') ? remark : []),
      ],
      print: (settings) =>
        render({ ITEMDETAIL: template, DETAILFOOTER: [TOTAL] }, printedOrder({ orderdata: [line] }), {
          records,
          settings,
        }) as Page,
    };
  });
