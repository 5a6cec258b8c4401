import { inject, Injectable } from '@angular/core';
import { AppPlatform } from '../../platform/app-platform.ts';
import { encodeDrawerPulse, encodeText } from '../../platform/printing/esc-pos.ts';
import { pageAsDots } from '../../platform/printing/html-picture.ts';
import { withLogo } from '../../platform/printing/page-markup.ts';
import { NOT_REACHED, NotReached } from '../../platform/printing/printer-bridge.ts';
import { TcpSockets } from '../../platform/printing/tcp-sockets.ts';
import { Turns } from '../../platform/printing/turns.ts';
import { whenFree } from '../../platform/printing/when-free.ts';
import { within } from '../../platform/printing/within.ts';
import type { PrintDevice, PrintJob } from '../engine/routing.ts';
import type { Outcome } from '../outcome.ts';
import { PrintMessages } from '../print-messages.ts';

const PORT = 9100;
/** A printer that takes no bytes for so long is given up, and its next job gets its turn. */
const SEND_TIMEOUT_MS = 30_000;

/** The pages of a job that are pictures, as they are drawn for its paper. */
export const pictureOf = (page: string | string[], { paperWidth = '' }: PrintJob) =>
  pageAsDots(withLogo(String(page)), paperWidth);

/** The pages of a text job that have lines, between so many blank ones. */
export function framedPages({ htmlarray, maxChar = 0 }: PrintJob, before: number, after: number): string[][] {
  const blank = (count: number) => Array<string>(count).fill(' '.repeat(maxChar));
  return htmlarray
    .filter(({ htmldata }) => htmldata.length)
    .map(({ htmldata }) => [...blank(before), ...[htmldata].flat(), ...blank(after)]);
}

/** Printers and drawers on port 9100. Each has its own line of jobs, so one that hangs holds up no other. */
@Injectable({ providedIn: 'root' })
export class NetworkPrinters {
  private readonly sockets = inject(TcpSockets);
  private readonly messages = inject(PrintMessages);
  private readonly turns = new Turns();

  /** A printer gets its text jobs first. */
  sendToNetworkPrinter(jobs: PrintJob[]): Promise<Outcome>[] {
    const textFirst = [...jobs].sort((a, b) => Number(!!b.isTextPrint) - Number(!!a.isTextPrint));
    const results = new Map(
      textFirst.map((job) => [
        job,
        this.inTurn(job, (ip) =>
          job.isTextPrint
            ? this.send(ip, encodeText(framedPages(job, 1, 2)), { job })
            : this.printPictures(ip, job),
        ),
      ]),
    );
    return jobs.map((job) => results.get(job)!);
  }

  /** Most browsers reach none, and nobody who works in one waits for a drawer. */
  openCashDrawer(drawer: PrintDevice): Promise<Outcome> {
    return this.inTurn(
      drawer,
      (ip) => this.send(ip, encodeDrawerPulse(drawer.cashdrawercode ?? '')),
      !AppPlatform.isWeb,
    );
  }

  private inTurn(
    job: PrintJob | PrintDevice,
    work: (ip: string) => Promise<void>,
    isMissed = true,
  ): Promise<Outcome> {
    const ip = job.deviceip ?? '';
    return this.turns
      .take(ip, () => work(ip))
      .then(
        () => 'printed',
        (error: unknown) => {
          if (isMissed) return this.messages.failed(job, NOT_REACHED, error);
          this.messages.log(error);
          return 'not printed';
        },
      );
  }

  /** A page that fails doesn't keep back the others. */
  private async printPictures(ip: string, job: PrintJob): Promise<void> {
    const errors: unknown[] = [];
    const pages = job.htmlarray.filter((page) => page.htmldata.length);
    for (const { htmldata } of pages) {
      await pictureOf(htmldata, job)
        .then(({ bytes, text }) => this.send(ip, bytes, { job, caption: text }))
        .catch((error: unknown) => errors.push(error));
    }
    if (!errors.length) return;
    // With some of the pages out, it isn't as if the printer had got nothing.
    const gotNothing = errors.length === pages.length && errors.every((one) => one instanceof NotReached);
    throw gotNothing ? errors[0] : new Error(NOT_REACHED, { cause: errors[0] });
  }

  private send(
    ip: string,
    bytes: Uint8Array,
    { job, caption }: { job?: PrintJob; caption?: string } = {},
  ): Promise<void> {
    return whenFree(async () => {
      const connection = await this.sockets.connect(ip, PORT);
      try {
        await job?.got?.('perhaps');
        const sent = connection.send(bytes, caption).then(() => true);
        if (!(await within(SEND_TIMEOUT_MS, sent))) throw new Error(`${ip} takes no data`);
      } finally {
        await connection.close().catch(this.messages.log);
      }
    });
  }
}
