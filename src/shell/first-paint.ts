import { inject, Injectable, NgZone } from '@angular/core';
import { whenIdle } from '../platform/idle.ts';

/** For the page, before which a guest form may stand as long as it likes, and then for a quiet moment. */
const LONGEST_WAIT_MS = 1000;

/** Lets what can wait stand back until the first page of a start is on the screen. */
@Injectable({ providedIn: 'root' })
export class FirstPaint {
  private readonly zone = inject(NgZone);
  private painted?: Promise<void>;

  /** `opened` settles when the page is in the document. */
  expect(opened: Promise<unknown>): void {
    this.painted = this.zone.runOutsideAngular(() =>
      new Promise<void>((resolve) => {
        const afterFrame = () => requestAnimationFrame(() => setTimeout(resolve));
        opened.then(afterFrame, afterFrame);
        setTimeout(resolve, LONGEST_WAIT_MS);
      }).then(() => (this.painted = undefined)),
    );
  }

  /** Each caller goes on in a quiet moment of its own, so that a tap can come between. After the start, at once. */
  async passed(): Promise<void> {
    if (!this.painted) return;
    await this.painted;
    await new Promise<void>((resolve) => whenIdle(resolve, LONGEST_WAIT_MS));
  }
}
