import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import type { TerminalPrintSettings } from '../../core/records/outlet-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { parseJson } from '../../core/records/values.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopPrinters } from '../../platform/printing/desktop-printers.ts';
import { loadRasteriser } from '../../platform/printing/html-picture.ts';
import { enlargeReport, withLogo } from '../../platform/printing/page-markup.ts';
import { NOT_REACHED, NotReached } from '../../platform/printing/printer-bridge.ts';
import { shellKindOf } from '../../platform/printing/shell-print-server.ts';
import { SystemPrint } from '../../platform/printing/system-print.ts';
import { cleanPage } from '../clean-page.ts';
import { jobFor, type PrintDevice, type PrintJob, printJobOf, type RenderedJob } from '../engine/routing.ts';
import type { Outcome } from '../outcome.ts';
import { PrintMessages, UNPRINTED } from '../print-messages.ts';
import { BluetoothPrinters } from './bluetooth-printers.ts';
import { EposPrintQueue } from './epos-print-queue.ts';
import { LocalPrintService } from './local-print-service.ts';
import { NetworkPrinters } from './network-printers.ts';

const DRAWN_HERE = ['NATIVEPRINTING', 'NETWORKPRINTING', 'BLUETOOTH'];
const PAGE_BREAK = '<p style="page-break-before: always"></p>';
const OWN_FONT_FILE = /(@font-face \{font-family: 'Arial';)\s*src:[^;}]*\.\/fonts\/arialuni\.ttf[^;}]*;?/;

/** It never rejects: a failure has been told. */
type Delivery = Promise<Outcome>;

/** Brings jobs to their devices, each by the way that it is connected. */
@Injectable({ providedIn: 'root' })
export class Transports {
  private readonly storage = inject(StorageService);
  private readonly messages = inject(PrintMessages);
  private readonly bluetooth = inject(BluetoothPrinters);
  private readonly network = inject(NetworkPrinters);
  private readonly localPrintService = inject(LocalPrintService);
  private readonly desktop = inject(DesktopPrinters);
  private readonly systemPrint = inject(SystemPrint);
  private readonly common = new Common();

  constructor() {
    // It listens to the window.
    inject(EposPrintQueue);
  }

  /** Loads, while a print still waits, what its devices will need. */
  warmUp(devices: PrintDevice[]): void {
    const draws = devices.some(
      (device) => DRAWN_HERE.includes(device.connectiontype ?? '') && !device.isTextPrint,
    );
    if (draws && !AppPlatform.isWeb) loadRasteriser().catch(this.messages.log);
  }

  /** One delivery for each of them. What gives no job has nothing to print. */
  preparePrintObj(rendered: RenderedJob[]): Delivery[] {
    const throughFx = this.common.getCompanysetting().zqpPrintThrough === 'FX';
    const jobs = rendered.map((one) => printJobOf(one, throughFx));
    const deliveries = new Map<PrintJob | undefined, Delivery>([[undefined, Promise.resolve('printed')]]);
    for (const kind of new Set(jobs.flatMap((job) => job?.connectiontype ?? []))) {
      const some = jobs.filter((job) => job?.connectiontype === kind) as PrintJob[];
      this.send(kind, some).forEach((delivery, index) => deliveries.set(some[index], delivery));
    }
    return jobs.map((job) => deliveries.get(job)!);
  }

  /** One delivery for each device that can print a report. */
  sendMiniReport(devices: PrintDevice[], html: string, sender: string): Delivery[] {
    const report = cleanPage(html);
    return devices.flatMap((device) => {
      const job = (page: string) =>
        jobFor(device, [page], { printType: 'MINIREPORT', isTextPrint: false, sender });
      switch (device.connectiontype) {
        case 'ZQPV2':
          return this.localPrintService.send({ ...job(report), apiendpoint: 'fx' });
        case 'NETWORKPRINTING':
        case 'BLUETOOTH':
          return this.send(device.connectiontype, [
            job(enlargeReport(report.replace('width:250px', 'width:100%'))),
          ]);
        case 'NATIVEPRINTING':
          return this.sendToNativePrinting([
            job(report.replace('width:250px;', 'width:100%;').replace(OWN_FONT_FILE, '$1')),
          ]);
        default:
          return [];
      }
    });
  }

