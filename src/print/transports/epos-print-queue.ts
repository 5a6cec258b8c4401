import { DestroyRef, inject, Injectable } from '@angular/core';
import { send } from '../../core/api/http.ts';
import { escapeHtml } from '../../core/html.ts';
import { inBase64 } from '../../platform/printing/esc-pos.ts';
import { pageAsRaster } from '../../platform/printing/html-picture.ts';
import { withLogo } from '../../platform/printing/page-markup.ts';
import { NOT_REACHED } from '../../platform/printing/printer-bridge.ts';
import type { PrintJob } from '../engine/routing.ts';
import { PrintMessages } from '../print-messages.ts';

/** The order in which waiting jobs get a printer. */
const KINDS = ['kot', 'receipt', 'captain', 'checkers', 'label'];
const RETRY_MS = 2000;
/** About five minutes: by then somebody has printed it elsewhere. */
const MOST_ATTEMPTS = 150;
const PRINTER_TIMEOUT_MS = 10_000;
/** Devices name the ports of the maker's socket; its web service is on the usual ones. */
const WEB_SERVICES: Partial<Record<string, string>> = {
  '': 'http',
  8008: 'http',
  8043: 'https',
  443: 'https',
};

interface Waiting {
  job: PrintJob;
  rank: number;
  attempts: number;
  /** A page is out. */
  isBegun?: boolean;
  /** The next page, as the printer takes it. */
  page?: string;
  /** It is being printed, or waits for its next attempt. */
  state?: 'printing' | 'resting';
}

/** ePOS network printers: each prints a job at a time, and a job that failed is tried again. */
@Injectable({ providedIn: 'root' })
export class EposPrintQueue {
  private readonly messages = inject(PrintMessages);
  private waiting: Waiting[] = [];

  constructor() {
    const listening = new AbortController();
    KINDS.forEach((kind, rank) =>
      addEventListener(
        `network:print-${kind}`,
        (event) => this.add((event as CustomEvent<PrintJob[]>).detail, rank),
        { signal: listening.signal },
      ),
    );
    inject(DestroyRef).onDestroy(() => {
      listening.abort();
      this.waiting = [];
    });
  }

  private add(jobs: PrintJob[], rank: number): void {
    this.waiting.push(
      ...jobs.map((job) => ({ job: { ...job, htmlarray: [...job.htmlarray] }, rank, attempts: 0 })),
    );
    this.waiting.sort((a, b) => a.rank - b.rank);
    this.startJobs();
  }

  private startJobs(): void {
    for (const next of this.waiting) {
      const isTaken = ({ job, state }: Waiting) => state === 'printing' && job.deviceip === next.job.deviceip;
      if (!next.state && !this.waiting.some(isTaken)) void this.attempt(next);
    }
  }

  private async attempt(entry: Waiting): Promise<void> {
    const { job } = entry;
    entry.state = 'printing';
    entry.attempts++;
    try {
      await job.got?.('perhaps');
      // A page that is out isn't sent again.
      for (; job.htmlarray.length; job.htmlarray.shift()) {
        entry.page ??= await markupOf(job);
        await printPage(job, entry.page);
        entry.page = undefined;
        entry.isBegun = true;
      }
    } catch (error) {
      if (!entry.isBegun) void job.got?.('not printed');
      if (entry.attempts === 1 || entry.attempts === MOST_ATTEMPTS)
        this.messages.failed(job, NOT_REACHED, error);
    }
    if (job.htmlarray.length && entry.attempts < MOST_ATTEMPTS) this.rest(entry);
    else {
      this.waiting = this.waiting.filter((other) => other !== entry);
      job.ended?.(job.htmlarray.length ? (entry.isBegun ? 'perhaps' : 'not printed') : 'printed');
    }
    this.startJobs();
  }

  private rest(entry: Waiting): void {
    entry.state = 'resting';
    setTimeout(() => {
      entry.state = undefined;
      this.startJobs();
    }, RETRY_MS);
  }
}

/** A page that it can't write comes as HTML, and goes to it as a picture. */
async function markupOf({ htmlarray: [{ htmldata }], paperWidth = '' }: PrintJob): Promise<string> {
  if (typeof htmldata === 'string') {
    const { raster } = await pageAsRaster(withLogo(htmldata), paperWidth);
    const { width, height, dots } = raster;
    return `<image width="${width}" height="${height}" color="color_1" mode="mono">${inBase64(dots)}</image>`;
  }
  const lines = htmldata.map((line) => escapeHtml(line.replace(/\p{Cc}/gu, ' ')));
  return `<text smooth="true"/>${lines.map((line) => `<text>${line}&#10;</text>`).join('')}`;
}

async function printPage({ deviceip, deviceport }: PrintJob, markup: string): Promise<void> {
  const scheme = WEB_SERVICES[deviceport ?? ''];
  const printer = scheme ? `${scheme}://${deviceip}` : `http://${deviceip}:${deviceport}`;
  const { body } = await send({
    method: 'POST',
    url: `${printer}/cgi-bin/epos/service.cgi?devid=local_printer&timeout=${PRINTER_TIMEOUT_MS}`,
    headers: { 'Content-Type': 'text/xml; charset=utf-8' },
    body:
      '<?xml version="1.0" encoding="utf-8"?><s:Envelope xmlns:s="http://schemas.xmlsoap.org/soap/envelope/"><s:Body>' +
      `<epos-print xmlns="http://www.epson-pos.com/schemas/2011/03/epos-print">${markup}<cut type="feed"/></epos-print>` +
      '</s:Body></s:Envelope>',
    credentials: 'omit',
    responseType: 'text',
    timeoutMs: 1.5 * PRINTER_TIMEOUT_MS,
  });
  if (!/success="(true|1)"/.test(String(body)))
    throw new Error(`The printer refused the page: ${String(body)}`);
}
