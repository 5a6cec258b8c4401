import { Injectable } from '@angular/core';
import { hasPhoneBridge, shellBridge } from './native-bridges.ts';

const FIRST_PAUSE_MS = 30_000;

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

  /** Calls back when this page should begin anew: it runs an earlier build than the worker keeps, or old settings. */
  async register(onNewBuild: () => void): Promise<void> {
    new BroadcastChannel('sw-messages').addEventListener('message', onNewBuild);
    // Not after `register`: that ends with the installation of a new build, when the worker of the old one is being
    // stopped. A message would start it again, and the new build would wait for minutes.
    navigator.serviceWorker.controller?.postMessage('page-started');
    // A first worker may bring a later build than the one that this page has got from the server.
    const startScript = document.querySelector<HTMLScriptElement>('script[defer]')?.src ?? '';
    const compare = async () => (await caches.match(startScript)) ?? onNewBuild();
    navigator.serviceWorker.addEventListener('controllerchange', () => void compare());
    // Fetching the whole build must not slow the first page down.
    if (document.readyState !== 'complete') {
      await new Promise((resolve) => addEventListener('load', resolve, { once: true }));
    }
    await this.install(FIRST_PAUSE_MS);
  }

  /** Tries until it works: a build arrives on its server file by file, and the line may not last for all of it. */
  private async install(pauseMs: number): Promise<void> {
    const tryAgain = () => setTimeout(() => void this.install(2 * pauseMs), pauseMs);
    try {
      const registration = await navigator.serviceWorker.register('cache-worker.js', { scope: './' });
      registration.onupdatefound = () => {
        const worker = registration.installing;
        const settle = () => worker?.state === 'redundant' && tryAgain();
        worker?.addEventListener('statechange', settle, { once: true });
      };
      // The browser has looked for a new build already, but perhaps before anybody watched what became of it.
      if (registration.active) await registration.update();
    } catch (error) {
      console.warn('The application will not start without a network', error);
      tryAgain();
    }
  }

  reload(): void {
    location.reload();
  }
}
