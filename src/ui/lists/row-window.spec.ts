/*
 * Scrolls a list of 600 rows of two heights in a real layout and compares where the visible rows
 * stand with where they would stand if all were drawn. `ROWS` gives the heights, `places` the
 * expected positions, and `strayed` gathers each deviation, so that one failure shows them all.
 * Last, a row put in front moves the others, and taps must be off for that.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { SteadyDirective } from '../directives/steady.directive.ts';
import { RowWindowDirective } from './row-window.directive.ts';

/**
 * Every ninth row is a low one, beginning with row 0. Row 9 thus stands at 32 + 8 * 64 = 544.
 */
const ROWS = Array.from({ length: 600 }, (_, at) => ({ at, height: at % 9 ? 64 : 32 }));
/** Where each row stands from the top of the list. */
const places = ROWS.map(({ at }) => ROWS.slice(0, at).reduce((sum, { height }) => sum + height, 0));

/**
 * Without padding and border spacing a row is exactly as high as its cell, so the sums in `places`
 * hold to the pixel.
 */
@Component({
  imports: [RowWindowDirective, SteadyDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  // As in the theme.
  styles: `
    .row-window {
      overflow-anchor: none;
    }
    .row-window::before,
    .row-window::after {
      content: '';
      display: block;
      block-size: var(--before);
    }
    .row-window::after {
      block-size: var(--after);
    }
  `,
  template: `
    <div style="block-size: 400px; overflow-y: auto">
      <table style="border-spacing: 0">
        <tbody steady #view="rowWindow" [rowWindow]="rows" [drawnAtOnce]="24">
          @for (row of view.drawn; track row) {
            <tr [id]="row.at">
              <td style="padding: 0" [style.block-size.px]="row.height"></td>
            </tr>
          }
        </tbody>
      </table>
    </div>
  `,
})
class LongListComponent {
  rows = ROWS;
}

it('no row moves but with the finger, though captions are lower than the rows between them; then a tap is missed', async () => {
  const fixture = TestBed.createComponent(LongListComponent);
  fixture.autoDetectChanges();
  const scroller = (fixture.nativeElement as HTMLElement).querySelector('div')!;
  const body = scroller.querySelector('tbody')!;
  const strayed: string[] = [];
  const scrollTo = async (position: number) => {
    scroller.scrollTop = position;
    // Scroll events are dispatched before the callbacks of the same frame, so the window has
    // followed by the time the timeout runs.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const { top, bottom } = scroller.getBoundingClientRect();
    const seen = [...scroller.querySelectorAll('tr')].filter((row) => {
      const place = row.getBoundingClientRect();
      return place.bottom > top && place.top < bottom;
    });
    // With no row in view the loop below would have nothing to object to, and a blank screen would
    // pass.
    if (!seen.length) strayed.push(`nothing at ${position}`);
    if (body.style.pointerEvents) strayed.push(`a tap missed at ${position}`);
    for (const row of seen) {
      const off = row.getBoundingClientRect().top - top + position - places[Number(row.id)];
      if (Math.abs(off) > 1) strayed.push(`${row.id} by ${off} at ${position}`);
    }
  };
  for (let position = 0; position < 20_000; position += 250) await scrollTo(position);
  for (let position = 20_000; position >= 0; position -= 250) await scrollTo(position);
  // A jump far past the 24 drawn rows. The rows above were measured on the way, so the space kept
  // for them is no longer an estimate.
  await scrollTo(10_000);
  expect(strayed).toEqual([]);

  // The new row pushes the old ones 64 px down without any scrolling.
  fixture.componentInstance.rows = [{ at: -1, height: 64 }, ...ROWS];
  fixture.detectChanges();
  await new Promise((resolve) => setTimeout(resolve));
  expect(body.style.pointerEvents).toBe('none');
});
