import { DestroyRef, inject, Injectable } from '@angular/core';
import type { PeripheralDevice } from '../../core/records/master-data.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { PolePort } from '../../platform/displays/pole-port.ts';
import { settingOf } from './device-templates.ts';
import { POLE_TEXTS } from './pole-texts.ts';

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    /** Its port opens after a sign-in, when the first page may stand already. */
    'pole:connected': undefined;
  }
}

const HOLD_MS = 2000;

/** The two rows of text on a pole at the desktop's till. The session opens its port. */
@Injectable({ providedIn: 'root' })
export class PoleDisplayService {
  private readonly port = inject(PolePort);

  isDisplayConnected = false;
  private device?: PeripheralDevice;
  private hold?: ReturnType<typeof setTimeout>;
  /** The last request that came during a hold. */
  private poleLastQueueArg?: Parameters<PoleDisplayService['displayOnPole']>;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.hold));
  }

  /** Takes the stored `pole-display-connection`. */
  updateStatus(state: string): void {
    this.isDisplayConnected = state === 'connected';
  }

  setPoleDisplay(devices: readonly PeripheralDevice[]): void {
    if (this.usable)
      this.device = devices.find(({ devicetype }) => devicetype === 'POLEDISPLAY') ?? this.device;
  }

  /** With `pause` the text stays for two seconds, whatever comes next. */
  displayOnPole(firstRow: string, secondRow = '', pause = false): void {
    if (!this.usable) return;
    if (this.hold) {
      this.poleLastQueueArg = [firstRow, secondRow, pause];
      return;
    }
    this.port.show(firstRow, secondRow);
    if (pause) this.hold = setTimeout(() => this.endHold(), HOLD_MS);
  }

  showWelcomeMsg(): void {
    this.displayOnPole(this.textOf('welcomeMsg'));
  }

  showDisplayText(): void {
    this.displayOnPole(this.textOf('displayText'));
  }

  showThankYou(): void {
    this.displayOnPole(this.textOf('thankYouMsg'), '', true);
  }

  private get usable(): boolean {
    return AppPlatform.isDesktop && this.isDisplayConnected;
  }

  private textOf(name: keyof typeof POLE_TEXTS): string {
    return settingOf(this.device, name) || POLE_TEXTS[name];
  }

  private endHold(): void {
    const waiting = this.poleLastQueueArg;
    this.hold = this.poleLastQueueArg = undefined;
    if (waiting) this.displayOnPole(...waiting);
    else this.showDisplayText();
  }
}
