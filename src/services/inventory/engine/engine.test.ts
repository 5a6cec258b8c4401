import fc from 'fast-check';
import type { InventoryItem } from '../../../core/records/master-data.ts';
import { NOW, taxRate, testMaster } from '../../../order/engine/testing/master.fixture.ts';
import { seedOf } from '../../../order/engine/testing/random-order.fixture.ts';
import { consolidatedOrders, consolidationLine, priceConsolidated } from './consolidation.ts';
import { createDefaultPo, duplicateOf, newPurchaseLine, noAdjustment, noDiscount } from './defaults.ts';
import { ItemCatalog, passesLimit } from './item-catalog.ts';
import { calculateSubTotal, newMarketLine, takeVendorPrice } from './market-list.ts';
import { calculateInvOrderTotal, getTranDetail, rememberTaxes, reverseCalculation } from './pricing.ts';
import type { PurchaseOrderLine, StockLevel } from './records.ts';
import { quantityText, scalePrice } from './values.ts';

/** A tax group's id is its percentage. */
const master = {
  ...testMaster(),
  digits: 2,
  taxGroup: (id: string) => (id ? { taxlist: [taxRate('T', id)] } : undefined),
};
const by = { origin: { terminalunkid: '1', outletunkid: '2', userunkid: '3' }, now: NOW };

const percent = (discountValue: number) => ({ discount: { ...noDiscount(), discountValue } });
const flat = (discountValue: number) => ({ discount: { ...noDiscount(), discounttype: '1', discountValue } });
const plus = (amount: number) => ({
  adjustment: { ...noAdjustment(), adjustmenttype: Number(amount > 0), adjustmentAmount: Math.abs(amount) },
});

function lineOf(fields: Partial<PurchaseOrderLine>): PurchaseOrderLine {
  const line = newPurchaseLine(
    { name: 'Oil', linkmappingunkid: '1', rate: 100, taxgroupunkid: '', ...fields },
    NOW,
  );
  getTranDetail(line, master, catalogOf());
  return line;
}

function catalogOf(fields: Partial<InventoryItem> = {}): ItemCatalog {
  const item = { itemmasterunkid: '1', name: 'Oil', item_type: 'RAW', purchaserate: 5, taxgroupunkid: '5' };
  const units = { units: '3,7', c_factor: '1,12', isactive: '1,1', base_unitunkid: '3', unitunkid: '3' };
  const names = [
    { unitunkid: '7', unit_name: 'box' },
    { unitunkid: '3', unit_name: 'piece' },
  ];
  return new ItemCatalog([{ ...item, ...units, ...fields }], names);
}

const level = (stock_on_hand: number, min_qty = 0, max_qty = 0) => ({
  itemmasterunkid: '1',
  stock: '',
  stock_on_hand,
  min_qty,
  max_qty,
});

it.each<[Partial<PurchaseOrderLine>, string]>([
  [{ qty: 2, taxgroupunkid: '5', ...percent(10), ...plus(1) }, '190.00'],
  [{ qty: '', ...plus(-3) }, '97.00'],
  [{ qty: 'x', rate: '.' }, '0.00'],
  [percent(150), '100.00'],
  [{ taxgroupunkid: '10', ...flat(150) }, '-55.00'],
  [{ rate: 1.005 }, '1.01'],
])('computes the line %j as %s', (fields, amount) => expect(lineOf(fields).amount).toBe(amount));

it('gives a price back that went through another unit', () => {
  const cents = fc.integer({ min: 1, max: 10_000_000 });
  const factors = fc.constantFrom(2, 3, 6, 7, 12, 24, 144, 1000);
  fc.assert(
    fc.property(cents, factors, (count, factor) => {
      const inSmall = scalePrice(count / 100, 1 / factor);
      expect(scalePrice(inSmall, factor)).toBe(count / 100);
      expect(Math.abs(inSmall * factor - count / 100)).toBeLessThan(0.001);
    }),
    { seed: seedOf(process.env['SEED']) },
  );
});

it('totals an order without its removed lines', () => {
  const order = createDefaultPo(by);
  Object.assign(order.order_detail, percent(5), plus(-2.5));
  order.item_detail = [
    lineOf({ qty: 2, taxgroupunkid: '5', ...percent(10), ...plus(1) }),
    lineOf({ isvoid: '1' }),
  ];
  order.charge_detail = [lineOf({ rate: 10 })];
  expect(calculateInvOrderTotal(order, 2)).toMatchObject({
    itemTotal: { totalBaseAmount: 200, subtotal: 189 },
    orderTotal: {
      SubTotal: 190,
      ExtrachargeTotal: 10,
      TaxTotal: 9,
      discountTotal: 20,
      adjustmentTotal: 1,
      orderDiscount: 10,
      FinalTotal: 187.5,
    },
  });
});

