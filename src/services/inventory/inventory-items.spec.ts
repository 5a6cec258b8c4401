import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { demo } from '../../testing/back-office.ts';
import { button } from '../../testing/dialog-gestures.ts';
import { signIn } from '../../testing/sign-in.ts';
import { InventoryItemsService } from './inventory-items.service.ts';

it('asks about lines that pass a limit in base units, unless the stock cannot be read', async () => {
  await demo('table/stock_move', undefined, 'DELETE');
  await signIn('storeman');
  const invItems = TestBed.inject(InventoryItemsService);
  const catalog = await invItems.getInventoryData();
  const { itemmasterunkid } = catalog.active.find(({ name }) => name.startsWith('Table wine'))!;
  const { unitunkid } = catalog.unitsOf(itemmasterunkid).find(({ c_factor }) => c_factor === 12)!;
  const receive = (quantity: number) =>
    invItems.CheckMaxMinQtyOutlet(catalog, {
      kind: 'GRN',
      limit: 'MAX',
      lines: [{ itemmasterunkid, unitunkid, quantity, name: '<i>Wine' }],
    });

  expect(await receive(20)).toBe(true);
  const tooMany = receive(21);
  await expect.element(page.getByRole('listitem')).toHaveTextContent('<i>Wine');
  await button('Cancel').click();
  expect(await tooMany).toBe(false);
  await demo('faults', { path: 'inv_voucher/get_stock', kind: 'http' });
  expect(await receive(21)).toBe(true);
});
