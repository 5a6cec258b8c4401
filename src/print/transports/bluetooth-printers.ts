import { inject, Injectable } from '@angular/core';
import { BluetoothSerial, NoAnswer } from '../../platform/printing/bluetooth-serial.ts';
import { BEGIN_TEXT, INITIALISE_AND_CUT, textBytes } from '../../platform/printing/esc-pos.ts';
import { Turns } from '../../platform/printing/turns.ts';
import { NotReached } from '../../platform/printing/printer-bridge.ts';
import { delay } from '../delay.ts';
import type { PrintJob } from '../engine/routing.ts';
import type { Outcome } from '../outcome.ts';
import { PrintMessages } from '../print-messages.ts';
import { framedPages, pictureOf } from './network-printers.ts';

const RETRIES = 4;
/** The link takes a page long before the printer has put it on paper, and may be lost until then. */
const PAUSE_MS = 2000;
/** A printer has one link, and so has the phone's plugin for it. */
const LINK = 'link';

/** Small printers drop what they are sent in long runs. */
function piecesOf(lines: string[]): Uint8Array[] {
  const text = lines.map((line) => line.replaceAll('\n', ' ')).join('\n');
  return [
    ...text
      .split(/(.{10})/)
      .filter(Boolean)
      .map(textBytes),
    INITIALISE_AND_CUT,
  ];
}

/** A phone's Bluetooth printers, a job at a time. */
@Injectable({ providedIn: 'root' })
export class BluetoothPrinters {
  private readonly link = inject(BluetoothSerial);
  private readonly messages = inject(PrintMessages);
  private readonly queues = new Turns();
  /** The printer whose link stays open after its last picture. */
  private linked?: string;

  sendToBluetooth(jobs: PrintJob[]): Promise<Outcome>[] {
    const switchedOn = this.link.switchOn();
    // Each job tells of it when its turn has come.
    switchedOn.catch(() => undefined);
    return jobs.map((job) =>
      this.queues
        .take(LINK, async () => {
          await switchedOn;
          if (this.linked !== undefined) await this.disconnect(this.linked, PAUSE_MS);
          await (job.isTextPrint ? this.printText(job) : this.printPictures(job));
          return 'printed' as const;
        })
        .catch((error: unknown) => {
          const reason = error instanceof NotReached ? error.cause : error;
          const details = reason instanceof Error ? reason.message : String(reason);
          return this.messages.failed(job, `error while connecting to bluetooth ${details}`, error);
        }),
    );
  }

  private async printPictures(job: PrintJob): Promise<void> {
    const address = job.deviceaddress ?? '';
    await this.connectDevice(address);
    this.linked = address;
    for (const { htmldata } of job.htmlarray) {
      const { bytes } = await pictureOf(htmldata, job);
      await job.got?.('perhaps');
      await this.link.write(address, bytes);
      await this.pause(address);
    }
  }

  /** The rest is written also after a piece was refused. */
  private async printText(job: PrintJob): Promise<void> {
    const address = job.deviceaddress ?? '';
    const errors: unknown[] = [];
    await this.connectDevice(address);
    try {
      await job.got?.('perhaps');
      for (const piece of framedPages(job, 2, 2).flatMap((lines) => [BEGIN_TEXT, ...piecesOf(lines)])) {
        await this.link.write(address, piece).catch((error: unknown) => errors.push(error));
        if (errors.at(-1) instanceof NoAnswer) break;
      }
      if (errors.length) throw errors[0];
      await this.pause(address);
    } finally {
      await this.disconnect(address);
    }
  }

  private async pause(address: string): Promise<void> {
    await delay(PAUSE_MS);
    this.link.checkLink(address);
  }

  private connectDevice(address: string, retries = RETRIES): Promise<void> {
    const connection = this.link.connect(address);
    return connection.catch((error: unknown) => {
      if (!retries || error instanceof NoAnswer) throw new NotReached(error);
      return this.connectDevice(address, retries - 1);
    });
  }

  private async disconnect(address: string, afterMs = 0): Promise<void> {
    if (afterMs) await delay(afterMs);
    if (this.linked === address) this.linked = undefined;
    await this.link.disconnect(address).catch(this.messages.log);
  }
}
