import { expect, it } from 'vitest';
import { QuantityQuestion } from '../../order/items/item-order-rules.ts';
import { itemNameFault } from '../../order/items/line.rules.ts';
import { answersOf, boundsOf, isWithin, stepsOf } from './item-wizard.rules.ts';

const { count, weight } = QuantityQuestion;

it('asks only what is needed, always in the same order', () => {
  const all = { askQty: weight, isOpenPrice: true, askPax: true, askCourse: true, askName: true };
  expect(stepsOf(all)).toEqual(['name', 'course', 'seat', 'price', 'qty']);
  expect(stepsOf({ ...all, askName: false, askCourse: false, askQty: 0 })).toEqual(['seat', 'price']);
});

it.each([
  ['seat', count, '50', ['1', '99'], ['', '0', '100']],
  ['price', count, '50.0000', ['5', '50', '7.'], ['', '4.99', '50.01']],
  ['price', count, '0', ['5', '9000'], ['4.99']],
  ['price', count, '', ['9000'], ['0']],
  ['qty', count, '50', ['1', '999'], ['', '00', '0.5', '1000']],
  ['qty', weight, '50', ['0.0001', '999'], ['0', '999.01']],
] as const)(
  '%s (question %i, highest price "%s") takes %j, not %j',
  (step, askQty, maximum_price, good, bad) => {
    const bounds = boundsOf({ minimum_price: '5.0000', maximum_price }, askQty)[step];
    expect([...good, ...bad].filter((entry) => isWithin(entry, bounds))).toEqual(good);
  },
);

it.each([
  ['  ', "Item name can't be empty"],
  ['Tea|pot', 'Pipe (|) Sign not allowed!'],
  [' Tea ', undefined],
])('the name "%s"', (name, fault) => expect(itemNameFault(name)).toBe(fault));

it('renames the item only when it asked for a name', () => {
  const item = { product_name: 'Tea', alternate_name: 'Thé', alternate_name_print: 'Tee' };
  const values = { name: ' Chai ', course: '', seat: '1', price: '3', qty: '2' };
  expect(answersOf(item, ['qty'], values)).toMatchObject({ ...item, quantity: '2' });
  expect(answersOf(item, ['name'], { ...values, name: 'Thé' })).toMatchObject(item);
  expect(answersOf(item, ['name'], values)).toMatchObject({
    product_name: 'Chai',
    alternate_name: 'Chai',
    alternate_name_print: 'Chai',
  });
});
