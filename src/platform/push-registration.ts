import { Injectable } from '@angular/core';
import { hasPhoneBridge } from './native-bridges.ts';

/** The address under which the phone receives push notifications. */
@Injectable({ providedIn: 'root' })
export class PushRegistration {
  get available(): boolean {
    return hasPhoneBridge();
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
