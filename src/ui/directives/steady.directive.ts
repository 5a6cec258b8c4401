import { DestroyRef, Directive, ElementRef, inject, Input, NgZone } from '@angular/core';
import { RowWindowDirective } from '../lists/row-window.directive.ts';

const PAUSE_MS = 700;

/**
 * For a list whose entries move by themselves, such as one that grows at its top. When another entry has come to where
 * one stood, taps miss them all for 700 ms: they were meant for what was there before. The keyboard isn't held up.
 * More entries behind the last move none, nor does a `rowWindow` that follows the scrolling.
 */
@Directive({ selector: '[steady]' })
export class SteadyDirective {
  /** "end" for a list that holds on to its end, and grows upwards. */
  @Input() steady: '' | 'end' = '';

  private readonly list = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly rowWindow = inject(RowWindowDirective, { self: true, optional: true });
  private entries: Element[] = [];
  /** The place of the first entry in the whole list. */
  private first = 0;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    const changes = inject(NgZone).runOutsideAngular(() => new MutationObserver(() => this.look()));
    changes.observe(this.list, { childList: true });
    inject(DestroyRef).onDestroy(() => {
      changes.disconnect();
      clearTimeout(this.timer);
    });
  }

  private look(): void {
    const before = this.entries;
    const firstBefore = this.first;
    this.entries = [...this.list.children];
    if (this.steady) this.entries.reverse();
    this.first = this.rowWindow?.first ?? 0;
    // One that is filled anew has nothing that could have moved.
    const isSameList = before.some((entry) => entry.parentElement === this.list);
    const hasMoved = this.entries.some((entry, at) => {
      const stoodHere = before[this.first + at - firstBefore];
      return stoodHere && stoodHere !== entry;
    });
    if (!isSameList || !hasMoved) return;
    this.list.style.pointerEvents = 'none';
    clearTimeout(this.timer);
    this.timer = setTimeout(() => (this.list.style.pointerEvents = ''), PAUSE_MS);
  }
}
