import { expect, it, vi } from 'vitest';
import type { MenuConfig } from '../records/menu-records.ts';
import { packMenu, unpackMenu } from './packed-menu.ts';

const menuOf = (...lists: unknown[]) =>
  ({
    menuunkid: '7',
    menugroup: {
      1: { menusubgroup: Object.fromEntries(lists.map((products, at) => [at, { sortkey: at, products }])) },
    },
  }) as unknown as MenuConfig;
const stored = (menu: MenuConfig) => unpackMenu(JSON.parse(JSON.stringify(packMenu(menu))) as object);
const productsOf = (menu: MenuConfig, subGroup: number) => menu.menugroup![1].menusubgroup[subGroup].products;

it.each([
  ['no menu', {}],
  ['empty lists', menuOf([], {}, null, undefined)],
  [
    'values that only look alike',
    menuOf({ 1: { a: '1', b: '' }, 2: { a: 1, b: null }, 3: { a: '1', b: 0 } }),
  ],
  [
    'a field that some products lack',
    menuOf({ 1: { a: 1, b: 2 }, 2: { a: 1 }, 3: { a: 1, b: 2 }, 4: { b: 2 } }),
  ],
  ['an item group', menuOf({ x: { products: { 1: { a: 1 } } }, b: { products: { 1: { a: 2 } } } })],
  [
    'any letters',
    menuOf({ 1: { name: 'Crème "\\è" 🍮\ud83c' } }, { 1: { name: 'شاي' } }, { 1: { name: '茶' } }),
  ],
])('gives back %s as it was', (_, menu) => {
  expect(JSON.stringify(stored(menu))).toBe(JSON.stringify(menu));
});

it('reads a menu that an earlier version stored', () => {
  const menu = menuOf({ 1: { a: 1 } });
  expect(unpackMenu(menu)).toEqual(menu);
});

it('makes the products of a sub-group when they are asked for, once, each with lists of its own', () => {
  const modifier: unknown[] = [];
  const menu = stored(menuOf({ 1: { name: 'Soup' } }, { 1: { modifier }, 2: { modifier } }));
  const parse = vi.spyOn(JSON, 'parse');
  const products = productsOf(menu, 1) as Record<string, { modifier?: unknown }>;
  expect(productsOf(menu, 1)).toBe(products);
  expect(products[1].modifier).not.toBe(products[2].modifier);
  expect(parse).toHaveBeenCalledOnce();
  expect(parse.mock.calls[0][0]).not.toContain('Soup');
  parse.mockRestore();
});
