import { describe, expect, it } from 'vitest';
import { DiscountKind } from '../../../order/engine/order-record.ts';
import type {
  ItemDiscountLine,
  ModifierLine,
  OrderHeader,
  OrderItemLine,
  OrderRecord,
  OrderTotals,
} from '../../../order/engine/order-record.ts';
import { accountChargeAmounts } from '../../../order/roads/hotel/posting-forms.ts';
import { holdOrFire, moveToSeat } from './bulk/bulk.rules.ts';
import { promotionsInPrices, paymentTexts, totalItemCount } from './footer/footer.rules.ts';
import { runningOrderEntries } from './header/running-orders.rules.ts';
import { lineFigures, modifierFigures, stateOf } from './lines/line-figures.rules.ts';
import { groupLines } from './lines/line-groups.rules.ts';
import { dropVoidedLine, dropVoidedModifier, keepPendingVoid } from './lines/line-result.rules.ts';

const SOLD = { productunkid: '1', void: 0, quantity: 1, devideBy: 1, hold: 0, holdcourse: 0, updated: 0 };
const line = (fields: Partial<OrderItemLine> = {}) =>
  ({ ...SOLD, addFlag: 0, pax: 1, discount: [], modifier: [], ...fields }) as OrderItemLine;
const modifier = (fields: Partial<ModifierLine> = {}) =>
  ({ ...SOLD, discount: [], ...fields }) as ModifierLine;

describe('groups', () => {
  const courses = {
    5: { courseunkid: '5', course_name: 'Soup' },
    12: { courseunkid: '12', course_name: 'Mains' },
  };
  const lines = [
    line({ product_name: 'a', pax: 2, courseunkid: '12' }),
    line({ product_name: 'b', pax: 1, courseunkid: '5' }),
    line({ product_name: 'x', pax: 3, courseunkid: '5', void: 1 }),
    line({ product_name: 'c', pax: '2' as never, courseunkid: null }),
    line({ product_name: 'd', pax: 1, courseunkid: 12 as never }),
  ];

  it.each([
    [0, 'Mains(2:a 1:d) Soup(1:b) -N/A-(2:c)'],
    [1, '(2:ac 1:bd)'],
    [2, '(:abcd)'],
    [3, '-N/A-(:c) Soup(:b) Mains(:ad)'],
  ])('layout %i reads %s', (layout, expected) => {
    const shown = groupLines(lines, layout, courses).map(({ course_name, paxList }) => {
      const seats = paxList.map(
        ({ key, items }) => `${key}:${items.map((item) => item.product_name).join('')}`,
      );
      return `${course_name}(${seats.join(' ')})`;
    });
    expect(shown.join(' ')).toBe(expected);
  });
});

describe('rows', () => {
  it.each([
    [{ quantity: 2 }, true, [2, 10, 20]],
    [{ quantity: 2 }, false, [2, 12, 24]],
    [{ quantity: 2, devideBy: 3 }, false, ['2/3', 12, 8]],
    [{ quantity: 3, devideBy: 3 }, true, [1, 10, 10]],
    [{ quantity: 0.5 }, true, [0.5, 10, 5]],
  ])('a line %o, net %s, shows %o', (fields, net, [quantity, unit, total]) => {
    expect(lineFigures(line({ baseprice: 10, totalprice: 24, ...fields }), net)).toEqual({
      quantity,
      unit,
      total,
    });
  });

  it.each([
    [{ quantity: 3, devideBy: 2 }, false, [3, 2, 6]],
    [{ quantity: 2, devideBy: 3 }, true, ['4/3', 1.5, 2]],
    [{ quantity: 0.5, devideBy: 2, soldbyweight: '1' }, true, [0.5, 1.5, 0.75]],
  ])('a double modifier on %o, net %s, shows %o', (fields, net, [quantity, unit, total]) => {
    const double = modifier({ quantity: 2, price: 1.5, totalmodprice: 12 });
    expect(modifierFigures(double, line(fields), net)).toEqual({ quantity, unit, total });
  });

  it.each<[Partial<OrderItemLine>, string]>([
    [{ addFlag: 1 }, ''],
    [{ addFlag: 1, updated: 1 }, 'item-add-update'],
    [{ hold: 1 }, 'hold'],
    [{ hold: 1, holdcourse: 1 }, 'holdcourse'],
  ])('%o is marked "%s"', (fields, state) => expect(stateOf(line(fields))).toBe(state));
});

describe('voids', () => {
  it('takes an unsaved line out and keeps a saved one', () => {
    const [unsaved, saved] = [line({ void: 1 }), line({ void: 3, addFlag: 1 })];
    const order = { guestdata: {}, orderdata: [unsaved, saved] } as OrderRecord;
    dropVoidedLine(order, saved);
    expect(order.guestdata.isItemVoid).toBeUndefined();
    dropVoidedLine(order, unsaved);
    expect(order).toMatchObject({ guestdata: { isItemVoid: 1 }, orderdata: [{ void: 3, addFlag: -1 }] });
  });

  it.each([
    [0, [1003]],
    [1, [1001, 1002, 1003]],
  ] as const)('of three modifiers on a line with addFlag %i, voiding two leaves %o', (addFlag, left) => {
    const three = [1001, 1002, 1003].map((number) => modifier({ moditemorderid: `ITMNO_${number}` }));
    const owner = line({ addFlag, modifier: [...three] });
    dropVoidedModifier(owner, three[0]);
    dropVoidedModifier(owner, three[1]);
    expect(owner.modifier.map((part) => part.moditemorderid)).toEqual(
      left.map((number) => `ITMNO_${number}`),
    );
  });

  it('appends the voided part under a free id, replaces it and takes it back', () => {
    const lines = [line({ itemorderid: 'ITMNO_1001' }), line({ itemorderid: 'ITMNO_1003' })];
    keepPendingVoid(lines, undefined, line({ itemorderid: 'ITMNO_1001', void: 1 }));
    keepPendingVoid(lines, lines[2], line({ void: 1, quantity: 2 }));
    expect(lines.slice(2)).toMatchObject([{ itemorderid: 'ITMNO_1004', quantity: 2 }]);
    keepPendingVoid(lines, lines[2], {});
    keepPendingVoid(lines, undefined, {});
    expect(lines).toHaveLength(2);
  });
});

