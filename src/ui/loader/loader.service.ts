import { DestroyRef, inject, Injectable } from '@angular/core';
import type { BusyScreen } from '../../core/ports.ts';
import { type Layer, Layers } from '../modal/layers.ts';
import { createShield, overlayRoot } from '../modal/tap-guard.ts';

interface Wait {
  text: string;
  cssClass: string;
}

/**
 * Blocks the screen while the application works. However many loaders are open, one is on the screen:
 * it takes taps at once, and the style sheet lets it appear after 300 ms. Injected as `loader`.
 */
@Injectable({ providedIn: 'root' })
export class LoaderService implements BusyScreen {
  private readonly layers = inject(Layers);
  private readonly loaders: Wait[] = [];
  private readonly processLoaders: Wait[] = [];
  /**
   * One for each open loader. These go newest first, whereas texts go oldest first: when a dialog's own
   * work ends, an older loader must sink beneath that dialog again.
   */
  private readonly places: Layer[] = [];
  private readonly shield = createShield('screen-shield loader');
  private readonly box = this.shield.appendChild(document.createElement('p'));

  constructor() {
    this.box.role = 'status';
    inject(DestroyRef).onDestroy(() => this.shield.remove());
  }

  showLoader(text = '', cssClass = ''): void {
    this.open(this.loaders, { text: text || 'Please wait...', cssClass });
  }

  /** Closes the oldest loader, whoever opened it. */
  closeLoader(): void {
    this.closeOldest(this.loaders);
  }

  /** Shows a loader for as long as the work takes, however it ends. */
  async during<T>(work: () => Promise<T>, text = ''): Promise<T> {
    this.showLoader(text);
    try {
      return await work();
    } finally {
      this.closeLoader();
    }
  }

  showProcessLoader(): void {
    this.open(this.processLoaders, { text: 'Checking for orders to sync...', cssClass: '' });
  }

  closeProcessLoader(): void {
    this.closeOldest(this.processLoaders);
  }

  private open(list: Wait[], wait: Wait): void {
    const place = { element: this.shield, busy: true };
    list.push(wait);
    this.places.push(place);
    this.layers.add(place);
    this.draw();
  }

  private closeOldest(list: Wait[]): void {
    const place = list.shift() && this.places.pop();
    if (!place) return;
    this.layers.remove(place);
    this.draw();
  }

  private draw(): void {
    const wait = this.processLoaders.at(-1) ?? this.loaders.at(-1);
    if (!wait) return this.shield.remove();
    this.box.textContent = wait.text;
    this.box.className = wait.cssClass;
    if (!this.shield.isConnected) overlayRoot().append(this.shield);
  }
}
