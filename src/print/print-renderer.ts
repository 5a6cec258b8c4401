import { inject, Injectable } from '@angular/core';
import { Common } from '../core/common.ts';
import { ListUtil } from '../core/list-util.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { isOn, parseJson, sameId } from '../core/records/values.ts';
import type { OrderTypeName } from '../order/engine/order-record.ts';
import { AppPlatform } from '../platform/app-platform.ts';
import { canWrite } from '../platform/printing/esc-pos.ts';
import { cleanPage } from './clean-page.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import {
  askerOf,
  asPicturePrinter,
  initSettings,
  type PrintDevice,
  type PrintKind,
  printsText,
  type RenderedJob,
  templateIdOf,
} from './engine/routing.ts';
import type { PrintTemplate, Rendering } from './engine/template.ts';
import { PrintTemplateEngine } from './engine/template-engine.ts';
import { PrintMessages } from './print-messages.ts';
import { storedPrintRecords } from './stored-print-records.ts';

/** For a PDF, a terminal that prints through another takes that one's devices and templates. */
export type PrintMode = '' | 'generatepdf';

/** The terminal's devices and templates, and what they make of an order. */
@Injectable({ providedIn: 'root' })
export class PrintRenderer {
  private readonly storage = inject(StorageService);
  private readonly messages = inject(PrintMessages);
  private readonly common = new Common();
  private readonly engine = new PrintTemplateEngine(storedPrintRecords);

  getDevices(kind: string, mode: PrintMode = ''): PrintDevice[] {
    const ofServer = mode && this.common.isPeripheralMode() ? this.serverDevices : undefined;
    return (ofServer ?? listOf(this.storage.read('APP_terminalMapping'))).filter(
      (device) => device.devicetype === kind && !(AppPlatform.isWeb && device.connectiontype === 'BLUETOOTH'),
    );
  }

  /** What the outlet's print server prints on; nothing while this terminal doesn't know that one. */
  get serverDevices(): PrintDevice[] | undefined {
    const id = this.printServer;
    const server = id && this.storage.read('APP_terminal')?.find((row) => sameId(row.terminalunkid, id));
    return server ? listOf(parseJson<PrintDevice[]>(server.jsondata)) : undefined;
  }

  getTemplate(
    kind: PrintKind,
    type: OrderTypeName,
    device: PrintDevice,
    mode: PrintMode = '',
  ): PrintTemplate | undefined {
    const viaServer = AppPlatform.isWeb
      ? this.printServer
      : isOn(this.storage.read('appSetting')?.print_via_cloudserver);
    const ofServer = mode && viaServer && this.common.isPeripheralMode();
    const templates = this.storage.read(ofServer ? 'APP_pdfprintingtemplates' : 'APP_printingtemplates');
    return templates?.[templateIdOf(device, kind, type)] as PrintTemplate | undefined;
  }

  /** One job for each of the devices that has a template and something to print. */
  renderFor(devices: PrintDevice[], kind: PrintKind, order: PrintedOrder, isReprint = false): RenderedJob[] {
    return devices.flatMap((device) => {
      const template = this.getTemplate(kind, order.guestdata.ordertype, device);
      const job = template && this.render(template, device, kind, order, isReprint);
      return job?.htmlarray.length ? [job] : [];
    });
  }

  /** Nothing when the template is broken, which the user is told. */
  render(
    stored: PrintTemplate,
    device: PrintDevice,
    kind: PrintKind,
    order: PrintedOrder,
    isReprint = false,
  ): RenderedJob | undefined {
    const settings = initSettings(stored, device);
    const type = kind === 'KOT' || kind === 'CAPTAIN' ? kind : stored.type || kind;
    const template = { ...stored, type, settings, deviceunkid: device.deviceunkid };
    try {
      const rendering = this.engine.generatePrint(template, this.inCourseOrder(order, template), isReprint);
      if (isBeyond(device, rendering)) {
        return this.render(stored, asPicturePrinter(device), kind, order, isReprint);
      }
      const htmlarray = settings.printStyle === 'HTML' ? cleaned(rendering) : rendering;
      return { device, printType: kind, order, htmlarray, printcopy: settings.printCopy };
    } catch (error) {
      this.messages.failed({ ...device, ...askerOf(order) }, 'error while creating print data', error);
      return undefined;
    }
  }

  private get printServer(): string | undefined {
    return this.common.getFromTerminalConfig('cloudserver_terminalunkid');
  }

  private inCourseOrder(order: PrintedOrder, { type, settings = {} }: PrintTemplate): PrintedOrder {
    const byCourse =
      settings.groupingon === 'COURSE' &&
      isOn(settings.combinePrintOnGrouping) &&
      isOn(settings.coursewisesorting);
    if (!byCourse || type !== 'KOT' || order.guestdata.ordertype !== 'DINEIN') return order;
    const courses = Object.keys(this.storage.read('APP_course') ?? {});
    return {
      ...order,
      orderdata: new ListUtil().sortingByArray([...order.orderdata], courses, 'courseunkid'),
    };
  }
}

/** Whether a printer of text would print question marks, or no code. */
const isBeyond = (device: PrintDevice, rendering: Rendering): boolean =>
  printsText(device) && ![rendering].flat(2).every(canWrite);

const listOf = (devices: PrintDevice[] | undefined): PrintDevice[] => (Array.isArray(devices) ? devices : []);

function cleaned(rendering: Rendering): Rendering {
  return typeof rendering === 'string'
    ? rendering && cleanPage(rendering)
    : rendering.map((page) => cleanPage(String(page)));
}
