import { DestroyRef, inject, Injectable, isDevMode, NgZone } from '@angular/core';
import { shellBridge } from '../platform/native-bridges.ts';
import { WebCache } from '../platform/web-cache.ts';
import { Layers } from '../ui/modal/layers.ts';
import { leaveField, NavigatorService } from './navigator.service.ts';

const TOUCHES = ['pointerdown', 'keydown'] as const;

/** Decides when the application may be loaded anew, and has the browser ask before anybody else does it. */
@Injectable({ providedIn: 'root' })
export class WindowGuard {
  private readonly zone = inject(NgZone);
  private readonly webCache = inject(WebCache);
  private readonly layers = inject(Layers);
  private readonly nav = inject(NavigatorService);
  private readonly running = new AbortController();
  private reloadIsDue = false;
  private isLeaving = false;

  /** Milliseconds without a touch before a new build may take over. */
  readonly timing = { quiet: 5000 };

  constructor() {
    inject(DestroyRef).onDestroy(() => this.running.abort());
  }

  start(): void {
    addEventListener('beforeunload', (unload) => this.holdBack(unload), this.running);
    // Development builds have no cache worker.
    if (isDevMode() || !this.webCache.available) return;
    void this.webCache.register(() => this.reloadWhenFree());
  }

  /** For a new build: once nobody has touched the screen for a moment and nothing is under way on it. */
  reloadWhenFree(): void {
    if (this.reloadIsDue) return;
    this.reloadIsDue = true;
    this.zone.runOutsideAngular(() => {
      const { signal } = this.running;
      let quiet: ReturnType<typeof setTimeout>;
      const wait = () => {
        clearTimeout(quiet);
        quiet = setTimeout(() => (this.isFree ? this.replaceBuild() : wait()), this.timing.quiet);
      };
      for (const touch of TOUCHES) addEventListener(touch, wait, { capture: true, passive: true, signal });
      signal.addEventListener('abort', () => clearTimeout(quiet));
      wait();
    });
  }

  /** At once, whatever is typed: the session has ended, or isn't the one any more that this tab shows. */
  reload(): void {
    this.isLeaving = true;
    this.webCache.reload();
  }

  /** Like `reload`, for another site. */
  leaveFor(address: string): void {
    this.isLeaving = true;
    location.assign(address);
  }

  /** A page that was opened from another one, such as a step of the login, couldn't be opened again. */
  private get isFree(): boolean {
    return !this.layers.top && !this.nav.canGoBack() && !this.nav.work?.isUnderWay() && !isTyping();
  }

  private replaceBuild(): void {
    this.nav.keepPage();
    this.reload();
  }

  /** Desktop shells would refuse to close, without a word. */
  private holdBack(unload: Event): void {
    if (this.isLeaving || shellBridge()) return;
    leaveField();
    const { work } = this.nav;
    if (this.layers.holdsWork || (work?.giveUp && work.isUnderWay())) unload.preventDefault();
  }
}

function isTyping(): boolean {
  const field = document.activeElement;
  return (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) && !!field.value;
}
