import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { PeripheralDevice } from '../records/master-data.ts';
import { StorageService } from '../records/storage.service.ts';
import type { Numeric } from '../records/values.ts';

export interface FiscalPrinter extends PeripheralDevice {
  fiscalip?: string;
  fiscalport?: Numeric;
  /** The path on the device, without a leading "/". */
  url?: string;
}

export interface FiscalResult {
  type: 'Fiscal' | 'NonFiscal';
  data: unknown;
}

const storage = new StorageService();

/** Ask this first: a terminal without one never loads the code that prints. */
export const fiscalPrinters = (): FiscalPrinter[] =>
  storage.read('APP_terminalMapping')?.filter((device) => device.devicetype === 'FISCALPRINTER') ?? [];

/** What the synchronisation and the order roads need of a fiscal printer. */
export abstract class FiscalVouchers {
  /** Switches the QR code on fiscal receipts on or off. */
  abstract setFiscalData(qrEnabled: boolean): void;
  /** Prints the order's voucher; rejects when the printer fails. */
  abstract callingFun(order: OrderRecord): Promise<FiscalResult>;
}