  /** Of the desktop's drawers only the first opens. */
  openCashDrawers(drawers: PrintDevice[]): void {
    const network = drawers.filter(({ connectiontype }) => connectiontype === 'NETWORKPRINTING');
    const native = drawers.filter(({ connectiontype }) => connectiontype === 'NATIVEPRINTING');
    const served = drawers
      .filter((drawer) => !network.includes(drawer) && !native.includes(drawer))
      .map((drawer) => jobFor(drawer, [drawer.cashdrawercode ?? ''], { apiendpoint: 'opencashdrawer' }));
    if (served.length) void this.localPrintService.sendToZQP(served);
    for (const drawer of network) void this.network.openCashDrawer(drawer);
    if (native.length && this.isOnDesktop('Cashdrawer')) {
      const [{ devicename = '', cashdrawercode = '' }] = native;
      void this.told(native[0], [this.desktop.openDrawer(devicename, cashdrawercode)]);
    }
  }

  private send(connection: string, jobs: PrintJob[]): Delivery[] {
    switch (connection) {
      case 'BLUETOOTH':
        return this.bluetooth.sendToBluetooth(jobs);
      case 'NETWORKPRINTING':
        return this.network.sendToNetworkPrinter(jobs);
      case 'VELTRASERVICE':
        return this.localPrintService.sendToZQP(jobs);
      case 'ZQPV2':
        return jobs.map((job) => this.localPrintService.send(job, 'always secure'));
      case 'NATIVEPRINTING':
        return this.sendToNativePrinting(jobs);
      case 'ETHERNET':
        return jobs.map((job) => this.sendToEposPrinter(job));
      case 'BROWSER': {
        const shown = this.previewReceipt(jobs);
        return jobs.map(() => shown);
      }
      // None that is known here.
      default:
        return jobs.map((job) => Promise.resolve(this.messages.failed(job, NOT_REACHED, new NotReached())));
    }
  }

  private sendToEposPrinter(job: PrintJob): Delivery {
    return new Promise((resolve) => {
      const detail = [{ ...job, ended: resolve }];
      dispatchEvent(new CustomEvent(`network:print-${job.devicetype.toLowerCase()}`, { detail }));
    });
  }

  private sendToNativePrinting(jobs: PrintJob[]): Delivery[] {
    if (!this.isOnDesktop('Printing', jobs[0].printType))
      return jobs.map(() => Promise.resolve('not printed'));
    const pages = jobs.flatMap(({ devicename = '', devicetype, printType = '', order_id = '', htmlarray }) =>
      htmlarray.map(({ htmldata }) => ({
        device: devicename,
        html: String(htmldata),
        devicetype: shellKindOf(devicetype),
        printType,
        ...(printType === 'MINIREPORT'
          ? { printTitle: 'MiniReport Print' }
          : { printTitle: order_id, logoPath: this.logoPath }),
      })),
    );
    const owners = jobs.flatMap((job) => job.htmlarray.map(() => job));
    const printed = this.desktop.print(pages, async (index) => owners[index].got?.('perhaps'));
    return jobs.map((job) => this.told(job, printed.splice(0, job.htmlarray.length)));
  }

  private async previewReceipt(jobs: PrintJob[]): Delivery {
    const pages = jobs.flatMap((job) =>
      job.htmlarray.map(({ htmldata }) => ({ html: withLogo(String(htmldata)), job })),
    );
    const title = `Receipt_${pages.map(({ job }) => (job.devicetype === 'RECEIPT' ? job.order_id : '')).join('')}`;
    try {
      await this.systemPrint.print(pages.map(({ html }) => html).join(PAGE_BREAK), title);
      return 'printed';
    } catch (error) {
      return this.messages.failed(jobs[0], NOT_REACHED, error);
    }
  }

  /** One notice, however many of its pages fail. */
  private async told(job: PrintDevice | PrintJob, pages: Promise<void>[]): Delivery {
    const failure = (await Promise.allSettled(pages)).find((result) => result.status === 'rejected');
    return failure ? this.messages.failed(job, NOT_REACHED, failure.reason) : 'printed';
  }

  private isOnDesktop(what: 'Printing' | 'Cashdrawer', printType = ''): boolean {
    const missing = UNPRINTED[printType] ? `${UNPRINTED[printType]} was not printed. ` : '';
    if (!AppPlatform.isDesktop)
      this.messages.notify(
        `${missing}The connection type Native ${what} is only supported on desktop application.`,
      );
    return AppPlatform.isDesktop;
  }

  private get logoPath(): string | undefined {
    if (!this.common.isPeripheralMode()) return 'oldPrinter';
    const stored = this.storage.read('terminalCommonSetting');
    return (typeof stored === 'string' ? parseJson<TerminalPrintSettings[]>(stored)?.[0] : stored)?.logo_path;
  }
}
