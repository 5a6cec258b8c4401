/*
 * Checks the stock import's validation against the demo products: a row must be refused exactly
 * when it names an item group.
 */
import type { Product } from '../catalog/tables.ts';
import { terminalForTests } from '../core/test-terminal.ts';

const terminal = terminalForTests('--products', '1');

it('imports the stock of every kind of dish, but of no item group', async () => {
  const dishes = await terminal.demo<Product[]>('table/product');
  // The same valid stock in every row leaves the name as the only ground for refusal.
  const rows = dishes.map(({ product_name: ItemName }) => ({ ItemName, Stock: '5' }));
  await terminal.login('manager');
  const { data } = await terminal.call<{ data: { ItemName: string; can_import: number }[] }>(
    'itemlookup/import_validate',
    { import_data: JSON.stringify(rows) },
  );
  const refused = data.filter(({ can_import }) => !can_import).map(({ ItemName }) => ItemName);
  const groups = dishes.filter(({ isitemgroup }) => isitemgroup === '1');
  // Without any group, the next check could pass on two empty lists.
  expect(groups.length).toBeGreaterThan(0);
  expect(refused).toEqual(groups.map(({ product_name }) => product_name));
});
