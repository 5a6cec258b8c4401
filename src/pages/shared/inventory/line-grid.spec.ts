/*
 * Drives the line grid in a browser page and checks what reaches the DOM and the lines. The tests
 * share one `table`, whose `lines` function returns the module's array; `show` refills that array
 * in place and mounts a `Place` of a given width. From there they measure cells, type counts or
 * unfold a line.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { textsOf } from '../../../testing/dialog-gestures.ts';
import { plain, type AnyTable, type LineTable } from './grid.ts';
import { LineGridComponent } from './line-grid.component.ts';

interface Line {
  name: string;
  isvoid: number;
  count: number;
  price: number;
  /** What has been entered as its count. */
  entries: number[];
}

const lines: Line[] = [];
const table: LineTable<Line> = {
  heading: 'Items',
  lines: () => lines,
  columns: [
    { label: 'Item', text: (line) => line.name, pick: () => undefined },
    {
      label: 'Count',
      counted: true,
      text: (line) => plain(line.count),
      // Keeps the count and logs the call, so a test can tell an entry of the same number from no
      // entry at all.
      enter: (line, count) => line.entries.push((line.count = count)),
    },
    { label: 'Unit', words: true, text: () => 'piece', pick: () => undefined },
    {
      label: 'Price',
      text: (line) => plain(line.price),
      enter: (line, price) => (line.price = price),
      // A column with a hint makes the grid foldable, just as an `away` column does.
      hint: () => ({ text: '123456.00 / piece', details: [], apply: () => undefined }),
    },
    { label: 'Difference', away: true, text: (line) => `${line.count - 7} piece` },
    {
      label: 'Total',
      strong: true,
      text: (line) => (line.count * line.price).toFixed(2),
      footer: () => '0.00',
    },
  ],
  remove: () => undefined,
};

@Component({
  selector: 'app-place',
  imports: [LineGridComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<div class="scroll" [style.inline-size.px]="width"><line-grid [table]="table" /></div>',
})
class Place {
  width = 0;
  readonly table = table as unknown as AnyTable;
}

const cells = () => [...document.querySelectorAll<HTMLElement>('line-grid td.num, line-grid .cell')];
/**
 * Both widths are rounded to whole pixels, so a difference of one is not taken for a cut.
 */
const isCut = (cell: HTMLElement) => cell.scrollWidth > cell.clientWidth + 1;

/**
 * Makes one line per amount, which is its price, with a count of 1. The window stays wider than
 * the grid's phone limit, so `width` decides the layout.
 */
async function show(width: number, ...amounts: number[]) {
  await page.viewport(1280, 800);
  lines.splice(
    0,
    lines.length,
    ...amounts.map((price, at) => ({ name: `Item ${at}`, isvoid: 0, count: 1, price, entries: [] })),
  );
  const fixture = TestBed.createComponent(Place);
  fixture.componentInstance.width = width;
  fixture.autoDetectChanges();
  await expect.poll(() => cells().length).toBeGreaterThan(0);
  // Until it has been measured, every table has rows.
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
}

it.each([
  [900, 2.5, 'rows'],
  [900, 12345678.25, 'rows'],
  [640, 2.5, 'rows'],
  [600, 12345678.25, 'lines'],
  [340, 2.5, 'lines'],
])('in %d px shows amounts such as %d whole, as %s', async (width, price, look) => {
  await show(width, 1, price);
  await expect.element(page.getByRole('table')).toHaveClass(look);
  expect(cells().filter(isCut)).toEqual([]);
  // The last line has the tested price. Its total follows when the cell is left: 98765.4321 × 2.5
  // gives 246913.58, which needs a wider column.
  await userEvent.fill(page.getByRole('textbox', { name: 'Count' }).last(), '98765.4321');
  expect(cells().filter(isCut)).toEqual([]);
  await userEvent.keyboard('{Tab}');
  await expect.poll(() => cells().filter(isCut)).toEqual([]);
});

it('takes counts that are typed one after the other, also an old one again, and leaves the prices alone', async () => {
  await show(900, 19, 11, 3, 7);
  await userEvent.click(page.getByRole('textbox', { name: 'Count' }).first());
  // Every count starts at 1. The second line gets a typed 1, which `counted` lets through; the
  // third is passed with Enter alone and logs nothing.
  await userEvent.keyboard('3{Enter}1{Enter}{Enter}30{Enter}');
  expect(lines.map(({ entries, price }) => [entries, price])).toEqual([
    [[3], 19],
    [[1], 11],
    [[], 3],
    [[30], 7],
  ]);
});

it('where there is little room, puts what is seldom needed behind the arrow of its line', async () => {
  const more = () => page.getByRole('button', { name: 'More Item 1' });
  await show(900, 1, 2);
  expect(more().elements()).toEqual([]);
  await show(500, 1, 2);
  expect(document.querySelector('[data-label=Difference]')).toBeNull();
  await userEvent.click(more());
  // The count of 1 less 7.
  expect(textsOf('[data-label=Difference]')).toEqual(['-6 piece']);
  await expect.element(page.getByRole('button', { name: 'Remove' })).toBeVisible();
});
