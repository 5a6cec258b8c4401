import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import type { TableOrderCard } from '../../../services/dine-in/table-orders.ts';
import { closeTill, Till } from '../../../testing/till.ts';
import { TablePanel } from './table-panel.ts';

afterEach(closeTill);

it('ticks an order only when it opens, never between two taps of the user', async () => {
  const till = await Till.open('manager', [TablePanel]);
  const orders = [await till.save(await till.take()), await till.save(await till.take())];
  const cards = orders.map(({ guestdata }) => ({ ...guestdata }) as unknown as TableOrderCard);
  const panel = TestBed.inject(TablePanel);
  void panel.open('DINEIN', 'Table 1', cards, []);
  const box = (index: number) =>
    page.getByRole('checkbox', { name: orders[index].guestdata.display_order_no, exact: true });

  await expect.element(box(0)).toBeChecked();
  await box(0).click();
  await panel.update(cards, []);
  TestBed.tick();
  await box(1).click();
  await expect.element(box(1)).toBeChecked();
  await expect.element(box(0)).not.toBeChecked();
});
