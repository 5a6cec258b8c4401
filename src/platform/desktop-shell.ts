import { inject, Injectable, NgZone } from '@angular/core';
import { shellBridge } from './native-bridges.ts';

const REPLY_TIMEOUT_MS = 10_000;

/** The message channel to the desktop shell. In a plain browser there is none, and it says so. */
@Injectable({ providedIn: 'root' })
export class DesktopShell {
  private readonly zone = inject(NgZone);

  get available(): boolean {
    return shellBridge() !== undefined;
  }

  /** False when there is no shell to take the message. */
  send(channel: string, payload: unknown = {}): boolean {
    shellBridge()?.send(channel, payload);
    return this.available;
  }

  /** Listens until the returned function is called. */
  on<T>(channel: string, listener: (payload: T) => void): () => void {
    const stop = shellBridge()?.on(channel, (payload) => this.zone.run(() => listener(payload as T)));
    return () => stop?.();
  }

  /** The first message on `replyChannel`; rejects when there is no shell or it stays silent. */
  request<T>(channel: string, payload: unknown = {}, replyChannel = `${channel}-reply`): Promise<T> {
    if (!this.available) return Promise.reject(new Error('This needs the desktop application.'));
    return new Promise<T>((resolve, reject) => {
      const timer = setTimeout(() => {
        stop();
        reject(new Error(`The desktop application did not answer "${channel}".`));
      }, REPLY_TIMEOUT_MS);
      const stop = this.on<T>(replyChannel, (reply) => {
        stop();
        clearTimeout(timer);
        resolve(reply);
      });
      this.send(channel, payload);
    });
  }
}
