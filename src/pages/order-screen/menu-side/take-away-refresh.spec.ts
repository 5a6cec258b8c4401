import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import { DatabaseService } from '../../../core/database/database.service.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { demo } from '../../../testing/back-office.ts';
import { signIn } from '../../../testing/sign-in.ts';
import { TakeAwayRefresh } from './take-away-refresh.ts';

const rename = async (product_name: string, modifiergroup_name: string) => {
  await demo('table/product', { where: { SKU: '101' }, set: { product_name } });
  const where = { modifiergroup_name: modifiergroup_name === 'Extras' ? 'Toppings' : 'Extras' };
  await demo('table/modifier_group', { where, set: { modifiergroup_name } });
};

it.each([
  ['takes the new menu with its choices', undefined, 'Cheese bread', 'Extras'],
  [
    'keeps the stored menu when it is refused',
    { kind: 'reply', reply: { status: 'error' } },
    'Garlic bread',
    'Toppings',
  ],
  ['keeps it when the server fails', { kind: 'http' }, 'Garlic bread', 'Toppings'],
  ['does not wait long for it', { kind: 'delay', ms: 4000 }, 'Garlic bread', 'Toppings'],
])('the refresh at the counter %s', async (_, fault, name, choices) => {
  await signIn('counter');
  const refresh = TestBed.inject(TakeAwayRefresh);
  expect(refresh.isDue).toBe(false);
  const storage = TestBed.inject(StorageService);
  const database = TestBed.inject(DatabaseService);
  storage.add('multiModeTakeAway', true);
  storage.add('MenuItemLayout', 'withImage');
  await database.saveConfiguration('outlet-logo', 'for outages');
  expect(refresh.isDue).toBe(true);

  await rename('Cheese bread', 'Extras');
  onTestFinished(() => rename('Garlic bread', 'Toppings'));
  if (fault) await demo('faults', { path: 'frontservice/getFrontData', ...fault });
  expect(await refresh.truncateConfigurationForTakeAway()).toBe(!fault);
  expect(JSON.stringify(await database.getConfiguration('APP_menuconfig'))).toContain(
    `"product_name":"${name}"`,
  );
  const groups = Object.values(storage.read('APP_modifiers')!);
  expect(groups.map((group) => group.modifiergroup_name)).toContain(choices);
  expect(storage.read('MenuItemLayout')).toBe('withImage');
  expect(await database.getConfiguration('outlet-logo')).toBe('for outages');
});
