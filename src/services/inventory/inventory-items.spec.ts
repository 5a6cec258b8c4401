/*
 * Puts the item service's questions to a demo back office and answers the dialogs as a user would.
 * Both tests sign in, take a catalog from `getInventoryData` and hand it back to the method under
 * test. A call that opens a dialog is kept as a promise, and awaited once the dialog is answered.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { demo } from '../../testing/back-office.ts';
import type { Id } from '../../core/records/values.ts';
import { allClosed, button, option } from '../../testing/dialog-gestures.ts';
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
  // Not awaited yet: 21 passes the limit that 20 kept, and the promise settles only when the
  // confirmation is answered.
  const tooMany = receive(21);
  await expect.element(page.getByRole('listitem')).toHaveTextContent('<i>Wine');
  await button('Cancel').click();
  expect(await tooMany).toBe(false);
  // With the stock read failing there are no levels to compare, so the same 21 goes through
  // unasked.
  await demo('faults', { path: 'inv_voucher/get_stock', kind: 'http' });
  expect(await receive(21)).toBe(true);
});

it("offers an item's only unit to a line that has lost its own", async () => {
  await signIn('storeman');
  const invItems = TestBed.inject(InventoryItemsService);
  const catalog = await invItems.getInventoryData();
  const { itemmasterunkid, unitunkid } = catalog.active.find(({ name }) => name === 'Candles')!;
  const choose = (curr_unitunkid: Id) =>
    invItems.unitSelection(catalog, {
      itemmasterunkid,
      curr_unitunkid,
      currentPrice: 4,
      myEvent: new MouseEvent('click'),
    });

  // No unit has this id, so the price counts as one of the base unit, and 4 stays 4.
  const chosen = choose('taken off');
  await option('piece').click();
  expect(await chosen).toMatchObject({ unitunkid, price: 4 });
  expect(await choose(unitunkid)).toBeUndefined();
  // `unitSelection` doesn't wait for its notice, which is still open here.
  await button('OK').click();
  await allClosed();
});
