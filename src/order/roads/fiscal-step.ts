import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { isOn } from '../../core/records/values.ts';
import { FiscalPrinterService } from '../../core/sync/fiscal-printer.service.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { Failures } from './failures.ts';

/** Tells the tax authority's printer or portal of an order. A failure here never stops a road. */
@Injectable({ providedIn: 'root' })
export class FiscalStep {
  private readonly API = inject(ApiService);
  private readonly fiscalPrinterService = inject(FiscalPrinterService);
  private readonly failures = inject(Failures);
  private readonly common = new Common();

  afterSave(order: OrderRecord, isVoidRequest = false): Promise<void> {
    return this.hasPrinter ? this.print({ ...order, isVoidRequest }) : this.requestEInvoice(order);
  }

  printVoids(orders: OrderRecord[]): void {
    if (this.hasPrinter) for (const order of orders) void this.print({ ...order, isVoidRequest: true });
  }

  async requestEInvoice(order: OrderRecord): Promise<void> {
    if (!this.hasPortal || !order.guestdata.gstin_number || !order.guestdata.receiptno) return;
    await this.API.eInvoicePortal({ data: JSON.stringify(order) }).catch(this.failures.log);
  }

  cancelEInvoices(foliounkids: string[], orders: OrderRecord[]): void {
    const headers = orders.map((order) => order.guestdata);
    const invoiced =
      headers.some((header) => header.receiptno) && headers.some((header) => header.gstin_number);
    if (this.hasPortal && invoiced) this.cancelIrn(foliounkids).catch(this.failures.log);
  }

  async cancelIrn(foliounkids: string[]): Reply {
    const data = JSON.stringify({ foliounkids, outletunkid: this.common.getOutletID() });
    const reply = await this.API.cancelirnrequest({ data });
    if (reply.status !== 'success') throw 'Result is empty';
    return reply;
  }

  private get hasPrinter(): boolean {
    return this.fiscalPrinterService.checkFiscalConfigure() > 0;
  }

  private get hasPortal(): boolean {
    return isOn(this.common.getCompanysetting().IsEinvoicePortal);
  }

  private async print(order: OrderRecord): Promise<void> {
    this.fiscalPrinterService.setFiscalData(isOn(this.common.getCompanysetting().FiscalQREnabled));
    await this.fiscalPrinterService.callingFun(order).catch(this.failures.log);
  }
}
