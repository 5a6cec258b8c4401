import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import type { InventoryItem } from '../../core/records/master-data.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { demo } from '../../testing/back-office.ts';
import { allClosed, button, textsOf } from '../../testing/dialog-gestures.ts';
import { signIn } from '../../testing/sign-in.ts';
import { ItemConsolidatePage } from './item-consolidate.page.ts';

it('orders what indents ask for, keeps its edits when that is refused, and asks after a lost answer', async () => {
  await page.viewport(1280, 800);
  await demo('table/stock_move', undefined, 'DELETE');
  await signIn('storeman');
  const items = await demo<InventoryItem[]>('table/item');
  const item_detail = ['Flour', 'Tomatoes', 'Flour'].map((name) => ({
    ...items.find((item) => item.name === name),
    auth_qty: 4,
  }));
  await demo('table/document', { add: { type: '11', body: { item_detail } } });
  const indents = await demo<{ id: string }[]>('table/document?type=11');
  const setRoot = vi.spyOn(TestBed.inject(NavigatorService), 'setRoot').mockResolvedValue();
  const fixture = TestBed.createComponent(ItemConsolidatePage);
  fixture.componentInstance.indentIds = [indents.at(-1)!.id];
  (fixture.nativeElement as HTMLElement).classList.add('ion-page');
  fixture.autoDetectChanges();

  await expect.poll(() => textsOf('[data-label=Authorised]')).toEqual(['8.00 kg', '4.00 kg']);
  await page.getByRole('textbox', { name: 'Order quantity' }).first().fill('100');
  await expect.poll(() => textsOf('[data-label=Subtotal]')[0]).toBe('85.00');
  for (const kind of ['reply', 'lose-request']) {
    await demo('faults', { path: 'inv_purchaseorder/save_ml_po', kind, times: 1 });
    await button('Purchase orders').click();
    await button('OK').click();
    await allClosed();
  }
  // Nobody knows whether the last ones have arrived.
  await button('Purchase orders').click();
  await button('Yes').click();

  await expect.poll(() => setRoot).toHaveBeenCalledExactlyOnceWith('PurchaseOrderPage');
  const orders = await demo<{ total: number }[]>('table/document?type=8&status=CREATED');
  expect(orders.slice(-2).map(({ total }) => total)).toContain(89.25);
  expect(orders).toHaveLength(4);
});
