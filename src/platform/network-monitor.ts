import { inject, Injectable, NgZone } from '@angular/core';
import { hasPhoneBridge } from './native-bridges.ts';

/** Whether the device has a network at all; only a ping tells whether the back office answers. */
@Injectable({ providedIn: 'root' })
export class NetworkMonitor {
  private readonly zone = inject(NgZone);

  async isConnected(): Promise<boolean> {
    if (!hasPhoneBridge()) return navigator.onLine;
    const { Network } = await import('@capacitor/network');
    return (await Network.getStatus()).connectionType !== 'none';
  }

  /** Reports every change until `signal` is aborted. */
  async watch(listener: (connected: boolean) => void, signal: AbortSignal): Promise<void> {
    const report = (connected: boolean) => this.zone.run(() => listener(connected));
    if (!hasPhoneBridge()) {
      addEventListener('online', () => report(true), { signal });
      addEventListener('offline', () => report(false), { signal });
      return;
    }
    const { Network } = await import('@capacitor/network');
    const handle = await Network.addListener('networkStatusChange', ({ connected }) => report(connected));
    if (signal.aborted) await handle.remove();
    else signal.addEventListener('abort', () => void handle.remove());
  }
}
