// Which template a device prints with, and the job that its transport gets.
import type { Flag, Id, Numeric } from '../../core/records/values.ts';
import { isBlank, isOn, num, sameId } from '../../order/engine/amounts.ts';
import { isNews } from '../../order/engine/kitchen.ts';
import { orderName } from '../../order/engine/order-name.ts';
import type { OrderItemLine, OrderTypeName } from '../../order/engine/order-record.ts';
import type { Outcome } from '../outcome.ts';
import type { PrintedOrder } from './print-records.ts';
import type { Page, PrintTemplate, Rendering, TemplateSettings } from './template.ts';

export type PrintKind = 'KOT' | 'CAPTAIN' | 'GUESTCHECK' | 'RECEIPT' | 'CHECKERS' | 'LABEL';

/** What printing reads of a terminal's device. */
export interface PrintDevice {
  devicetype: string;
  connectiontype?: string;
  devicename?: string;
  /** The place whose items it prints. */
  deviceunkid?: Id;
  deviceip?: string;
  deviceport?: Numeric;
  /** Bluetooth. */
  deviceaddress?: string;
  isTextPrint?: Flag | boolean;
  /** For one page: it gets a picture, whatever it usually prints. */
  isDrawn?: boolean;
  totalCharacters?: Numeric;
  /** The paper: in inches, or else in percent of the screen. */
  inch?: Numeric | false;
  width?: Numeric;
  cashdrawercode?: string;
}

/** The terminal that has handed a print to this one, where nobody sees what comes of it, and the order. */
export interface Asker {
  sender?: string;
  orderName?: string;
}

export const askerOf = ({ sender, guestdata }: PrintedOrder): Asker => ({
  sender,
  orderName: orderName(guestdata),
});

/** What one device is to print. */
export interface PrintJob
  extends Pick<PrintDevice, 'devicename' | 'deviceip' | 'deviceport' | 'deviceaddress'>, Asker {
  connectiontype: string;
  /** The device's kind without "PRINTER". */
  devicetype: string;
  htmlarray: { htmldata: Page }[];
  printType?: string;
  isTextPrint?: boolean;
  maxChar?: number;
  /** A CSS width. */
  paperWidth?: string;
  /** The print service's path, if not the usual one. */
  apiendpoint?: 'fx' | 'opencashdrawer';
  /** The order's number. */
  order_id?: string;
  /**
   * Called with "perhaps", and awaited, just before bytes leave: whatever kills the page then, the device knows that
   * the printer may have them. Called with "not printed" when they were refused.
   */
  got?: (outcome: Outcome) => Promise<void>;
  /** Called by a transport that goes on trying, at the end. */
  ended?: (outcome: Outcome) => void;
}

export interface RenderedJob {
  device: PrintDevice;
  printType: PrintKind;
  order: PrintedOrder;
  htmlarray: Rendering;
  printcopy: number;
  got?: PrintJob['got'];
}

const TEMPLATE_WORDS = {
  KOT: 'kot',
  CAPTAIN: 'kot',
  GUESTCHECK: 'guestcheck',
  RECEIPT: 'receipt',
  CHECKERS: 'checker',
  LABEL: 'label',
};
const PIXELS_PER_INCH = 144;
/** On 80 mm paper, 48 letters fill what a picture of 3 inches does. */
const LETTERS_PER_INCH = 16;
const USUAL_INCHES = 3;

/** A field that is there but empty names no template; only a missing one falls back. */
export function templateIdOf(device: PrintDevice, kind: PrintKind, orderType: OrderTypeName): Id {
  const word = TEMPLATE_WORDS[kind];
  const fields = [
    `${String(orderType).toLowerCase()}${word}template`,
    ...(orderType === 'DELIVERY' && kind !== 'LABEL' ? [`takeaway${word}template`] : []),
    ...(word === 'kot' ? ['kottemplate'] : []),
  ];
  const named = device as unknown as Partial<Record<string, Id | null>>;
  return String(named[fields.find((field) => named[field] !== undefined) ?? ''] ?? '');
}

/** The same device, for a page that it can't write. */
export const asPicturePrinter = (device: PrintDevice): PrintDevice => ({
  ...device,
  isDrawn: true,
  inch: num(device.totalCharacters) / LETTERS_PER_INCH || device.inch || USUAL_INCHES,
});

