import { inject, Injectable } from '@angular/core';
import { DesktopShell } from '../desktop-shell.ts';
import { sendToTestDisplay } from './display-bridge.ts';

/** The serial port of the pole display. */
@Injectable({ providedIn: 'root' })
export class PolePort {
  private readonly shell = inject(DesktopShell);

  /** `type` is "error" when the port can't be opened. */
  async open(port: unknown, config: object): Promise<{ type: string; message?: string }> {
    if (this.shell.available)
      return this.shell.request('connect-device', { port, config }, 'connection-status');
    if (await sendToTestDisplay({ display: 'pole' })) return { type: 'success' };
    return { type: 'error', message: "The pole display can't be reached." };
  }

  show(firstRow: string, secondRow: string): void {
    const rows = { firstRow, secondRow };
    if (!this.shell.send('display-on-pole', rows)) void sendToTestDisplay({ display: 'pole', rows });
  }
}
