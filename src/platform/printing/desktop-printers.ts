import { inject, Injectable } from '@angular/core';
import { DesktopShell } from '../desktop-shell.ts';
import { encodeDrawerPulse } from './esc-pos.ts';
import { pageAsDots } from './html-picture.ts';
import { enlargeCells, enlargeReport, withLogo } from './page-markup.ts';
import { bridgedPrinters, sendOverBridge } from './printer-bridge.ts';
import { Turns } from './turns.ts';
import { whenFree } from './when-free.ts';

/** One entry of the shell's print message. */
export interface DesktopPage {
  device: string;
  html: string;
  devicetype: string;
  printType: string;
  printTitle: string;
  logoPath?: string;
}

/** Paper of 80 mm, with the letters of a network printer of that width. */
const PAPER = '432px';
const CELL_ENLARGEMENT = 3;
const RULES = '<style>hr {margin: 8px 0 !important; height: 1.5px !important}</style>';

/** The printers installed on the desktop. Without a shell they are those of the bridge, and print pictures. */
@Injectable({ providedIn: 'root' })
export class DesktopPrinters {
  private readonly shell = inject(DesktopShell);
  private readonly turns = new Turns();

  async list(): Promise<{ name: string }[]> {
    if (!this.shell.available) return bridgedPrinters();
    const reply = await this.shell.request<{ list?: { name: string }[] }>(
      'get-printer-list',
      {},
      'electron-print-list',
    );
    return reply.list ?? [];
  }

  /** One promise a page. The shell doesn't say what became of them. `leaves` is awaited before a page goes. */
  print(pages: DesktopPage[], leaves: (index: number) => Promise<void>): Promise<void>[] {
    if (this.shell.available) {
      const handed = Promise.all(pages.map((_, index) => leaves(index))).then(
        () => void this.shell.send('print-electron', pages),
      );
      return pages.map(() => handed);
    }
    return pages.map(({ device, html, devicetype }, index) =>
      this.turns.take(device, async () => {
        const enlarged =
          devicetype === 'MINIREPORT' ? enlargeReport(html) : RULES + enlargeCells(html, CELL_ENLARGEMENT);
        const { bytes, text } = await pageAsDots(withLogo(enlarged), PAPER);
        await leaves(index);
        await whenFree(() => sendOverBridge({ name: device }, bytes, text));
      }),
    );
  }

  async openDrawer(device: string, code: string): Promise<void> {
    if (this.shell.send('cashdrawer-electron', [{ device, code }])) return;
    const pulse = encodeDrawerPulse(code);
    await this.turns.take(device, () => whenFree(() => sendOverBridge({ name: device }, pulse)));
  }
}
