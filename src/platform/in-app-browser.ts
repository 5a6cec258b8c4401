import { Injectable } from '@angular/core';
import { hasPhoneBridge } from './native-bridges.ts';

/** Shows web pages beside the application. Addresses come from outside, so only http(s) is opened. */
@Injectable({ providedIn: 'root' })
export class InAppBrowser {
  private opened: Window | null = null;

  /** Over the phone app, or in a new window; false when the address or the window was refused. */
  async open(url: string): Promise<boolean> {
    if (!isWebAddress(url)) return false;
    if (hasPhoneBridge()) {
      const { Browser } = await import('@capacitor/browser');
      await Browser.open({ url });
      return true;
    }
    this.opened = window.open(url, '_blank');
    return this.opened !== null;
  }

  /** Closes what `open` showed last. */
  async close(): Promise<void> {
    this.opened?.close();
    this.opened = null;
    if (!hasPhoneBridge()) return;
    const { Browser } = await import('@capacitor/browser');
    await Browser.close();
  }

  /** Hands the address to the system's own browser or app store; false when it was refused. */
  openInSystem(url: string): boolean {
    if (!isWebAddress(url)) return false;
    window.open(url, '_blank', 'noopener');
    return true;
  }
}

export function isWebAddress(url: string): boolean {
  const { protocol } = Object.assign(document.createElement('a'), { href: url });
  return url !== '' && /^https?:$/.test(protocol);
}
