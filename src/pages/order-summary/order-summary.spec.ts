import { NgZone } from '@angular/core';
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

/** As the user's taps do. Then an order is stored: the list is read once more, and what was asked is overtaken. */
const overtake = (taps: () => void) =>
  TestBed.inject(NgZone).run(() => {
    taps();
    TestBed.inject(EventBus).publish('order:stored', []);
  });

it('shows all orders of a day on which none runs, also when one is stored while it is read', async () => {
  const summary = await openSummary();
  overtake(() => summary['changeDay']('2026-01-01'));
  await expect.poll(chosenTab).toMatch(/All 0/);
});

it('ticks all orders, also when one is stored while they are read', async () => {
  const summary = await openSummary();
  overtake(() => {
    void summary['refresh']();
    summary['selectAll'](true);
  });
  await expect.poll(() => textsOf('.card-head [role=status]').join()).toMatch(/^[1-9]/);
});
