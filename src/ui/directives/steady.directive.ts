import { DestroyRef, Directive, ElementRef, inject, NgZone } from '@angular/core';

const PAUSE_MS = 700;

/**
 * For a list whose entries move by themselves, such as one that grows at its top. When they have moved, taps miss them
 * all for 700 ms: they were meant for what was there before. The keyboard isn't held up.
 */
@Directive({ selector: '[steady]' })
export class SteadyDirective {
  private readonly list = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private entries: Element[] = [];
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    const changes = inject(NgZone).runOutsideAngular(() => new MutationObserver(() => this.look()));
    changes.observe(this.list, { childList: true });
    inject(DestroyRef).onDestroy(() => {
      changes.disconnect();
      clearTimeout(this.timer);
    });
  }

  /** A list that is filled anew has nothing that could have moved. */
  private look(): void {
    const hasMoved = this.entries.some((entry) => entry.parentElement === this.list);
    this.entries = [...this.list.children];
    if (!hasMoved) return;
    this.list.style.pointerEvents = 'none';
    clearTimeout(this.timer);
    this.timer = setTimeout(() => (this.list.style.pointerEvents = ''), PAUSE_MS);
  }
}
