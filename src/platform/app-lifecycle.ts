import { inject, Injectable, NgZone } from '@angular/core';
import { hasPhoneBridge } from './native-bridges.ts';

const STATUS_BAR_COLOR = '#00B29D';

/** The application's window: foreground and background, links that open it, the phone's own chrome. */
@Injectable({ providedIn: 'root' })
export class AppLifecycle {
  private readonly zone = inject(NgZone);

  /** Between pause and resume. The phones' web views and the desktop window report both as visibility. */
  get isAppInBackground(): boolean {
    return document.hidden;
  }

  /** Calls back at each return to the foreground, until `signal` is aborted. */
  onResume(listener: () => void, signal?: AbortSignal): void {
    document.addEventListener('visibilitychange', () => document.hidden || listener(), { signal });
  }

  /** Calls back when a link of the app's own scheme ends in `route`, such as "/switchToFront". Phones only. */
  async onDeepLink(route: string, listener: () => void): Promise<void> {
    if (!hasPhoneBridge()) return;
    const { App } = await import('@capacitor/app');
    await App.addListener('appUrlOpen', ({ url }) => {
      if (url.replace(/\/?([?#].*)?$/, '').endsWith(route)) this.zone.run(listener);
    });
  }

  /** Asks the browser not to evict the databases when the disk runs low. Plain http has no such request. */
  async keepStorage(): Promise<void> {
    if (isSecureContext) await navigator.storage.persist();
  }

  /** Takes the splash screen and the status bar away; a browser has neither. */
  async takeOverScreen(): Promise<void> {
    if (!hasPhoneBridge()) return;
    const [{ SplashScreen }, { StatusBar }] = await Promise.all([
      import('@capacitor/splash-screen'),
      import('@capacitor/status-bar'),
    ]);
    // Some systems refuse to colour their status bar, which must not keep the splash screen up.
    await Promise.allSettled([StatusBar.setBackgroundColor({ color: STATUS_BAR_COLOR }), StatusBar.hide()]);
    await SplashScreen.hide();
  }
}
