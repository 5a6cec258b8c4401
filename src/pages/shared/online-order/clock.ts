import { DestroyRef, inject } from '@angular/core';

/** One beat for all the countdowns of a screen, until that ends. Made where `inject` works. */
export class Clock {
  /** In ms. */
  now = Date.now();

  constructor() {
    const beat = setInterval(() => (this.now = Date.now()), 1000);
    inject(DestroyRef).onDestroy(() => clearInterval(beat));
  }
}
