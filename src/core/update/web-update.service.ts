import { type DestroyRef, inject, Injectable, isDevMode } from '@angular/core';
import { WebCache } from '../../platform/web-cache.ts';

/** Reloads the page for a new build, but never under an order that is being typed. */
@Injectable({ providedIn: 'root' })
export class WebUpdateService {
  private readonly webCache = inject(WebCache);
  private readonly holds = new Set<() => boolean>();
  private reloadIsDue = false;

  /** Development builds have no cache worker. */
  start(): void {
    if (isDevMode() || !this.webCache.available) return;
    this.webCache
      .register(() => this.reloadWhenFree())
      .catch((error: unknown) => console.warn('The application will not start without a network', error));
  }

  /**
   * A new build that arrives while `hasChanges` is true waits until the screen is gone:
   * until `owner` is destroyed or the returned function is called.
   */
  holdReloadWhile(hasChanges: () => boolean, owner?: DestroyRef): () => void {
    this.holds.add(hasChanges);
    const release = () => {
      if (this.holds.delete(hasChanges) && this.reloadIsDue) this.reloadWhenFree();
    };
    owner?.onDestroy(release);
    return release;
  }

  reloadWhenFree(): void {
    this.reloadIsDue = [...this.holds].some((hasChanges) => hasChanges());
    if (!this.reloadIsDue) this.webCache.reload();
  }
}
