import { DestroyRef, inject, Injectable, type Type } from '@angular/core';
import { ModalController } from '@ionic/angular/modal-controller';
import { PopoverController } from '@ionic/angular/popover-controller';
import { ShortcutService } from '../shortcuts/shortcut.service.ts';
import { focus, focusStart, nameDialog } from './dialog-focus.ts';
import type { DialogClass } from './dialog.ts';
import { injectOverlays } from './inject-overlays.ts';
import { type Layer, Layers } from './layers.ts';
import { createShield, overlayRoot, TapGuard } from './tap-guard.ts';

const FRONT_CLASSES = /\b(zindex-back-front|app-update-alert)\b/;
/** How long after a dialog its twin may still come from the other half of the same double tap. */
const TWIN_MS = 1500;

type Overlay = HTMLIonModalElement | HTMLIonPopoverElement;

export interface DialogRequest {
  component: DialogClass<unknown>;
  params: object;
  cssClass: string;
  /** Makes it a popover under this element. */
  anchor?: EventTarget | null;
}

export interface OpenDialog {
  /** What the dialog was closed with. Rejects only when it couldn't be shown. */
  closed: Promise<unknown>;
  /** Works at any time, also before the dialog has appeared. */
  dismiss(): void;
}

interface Showing extends DialogRequest {
  layer: Layer;
  askedAt: number;
  /** Where the focus goes back to. */
  opener: Element | null;
  type?: Type<unknown>;
  overlay?: Overlay;
  dismissed?: boolean;
}

/** Puts dialogs on the screen for the modal and alert services: layer, focus, name and double taps. */
@Injectable({ providedIn: 'root' })
export class DialogHost {
  private readonly modals = injectOverlays(ModalController);
  private readonly popovers = injectOverlays(PopoverController);
  private readonly shortcutService = inject(ShortcutService);
  private readonly layers = inject(Layers);
  private readonly tapGuard = inject(TapGuard);
  private readonly showings = new Set<Showing>();

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      for (const showing of this.showings) {
        showing.dismissed = true;
        showing.layer.element.remove();
        showing.overlay?.remove();
      }
    });
  }

  open(request: DialogRequest): OpenDialog {
    const front = !!request.anchor || FRONT_CLASSES.test(request.cssClass);
    const dismiss = () => {
      showing.dismissed = true;
      void showing.overlay?.dismiss();
    };
    // A popover holds nothing but choices, so it may go before it has appeared.
    const escape = request.anchor ? dismiss : undefined;
    const layer = { element: createShield('screen-shield'), front, busy: true, escape };
    const showing: Showing = {
      ...request,
      layer,
      askedAt: performance.now(),
      opener: document.activeElement,
    };
    return { closed: this.run(showing), dismiss };
  }

  private async run(showing: Showing): Promise<unknown> {
    const shield = showing.layer.element;
    overlayRoot().append(shield);
    this.layers.add(showing.layer);
    this.showings.add(showing);
    try {
      const type = (showing.type = await showing.component);
      if (showing.dismissed || this.hasTwin(showing)) return undefined;
      const overlay = await this.create(showing, type);
      if (showing.dismissed) return void overlay.remove();
      return await this.present(showing, overlay, type.name);
    } finally {
      shield.remove();
      this.showings.delete(showing);
      this.layers.remove(showing.layer);
      this.returnFocus(showing);
    }
  }

  /** A handler that waits for something before it opens its dialog runs twice on a double tap. */
  private hasTwin(showing: Showing): boolean {
    return [...this.showings].some(
      (other) =>
        other !== showing &&
        other.type === showing.type &&
        wordingOf(other) === wordingOf(showing) &&
        showing.askedAt - other.askedAt < TWIN_MS &&
        this.tapGuard.doubleTappedBefore(other.askedAt),
    );
  }

  private create({ params, cssClass, anchor }: Showing, component: Type<unknown>): Promise<Overlay> {
    // A parameter that is undefined leaves the field its default.
    const componentProps = Object.fromEntries(
      Object.entries(params).filter(([, value]) => value !== undefined),
    );
    const options = { component, componentProps, cssClass, keyboardClose: false };
    return anchor
      ? this.popovers.create({ ...options, event: { target: anchor } as Event, alignment: 'start' })
      : this.modals.create({ ...options, backdropDismiss: false });
  }

  private async present(showing: Showing, overlay: Overlay, name: string): Promise<unknown> {
    const report = (isopen: boolean) => {
      if (!showing.anchor) this.shortcutService.setOpenCloseModelFlag([{ component: name, isopen }]);
    };
    const closed = overlay.onDidDismiss<unknown>();
    const follow = () => showing.anchor && keepOnScreen(overlay);
    showing.overlay = overlay;
    report(true);
    addEventListener('resize', follow);
    try {
      // It is on the screen well before Ionic calls it presented, and keys must not wait for that.
      const visible = new Promise((resolve) => {
        overlay.addEventListener(showing.anchor ? 'ionPopoverWillPresent' : 'ionModalWillPresent', () =>
          setTimeout(resolve),
        );
      });
      await Promise.race([visible, overlay.present()]);
      this.handOver(showing, overlay);
      return (await closed).data;
    } finally {
      removeEventListener('resize', follow);
      overlay.remove();
      report(false);
    }
  }

  /** The dialog takes the place of the shield that stood in for it. */
  private handOver({ layer }: Showing, overlay: Overlay): void {
    layer.element.remove();
    layer.element = overlay;
    layer.busy = false;
    layer.escape ??= () => overlay.querySelector<HTMLElement>('[data-escape]')?.click();
    this.layers.arrange();
    const content = contentOf(overlay);
    if (content) nameDialog(overlay, content);
    this.focusTopDialog();
  }

  private returnFocus({ opener, overlay }: Showing): void {
    for (const other of this.showings) {
      // It was opened from this dialog, or while this one had taken the focus away.
      if (!other.opener?.isConnected || other.opener === document.body) other.opener = opener;
    }
    if (!overlay) return;
    const lost = document.activeElement === document.body;
    if (lost && opener instanceof HTMLElement) focus(opener);
    this.focusTopDialog();
  }

  private focusTopDialog(): void {
    const top = [...this.showings].find(({ layer }) => !layer.busy && !layer.element.matches('.covered'));
    const content = top?.overlay && contentOf(top.overlay);
    if (content && !content.contains(document.activeElement)) focusStart(content);
  }
}

/** A popover stays where its button was, which is beside the screen once the tablet is turned. */
function keepOnScreen(popover: Overlay): void {
  const shift = (x: number, y: number) => {
    popover.style.setProperty('--offset-x', `${x}px`);
    popover.style.setProperty('--offset-y', `${y}px`);
  };
  shift(0, 0);
  const box = popover.shadowRoot?.querySelector('.popover-content')?.getBoundingClientRect();
  if (box) shift(Math.min(0, innerWidth - box.right), Math.min(0, innerHeight - box.bottom));
}

function wordingOf({ params }: DialogRequest): string {
  const { title, message } = params as { title?: string; message?: string };
  return `${title}\n${message}`;
}

function contentOf(overlay: Overlay): HTMLElement | null {
  return overlay.querySelector('.ion-page, .popover-viewport');
}
