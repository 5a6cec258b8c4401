import { terminalForTests } from '../core/test-terminal.ts';
import type { Fields } from '../core/values.ts';

const terminal = terminalForTests('--history', '0');
let outletunkid: unknown;

const list = async (name: string, filter = {}) =>
  (await terminal.call<{ data: Fields[] }>(`combolist/${name}`, { outletunkid, ...filter })).data;

beforeEach(async () => {
  await terminal.login('manager');
  [{ outletunkid }] = await terminal.demo('table/outlet');
});

it('names every row of a list, once', async () => {
  const names = `account businesssource currency discount floor inventoryitem menu_price menuitem menuitemcategory
    menuitemsubcategory menusubgroup ordertype paymentmethod paymenttype shift tax taxgroup terminal user`;
  for (const name of names.split(/\s+/)) {
    const rows = await list(name);
    expect(rows, name).not.toEqual([]);
    expect(new Set(rows.map((row) => row['id'])).size, name).toBe(rows.length);
    for (const row of rows) expect([row['id'], row['name']].join('|'), name).not.toMatch(/^\||\|$|undefined/);
  }
});

it('narrows dishes by category, and shifts by day and user', async () => {
  const [{ productunkid: id, categoryunkid }] = await terminal.demo('table/product?SKU=101');
  const dishes = await list('menuitem', { categoryunkid });
  expect(dishes).toContainEqual({ id, name: 'Garlic bread' });
  expect(dishes.length).toBeLessThan((await list('menuitem')).length);

  const [{ shiftno, userunkid, started_time }] = await terminal.demo('table/shift');
  const date = String(started_time).slice(0, 10);
  expect(await list('shift', { date, userunkid })).toMatchObject([{ shiftno }]);
  expect(await list('shift', { date, userunkid: '1' })).toEqual([]);
  expect(await list('shift', { date: '2001-01-01' })).toEqual([]);
});
