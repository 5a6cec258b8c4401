import { Injectable } from '@angular/core';
import type { OrderRecord } from '../../order/engine/order-record.ts';

export interface FiscalResult {
  type: 'Fiscal' | 'NonFiscal';
  data: unknown;
}

/** What the synchronisation and the order roads need of a fiscal printer. */
@Injectable({ providedIn: 'root', useFactory: () => new NoFiscalPrinter() })
export abstract class FiscalPrinterService {
  /** The number of fiscal printers that this terminal can print on. */
  abstract checkFiscalConfigure(): number;
  /** Switches the QR code on fiscal receipts on or off. */
  abstract setFiscalData(qrEnabled: boolean): void;
  /** Prints the order's voucher; rejects when the printer fails. */
  abstract callingFun(order: OrderRecord): Promise<FiscalResult>;
}

class NoFiscalPrinter implements FiscalPrinterService {
  checkFiscalConfigure(): number {
    return 0;
  }

  setFiscalData(): void {
    // There is no receipt that could carry the code.
  }

  callingFun(): Promise<FiscalResult> {
    return Promise.reject(new Error('No fiscal printer is available.'));
  }
}
