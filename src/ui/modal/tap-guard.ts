import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';

const DOUBLE_TAP_MS = 350;
/** How far a finger strays between the two halves of a double tap, in px. */
const DOUBLE_TAP_REACH = 24;

interface Place {
  x: number;
  y: number;
}

/** Its time is the finger's, not that at which a busy device got round to it. */
interface Tap extends Place {
  time: number;
  isSecond: boolean;
}

const isReachedFrom = (a: Place, b: Place) => Math.hypot(a.x - b.x, a.y - b.y) <= DOUBLE_TAP_REACH;

/** An invisible element that takes taps and leaves the focus where it is. */
export function createShield(className: string): HTMLElement {
  const shield = document.createElement('div');
  shield.className = className;
  shield.addEventListener('mousedown', (event) => event.preventDefault());
  return shield;
}

/** Overlays stand in `ion-app`; anything that is to lie between them must stand there too. */
export function overlayRoot(): Element {
  return document.querySelector('ion-app') ?? document.body;
}

/** Keeps the second half of a double tap away from whatever the first half brought under the finger. */
@Injectable({ providedIn: 'root' })
export class TapGuard {
  private readonly zone = inject(NgZone);
  private last?: Tap;
  /** Where something has come under the finger, and until when taps aren't meant for that. */
  private covered?: Place & { until: number };

  constructor() {
    const note = (event: MouseEvent) => this.note(event);
    this.zone.runOutsideAngular(() => addEventListener('click', note, true));
    inject(DestroyRef).onDestroy(() => removeEventListener('click', note, true));
  }

  /** Covers only the spot just tapped, so a quick hand is never slowed down anywhere else. */
  coverLastTap(): void {
    if (!this.last) return;
    const { x, y, time } = this.last;
    this.covered = { x, y, until: time + DOUBLE_TAP_MS };
    const remaining = this.covered.until - performance.now();
    if (remaining <= 0) return;
    this.zone.runOutsideAngular(() => {
      const shield = createShield('tap-shield');
      const size = `${2 * DOUBLE_TAP_REACH}px`;
      Object.assign(shield.style, { left: `${x}px`, top: `${y}px`, width: size, height: size });
      document.body.append(shield);
      setTimeout(() => shield.remove(), remaining);
    });
  }

  /** Whether the last thing that the user did was a double tap, complete before `time`. */
  doubleTappedBefore(time: number): boolean {
    return !!this.last?.isSecond && this.last.time <= time;
  }

  private note(event: MouseEvent): void {
    const { last, covered } = this;
    const { clientX: x, clientY: y, timeStamp: time, detail } = event;
    // A click made by the keyboard has no place.
    if (!detail) return void (this.last = undefined);
    const isSecond = !!last && time - last.time < DOUBLE_TAP_MS && isReachedFrom(last, { x, y });
    this.last = { x, y, time, isSecond };
    // The shield goes by the clock: on a slow device the tap may be dealt with after it has gone.
    if (!covered || time >= covered.until || !isReachedFrom(covered, { x, y })) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}
