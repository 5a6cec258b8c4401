import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { EventBus } from '../../core/event-bus.ts';
import { textsOf } from '../../testing/dialog-gestures.ts';
import { signIn } from '../../testing/sign-in.ts';
import { OrderSummaryPage } from './order-summary.page.ts';

it('shows all orders of a day on which none runs, also when one is stored while it is read', async () => {
  await page.viewport(1280, 800);
  await signIn('manager', { outlet: 'Kitchen' });
  const fixture = TestBed.createComponent(OrderSummaryPage);
  fixture.autoDetectChanges();
  const chosen = () => textsOf('[role=tab][aria-selected=true]').join();
  await expect.poll(chosen).toMatch(/Running \d/);

  fixture.componentInstance['changeDay']('2026-01-01');
  TestBed.inject(EventBus).publish('order:stored', []);
  await expect.poll(chosen).toMatch(/All 0/);
});