it.each([
  [105, 10, 0, 11, 94],
  [10.1, 5, 2, 0.51, 9.59],
  [10.1, 5, 3, 0.505, 9.595],
])('%d less %d %%, with %d decimals: a discount of %d and a total of %d', (rate, value, digits, ...sums) => {
  const order = createDefaultPo(by);
  Object.assign(order.order_detail, percent(value));
  order.item_detail = [lineOf({ rate })];
  const { orderDiscount, FinalTotal } = calculateInvOrderTotal(order, digits).orderTotal;
  expect([orderDiscount, FinalTotal]).toEqual(sums);
});

it.each<[number, Partial<PurchaseOrderLine>, number, string]>([
  [90, { qty: 2, ...flat(10) }, 50, '1 0.00'],
  [10, { qty: 3 }, 3.33, '1 0.01'],
  [900, { qty: 10, ...percent(10) }, 100, '1 0.00'],
  [0.43, { qty: 500 }, 0.00086, '1 0.00'],
  [110, { rate: 7, taxgroupunkid: '10' }, 100, '1 0.00'],
  [99, { rate: 7, taxgroupunkid: '10', ...percent(10) }, 100, '1 0.00'],
  [100, { taxgroupunkid: '5', ...flat(5) }, 100.24, '1 0.00'],
  [5, { rate: 10, taxgroupunkid: '5', ...percent(100) }, 10, '1 5.00'],
  [20, { qty: 3 }, 6.67, '0 0.01'],
])('works a typed total of %s back for %j', (total, fields, rate, adjustment) => {
  const line = lineOf(fields);
  line.adjustment.foliodetailunkid = 'stored';
  reverseCalculation(line, total, master, catalogOf());
  getTranDetail(line, master, catalogOf());
  const { adjustmenttype, adjustmentAmount, foliodetailunkid } = line.adjustment;
  expect(foliodetailunkid).toBe('stored');
  expect([line.rate, `${adjustmenttype} ${adjustmentAmount}`, Number(line.amount)]).toEqual([
    rate,
    adjustment,
    total,
  ]);
});

it('keeps the tax rates of a stored line until its group is changed', () => {
  const line = lineOf({ taxgroupunkid: '5' });
  const raised = { ...master, taxGroup: () => master.taxGroup('10') };
  rememberTaxes(line);
  getTranDetail(line, raised, catalogOf(), true);
  expect(line).toMatchObject({ amount: '105.00', taxgroupchanged: 0, updated: 1 });
  line.taxgroupunkid = '10';
  getTranDetail(line, raised, catalogOf(), true);
  expect(line).toMatchObject({ amount: '110.00', taxgroupchanged: 1 });
});

it('leaves no id or mark of the stored order in its duplicate', () => {
  const keys = { purchaseorderunkid: 'old', purchaseordertranunkid: 'old', updated: 'old' };
  const line = lineOf({ taxgroupunkid: '5', parentunkid: 'old' });
  const order = { ...createDefaultPo(by), item_detail: [line] };
  const { discount, adjustment } = order.order_detail;
  for (const part of [line, line.discount, line.adjustment, ...line.taxlist, discount, adjustment])
    Object.assign(part, keys);
  order.order_detail.purchaseorderunkid = 'old';
  expect(JSON.stringify(duplicateOf(order, 'New', by))).not.toContain('"old"');
});

it('prices a new line from the first source whose unit the item has', () => {
  const catalog = catalogOf({ purchaserate: 9 });
  const listed = { id: '1', price: 60, unitunkid: '7', taxgroupunkid: '10' };
  const last = { lastpurchaserate: 72, lastpurchaseunit: '7', lastpurchasedate: '', voucherno: 'G1' };
  const price = (sources: object) => catalog.startPrice(catalog.active[0], sources);
  expect(price({ listed, last })).toEqual({ rate: 5, taxgroupunkid: '10' });
  expect(price({ listed: { ...listed, unitunkid: '99' }, last })).toEqual({ rate: 6, taxgroupunkid: '5' });
  expect(price({ last: { ...last, lastpurchaseunit: '99' } })).toEqual({ rate: 9, taxgroupunkid: '5' });
});

