import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import { DatabaseService } from '../../../core/database/database.service.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { demo } from '../../../testing/back-office.ts';
import { signIn } from '../../../testing/sign-in.ts';
import { TakeAwayRefresh } from './take-away-refresh.ts';

const rename = (product_name: string) =>
  demo('table/product', { where: { SKU: '101' }, set: { product_name } });

it.each([
  ['takes the new menu', undefined, 'Cheese bread'],
  ['keeps the stored menu when it is refused', { kind: 'reply', reply: { status: 'error' } }, 'Garlic bread'],
  ['keeps it when the server fails', { kind: 'http' }, 'Garlic bread'],
  ['does not wait long for it', { kind: 'delay', ms: 4000 }, 'Garlic bread'],
])('the refresh at the counter %s', { timeout: 20_000 }, async (_, fault, name) => {
  await signIn('counter');
  const refresh = TestBed.inject(TakeAwayRefresh);
  expect(refresh.isDue).toBe(false);
  TestBed.inject(StorageService).add('multiModeTakeAway', true);
  expect(refresh.isDue).toBe(true);

  await rename('Cheese bread');
  onTestFinished(async () => void (await rename('Garlic bread')));
  if (fault) await demo('faults', { path: 'frontservice/getFrontData', ...fault });
  expect(await refresh.truncateConfigurationForTakeAway()).toBe(!fault);
  const menu = await TestBed.inject(DatabaseService).getConfiguration('APP_menuconfig');
  expect(JSON.stringify(menu)).toContain(`"product_name":"${name}"`);
});
