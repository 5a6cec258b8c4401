import { inject, Injectable } from '@angular/core';
import { ApiService } from '../core/api/api.service.ts';
import { accepted } from '../core/api/refusal.ts';
import { Common } from '../core/common.ts';
import { NetworkStatusService } from '../core/network/network-status.service.ts';
import { parseJson } from '../core/records/values.ts';
import { text } from '../core/texts/text.ts';
import type { OrderRecord } from '../order/engine/order-record.ts';
import { AppPlatform } from '../platform/app-platform.ts';
import { NOT_REACHED } from '../platform/printing/printer-bridge.ts';
import { settings } from '../platform/settings.ts';
import { Failures } from '../ui/failures.ts';
import { ViewerWindow } from '../ui/viewer-window.ts';
import { customBillOf, type CustomBillRecord, DETAILED_BILL } from './engine/custom-bill.ts';
import { jobFor } from './engine/routing.ts';
import { PrintMessages } from './print-messages.ts';
import { PrintRenderer } from './print-renderer.ts';
import { storedPrintRecords } from './stored-print-records.ts';
import { LocalPrintService } from './transports/local-print-service.ts';

const CONTENT_TYPE = /<meta [^>]*content-type[^>]*><\/meta>/i;

/** The bill as a report template of the back office lays it out: in a new window on the web, else on paper. */
@Injectable({ providedIn: 'root' })
export class CustomBillService {
  private readonly API = inject(ApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly renderer = inject(PrintRenderer);
  private readonly localPrintService = inject(LocalPrintService);
  private readonly messages = inject(PrintMessages);
  private readonly viewerWindow = inject(ViewerWindow);
  private readonly failures = new Failures('PRINTING');
  private readonly common = new Common();

  /** The company's report template. */
  get mrtName(): string | undefined {
    const company = String(this.common.getCompanyunkid());
    return ([DETAILED_BILL, 'custom_reciept'] as const).find((name) =>
      settings.customBillCompanies?.[name]?.map(String).includes(company),
    );
  }

  /** Tells of its own failures. */
  async generatePrintBillsFormat(order: OrderRecord): Promise<void> {
    if (!this.internetService.online) {
      return this.failures.tell(text('front_common.lbl_nointernet'), text('front_common.lbl_needinternet'));
    }
    const { formatDate } = this.common;
    const record = customBillOf(storedPrintRecords, order, this.mrtName, {
      outlet: this.common.getFromTerminalConfig('outletname'),
      date: formatDate.date(order.guestdata.time),
      time: formatDate.MySQL2FormattedTime(order.guestdata.time),
    });
    if (record.item_detail.length)
      await this.printBill(record).catch((error: unknown) => this.failures.report(error));
  }

  private async printBill(record: CustomBillRecord): Promise<void> {
    const { mrtName } = this;
    const reportData = JSON.stringify(record);
    if (AppPlatform.isWeb) {
      const { mrt } = accepted(await this.API.doGetMRT<unknown, { mrt: string }>({ mrtname: mrtName }));
      const fields = { jsondataForm: reportData, mrt: JSON.stringify(parseJson(mrt) ?? null) };
      return this.viewerWindow.show(fields);
    }
    const devices = this.renderer.getDevices('MINIREPORT');
    if (!devices.length)
      return this.failures.tell(
        text('front_common.lbl_alert'),
        text('front_common.lbl_configdeviceforprint'),
      );
    const request = { reportData, reportName: 'Custom Receipt', mrtName };
    const { response } = accepted(
      await this.API.doGetHtmlData<unknown, { response?: string }>(request),
      'Success',
    );
    if (!response) return;
    const jobs = devices.map((device) =>
      jobFor(device, [response.replace(CONTENT_TYPE, ' ')], { apiendpoint: 'fx' }),
    );
    await Promise.all(
      jobs.map((job) =>
        this.localPrintService
          .post(job)
          .catch((error: unknown) => this.messages.failed(job, NOT_REACHED, error)),
      ),
    );
  }
}
