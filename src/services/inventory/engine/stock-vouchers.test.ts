/*
 * Checks the arithmetic and the row sorting of a stock count, then the pricing of a market list
 * and its split into purchase orders. Both halves share one catalogue, in which a box is 12 pieces
 * and a piece costs 10. The order test depends on its steps: subtotals are written into the lines
 * first, and the orders are made from those same lines.
 */
import type { InventoryItem } from '../../../core/records/master-data.ts';
import type { OrderMaster } from '../../../order/engine/order-master.ts';
import { ItemCatalog } from './item-catalog.ts';
import { calculateSubTotal, newMarketLine, purchaseOrdersOf, takeVendorPrice } from './market-list.ts';
import { computeCount, newVoucherLine, sortCountRows, type CountRow } from './stock-vouchers.ts';

/**
 * The catalogue knows LITRE, but `units` of the items lacks it, so it serves as the wrong unit
 * below.
 */
const [PIECE, BOX, LITRE] = ['1', '2', '3'];
const item = (itemmasterunkid: string): InventoryItem => ({
  itemmasterunkid,
  name: itemmasterunkid,
  item_type: 'RAW',
  units: `${PIECE},${BOX}`,
  c_factor: '1,12',
  isactive: '1,1',
  base_unitunkid: PIECE,
  unitunkid: PIECE,
  purchaserate: 10,
  taxgroupunkid: '',
});
const catalog = new ItemCatalog(
  ['wine', 'beer'].map(item),
  [PIECE, BOX, LITRE].map((unitunkid) => ({ unitunkid, unit_name: unitunkid })),
);
catalog.add([item('retired')]);
const by = { origin: { terminalunkid: '1', outletunkid: '1', userunkid: '1' }, now: '2024-03-05 10:00:00' };

// 24 pieces are 2 boxes, so 10 counted gives 8 more, worth 40 at a price of 5. Text that is no
// number counts as 0. A book stock of 0 is still a known one; with null, `quantity` keeps the 1 of
// a new line and the amount is that of the whole count.
it.each([
  [24, 12, 10, [2, 8, 40]],
  [24, 12, 1, [2, -1, -5]],
  [24, 12, 'x', [2, -2, -10]],
  [0, 1, 1, [0, 1, 5]],
  [0.3, 0.001, 300, [300, 0, 0]],
  [null, 12, 10, [undefined, 1, 50]],
])('counts against a book stock of %s, factor %s: %s', (bookstock, c_factor, physicalstock, expected) => {
  const line = { ...newVoucherLine(item('wine'), catalog, by), price: 5, bookstock, c_factor, physicalstock };
  computeCount(line);
  const [unit_bookstock, quantity, amount] = expected;
  expect(line).toMatchObject({ unit_bookstock, quantity, amount });
});

describe('a count sheet', () => {
  const row = (name: string, Quantity: number, unitunkid = PIECE): CountRow => ({
    ItemName: name,
    itemmasterunkid: name,
    unitunkid,
    Quantity,
  });
  const twice = [row('wine', 1), row('beer', 2), row('wine', 3)];

  // Without replacing, the first sound row of an item wins; with it the last one does, yet keeps
  // the first one's place, hence 3 before 2. A row in a wrong unit is named as repeated, not as
  // left out, once another row of its item is taken.
  it.each([
    ['a wrong unit', [row('wine', 1, LITRE), row('beer', 2)], [], false, [2], ['wine']],
    ['items not on offer', [row('retired', 1), row('other', 2)], [], false, [], ['retired', 'other']],
    ['a count below 0', [row('wine', -1)], [], false, [], ['wine']],
    ['an item twice', twice, [], false, [1, 2], [], ['wine']],
    [
      'an item twice, once in a wrong unit',
      [row('wine', 1, LITRE), row('wine', 3)],
      [],
      false,
      [3],
      [],
      ['wine'],
    ],
    ['lines that are kept', twice, ['wine'], false, [2], []],
    ['lines that are replaced', twice, ['wine'], true, [3, 2], [], ['wine']],
  ])('with %s', (_, rows, counted, replaces, quantities, names, again = []) => {
    const { taken, repeated, leftOut } = sortCountRows(rows, catalog, new Set(counted), replaces);
    expect([taken.map(({ Quantity }) => Quantity), leftOut, repeated]).toEqual([quantities, names, again]);
  });
});

describe('a market list', () => {
  const vat = { taxunkid: '1', tax_rate: 5, tax_type: '0', apply_after_discount: '1', apply_after_tax: '' };
  const master = {
    digits: 2,
    now: () => by.now,
    taxGroup: (id: string) => (id ? { taxlist: [vat] } : undefined),
  } as unknown as OrderMaster;
  const line = (fields: object) => ({ ...newMarketLine(item('wine'), catalog, by.now), ...fields });

  // A box price of 60 makes 5 a piece. Without a unit the price is taken as it is, a unit the item
  // lacks leaves the rate at 10, and an item the vendor doesn't list gets 0.
  it.each([
    ['wine', BOX, 5],
    ['wine', '', 60],
    ['wine', LITRE, 10],
    ['beer', BOX, 0],
  ])('prices a piece of wine from %s at 60 per unit "%s": %s', (id, unitunkid, rate) => {
    const wine = line({});
    takeVendorPrice(wine, [{ id, price: 60, unitunkid, taxgroupunkid: '' }], catalog);
    expect(wine.rate).toBe(rate);
  });

  it('becomes one order for each vendor of its live lines, and stays as it was', () => {
    const lines = [
      line({ vendor: '7', qty: 2, taxgroupunkid: '9', marketlisttranunkid: '1' }),
      line({ vendor: '3', qty: 0 }),
      line({ vendor: '5', isvoid: 1 }),
      line({ vendor: '7', qty: 4, taxgroupunkid: '9' }),
    ];
    for (const listed of lines) calculateSubTotal(listed, master, catalog);
    // Copied only after the subtotals are in, so that a difference can come from
    // `purchaseOrdersOf` alone.
    const before = structuredClone(lines);
    const orders = purchaseOrdersOf(lines, catalog, master, by);

    expect(lines).toEqual(before);
    // 2 at 10 plus 5% tax is 21.00; a quantity of 0 is expected to count as 1.
    expect(lines.map(({ subtotal }) => subtotal)).toEqual(['21.00', '10.00', '10.00', '42.00']);
    expect(orders).toMatchObject([
      {
        order_detail: { vendor: '3' },
        item_detail: [{ linkmappingunkid: 'wine', amount: '10.00', taxlist: [] }],
      },
      {
        order_detail: { vendor: '7' },
        item_detail: [
          { amount: '21.00', taxlist: [{ taxTotal: '1.0000' }] },
          { amount: '42.00', taxlist: [{ taxTotal: '2.0000' }] },
        ],
      },
    ]);
    // `toMatchObject` ignores surplus fields, so the absence of this one needs its own check.
    expect(orders[1].item_detail[0]).not.toHaveProperty('marketlisttranunkid');
  });
});
