import fc from 'fast-check';
import { NOW, taxRate, testMaster } from '../../../order/engine/testing/master.fixture.ts';
import { seedOf } from '../../../order/engine/testing/random-order.fixture.ts';
import { createDefaultPo, newPurchaseLine, noAdjustment, noDiscount } from './defaults.ts';
import { createDefaultGRN, toFolio, toPriced, type PricedFolio, type ReceiptLine } from './folio.ts';
import { ItemCatalog } from './item-catalog.ts';
import { calculateInvOrderTotal, getTranDetail, rememberTaxes, reverseCalculation } from './pricing.ts';
import {
  catchUp,
  completesOrder,
  exceedsRemaining,
  processPoToGRN,
  receiveHistory,
  receivePO,
} from './receiving.ts';

const master = testMaster({ low: [taxRate('T', 5)], high: [taxRate('T', 10)] });
const by = { origin: { terminalunkid: '1', outletunkid: '2', userunkid: '3' }, now: NOW };
const item = { itemmasterunkid: '1', name: 'Oil', item_type: 'RAW', purchaserate: 5, taxgroupunkid: '' };
const catalog = new ItemCatalog(
  [{ ...item, units: '3,7', c_factor: '1,12', isactive: '1,1', base_unitunkid: '3', unitunkid: '3' }],
  [
    { unitunkid: '3', unit_name: 'piece' },
    { unitunkid: '7', unit_name: 'box' },
  ],
);
const sent = (folio: PricedFolio) => toFolio(folio, catalog, 2, by);
const discount = (discounttype: number, discountValue: number) => ({
  ...noDiscount(),
  discounttype,
  discountValue,
});
const adjustment = (adjustmenttype: number, adjustmentAmount: number) => ({
  ...noAdjustment(),
  adjustmenttype,
  adjustmentAmount,
});

function lineOf(fields: Partial<ReceiptLine> = {}): ReceiptLine {
  const oil = { name: 'Oil', linkmappingunkid: '1', unitunkid: '7', rate: 100, taxgroupunkid: '' };
  const line = newPurchaseLine({ ...oil, ...fields }, NOW);
  getTranDetail(line, master, catalog);
  return line;
}

const folioOf = (...item_detail: ReceiptLine[]): PricedFolio => ({ ...createDefaultGRN(by), item_detail });

describe('a folio on its way out', () => {
  it('names the amounts of a line as the back office does', () => {
    const line = lineOf({ rate: 12.5, qty: 4, discount: discount(0, 10), adjustment: adjustment(0, 1) });
    expect(sent(folioOf(line)).items).toMatchObject([
      {
        quantity: 4,
        price: 12.5,
        amount: '50.00',
        discounts: [{ type: 0, value: 10, amount: 5, updated: 0 }],
        totalWithTax: 45,
        finalAmount: '44.00',
        c_factor: 12,
        taxgroupunkid: null,
      },
    ]);
  });

  it('posts the total twice to the vendor, with the discount in money', () => {
    const folio = folioOf(lineOf(), lineOf({ rate: 50 }), lineOf({ isvoid: 1, unitunkid: 'gone' }));
    folio.charge_detail = [lineOf({ rate: 10 })];
    Object.assign(folio.order_detail, {
      vendor: '9',
      discount: discount(0, 10),
      adjustment: adjustment(1, 2),
    });
    expect(sent(folio)).toMatchObject({
      order: { customer: { contractunkid: '9', updated: 1 }, discounts: [{ value: 10, amount: 16 }] },
      payments: [1, 0].map((crdb) => ({ crdb, amount: 146, linkmappingunkid: '9', updated: 0 })),
    });
  });

  it('is refused without the factor of a live line', () => {
    expect(() => sent(folioOf(lineOf({ unitunkid: 'gone' })))).toThrow('Select Unit');
  });

  it.each([
    ['low', { finalAmount: '105.00', taxgroupchanged: 0 }],
    ['high', { finalAmount: '110.00', taxgroupchanged: 1, oldtaxes: '41' }],
  ])('keeps the ids and rates of stored taxes, with the group %s', (taxgroupunkid, expected) => {
    const stored = sent(folioOf(lineOf({ taxgroupunkid: 'low', foliodetailunkid: '40' })));
    stored.items[0].taxes[0].foliodetailunkid = '41';
    const folio = toPriced(stored);
    const [line] = folio.item_detail;
    rememberTaxes(line);
    getTranDetail(
      Object.assign(line, { taxgroupunkid }),
      testMaster({ low: [taxRate('T', 7)], high: [taxRate('T', 10)] }),
      catalog,
      true,
    );
    sent(folio);
    expect(sent(folio).items).toMatchObject([
      { ...expected, updated: 1, taxes: [{ foliodetailunkid: '41', updated: 1 }] },
    ]);
  });
});

it('takes the signs off the item lines of a return', () => {
  const stored = sent(folioOf(lineOf({ rate: 25 })));
  Object.assign(stored.items[0], { quantity: '-3', amount: '-75', totalWithTax: '-75', finalAmount: '-75' });
  const folio = toPriced(stored, true);
  expect(calculateInvOrderTotal(folio, 2).orderTotal.FinalTotal).toBe(75);
  expect(sent(folio).items).toMatchObject([{ quantity: 3, amount: 75, finalAmount: 75 }]);
});

