import { expect, it } from 'vitest';
import { Privilege } from '../../core/privileges.ts';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import { type ItemDiscountLine, ReceiptType } from '../../order/engine/order-record.ts';
import { taxRate, testMaster } from '../../order/engine/testing/master.fixture.ts';
import { holdRights, itemFigures, modifierFigures, shareText } from './ordered-item.rules.ts';

const model = new OrderItemModel(testMaster({ food: [taxRate('a', 10), taxRate('b', 5)] }));
const product = { productunkid: '1', product_name: 'Burger', taxgroupunkid: 'food' };
const discount = (discountvalue: number, kind: number) =>
  ({ discounttype: 1, discountvalue, discountamount: 9, ispromodiscount: 0, void: kind }) as ItemDiscountLine;

it("shows a split line's share, without exempt taxes and voided discounts", () => {
  const line = model.prepareItem({ ...product, price: 10, quantity: 4 });
  Object.assign(line, { devideBy: 2, discount: [discount(10, 0), discount(50, 1)] });
  line.tax[1].isexempt = 1;
  const { subtotal, totalDiscount, totalTax, total } = itemFigures(model.recalculateLine(line));
  expect([subtotal, totalDiscount]).toEqual([20, 2]);
  expect(totalTax).toBeCloseTo(total - 18);
  expect(totalTax).toBe(Number(line.tax[0].taxTotal));
});

it('adds up for a modifier that was chosen twice on each of three items', () => {
  const modifier = model.prepareModifierItem({ ...product, modifieritemtranunkid: '9', price: 2 }, 3);
  const line = model.prepareItem({
    ...product,
    price: 10,
    quantity: 3,
    modifier: [{ ...modifier, quantity: 2 }],
  });
  const figures = modifierFigures(model.recalculateLine(line).modifier[0], line);
  expect(figures).toMatchObject({ rate: 2, subtotal: 12, total: 13.8 });
  line.devideBy = 2;
  const half = modifierFigures(model.recalculateLine(line).modifier[0], line);
  expect(half).toMatchObject({ subtotal: 6, total: 6.9 });
});

it.each([
  [1, 2, '1/2'],
  [4, 2, '2'],
])('%i split by %i is %s', (quantity, devideBy, shown) =>
  expect(shareText({ quantity, devideBy })).toBe(shown),
);

const { holdItem, fireItem, holdCourse, fireCourse } = Privilege;
const ALL: Privilege[] = [holdItem, fireItem, holdCourse, fireCourse];

it.each([
  [{ addFlag: 0 }, ReceiptType.byCourse, ALL, ['canHold', 'canHoldCourse']],
  [{ addFlag: 0 }, ReceiptType.bySeat, ALL, ['canHold']],
  [{ addFlag: 1 }, ReceiptType.byCourse, ALL, []],
  [{ hold: 1 }, ReceiptType.byCourse, ALL, ['canFire', 'canHoldCourse']],
  [{ hold: 1, holdcourse: 1 }, ReceiptType.bySeatAndCourse, ALL, ['canFire', 'canFireCourse']],
  [{ hold: 1, holdcourse: 1 }, ReceiptType.byCourse, [fireCourse] as Privilege[], ['canFireCourse']],
])('%j in layout %i with %j: %j', (line, layout, held, expected) => {
  const rights = Object.entries(holdRights(line, layout, (code) => held.includes(code)));
  expect(rights.filter(([, granted]) => granted).map(([name]) => name)).toEqual(expected);
});
