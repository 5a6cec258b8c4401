import { expect, it } from 'vitest';
import type { MenuSubGroup } from '../../core/records/menu-records.ts';
import type { PortalStockEntry } from '../../services/item-lookup/portal-stock.ts';
import {
  askedItem,
  changedItem,
  frozenEntry,
  hasOwnSwitch,
  isQuantity,
  OWN,
  type PortalMenuEntry,
  portalState,
  searched,
  sectionOf,
  stockSheet,
} from './item-lookup.rules.ts';

const product = (productunkid: string, product_name: string) => ({
  productunkid,
  product_name,
  menutranunkid: `m${productunkid}`,
});
const PIZZA = {
  isitemgroup: '1',
  itemgroupunkid: '7',
  product_name: 'Pizza',
  menutranunkid: 'mg',
  products: { 1: product('2', 'Small'), 2: product('3', 'Large') },
};
const SUBGROUP = {
  products: { 1: product('1', 'Soup'), 2: PIZZA, 3: product('4', 'Soup') },
} as unknown as MenuSubGroup;

const section = (stock: PortalStockEntry[] = [], frozen = '') =>
  sectionOf(
    SUBGROUP,
    (entry) => ({
      category_name: '',
      taxgroup_name: '',
      isfreeze: entry.product_name === frozen,
      freeze_reason: null,
      menu_stock: entry.productunkid,
    }),
    stock,
  );

it.each([
  ['', 'Soup Pizza Small Large Soup'],
  ['PIZ', 'Pizza Small Large'],
  ['lar', 'Pizza Large'],
  ['tea', ''],
])('a search for "%s" leaves "%s"', (text, names) => {
  expect(
    searched(section(), text)
      .products.map((row) => row.product_name)
      .join(' '),
  ).toBe(names);
});

it('gives a variant a switch only while its group is on sale, and knows what the portal would refuse', () => {
  const switches = (menuType: string, ...state: Parameters<typeof section>) =>
    section(...state)
      .products.map((row) => +hasOwnSwitch(row, { menuType } as PortalMenuEntry))
      .join('');
  const stock = (item_in_stock: number): PortalStockEntry[] => [
    { pos_ref_id: '1', count: 1, item_in_stock: 1, update_status: 'IN-PROCESS' },
    { pos_ref_id: '7', count: 1, item_in_stock, variant: [{ pos_ref_id: '2', count: 1, item_in_stock: 0 }] },
    { pos_ref_id: '4', count: 1, item_in_stock: 1, update_status: 'NOT-AVAILABLE' },
  ];
  expect([
    switches(OWN),
    switches(OWN, [], 'Pizza'),
    switches('other', stock(1)),
    switches('other', stock(0)),
  ]).toEqual(['11111', '11001', '11101', '11001']);
  expect(section(stock(1)).products.map(portalState)).toEqual([
    'inProcess',
    'inStock',
    'outOfStock',
    'notListed',
    'notListed',
  ]);
});

it('names products, item groups and variants as the hub, the other terminals and the file know them', () => {
  const rows = section().products;
  const [soup, pizza, small] = rows;
  expect([soup, pizza, small].map((row) => changedItem(row, 0, row === soup))).toMatchObject([
    { pos_item_id: '1', item_group_id: '', is_variant: 0, item_update_flag: 1 },
    { pos_item_id: '', item_group_id: 'ig_7', is_variant: 0, item_update_flag: 0 },
    { pos_item_id: 'ig_2', item_group_id: 'ig_7', is_variant: 1 },
  ]);
  expect(askedItem(pizza)).toMatchObject({
    itemid: 'ig_7',
    isgroup: true,
    variant: [{ id: 'ig_2' }, { id: 'ig_3' }],
  });
  expect([pizza, small].map((row) => frozenEntry(row, 'Oven'))).toMatchObject([
    { menuunkid: 'mg', product_type: 'ITEMGROUP', unkid: '7' },
    { menuunkid: 'm2', product_type: 'ITEM', unkid: '2' },
  ]);
  expect(stockSheet(rows).map(({ ItemName, Stock }) => `${ItemName} ${Stock}`)).toEqual([
    'Soup 1',
    'Small 2',
    'Large 3',
  ]);
  expect(['2.5', '0', '', ' ', '-1', 'two', '0x10', '1e999'].filter(isQuantity)).toEqual(['2.5', '0']);
});
