import { inject, Injectable } from '@angular/core';
import { AppPlatform } from '../../platform/app-platform.ts';
import { encodeDrawerPulse, encodeText } from '../../platform/printing/esc-pos.ts';
import { pageAsDots } from '../../platform/printing/html-picture.ts';
import { outletLogo, withLogo } from '../../platform/printing/page-markup.ts';
import { NOT_REACHED } from '../../platform/printing/printer-bridge.ts';
import { type TcpConnection, TcpSockets } from '../../platform/printing/tcp-sockets.ts';
import { Turns } from '../../platform/printing/turns.ts';
import { within } from '../../platform/printing/within.ts';
import type { PrintDevice, PrintJob } from '../engine/routing.ts';
import { PrintMessages } from '../print-messages.ts';

const PORT = 9100;
const ATTEMPTS = 4;
/** A printer that takes no bytes for so long is given up, and its next job gets its turn. */
const SEND_TIMEOUT_MS = 30_000;

/** The pages of a job that are pictures, as they are drawn for its paper. */
export const pictureOf = (page: string | string[], { paperWidth = '' }: PrintJob) =>
  pageAsDots(withLogo(String(page), outletLogo()), paperWidth);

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
  sendToNetworkPrinter(jobs: PrintJob[]): Promise<boolean>[] {
    return [...jobs]
      .sort((a, b) => Number(!!b.isTextPrint) - Number(!!a.isTextPrint))
      .map((job) =>
        this.inTurn(job, (ip) =>
          job.isTextPrint ? this.send(ip, encodeText(framedPages(job, 1, 2))) : this.printPictures(ip, job),
        ),
      );
  }

  /** Most browsers reach none, and nobody who works in one waits for a drawer. */
  openCashDrawer(drawer: PrintDevice): Promise<boolean> {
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
  ): Promise<boolean> {
    const ip = job.deviceip ?? '';
    return this.turns
      .take(ip, () => work(ip))
      .then(
        () => true,
        (error: unknown) =>
          isMissed ? this.messages.failed(job, NOT_REACHED, error) : !!this.messages.log(error),
      );
  }

  /** A page that fails doesn't keep back the others. */
  private async printPictures(ip: string, job: PrintJob): Promise<void> {
    const errors: unknown[] = [];
    for (const { htmldata } of job.htmlarray.filter((page) => page.htmldata.length)) {
      await pictureOf(htmldata, job)
        .then(({ bytes, text }) => this.send(ip, bytes, text))
        .catch((error: unknown) => errors.push(error));
    }
    if (errors.length) throw errors[0];
  }

  /** Only the connection is tried again: bytes that may have arrived would print twice. */
  private async send(ip: string, bytes: Uint8Array, caption?: string): Promise<void> {
    const connection = await this.connectNetworkPrinter(ip);
    try {
      const sent = connection.send(bytes, caption).then(() => true);
      if (!(await within(SEND_TIMEOUT_MS, sent))) throw new Error(`${ip} takes no data`);
    } finally {
      await connection.close().catch(this.messages.log);
    }
  }

  private connectNetworkPrinter(ip: string, attempt = 1): Promise<TcpConnection> {
    const connection = this.sockets.connect(ip, PORT);
    return attempt < ATTEMPTS
      ? connection.catch(() => this.connectNetworkPrinter(ip, attempt + 1))
      : connection;
  }
}
