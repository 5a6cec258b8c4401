import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';

const DOUBLE_TAP_MS = 350;
/** How far a finger strays between the two halves of a double tap, in px. */
const DOUBLE_TAP_REACH = 24;

interface Tap {
  x: number;
  y: number;
  time: number;
  isSecond: boolean;
}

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

  constructor() {
    const note = (event: MouseEvent) => this.note(event);
    this.zone.runOutsideAngular(() => addEventListener('click', note, true));
    inject(DestroyRef).onDestroy(() => removeEventListener('click', note, true));
  }

  /** Covers only the spot just tapped, so a quick hand is never slowed down anywhere else. */
  coverLastTap(): void {
    if (!this.last) return;
    const { x, y, time } = this.last;
    const remaining = time + DOUBLE_TAP_MS - performance.now();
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

  private note({ clientX: x, clientY: y, detail }: MouseEvent): void {
    const { last } = this;
    const time = performance.now();
    const isSecond =
      !!last && time - last.time < DOUBLE_TAP_MS && Math.hypot(x - last.x, y - last.y) <= DOUBLE_TAP_REACH;
    // A click made by the keyboard has no place.
    this.last = detail ? { x, y, time, isSecond } : undefined;
  }
}
