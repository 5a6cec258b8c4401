import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { EventBus } from '../../core/event-bus.ts';
import { textsOf } from '../../testing/dialog-gestures.ts';
import { signIn } from '../../testing/sign-in.ts';
import { OrderSummaryPage } from './order-summary.page.ts';

const chosenTab = () => textsOf('[role=tab][aria-selected=true]').join();

async function openSummary(): Promise<OrderSummaryPage> {
  await page.viewport(1280, 800);
  await signIn('manager', { outlet: 'Kitchen' });
  const fixture = TestBed.createComponent(OrderSummaryPage);
  fixture.autoDetectChanges();
  await expect.poll(chosenTab).toMatch(/Running \d/);
  return fixture.componentInstance;
}

/** The list is read once more, and what was asked before is overtaken. */
const storeOrder = () => TestBed.inject(EventBus).publish('order:stored', []);

it('shows all orders of a day on which none runs, also when one is stored while it is read', async () => {
  const summary = await openSummary();
  summary['changeDay']('2026-01-01');
  storeOrder();
  await expect.poll(chosenTab).toMatch(/All 0/);
});

it('ticks all orders, also when one is stored while they are read', async () => {
  const summary = await openSummary();
  void summary['refresh']();
  summary['selectAll'](true);
  storeOrder();
  await expect.poll(() => textsOf('.card-head [role=status]').join()).toMatch(/^[1-9]/);
});
