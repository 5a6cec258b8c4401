import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import { Subject } from 'rxjs';
import { takeBackButton } from '../../platform/back-button.ts';
import { TapGuard } from './tap-guard.ts';

const Z_INDEX = 20000;

/** A dialog or a loader: something that lies over the page and has the user to itself. */
export interface Layer {
  element: HTMLElement;
  /** Stays above all layers that aren't, also later ones. */
  front?: boolean;
  /** Takes no input: a loader, or a dialog that is still on its way. */
  busy?: boolean;
  /** What Escape and the phone's back button do. */
  escape?: () => void;
  /** The user has tapped or typed in it. */
  isInUse?: boolean;
}

/**
 * One order for dialogs and loaders: the later lies above the earlier. So a question asked while a
 * loader is up can be answered, and a loader started by a dialog covers that dialog.
 */
@Injectable({ providedIn: 'root' })
export class Layers {
  /** A dialog or loader has gone, and what lay under it takes taps again. */
  readonly removed = new Subject<void>();

  private readonly tapGuard = inject(TapGuard);
  private readonly zone = inject(NgZone);
  private layers: Layer[] = [];
  /** There while any layer is. */
  private backButton?: AbortController;

  constructor() {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    this.zone.runOutsideAngular(() => {
      addEventListener('keydown', (event) => this.filterKey(event), options);
      for (const use of ['click', 'input'])
        addEventListener(use, ({ target }) => this.noteUse(target), options);
    });
    inject(DestroyRef).onDestroy(() => {
      listening.abort();
      this.releaseBackButton();
    });
  }

  get top(): Layer | undefined {
    return this.layers.at(-1);
  }

  /** No dialog is open or on its way: the page takes input again by itself. */
  get isOnlyLoading(): boolean {
    return !!this.top && this.layers.every(({ element }) => element.matches('.loader'));
  }

  /** Somebody has begun something in a dialog that is still open. */
  get holdsWork(): boolean {
    return this.layers.some(({ isInUse }) => isInUse);
  }

  /** Whether a loader or another dialog lies over this element, so that keys aren't meant for it. */
  covers(element: Element): boolean {
    return !!this.top && !this.top.element.contains(element);
  }

  add(layer: Layer): void {
    this.layers = [...this.layers, layer].sort((a, b) => Number(!!a.front) - Number(!!b.front));
    this.claimBackButton();
    this.arrange();
  }

  remove(layer: Layer): void {
    this.layers = this.layers.filter((other) => other !== layer);
    if (!this.top) this.releaseBackButton();
    this.arrange();
    this.removed.next();
  }

  /** To be called when a layer has changed its element. */
  arrange(): void {
    const topDialog = this.layers.findLast((layer) => !layer.busy);
    this.layers.forEach((layer, index) => {
      const { style, classList } = layer.element;
      style.setProperty('--layer', String(Z_INDEX + index));
      classList.add('layer');
      classList.toggle('covered', !!topDialog && index < this.layers.indexOf(topDialog));
      // Ionic would hold the focus in the newest dialog, even in one that lies beneath.
      classList.toggle('ion-disable-focus-trap', classList.contains('covered'));
    });
    this.tapGuard.coverLastTap();
  }

  private noteUse(target: EventTarget | null): void {
    // A popover holds nothing but choices.
    const modal = target instanceof Element && target.closest('ion-modal');
    const used = modal && this.layers.find(({ element }) => element === modal);
    if (used) used.isInUse = true;
  }

  private filterKey(event: KeyboardEvent): void {
    const { top } = this;
    if (!top) return;
    const typing = event.target instanceof HTMLInputElement || event.target instanceof HTMLTextAreaElement;
    const presses = event.key === 'Enter' || (event.key === ' ' && !typing);
    // A key held down would answer one question after the other.
    if (event.key === 'Escape' || (presses && (top.busy || event.repeat))) {
      event.preventDefault();
      event.stopPropagation();
      if (event.key === 'Escape' && !event.repeat) top.escape?.();
    }
  }

  private claimBackButton(): void {
    if (this.backButton) return;
    const { signal } = (this.backButton = new AbortController());
    this.zone.runOutsideAngular(() => takeBackButton(() => this.top?.escape?.(), signal));
  }

  private releaseBackButton(): void {
    this.backButton?.abort();
    this.backButton = undefined;
  }
}
