import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isUnanswered } from '../../core/api/refusal.ts';
import { tunnel, type TunnelBody } from '../../core/api/request-body.ts';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { isOn, type Numeric, parseJson } from '../../core/records/values.ts';
import { type FiscalPrinter, fiscalPrinters } from '../../core/device/tells-tax-office.ts';
import { nothingDue } from '../../order/engine/is-settled.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { FiscalPrinters, FiscalResult } from '../../order/ports.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import type { Notice } from '../../ui/alert/notices.ts';
import { Failures } from '../../ui/failures.ts';
import { type FiscalCommand, FiscalCommandId, fiscalVoucher, nonFiscalVoucher } from './fiscal.rules.ts';

/** The one port on which the devices speak without TLS. */
const PLAIN_PORT = 3041;
const PRINTED_NOTICE_MS = 1500;

/** Sends vouchers and cash movements to the terminal's fiscal printers. */
@Injectable({ providedIn: 'root' })
export class FiscalPrinterService implements FiscalPrinters {
  private readonly API = inject(ApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('FISCAL');
  private readonly common = new Common();
  private failureNotice?: Notice;

  checkFiscalConfigure(): number {
    return fiscalPrinters().length;
  }

  async callingFun(order: OrderRecord): Promise<FiscalResult> {
    if (order.isVoidRequest || nothingDue(order, this.common.getCurDigitsAfterDecimal())) {
      return { type: 'Fiscal', data: await this.sendVoucher(order) };
    }
    const data = this.isQRFiscal ? await this.callingFiscal(nonFiscalVoucher(order), true) : null;
    return { type: 'NonFiscal', data };
  }

  /** A pay-in or pay-out of the till. */
  moveCash(kind: 'cashIn' | 'cashOut', TotalAmount: Numeric): void {
    this.callingFiscal({ CommandId: FiscalCommandId[kind], TotalAmount }).catch(this.failures.log);
  }

  /** Without a number, the last non-fiscal voucher. */
  reprint(FiscalDocumentNo?: string): void {
    const { reprintFiscal, reprintNonFiscal } = FiscalCommandId;
    const CommandId = FiscalDocumentNo === undefined ? reprintNonFiscal : reprintFiscal;
    this.callingFiscal({ CommandId, FiscalDocumentNo }).catch(this.failures.log);
  }

  /** Every device gets the command, and one that prints it is enough. Whose order it is about, tells a failure. */
  async callingFiscal(command: FiscalCommand, isOrder = false): Promise<string> {
    const answers = fiscalPrinters().map((device) => this.send(device, JSON.stringify(command)));
    try {
      const answer = await Promise.any(answers);
      this.tellOutcome(true);
      return answer;
    } catch (failure) {
      if (!isOrder) this.tellOutcome(false);
      if (!(failure instanceof AggregateError)) throw failure;
      // One of them may have printed it.
      throw failure.errors.find(isUnanswered) ?? failure.errors[0];
    }
  }

  /** Its receipts carry a QR code, for which the back office gets the device's answers. */
  private get isQRFiscal(): boolean {
    return isOn(this.common.getCompanysetting().FiscalQREnabled);
  }

  /** A failure stays until it is closed: the "saved" that follows would take the place of a short notice. */
  private tellOutcome(printed: boolean): void {
    void this.failureNotice?.dismiss();
    if (printed) {
      return this.zqAlert.showNotification(
        'Fiscal receipt successfully Printed ...........',
        PRINTED_NOTICE_MS,
      );
    }
    this.failureNotice = this.zqAlert.showNotificationWithButton(
      'Fiscal receipt could not be printed.',
      'OK',
      false,
    );
    void this.failureNotice.present();
  }

  private async sendVoucher(order: OrderRecord): Promise<string | true> {
    const command = fiscalVoucher(order, {
      userName: this.common.getUserSetting().name ?? '',
      now: DateTimeUtil.getWorkingDateTimeString(),
      namesCurrencies: this.isQRFiscal,
    });
    if (!command) return true;
    return this.callingFiscal(command, true);
  }

  async keepAnswer({ guestdata: { foliounkid } }: OrderRecord, reply: string): Promise<boolean> {
    const AckNo = parseJson<{ AcknowledgmentNo?: Numeric }>(reply)?.AcknowledgmentNo;
    const answered = await Promise.all([
      this.tellBackOffice(
        tunnel('fiscal/saveFiscalResponse', { foliounkid, fiscal_info: JSON.stringify(reply) }),
      ),
      this.tellBackOffice(tunnel('frontservice/saveAcknowledgementNo', { AckNo, foliounkid })),
    ]);
    return answered.every(Boolean);
  }

  /** False without an answer. A refusal would be the same the next time. */
  private async tellBackOffice(request: TunnelBody): Promise<boolean> {
    try {
      const answer = await this.API.doPost(request);
      if (answer.status?.toLowerCase() !== 'success') this.failures.log(answer);
      return true;
    } catch (failure) {
      this.failures.log(failure);
      return !isUnanswered(failure);
    }
  }

  private send({ fiscalip, fiscalport, url = '' }: FiscalPrinter, params: string): Promise<string> {
    const scheme = Number(fiscalport) === PLAIN_PORT ? 'http' : 'https';
    return this.API.makeXHRRequest({
      method: 'POST',
      url: `${scheme}://${fiscalip}:${fiscalport}/${url}`,
      params,
    });
  }
}
