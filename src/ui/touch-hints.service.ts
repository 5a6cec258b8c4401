import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';

const PRESS_MS = 500;
const STAYS_MS = 2000;
/** How far a resting finger strays, in px. */
const REACH = 10;

/**
 * A finger that rests on something reads its `title`, as a mouse pointer does: what an icon stands for, or all of a
 * text that is cut. An icon that was only asked for its name isn't pressed by that.
 */
@Injectable({ providedIn: 'root' })
export class TouchHints {
  private readonly hint = Object.assign(document.createElement('div'), { className: 'touch-hint' });
  private down = { x: 0, y: 0 };
  private timer?: ReturnType<typeof setTimeout>;
  private asked?: Element;

  constructor() {
    const life = new AbortController();
    const options = { capture: true, passive: true, signal: life.signal };
    inject(DestroyRef).onDestroy(() => life.abort());
    inject(NgZone).runOutsideAngular(() => {
      addEventListener('pointerdown', (event) => this.press(event), options);
      addEventListener('pointermove', (event) => this.move(event), options);
      for (const end of ['pointerup', 'pointercancel']) addEventListener(end, () => this.release(), options);
      addEventListener('click', (event) => this.filter(event), { capture: true, signal: life.signal });
    });
  }

  private press({ pointerType, target, clientX: x, clientY: y }: PointerEvent): void {
    clearTimeout(this.timer);
    this.hint.remove();
    this.asked = undefined;
    const owner = target instanceof Element && target.closest<HTMLElement>('[title]');
    if (pointerType !== 'touch' || !owner) return;
    this.down = { x, y };
    this.timer = setTimeout(() => this.show(owner), PRESS_MS);
  }

  private move({ clientX, clientY }: PointerEvent): void {
    if (Math.hypot(clientX - this.down.x, clientY - this.down.y) > REACH) this.release();
  }

  private release(): void {
    clearTimeout(this.timer);
    if (this.hint.isConnected) this.timer = setTimeout(() => this.hint.remove(), STAYS_MS);
  }

  private show(owner: HTMLElement): void {
    const isIcon = !owner.innerText.trim();
    if (!owner.title || (!isIcon && !isCut(owner))) return;
    if (isIcon) this.asked = owner;
    const { hint } = this;
    hint.textContent = owner.title;
    document.body.append(hint);
    const { left, top, bottom, width } = owner.getBoundingClientRect();
    const middle = left + (width - hint.offsetWidth) / 2;
    const hasRoomBelow = bottom + hint.offsetHeight < innerHeight;
    hint.style.left = `${Math.max(0, Math.min(middle, innerWidth - hint.offsetWidth))}px`;
    hint.style.top = `${hasRoomBelow ? bottom : top - hint.offsetHeight}px`;
  }

  private filter(event: MouseEvent): void {
    const isAnswered = event.detail > 0 && event.target instanceof Node && this.asked?.contains(event.target);
    this.asked = undefined;
    if (!isAnswered) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}

function isCut(owner: HTMLElement): boolean {
  return [owner, ...owner.querySelectorAll('*')].some(
    (one) =>
      getComputedStyle(one).overflowX === 'hidden' &&
      (one.scrollWidth > one.clientWidth + 1 || one.scrollHeight > one.clientHeight + 4),
  );
}
