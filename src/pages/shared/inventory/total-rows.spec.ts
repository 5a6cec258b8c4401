/*
 * Renders the totals in a real browser, because the widths depend on the layout and its media
 * query. A small host component supplies eight rows, which fill both columns of four.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { TotalRowsComponent } from './total-rows.component.ts';

@Component({
  selector: 'app-place',
  imports: [TotalRowsComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<total-rows [rows]="rows" />',
})
class Place {
  readonly rows = ['Item price', 'Charge', 'Discount', 'Tax', 'Adjustment', 'Off', 'On', 'Total'].map(
    (label) => ({
      label,
      grand: label === 'Total',
      // Two long sums: the first row and the last, which would otherwise share the width.
      text: () => (/price|Total/.test(label) ? '1112560444390.04' : '0.00'),
    }),
  );
}

it('has room on a phone for the sum of the lines and the total', async () => {
  const { innerWidth, innerHeight } = window;
  // Narrow and upright, so the rule for the grand row applies.
  await page.viewport(390, 844);
  const fixture = TestBed.createComponent(Place);
  fixture.detectChanges();
  const totals = document.querySelector('total-rows')!;
  // Content that doesn't fit would make the scroll width the larger one.
  expect(totals.scrollWidth).toBe(totals.clientWidth);
  await page.viewport(innerWidth, innerHeight);
});
