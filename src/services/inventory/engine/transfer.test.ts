/*
 * Follows goods from an indent to a transfer: granted lines are picked and priced, then weighed
 * against the stock on hand. For a recalled transfer, only what goes beyond the stored lines is
 * weighed. The cases share one item with three units, so quantities meet in base units.
 */
import type { InventoryItem } from '../../../core/records/master-data.ts';
import {
  authorisedShare,
  createDefaultIndent,
  exceedsRequest,
  newIndentLine,
  type IndentLine,
} from './indent.ts';
import { ItemCatalog } from './item-catalog.ts';
import type { StockLevel, VoucherLine } from './records.ts';
import { newVoucherLine } from './stock-vouchers.ts';
import { furtherLines, issueLine, shortLines, transferFor } from './transfer.ts';

const by = {
  origin: { outletunkid: 'store', terminalunkid: '1', userunkid: '2' },
  now: '2024-03-05 10:00:00',
};
const wine = {
  itemmasterunkid: 'wine',
  name: 'Wine',
  purchaserate: '10',
  unitunkid: 'piece',
  base_unitunkid: 'piece',
  units: 'piece,box,drop',
  c_factor: '1,12,0.0001',
} as InventoryItem;
const catalog = new ItemCatalog(
  [wine],
  ['piece', 'box', 'drop'].map((name) => ({ unitunkid: name, unit_name: name })),
);
const asked = (fields: Partial<IndentLine>) => ({ ...newIndentLine(wine, catalog, by.now), ...fields });
const fresh = newVoucherLine(wine, catalog, by);

it('issues what was granted and is still wanted, priced in the unit that was asked for', () => {
  const indent = createDefaultIndent({ ...by, origin: { ...by.origin, outletunkid: 'kitchen' } });
  // Only the first and last lines survive: nothing was granted on the second, and the third is
  // void. The first moves the 4 boxes granted, not the 9 asked for, at 12 × 10 each. A drop costs
  // 0.001, which two decimals would turn into 0, so only the amount is rounded.
  indent.item_detail = [
    asked({ unitunkid: 'box', quantity: 9, auth_qty: '4.00' }),
    asked({ auth_qty: '0.00' }),
    asked({ auth_qty: 3, isvoid: '1' }),
    asked({ unitunkid: 'drop', auth_qty: 500 }),
  ];
  const transfer = transferFor(indent, by);
  // Prices and amounts are 0 until this has run, as it fills the lines in place.
  for (const line of transfer.item_detail) issueLine(line, fresh, catalog, 2);
  expect(transfer).toMatchObject({
    voucher_detail: { outletunkid: 'store', to_outletunkid: 'kitchen', status: 'PENDING' },
    item_detail: [
      { quantity: 4, price: 120, amount: '480.00' },
      { quantity: 500, amount: '0.50' },
    ],
  });
});

// Taking exactly what is there isn't short. 0.1 × 12 comes out a hair above 1.2 in floating point
// and must not count as more.
it.each([
  [12, 'piece', '10', true],
  [10, 'piece', '10.0000', false],
  [2, 'box', 10, true],
  [0.1, 'box', 1.2, false],
  [1, 'piece', undefined, true],
])('%d %s against a stock of %s: short is %s', (quantity, unitunkid, stock_on_hand, isShort) => {
  const levels = stock_on_hand ? [{ itemmasterunkid: 'wine', stock_on_hand } as StockLevel] : [];
  expect(shortLines([{ ...fresh, quantity, unitunkid }], levels, catalog)).toHaveLength(Number(isShort));
});

// The stored boxes are 24 pieces: 29 pieces need 5 more, which are there, but 2.5 boxes need 6.
it.each([
  [2, 'box', false],
  [3, 'piece', false],
  [29, 'piece', false],
  [2.5, 'box', true],
])('two boxes sent, 5 pieces left, recalled as %d %s: short is %s', (quantity, unitunkid, isShort) => {
  const stored = [{ ...fresh, quantity: '2.0000', unitunkid: 'box' }];
  const further = furtherLines<VoucherLine>([{ ...fresh, quantity, unitunkid }], stored, catalog);
  const levels = [{ itemmasterunkid: 'wine', stock_on_hand: 5 } as StockLevel];
  expect(shortLines(further, levels, catalog)).toHaveLength(Number(isShort));
});

it('reads authorised quantities as numbers, and counts removed lines', () => {
  // Compared as text, '5.00' would exceed '10.0000'.
  const [granted, removed] = [asked({ quantity: '10.0000', auth_qty: '5.00' }), asked({ isvoid: 1 })];
  expect([[removed], [granted, removed], [granted]].map(authorisedShare)).toEqual(['none', 'some', 'all']);
  expect([granted, { ...granted, auth_qty: '12' }].map(exceedsRequest)).toEqual([false, true]);
});