describe('several lines at once', () => {
  it('holds only what is unsent, and fires what is held or unsent', () => {
    const [fresh, sent] = [line({ quantity: 2 }), line({ addFlag: 1, difference: 0 })];
    const held = line({ addFlag: 1, hold: 1, holdcourse: 1, quantity: 3, difference: 0 });
    expect(holdOrFire([fresh, sent], 1)).toEqual([expect.objectContaining({ quantity: 2, hold: 1 })]);
    expect(holdOrFire([line(), sent, held], 0)).toMatchObject([
      { hold: 0, difference: 1 },
      { hold: 0, holdcourse: 0, difference: 3 },
    ]);
    expect(sent).toMatchObject({ hold: 0, difference: 0 });
  });

  it('stamps only the lines that move, and marks the saved ones', () => {
    const lines = [line({ pax: 3, addFlag: 1 }), line({ pax: 2 }), line({ pax: 2, addFlag: 1 })];
    moveToSeat(lines, 3, { modifiedBy: '7' });
    expect(lines.map(({ pax, updated, modifiedBy }) => [pax, updated, modifiedBy])).toEqual([
      [3, 0, undefined],
      [3, 0, '7'],
      [3, 1, '7'],
    ]);
  });
});

describe('footer', () => {
  it.each<[Partial<OrderItemLine>[], string]>([
    [[{ quantity: 1.5 }, { quantity: 2 }], '3.50'],
    [[{ quantity: 0.1 }, { quantity: 0.2 }, { quantity: 0.7 }, { quantity: 4, devideBy: 2 }], '3'],
    [[{ void: 1 }], ''],
  ])('counts %j as "%s"', (lines, count) => expect(totalItemCount(lines.map(line), 2)).toBe(count));

  it.each([
    ['Cash', '1', '', '0|$ 12.50|0', 'M|r||$ 12.50|0'],
    ['cash', '2', 'Till', '0|12.50 $|0', 'M|r||12.50 $|0|Till'],
    ['Bank', '1', 'Card', '', 'M|r|'],
  ])('%s, sign at %s, "%s"', (paymenttype, signplacement, note, paymentremarks, description) => {
    const currency = { sign: '$', signplacement, digitsafterdecimal: '2' };
    const payment = { paymenttype, description: 'M|r|', amount: 12.5 };
    expect(paymentTexts(payment, currency, note)).toEqual({ paymentremarks, description });
  });

  it('itemises an account charge with modifiers first and without what is voided', () => {
    const discount = [5, 3, 9].map((discountamount) => ({
      discountamount,
      void: discountamount === 9 ? 1 : 0,
    }));
    const sauce = modifier({ alternate_name: 'Sauce', price: 1, totalmodprice: 2.2 });
    const steak = line({ alternate_name: 'Steak', quantity: 2, baseprice: 20, totalprice: 35.2 });
    Object.assign(steak, { discount, modifier: [sauce, modifier({ void: 1 })] });
    const { itemdetail } = accountChargeAmounts([steak, line({ void: 1 })], {} as OrderTotals, 2);
    expect(itemdetail).toMatchObject([
      { itemname: 'Sauce', ismodifier: 'true', rate: 2, discountamount: '0.00', totalamount: '2.20' },
      { itemname: 'Steak', ismodifier: 'false', rate: 40, discountamount: '8.00', totalamount: '35.20' },
    ]);
  });
});

describe('running orders', () => {
  const header = (guestunkid: string, tableunkid: string, isNewOrder = 0) =>
    ({ ordertype: 'DINEIN', guestunkid, tableunkid, isNewOrder }) as OrderHeader;
  const saved = ['a', 'b'].map((order_timestamp) => ({ order_timestamp, display_order_no: '' }));

  // * has unsaved changes, + is new, ! is shown
  it.each([
    ['a new order comes last', header('n', '1', 1), [], 'a b n*+!'],
    ['a saved one is listed once', header('a', '1'), [header('b', '1')], 'a! b*'],
    [
      'other tables stay out',
      header('n', '1', 1),
      [header('x', '2', 1), header('m', '1', 1), header('n', '1', 1)],
      'a b n*+! m*+',
    ],
  ])('%s', (_name, shown, unsaved, expected) => {
    const entries = runningOrderEntries(saved, shown, unsaved).map(
      (entry) =>
        entry.order_timestamp +
        (entry.isDirty ? '*' : '') +
        (entry.isNew ? '+' : '') +
        (entry.isSelected ? '!' : ''),
    );
    expect(entries.join(' ')).toBe(expected);
  });
});

it('of the promotions only the live ones that lowered a price are in the subtotal', () => {
  const given = (ispromodiscount: number, discountamount: number, voided = 0) =>
    ({ ispromodiscount, discountamount, void: voided }) as ItemDiscountLine;
  const { ordinary, lowersPrice, shownAsDiscount } = DiscountKind;
  const discount = [
    given(lowersPrice, 2),
    given(lowersPrice, 4, 1),
    given(shownAsDiscount, 8),
    given(ordinary, 16),
  ];
  const extra = modifier({ discount: [given(lowersPrice, 0.2)] });
  expect(promotionsInPrices([line({ discount, modifier: [extra] }), line({ discount, void: 1 })])).toBe(2.2);
});
