import { DestroyRef, Directive, ElementRef, inject } from '@angular/core';

const PAUSE_MS = 700;

/**
 * Swallows a second press within 700 ms. It leaves `disabled` alone, which belongs to the screen: setting
 * it would keep a submit button from submitting, and taking it back would enable what should stay off.
 */
@Directive({ selector: '[no-double-click]' })
export class ClickDebounceDirective {
  private lastPress = -Infinity;

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const guard = (event: Event) => {
      // Not the clock: a busy device may deal with the second one late.
      if (event.timeStamp - this.lastPress >= PAUSE_MS) {
        this.lastPress = event.timeStamp;
        return;
      }
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    element.addEventListener('click', guard, { capture: true });
    inject(DestroyRef).onDestroy(() => element.removeEventListener('click', guard, { capture: true }));
  }
}