export function printsText({ connectiontype, isTextPrint, isDrawn }: PrintDevice): boolean {
  if (isDrawn) return false;
  const hasChoice = connectiontype === 'BLUETOOTH' || connectiontype === 'NETWORKPRINTING';
  return connectiontype === 'ETHERNET' || (hasChoice && (isOn(isTextPrint) || isTextPrint === 'true'));
}

export function initSettings(
  template: PrintTemplate,
  device: PrintDevice,
): TemplateSettings & { printCopy: number } {
  const copies = Number(isBlank(template.printingcounter) ? 1 : template.printingcounter);
  return {
    ...template.settings,
    printStyle: printsText(device) ? 'TEXT' : 'HTML',
    maxChar: (printsText(device) && num(device.totalCharacters)) || 40,
    printCopy: Number.isNaN(copies) ? 1 : copies,
    connectiontype: device.connectiontype,
    inch: device.inch,
  };
}

export function getNetworkBTPrintPaperWidth({ inch, width }: PrintDevice): string {
  return inch ? `${PIXELS_PER_INCH * num(inch)}px` : `${width || 25}%`;
}

/** A job for the device, with these pages. */
export function jobFor(device: PrintDevice, pages: Page[], more: Partial<PrintJob> = {}): PrintJob {
  const { connectiontype = '', devicename, deviceip, deviceport, deviceaddress } = device;
  return {
    connectiontype,
    devicename,
    deviceip,
    deviceport,
    deviceaddress,
    devicetype: device.devicetype.replace('PRINTER', ''),
    isTextPrint: printsText(device),
    maxChar: num(device.totalCharacters) || 0,
    paperWidth: getNetworkBTPrintPaperWidth(device),
    htmlarray: pages.map((htmldata) => ({ htmldata })),
    ...more,
  };
}

/** With its copies. None without a page. */
export function printJobOf(rendered: RenderedJob, throughFx: boolean): PrintJob | undefined {
  const { device, printType, order, got } = rendered;
  const pages = pagesOf(rendered);
  if (!pages.length) return undefined;
  return jobFor(device, pages, {
    printType,
    order_id: order.guestdata.display_order_no,
    ...askerOf(order),
    got,
    ...(throughFx && { apiendpoint: 'fx' }),
  });
}

function pagesOf({ device, htmlarray, printcopy }: RenderedJob): Page[] {
  const copies = <T>(count: number, make: (copy: number) => T) =>
    Array.from({ length: count }, (_, index) => make(index + 1));
  if (typeof htmlarray === 'string') {
    return copies(Math.max(printcopy, 1), (copy) => htmlarray.replace('{noOfCopies}', String(copy)));
  }
  // The lines of a text receipt are one page.
  const isOnePage = printsText(device) && typeof htmlarray[0] === 'string';
  return (isOnePage ? [htmlarray as string[]] : htmlarray).flatMap((page) => copies(printcopy, () => page));
}

/** As a guest reads it on a screen, where there are no copies. */
export const textOnScreen = ({ htmlarray }: RenderedJob): string =>
  String(htmlarray).replaceAll('{noOfCopies}', '1');

/** Which kind of template a kitchen print lacks, if the user is to hear of it. */
export function missingTicketTemplate(
  asked: { isReprint: boolean; printOnCaptainPrinter: boolean },
  found: { devices: number; kotTemplates: number; printed: PrintKind[] },
): 'KOT' | 'CAPTAIN' | undefined {
  const wanted = asked.isReprint && asked.printOnCaptainPrinter ? 'CAPTAIN' : 'KOT';
  if (found.printed.includes(wanted)) return undefined;
  return asked.isReprint || found.printed.length || (found.devices && !found.kotTemplates)
    ? wanted
    : undefined;
}

/** The dishes that the kitchen has yet to hear of, and that are on none of these tickets. */
export function dishesWithoutTicket(
  lines: readonly OrderItemLine[],
  tickets: readonly Pick<RenderedJob, 'device' | 'printType'>[],
): string[] {
  const isPrinted = (line: OrderItemLine) =>
    tickets.some(({ device, printType }) =>
      sameId(printType === 'CAPTAIN' ? line.captain_deviceunkid : line.kotunkid, device.deviceunkid ?? ''),
    );
  const missing = lines.filter((line) => isNews(line) && isOn(line.printon_kot) && !isPrinted(line));
  return [...new Set(missing.map((line) => line.product_name))];
}
