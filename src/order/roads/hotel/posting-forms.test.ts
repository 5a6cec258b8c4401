import { describe, expect, it } from 'vitest';
import type { Currency } from '../../../core/records/master-data.ts';
import { OrderItemModel } from '../../engine/order-item-model.ts';
import { VoidKind } from '../../engine/order-record.ts';
import { OrderTotalsCalculator } from '../../engine/order-totals.ts';
import { orderOf, taxRate, testMaster } from '../../engine/testing/master.fixture.ts';
import { chargeAmounts, itemisedAmounts, PmsCode, type Sign } from './posting-forms.ts';
import { calculatePostingTax, lineTaxes } from './posting-taxes.ts';

const fixed = { can_exempt: '0' };
const master = testMaster({
  food: [taxRate('1', 10, fixed), taxRate('2', 5, { ...fixed, apply_after_tax: '1' })],
});
const model = new OrderItemModel(master);
const food = { productunkid: '1', product_name: 'Soup', taxgroupunkid: 'food' };

/** 100 with 10 % and 5 % on top of both; the modifier is 20 with the same taxes. */
function soup(modifierVoid?: VoidKind) {
  const line = model.prepareItem({ ...food, price: 100, quantity: 1 });
  const bread = model.prepareModifierItem(
    { ...food, modifieritemtranunkid: '7', applyrateonsale: 1, price: 20 },
    1,
  );
  if (modifierVoid !== undefined) line.modifier.push({ ...bread, void: modifierVoid });
  return orderOf({ orderdata: [line] });
}

const BY_TAX = { bifurcateTax: 'YES', tax: '1', tax2: '2', tax3: '', tax4: '9', tax5: '' };

describe('the tax columns', () => {
  const columns = (...args: Parameters<typeof calculatePostingTax>) =>
    calculatePostingTax(...args).map((slot) => Object.values(slot).join('/'));

  it.each([
    ['by tax', soup(), BY_TAX, ['10.0000/100.0000', '5.5000/110.0000', '/', '0.0000/0.0000', '/']],
    ['with a modifier', soup(VoidKind.normal), BY_TAX, ['12.0000/120.0000', '6.6000/132.0000']],
    ['without a voided one', soup(VoidKind.voidItem), BY_TAX, ['10.0000/100.0000', '5.5000/110.0000']],
    ['two taxes in one', soup(), { ...BY_TAX, tax: '1,2', tax2: '' }, ['15.5000/210.0000', '/']],
    ['all in the first', soup(), { ...BY_TAX, bifurcateTax: 'NO' }, ['15.5000/0.0000', '0.0000/0.0000']],
  ])('%s', (_, order, setting, expected) => {
    expect(columns(order, setting).slice(0, expected.length)).toEqual(expected);
  });

  it("are converted to the hotel's currency and taken off the gross amount", () => {
    const currency = { exchangerate1: '1', exchangerate2: '2', digitsafterdecimal: '2' } as Currency;
    const { amount, gross_amount, tax } = chargeAmounts(115.5, calculatePostingTax(soup(), BY_TAX), currency);
    expect([amount, gross_amount]).toEqual([57.75, 50]);
    expect(tax.slice(1, 3)).toEqual([
      { tax2: '2.75', taxable2_amount: '55.00' },
      { tax3: '', taxable3_amount: '' },
    ]);
  });
});

describe('an itemised charge', () => {
  function itemised(pmsCode: number, sign: Sign, devideBy = 1) {
    const order = soup(VoidKind.normal);
    model.recalculateLine(Object.assign(order.orderdata[0], { devideBy }));
    const totals = new OrderTotalsCalculator(master).calculateOrderAmount(order);
    const mapped = { ...order, TotalTax: lineTaxes(order), nontaxItem: [] };
    return itemisedAmounts(mapped, totals, { pmsCode, sign, digits: 2 });
  }

  it('lists a modifier before its line, each with its own amounts, negated for a void', () => {
    expect(itemised(PmsCode.Guestline, -1)).toMatchObject({
      totalamount: '138.60',
      totaltaxdetail: [{ taxamount: '-12.00' }, { taxamount: '-6.60' }],
      itemdetail: [
        {
          ismodifier: 'true',
          rate: '-20.00',
          grossamount: '-20.00',
          taxamount: '-3.10',
          totalamount: '-23.10',
        },
        { ismodifier: 'false', rate: '-100.00', taxamount: '-15.50', discountamount: '0.00' },
      ],
    });
  });

  it('lists half of the modifier with half of its line', () => {
    expect(itemised(PmsCode.Viewpoint, 1, 2)).toMatchObject({
      totalamount: 69.3,
      itemdetail: [
        { rate: 10, totalamount: '11.55' },
        { rate: 50, totalamount: '57.75' },
      ],
    });
  });

  it('has numbers for rates and total where the hotel system wants them', () => {
    expect(itemised(PmsCode.Viewpoint, 1)).toMatchObject({
      totalamount: 138.6,
      totaldiscount: 0,
      itemdetail: [{ rate: 20, grossamount: '20.00' }, { rate: 100 }],
    });
  });
});
