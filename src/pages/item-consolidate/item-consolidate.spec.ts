/*
 * Runs the consolidation page against a demo back office, whose tables the tests read and change
 * through demo(). Each test files an indent, opens the page on it, works the visible controls, and
 * then looks at the fields or at the orders that were saved.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import type { InventoryItem } from '../../core/records/master-data.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { demo } from '../../testing/back-office.ts';
import { allClosed, button, option, textsOf } from '../../testing/dialog-gestures.ts';
import { signIn } from '../../testing/sign-in.ts';
import { ItemConsolidatePage } from './item-consolidate.page.ts';

/** The page over one indent for four of each of the items. */
async function consolidate(...names: string[]): Promise<void> {
  await page.viewport(1280, 800);
  await signIn('storeman');
  const items = await demo<InventoryItem[]>('table/item');
  // A name given twice makes two entries of one item. The page merges them: Flour twice at 4 shows
  // as a single line of 8.00 kg.
  const item_detail = names.map((wanted) => ({
    ...items.find(({ name }) => name === wanted),
    auth_qty: 4,
  }));
  await demo('table/document', { add: { type: '11', body: { item_detail } } });
  const indents = await demo<{ id: string }[]>('table/document?type=11');
  const fixture = TestBed.createComponent(ItemConsolidatePage);
  // The indent just added is the last of its type. Its id has to be set before change detection
  // starts, since ngOnInit loads with it.
  fixture.componentInstance.indentIds = [indents.at(-1)!.id];
  (fixture.nativeElement as HTMLElement).classList.add('ion-page');
  fixture.autoDetectChanges();
}

it('orders what indents ask for, keeps its edits when that is refused, and asks after a lost answer', async () => {
  await demo('table/stock_move', undefined, 'DELETE');
  await consolidate('Flour', 'Tomatoes', 'Flour');
  const setRoot = vi.spyOn(TestBed.inject(NavigatorService), 'setRoot').mockResolvedValue();

  await expect.poll(() => textsOf('[data-label=Authorised]')).toEqual(['8.00 kg', '4.00 kg']);
  // At a price of 0.80 this gives the subtotal of 80.00 awaited next, which shows that the typed
  // quantity has reached the line.
  await page.getByRole('textbox', { name: 'Order quantity' }).first().fill('100');
  await expect.poll(() => textsOf('[data-label=Subtotal]')[0]).toBe('80.00');
  // Two tries fail in different ways: the first save is refused, the second is carried out but its
  // answer gets lost. The edits have to outlive both.
  for (const kind of ['reply', 'lose-reply']) {
    await demo('faults', { path: 'inv_purchaseorder/save_ml_po', kind, times: 1 });
    await button('Purchase orders').click();
    await button('OK').click();
    await allClosed();
  }
  // The last ones have arrived, and are named.
  await button('Purchase orders').click();
  // Agrees to save again although the orders of the lost answer exist already.
  await button('Yes').click();

  // Exactly one call also proves that neither failed try left the page.
  await expect.poll(() => setRoot).toHaveBeenCalledExactlyOnceWith('PurchaseOrderPage');
  const orders = await demo<{ total: number }[]>('table/document?type=8&status=CREATED');
  expect(orders.slice(-2).map(({ total }) => total)).toContain(84);
  // The full count would change if a try had saved more or fewer orders than expected.
  expect(orders).toHaveLength(6);
});

it('prices a line as an order at its vendor would, and keeps a typed price when the vendor changes', async () => {
  const items = await demo<InventoryItem[]>('table/item');
  const [flour, tomatoes] = ['Flour', 'Tomatoes'].map((wanted) => items.find(({ name }) => name === wanted)!);
  const { itemmasterunkid: item, unitunkid } = flour;
  await demo('table/supplier_price', { where: { item }, set: { price: 1.5, unitunkid } });
  // A second price for Flour, at the supplier of Tomatoes, so that a change to that vendor has to
  // show as another price.
  const listed = { item, supplier: tomatoes.supplierunkid, price: 2, unitunkid: '0', taxgroupunkid: '' };
  await demo('table/supplier_price', { add: listed });
  await consolidate('Flour', 'Tomatoes');
  const prices = page.getByRole('textbox', { name: 'Price' });
  const shown = () => prices.elements().map((field) => (field as HTMLInputElement).value);
  await expect.poll(shown).toEqual(['1.50', '2.20']);

  // Marks the price of Tomatoes as typed. After the change of vendor it is still 9, while Flour
  // goes from 1.50 to the 2.00 listed there.
  await prices.nth(1).fill('9');
  await button('Assign vendor').click();
  const vendors = await TestBed.inject(InventoryApiService).getVendorList();
  const { company } = vendors.find(({ id }) => id === tomatoes.supplierunkid)!;
  // Matches the beginning only, so the option may show more than the company's name.
  await option(new RegExp(`^${company}`)).click();
  await expect.poll(shown).toEqual(['2.00', '9']);
});