it.each([
  [{ unitunkid: '7', taxgroupunkid: '10' }, 5, '10'],
  [{ unitunkid: '0', taxgroupunkid: '0' }, 60, '5'],
  [{ unitunkid: '', taxgroupunkid: '' }, 60, '5'],
])('reads the listed price %j alike for an order, a market list and indents', (fields, rate, tax) => {
  const catalog = catalogOf();
  const [item] = catalog.active;
  const listed = { id: '1', price: 60, ...fields };
  const ofList = newMarketLine(item, catalog, NOW);
  takeVendorPrice(ofList, [listed], catalog);
  const asked = { itemmasterunkid: '1', name: 'Oil', auth_qty: 1, unitunkid: '3', base_unitunkid: '3' };
  const ofIndents = consolidationLine(asked, undefined, catalog);
  priceConsolidated(ofIndents, { listed }, catalog, 2);
  for (const line of [catalog.startPrice(item, { listed }), ofList, ofIndents])
    expect([Number(line.rate), line.taxgroupunkid]).toEqual([rate, tax]);
});

it('takes a fixed tax by the unit that the item has, whatever that of the line', () => {
  const catalog = catalogOf();
  const deposit = { ...master, taxGroup: () => ({ taxlist: [taxRate('D', 0.25, { tax_type: '1' })] }) };
  const amounts = [
    { unitunkid: '3', qty: 24, rate: 5 },
    { unitunkid: '7', qty: 2, rate: 60 },
  ].map((fields) => {
    const ordered = lineOf(fields);
    getTranDetail(ordered, deposit, catalog);
    const listed = { ...newMarketLine(catalog.active[0], catalog, NOW), ...fields };
    calculateSubTotal(listed, deposit, catalog);
    return [ordered.amount, listed.subtotal];
  });
  expect(amounts).toEqual([
    ['126.00', '126.00'],
    ['126.00', '126.00'],
  ]);
});

it('moves a line off an inactive unit at the same worth', () => {
  const line = lineOf({ qty: 2, rate: 250, unitunkid: '7' });
  const catalog = catalogOf({ c_factor: '1,25', isactive: '1,0' });
  expect([catalog.leaveInactiveUnit('unknown', line), catalog.leaveInactiveUnit('1', line)]).toEqual([
    false,
    true,
  ]);
  expect(line).toMatchObject({ qty: 50, rate: 10, amount: '500.00', unitunkid: '3', unit_name: 'piece' });
});

it.each([
  [level(90, 0, 100), 12, 'MAX', true],
  [level(90, 0, 100), 10, 'MAX', false],
  [level(95), 10, 'MAX', false],
  [level(25, 20), 10, 'MIN', true],
  [level(30, 20), 10, 'MIN', false],
] as const)('tests %j against %s more or less (%s)', (stock, quantity, limit, passes) => {
  expect(passesLimit(stock, quantity, limit)).toBe(passes);
});

it.each([
  [3, undefined, '3.00'],
  ['2.5', '3', '2.500'],
  [0.125, 2, '0.125'],
  [3 - 2.998, 2, '0.002'],
  [10 / 12, 2, '0.83'],
])('shows the quantity %s with %s decimals as %s', (quantity, dad, shown) => {
  expect(quantityText(quantity, dad)).toBe(shown);
});

describe('consolidation', () => {
  const asked = (auth_qty: number, unitunkid = '3') => ({
    itemmasterunkid: '1',
    name: 'Oil',
    auth_qty,
    unitunkid,
    base_unitunkid: '3',
  });

  function lineFor(wanted: ReturnType<typeof asked>, stock?: StockLevel, catalog = catalogOf()) {
    const line = consolidationLine(wanted, stock, catalog);
    priceConsolidated(line, {}, catalog, 2);
    return line;
  }

  it('recommends by stock and minimum', () => {
    const lines = [100, 20, 15, 5, 0, -3].map((stock) => lineFor(asked(10), level(stock, 2)));
    expect(lines.map((line) => line.recomm_qty)).toEqual([0, 0, 0, 7, 12, 15]);
    expect(lines.map((line) => line.checked)).toEqual([false, false, false, true, true, true]);
  });

  it("speaks in the line's unit", () => {
    const boxes = lineFor(asked(2, '7'), level(18, 6));
    expect(boxes).toMatchObject({ order_qty: '1.00', min_qty: 0.5, rate: '60.00' });
    const byTheBox = catalogOf({ unitunkid: '7', purchaserate: 60 });
    expect(lineFor(asked(2), undefined, byTheBox).rate).toBe('5.00');
  });

  it('makes one order for each vendor, each line with its own tax', () => {
    const lines = ['12', '7', '12'].map((vendor, at) => ({
      ...lineFor(asked(at + 1)),
      vendor,
    }));
    const orders = consolidatedOrders(lines, catalogOf(), master, by);
    expect(
      orders.map(({ order_detail, item_detail }) => [
        order_detail.vendor,
        ...item_detail.map((line) => line.taxlist[0].amount),
      ]),
    ).toEqual([
      ['7', '0.5000'],
      ['12', '0.2500', '0.7500'],
    ]);
  });
});
