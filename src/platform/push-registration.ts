import { inject, Injectable, NgZone } from '@angular/core';
import type { Channel } from '@capacitor/push-notifications';
import { hasPhoneBridge } from './native-bridges.ts';

export interface PushMessage {
  /** False when the user has opened the application by tapping it. */
  foreground: boolean;
  data: Record<string, unknown>;
}

/** Push notifications, and the address under which the phone receives them. */
@Injectable({ providedIn: 'root' })
export class PushRegistration {
  private readonly zone = inject(NgZone);

  get available(): boolean {
    return hasPhoneBridge();
  }

  /** Takes the place of any earlier listener. Phones only. */
  async listen(channel: Channel, listener: (message: PushMessage) => void): Promise<void> {
    const { PushNotifications: push } = await import('@capacitor/push-notifications');
    const pass = (foreground: boolean, data: unknown) =>
      this.zone.run(() => listener({ foreground, data: { ...(data as object) } }));
    await push.removeAllListeners();
    // Only Android has channels; iOS refuses the call.
    await Promise.allSettled([push.createChannel(channel)]);
    await push.addListener('pushNotificationReceived', ({ data }) => pass(true, data));
    await push.addListener('pushNotificationActionPerformed', ({ notification }) =>
      pass(false, notification.data),
    );
  }

  /** Asks the user's permission if need be; nothing when it is refused or this is no phone. */
  async requestId(): Promise<string | undefined> {
    if (!this.available) return undefined;
    const { PushNotifications: push } = await import('@capacitor/push-notifications');
    if ((await push.requestPermissions()).receive !== 'granted') return undefined;

    const listeners: ReturnType<typeof push.addListener>[] = [];
    try {
      return await new Promise<string>((resolve, reject) => {
        listeners.push(
          push.addListener('registration', ({ value }) => resolve(value)),
          push.addListener('registrationError', ({ error }) => reject(new Error(error))),
        );
        Promise.all(listeners)
          .then(() => push.register())
          .catch(reject);
      });
    } finally {
      for (const listener of listeners) await (await listener).remove();
    }
  }
}
