import type { TaxLine, TaxRate } from './order-record.ts';
import { TaxCalculator } from './tax-calculator.ts';
import { NOW, taxRate, testMaster } from './testing/master.fixture.ts';

const calculator = new TaxCalculator(testMaster());
const a = () => taxRate('A', 10);
const bOnA = () => taxRate('B', 5, { apply_after_tax: 'A' });
const fixed = (rate: number) => taxRate('F', rate, { tax_type: '1' });
const exempt = (tax: TaxRate) => ({ ...tax, isexempt: 1 as const });
const texts = (taxes: { taxTotal: string }[]) => taxes.map((tax) => tax.taxTotal).join(' ');

it.each<[string, TaxRate[], number, number | '', number, string, number]>([
  ['tax on tax', [a(), bOnA()], 100, '', 1, '10.0000 5.5000', 15.5],
  ['tax on a later tax', [bOnA(), a()], 100, '', 1, '5.0000 10.0000', 15],
  [
    'tax on a fixed tax',
    [fixed(2), taxRate('B', 5, { apply_after_tax: 'X, F' })],
    100,
    '',
    1,
    '2.0000 5.1000',
    7.1,
  ],
  ['fixed per unit', [fixed(2)], 17, '', 3, '6.0000', 6],
  ['fixed on nothing', [fixed(2)], 0, '', 3, '0.0000', 0],
  ['fixed on the remainder of a full discount', [fixed(2)], 1.23453, 0.00003, 3, '0.0000', 0],
  ['exempt: shown, not counted', [exempt(a()), bOnA()], 100, '', 1, '10.0000 5.0000', 5],
  ['after discount', [a()], 100, 80, 1, '8.0000', 8],
  ['after a full discount', [a()], 100, 0, 1, '0.0000', 0],
  ['before discount', [taxRate('A', 10, { apply_after_discount: '0' })], 100, 80, 1, '10.0000', 10],
  ['a tie goes up', [taxRate('A', 2.5)], 0.582, '', 1, '0.0146', 0.0146],
  ['no taxes', [], 100, '', 1, '', 0],
])('calculateTax: %s', (_, taxes, amount, discounted, quantity, expected, total) => {
  const { taxList, totalTax } = calculator.calculateTax(amount, discounted, taxes, '', quantity);
  expect([texts(taxList), totalTax]).toEqual([expected, total]);
});

it.each<[string, TaxRate[], number, number, number, string, string]>([
  ['tax on tax', [a(), bOnA()], 115.5, 1, 1, '100.0000', '10.0000 5.5000'],
  ['a fixed tax', [fixed(10)], 110, 1, 1, '100.0000', '10.0000'],
  ['a fixed tax above the price', [fixed(10)], 8, 1, 1, '0.0000', '0.0000'],
  ['per unit', [a()], 220, 2, 1, '100.0000', '20.0000'],
  ['a split line is taxed on its share', [a()], 220, 2, 2, '100.0000', '10.0000'],
  ['exemption leaves the base', [exempt(a())], 110, 1, 1, '100.0000', '10.0000'],
  ['no taxes: not per unit', [], 220, 2, 1, '220.0000', ''],
])('calculateReverseTax: %s', (_, taxes, gross, quantity, divisor, base, expected) => {
  const { baseprice, taxList } = calculator.calculateReverseTax(gross, '', taxes, '', quantity, divisor);
  expect([baseprice, texts(taxList)]).toEqual([base, expected]);
});

it('marks a saved tax line as changed only when it differs', () => {
  const [built] = calculator.calculateTax(100, '', [a()]).taxList;
  const after = (amount: number, more: Partial<TaxLine> = {}) =>
    calculator.calculateTax(amount, '', [{ ...built, updated: 0, ...more }]).taxList[0];
  expect(built).toMatchObject({ updated: 1, time: NOW, void: 0, isexempt: 0, taxableAmount: '100.0000' });
  expect(after(100)).toMatchObject({ updated: 0, hash_code: built.hash_code });
  expect([after(101).updated, after(100, { time: 'earlier' }).updated]).toEqual([1, 1]);
});

it('fills the tax rows of inventory documents', () => {
  const rows = [{ ...a(), foliodetailunkid: '9' }, bOnA()];
  expect(calculator.applyTaxOnProduct(100, 80, rows, '', 1)).toMatchObject({
    totalTax: 12.4,
    taxList: [
      { amount: '8.0000', taxTotal: '8.0000', value: '10', linkmappingunkid: 'dA', updated: 1 },
      { amount: '4.4000', updated: 0 },
    ],
  });
});