describe('receiving', () => {
  const came = (grnno: string, quantity: number) => ({ grnno, grndate: '2024-03-04', quantity });

  /** Lines of 10, of which so many have come; `undefined` is a removed line. */
  function orderOf(...received: (number | undefined)[]) {
    const item_detail = received.map((received_qty, at) =>
      lineOf({
        purchaseordertranunkid: String(at),
        qty: 10,
        received_qty,
        receive_history: received_qty ? [came(`G${received_qty}`, received_qty)] : [],
        isvoid: received_qty === undefined ? 1 : 0,
        discount: discount(1, 5),
        adjustment: adjustment(1, 2),
      }),
    );
    const order = { ...createDefaultPo(by), item_detail };
    order.order_detail.purchaseorderunkid = '80';
    return order;
  }

  function ticked(order: ReturnType<typeof orderOf>, ...typed: string[]) {
    const receiving = receivePO(order);
    typed.forEach((qty, at) => Object.assign(receiving.lines[at], { qty, includeInGRN: true }));
    return receiving;
  }

  it('lists open lines first, and groups the history by receipt', () => {
    const order = orderOf(12, undefined, 4, 4, 9.9);
    expect(receivePO(order).lines.map((line) => line.remaining_qty)).toEqual([6, 6, 0.1, 0]);
    expect(receiveHistory(order.item_detail).map(({ grnno, items }) => [grnno, items.length])).toEqual([
      ['G12', 1],
      ['G4', 2],
      ['G9.9', 1],
    ]);
  });

  it.each([
    [['7'], true, ['697.00'], false],
    [['6', '10'], false, ['597.00', '997.00'], true],
    [['3', '10'], false, ['297.00', '997.00'], false],
    [['6', ''], false, ['597.00'], false],
    [['.', '0'], false, [], false],
  ])('takes over %j of the remaining 6 and 10', (typed, isTooMuch, amounts, completes) => {
    const receiving = ticked(orderOf(4, 10, 0), ...typed);
    const receipt = processPoToGRN(receiving, master, catalog, by);
    expect(exceedsRemaining(receiving.lines)).toBe(isTooMuch);
    expect(receipt.item_detail.map((line) => line.amount)).toEqual(amounts);
    expect(completesOrder(receipt)).toBe(completes);
  });

  it('notices what has come since the receipt was begun', () => {
    const receipt = processPoToGRN(ticked(orderOf(0, 0), '6'), master, catalog, by);
    expect([catchUp(receipt, orderOf(0, 3)), completesOrder(receipt)]).toEqual([[], false]);
    expect([catchUp(receipt, orderOf(4, 10)), completesOrder(receipt)]).toEqual([['G4'], true]);
    catchUp(receipt, orderOf(5, 10));
    expect(exceedsRemaining(receipt.item_detail)).toBe(true);
  });

  it('pays a typed total once, however many deliveries it takes', () => {
    const drawn = fc.record({
      digits: fc.constantFrom(0, 2, 3),
      // In coins.
      total: fc.integer({ min: 1, max: 5_000_000 }),
      parts: fc.array(fc.integer({ min: 1, max: 300 }), { minLength: 1, maxLength: 4 }),
      unitunkid: fc.constantFrom('3', '7'),
      taxgroupunkid: fc.constantFrom('', 'low', 'mixed'),
      percent: fc.constantFrom(0, 12.5),
    });
    const groups = {
      low: [taxRate('T', 5)],
      mixed: [taxRate('T', 5), taxRate('D', 0.01, { tax_type: '1' })],
    };
    const isPaidOnce = fc.property(drawn, ({ digits, total, parts, percent, ...own }) => {
      const priced = { ...testMaster(groups), digits };
      const qty = parts.reduce((sum, part) => sum + part, 0);
      const coin = 1 / 10 ** digits;
      const line = lineOf({ ...own, qty, discount: discount(0, percent) });
      const typed = total * coin + qty;
      reverseCalculation(line, typed, priced, catalog);
      const paid = parts.map((part) => {
        const receiving = receivePO({ ...createDefaultPo(by), item_detail: [structuredClone(line)] });
        Object.assign(receiving.lines[0], { qty: part, includeInGRN: true });
        return Number(processPoToGRN(receiving, priced, catalog, by).item_detail[0].amount);
      });
      const rest = paid.reduce((sum, amount) => sum + amount, -typed);
      expect(Math.abs(rest)).toBeLessThanOrEqual(2 * parts.length * coin);
    });
    fc.assert(isPaidOnce, { seed: seedOf(process.env['SEED']) });
  });

  it('stays linked to its order only by a line of it, and dates everything by the receipt', () => {
    const receipt = processPoToGRN(ticked(orderOf(0), '6'), master, catalog, by);
    receipt.order_detail.order_datetime = '2024-03-01 15:00:00';
    expect(sent(receipt)).toMatchObject({
      order: { purchaseorderunkid: '80', is_received_from_po: 1, order_date: '2024-03-01', orderno: 'New' },
      items: [{ purchaseordertranunkid: '0', tran_datetime: '2024-03-01 15:00:00' }],
    });
    const { order } = sent({ ...receipt, item_detail: [lineOf()] });
    expect([order.purchaseorderunkid, order.is_received_from_po]).toEqual([undefined, 0]);
  });
});
