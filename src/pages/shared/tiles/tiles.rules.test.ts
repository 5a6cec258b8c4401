import { describe, expect, it } from 'vitest';
import { gridName, sameTiles, stockText, tileWindow } from './tiles.rules.ts';

describe('the name on a tile', () => {
  const latte = { product_name: 'Latte large', alternate_name: 'Milchkaffee' };
  it.each([
    ['the name', latte, true, 'Latte large'],
    ['the alternate name', latte, false, 'Milchkaffee'],
    ['the name where there is no other', { ...latte, alternate_name: '' }, false, 'Latte large'],
    ['the variant inside its group', { ...latte, variant_name: 'L', groupItem: true }, false, 'L'],
    ['not the variant outside it', { ...latte, variant_name: 'L' }, true, 'Latte large'],
    ['no empty variant', { ...latte, variant_name: '', groupItem: true }, true, 'Latte large'],
  ])('is %s', (_, record, showDefaultName, name) => {
    expect(gridName(record, showDefaultName)).toBe(name);
  });
});

it.each([
  ['17.0000', '17'],
  ['2.5000', '2.5'],
  [null, ''],
])('a stock of %s reads "%s"', (stock, shown) => {
  expect(stockText(stock)).toBe(shown);
});

describe('the drawn part of a long list', () => {
  const viewport = { columns: 5, rowPitch: 100, height: 450 };
  it.each([
    ['at the top', 1003, 0, { start: 0, end: 30, above: 0, below: 19_500 }],
    ['in the middle', 1003, 1050, { start: 40, end: 85, above: 800, below: 18_400 }],
    ['at a last row that is not full', 1003, 19_650, { start: 970, end: 1003, above: 19_400, below: 0 }],
    ['scrolled beyond a list that shrank', 60, 9000, { start: 25, end: 60, above: 500, below: 0 }],
    ['pulled down over the top', 60, -300, { start: 0, end: 30, above: 0, below: 600 }],
  ])('%s', (_, count, scrollTop, drawn) => {
    expect(tileWindow(count, { ...viewport, scrollTop })).toEqual(drawn);
  });
});

it('knows a list again in other copies, so that it stays where it was scrolled to', () => {
  const list = (...ids: string[]) => ids.map((id) => ({ product_name: 'Dip', modifieritemtranunkid: id }));
  expect(sameTiles(list('1', '2'), list('1', '2'))).toBe(true);
  expect(sameTiles(list('1', '2'), list('1', '3'))).toBe(false);
  expect(sameTiles(list('1'), list('1', '2'))).toBe(false);
});
