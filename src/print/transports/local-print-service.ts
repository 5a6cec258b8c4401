import { inject, Injectable } from '@angular/core';
import { AppEnvironment } from '../../core/app-environment.ts';
import { Common } from '../../core/common.ts';
import { isEmpty } from '../../core/records/values.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { NOT_REACHED, NotReached } from '../../platform/printing/printer-bridge.ts';
import { within } from '../../platform/printing/within.ts';
import { delay } from '../delay.ts';
import type { PrintJob } from '../engine/routing.ts';
import type { Outcome } from '../outcome.ts';
import { PrintMessages } from '../print-messages.ts';

const PLAIN_PORT = 8006;
const SECURE_PORT = 8443;
/** It may answer only when the page is out. */
const TIMEOUT_MS = 30_000;
const RELAY_WINDOW = 'toolbar=no,width=400,height=100,left=200,top=200';
const RELAY_DELAY_MS = 1000;

/** The print service, a program on a computer of the restaurant: it takes a printer's name, "|" and a page. */
@Injectable({ providedIn: 'root' })
export class LocalPrintService {
  private readonly messages = inject(PrintMessages);
  private readonly common = new Common();

  /** A secure web page may not call it over plain HTTP, so on the web a window of its own does. */
  sendToZQP(jobs: PrintJob[]): Promise<Outcome>[] {
    if (!AppPlatform.isWeb) return jobs.map((job) => this.send(job));
    const outcomes = this.sendToPopup(jobs);
    return jobs.map((_, index) => outcomes.then((all) => all[index]));
  }

  async send(job: PrintJob, secure?: 'always secure'): Promise<Outcome> {
    await job.got?.('perhaps');
    return this.post(job, secure).then(
      () => 'printed',
      (error: unknown) => this.messages.failed(job, NOT_REACHED, error),
    );
  }

  /** Rejects when nobody answers. What the answer says is hidden from most pages. */
  async post(
    { deviceip, deviceport, apiendpoint, devicename = '', htmlarray }: PrintJob,
    secure?: 'always secure',
  ): Promise<void> {
    const port = Number(deviceport) || (secure ? SECURE_PORT : PLAIN_PORT);
    const url = `${secure || port === SECURE_PORT ? 'https' : 'http'}://${deviceip}:${port}/${apiendpoint ?? 'test'}`;
    await Promise.all(
      htmlarray.map(({ htmldata }) =>
        fetch(url, {
          method: 'POST',
          mode: 'no-cors',
          credentials: 'omit',
          body: `${devicename}|${String(htmldata)}`,
          signal: AbortSignal.timeout(TIMEOUT_MS),
        }),
      ),
    );
  }

  private async sendToPopup(jobs: PrintJob[]): Promise<Outcome[]> {
    const page = new URL(AppEnvironment.urls.printingUrl, location.href);
    // The page that a browser may have kept from an older build says nothing when it is done.
    page.search = 'answers';
    const relay = window.open(page, '_blank', RELAY_WINDOW);
    if (!relay) {
      this.messages.warn('Please allow popups in order to run some features properly.', {}, 'Permission');
      return jobs.map(() => 'not printed');
    }
    const setting = this.common.getCompanysetting().delayPrintBySecond;
    await delay(isEmpty(setting) ? RELAY_DELAY_MS : Number(setting));
    if (!(await within(TIMEOUT_MS, opening(relay)))) {
      relay.close();
      return jobs.map((job) => this.messages.failed(job, NOT_REACHED, new NotReached()));
    }
    await Promise.all(jobs.map(async (job) => job.got?.('perhaps')));
    const { port1: answers, port2 } = new MessageChannel();
    const answered = new Promise<boolean[]>((resolve) => {
      answers.onmessage = ({ data }) => resolve(data as boolean[]);
      // Zone.js makes a listener of it, which Safari doesn't take for a start.
      answers.start();
    });
    relay.postMessage(JSON.stringify(jobs), page.origin, [port2]);
    const pages = jobs.flatMap((job) => job.htmlarray).length;
    const isThere = await within(
      pages * TIMEOUT_MS + RELAY_DELAY_MS,
      Promise.race([answered, closing(relay)]),
    );
    answers.close();
    return jobs.map((job, index) => (isThere?.[index] ? 'printed' : this.messages.failed(job, NOT_REACHED)));
  }
}

/** Over a slow line its page comes late, and hears nothing of what was said before. False when somebody closes the window. */
async function opening(relay: Window): Promise<boolean> {
  while (!relay.closed && isEmptyWindow(relay)) await delay(RELAY_DELAY_MS);
  return !relay.closed;
}

/** Only what has no page yet is open to this one, whose address differs. */
function isEmptyWindow(relay: Window): boolean {
  try {
    return relay.location.href === 'about:blank';
  } catch {
    return false;
  }
}

/** What it has said last may arrive after its end. */
async function closing(relay: Window): Promise<void> {
  while (!relay.closed) await delay(RELAY_DELAY_MS);
  await delay(RELAY_DELAY_MS);
}
