import type { PeripheralDevice } from '../records/master-data.ts';
import { StorageService } from '../records/storage.service.ts';
import { isOn, type Numeric } from '../records/values.ts';

export interface FiscalPrinter extends PeripheralDevice {
  fiscalip?: string;
  fiscalport?: Numeric;
  /** The path on the device, without a leading "/". */
  url?: string;
}

const storage = new StorageService();

export const fiscalPrinters = (): FiscalPrinter[] =>
  storage.read('APP_terminalMapping')?.filter((device) => device.devicetype === 'FISCALPRINTER') ?? [];

/** Ask this first: a terminal that has nothing to tell the tax office never loads the code that does. */
export const tellsTaxOffice = (): boolean =>
  fiscalPrinters().length > 0 || isOn(storage.read('companySetting')?.IsEinvoicePortal);
