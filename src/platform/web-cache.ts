import { Injectable } from '@angular/core';
import { hasPhoneBridge, shellBridge } from './native-bridges.ts';

/** The page's side of `web/cache-worker.js`, which keeps the application's files for a start without network. */
@Injectable({ providedIn: 'root' })
export class WebCache {
  /** A native shell brings its files along; a browser offers workers only over https and on localhost. */
  get available(): boolean {
    return (
      'serviceWorker' in navigator &&
      /^https?:$/.test(location.protocol) &&
      !hasPhoneBridge() &&
      !shellBridge()
    );
  }

  /** Calls back when a new build has replaced the one that this page runs. */
  async register(onNewBuild: () => void): Promise<void> {
    new BroadcastChannel('sw-messages').addEventListener('message', onNewBuild);
    // Fetching the whole build must not slow the first page down.
    if (document.readyState !== 'complete') {
      await new Promise((resolve) => addEventListener('load', resolve, { once: true }));
    }
    const registration = await navigator.serviceWorker.register('cache-worker.js', { scope: './' });
    registration.active?.postMessage('page-started');
  }

  reload(): void {
    location.reload();
  }
}
