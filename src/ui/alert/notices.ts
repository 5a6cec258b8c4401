import { DestroyRef, inject, Injectable } from '@angular/core';
import type { ToastOptions } from '@ionic/angular';
import { ToastController } from '@ionic/angular/toast-controller';
import { injectOverlays } from '../modal/inject-overlays.ts';

/** A notice this young tells of the very thing that changes the page ("Order saved"), and stays. */
const FRESH_MS = 700;

/** A notice that waits to be presented by its caller. */
export interface Notice {
  present(): Promise<void>;
  dismiss(): Promise<void>;
  /** Rewrites the text, also while it is shown. */
  setMessage(message: string): void;
  /** Resolves when it has gone, for whatever reason. */
  onDidDismiss(): Promise<void>;
}

/** Toasts for the alert service. */
@Injectable({ providedIn: 'root' })
export class Notices {
  private readonly toasts = injectOverlays(ToastController);
  /** Those that end with the page, and since when they are shown. */
  private readonly ofPage = new Map<Notice, number>();
  private atTop?: Notice;

  constructor() {
    const leavePage = () => {
      for (const [notice, since] of this.ofPage)
        if (performance.now() - since > FRESH_MS) void notice.dismiss();
    };
    addEventListener('ionNavWillChange', leavePage, true);
    inject(DestroyRef).onDestroy(() => removeEventListener('ionNavWillChange', leavePage, true));
  }

  /** Takes the place of the notice before it, which it would only hide. Resolves when it has gone. */
  async flash(message: string, duration: number, header?: string, withdrawn?: AbortSignal): Promise<void> {
    void this.atTop?.dismiss();
    const notice = this.create(
      { header, message, duration, position: 'top', cssClass: 'zq-notification' },
      true,
    );
    this.atTop = notice;
    withdrawn?.addEventListener('abort', () => void notice.dismiss());
    await notice.present();
    await notice.onDidDismiss();
  }

  /** Stays in the dock until it is answered. */
  createStaying(options: ToastOptions, endsWithPage: boolean): Notice {
    return this.create({ ...options, cssClass: 'zq-toast-notification-button' }, endsWithPage, 'notice-dock');
  }

  private create(options: ToastOptions, endsWithPage: boolean, place?: string): Notice {
    let shown: Promise<HTMLIonToastElement> | undefined;
    let end: () => void;
    const ended = new Promise<void>((resolve) => (end = resolve));
    const show = async () => {
      if (endsWithPage) this.ofPage.set(notice, performance.now());
      const toast = await this.toasts.create(options);
      void toast.onDidDismiss().then(() => {
        this.ofPage.delete(notice);
        end();
      });
      if (place) document.querySelector(place)?.append(toast);
      await toast.present();
      return toast;
    };
    const notice: Notice = {
      present: async () => void (await (shown ??= show())),
      dismiss: async () => void (await (await shown)?.dismiss()),
      setMessage: (message) => {
        options = { ...options, message };
        void shown?.then((toast) => (toast.message = message));
      },
      onDidDismiss: () => ended,
    };
    return notice;
  }
}
