import { DestroyRef, Directive, ElementRef, inject, NgZone } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Layers } from '../modal/layers.ts';

const PAUSE_MS = 700;
/** Shares of the button in sight: it begins to show, and it has arrived. */
const SHOWING = [0.01, 0.9];

/**
 * For a button that takes money. When it appears, slides into sight, or a dialog or loader over it goes, taps miss
 * it for 700 ms: they were meant for what was there before. The keyboard isn't held up.
 */
@Directive({ selector: '[takes-money]' })
export class TakesMoneyDirective {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private shown = 0;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    this.pause();
    const sight = this.zone.runOutsideAngular(() => {
      const observer = new IntersectionObserver((entries) => entries.forEach((entry) => this.see(entry)), {
        threshold: SHOWING,
      });
      observer.observe(this.element);
      return observer;
    });
    inject(Layers)
      .removed.pipe(takeUntilDestroyed())
      .subscribe(() => this.pause());
    inject(DestroyRef).onDestroy(() => {
      sight.disconnect();
      clearTimeout(this.timer);
    });
  }

  private see({ intersectionRatio }: IntersectionObserverEntry): void {
    const before = this.shown;
    this.shown = SHOWING.filter((share) => intersectionRatio >= share).length;
    if (this.shown > before || !this.shown) this.pause();
  }

  /** Out of sight the pause doesn't end: the news of the button's return may come later than the tap. */
  private pause(): void {
    const { style } = this.element;
    style.pointerEvents = 'none';
    clearTimeout(this.timer);
    if (!this.shown) return;
    this.timer = this.zone.runOutsideAngular(() => setTimeout(() => (style.pointerEvents = ''), PAUSE_MS));
  }
}
