import JsBarcode from 'jsbarcode';
import encodeQR from 'qr';
import { Common } from '../core/common.ts';
import { DateTimeUtil } from '../core/dates/date-time-util.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { text, type TextKey } from '../core/texts/text.ts';
import { settings } from '../platform/settings.ts';
import type { PrintedRecords, PrintRecords } from './engine/print-records.ts';

const CAPTIONS: Partial<Record<string, TextKey>> = {
  DINEIN: 'navigation.lbl21',
  TAKEAWAY: 'navigation.lbl22',
  ROOMSERVICE: 'navigation.lbl23',
  DELIVERY: 'navigation.lblDelivery',
  NOCHARGE: 'navigation.lbl_nocharge',
  voidedTicket: 'order.lbl_voidedkot',
};
const QR_MODULE_PIXELS = 6;
const QR_QUIET_MODULES = 4;

const storage = new StorageService();

/** What prints read of the session. */
export const storedPrintRecords: PrintRecords = {
  read: <K extends keyof PrintedRecords>(key: K) => storage.read(key) as PrintedRecords[K] | undefined,
  caption: (name) => CAPTIONS[name] && text(CAPTIONS[name]),
  format(moment, part) {
    if (part === 'date') return DateTimeUtil.formatedDate(moment);
    return part === 'time' ? DateTimeUtil.formatedTime(moment) : DateTimeUtil.formatedDateTime(moment);
  },
  now: () => new Date(),
  hasInternet: () => Common.isInternetAccess(),
  get receiptPortal() {
    return settings.receiptPortal ?? '';
  },
  draw(code) {
    const canvas = document.createElement('canvas');
    try {
      if ('qr' in code) drawQr(canvas, code.qr);
      else JsBarcode(canvas, code.barcode, { format: 'CODE128' });
    } catch {
      // Too long, or with letters that the code doesn't have: the bill is needed all the same.
      return '';
    }
    return canvas.toDataURL('image/png');
  },
};

function drawQr(canvas: HTMLCanvasElement, content: string): void {
  const modules = encodeQR(content, 'raw', { border: QR_QUIET_MODULES });
  canvas.width = canvas.height = modules.length * QR_MODULE_PIXELS;
  const context = canvas.getContext('2d')!;
  context.scale(QR_MODULE_PIXELS, QR_MODULE_PIXELS);
  context.fillStyle = '#fff';
  context.fillRect(0, 0, modules.length, modules.length);
  context.fillStyle = '#000';
  modules.forEach((row, y) => row.forEach((isDark, x) => isDark && context.fillRect(x, y, 1, 1)));
}
