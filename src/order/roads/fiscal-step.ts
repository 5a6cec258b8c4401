import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isAccepted, Refusal } from '../../core/api/refusal.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { isOn } from '../../core/records/values.ts';
import { fiscalPrinters, FiscalVouchers } from '../../core/sync/fiscal-vouchers.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { vouchersAfter } from '../engine/settlement/voided-payments.ts';
import { Failures } from '../../ui/failures.ts';

/** Tells the tax authority's printer or portal of an order. A failure here never stops a road. */
@Injectable({ providedIn: 'root' })
export class FiscalStep {
  private readonly API = inject(ApiService);
  private readonly fiscalVouchers = inject(FiscalVouchers);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  async afterSave(saved: OrderRecord, sent: OrderRecord): Promise<void> {
    if (!this.hasPrinter) return this.requestEInvoice(saved);
    for (const order of vouchersAfter(saved, sent)) await this.print(order);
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
    if (!isAccepted(reply)) throw new Refusal('Result is empty', reply);
    return reply;
  }

  private get hasPrinter(): boolean {
    return fiscalPrinters().length > 0;
  }

  private get hasPortal(): boolean {
    return isOn(this.common.getCompanysetting().IsEinvoicePortal);
  }

  private async print(order: OrderRecord): Promise<void> {
    this.fiscalVouchers.setFiscalData(isOn(this.common.getCompanysetting().FiscalQREnabled));
    await this.fiscalVouchers.callingFun(order).catch(this.failures.log);
  }
}
