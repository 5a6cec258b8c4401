import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { memberOf } from '../../core/api/http.ts';
import { accepted, isAccepted, messageOf, Refusal, unlessError } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { Common } from '../../core/common.ts';
import { later } from '../../core/later.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { Failures } from '../../ui/failures.ts';
import type * as Shift from './shift-records.ts';
import type { ShiftStartRequest } from './shift.rules.ts';

export type ShiftListKind = 'RUNNING' | 'NOTRUNNING';

const REPORT_TEMPLATE = 'CashierShiftReport.mrt';

/** The back office's shifts. A refusal is thrown for the caller to tell; only `callPrint` shows anything. */
@Injectable({ providedIn: 'root' })
export class ShiftManagementService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly reportService = later(
    async () => (await import('../reports/report.service.ts')).ReportService,
  );
  private readonly printService = later(
    async () => (await import('../../print/print.service.ts')).PrintService,
  );
  private readonly failures = new Failures('SHIFTMANAGEMENT');
  private readonly common = new Common();

  /** Only a user who works by shift has a stored shift record. */
  get viewShiftBal(): boolean {
    return (
      this.storage.read('shiftData')?.viewShiftBal ?? this.common.hasPrivilege(Privilege.viewShiftBalance)
    );
  }

  async getShiftDetails(userid: Id): Promise<Shift.RunningShiftRecord> {
    return shiftIn(await this.API.doPost(tunnel('shiftmanagement/getShiftDetail', { userid })));
  }

  async voidTransaction(detailid: Id): Promise<void> {
    accepted(await this.API.doPost(tunnel('shiftmanagement/voidShiftTransaction', { detailid })), 'Success');
  }

  async InsertTransaction(request: { shiftunkid: Id; shiftdetail: Shift.PayInOutRecord[] }): Promise<void> {
    accepted(await this.sendOnce('shiftmanagement/insertshiftdetail', request));
  }

  async getEndShiftDetails(shiftunkid: Id): Promise<Shift.ShiftClosingRow[]> {
    return listIn(await this.API.doPost(tunnel('shiftmanagement/getDataForEndShift', { shiftunkid })));
  }

  FinishShift(request: Shift.ShiftEndRequest): Promise<Shift.ShiftSummaryRecord>;
  FinishShift(request: Shift.MultiShiftEndRequest): Promise<unknown>;
  async FinishShift(request: Shift.ShiftEndRequest | Shift.MultiShiftEndRequest): Promise<unknown> {
    const reply = await this.sendOnce('shiftmanagement/endShift', request);
    return request.multiple ? unlessError(reply) : shiftIn(reply);
  }

  async getListOfShifts(load: ShiftListKind): Promise<Shift.ShiftManagerListRow[]> {
    const request = tunnel('shiftmanagement/loadShiftManagerList', { load });
    return accepted(await this.API.doPost<Shift.ShiftManagerListRow[] | null>(request)).data ?? [];
  }

  async startMultipleShift(request: ShiftStartRequest): Promise<void> {
    accepted(await this.sendOnce('shiftmanagement/startMultipleShift', request));
  }

  async getMultipleUserShiftDetails(ids: Id[]): Promise<Shift.MultiShiftClosingRow[]> {
    const request = tunnel('shiftmanagement/getDataForMultipleEndShift', { shiftunkid: ids.join() });
    return listIn(accepted(await this.API.doPost(request)).data);
  }

  async getActiveShiftUsers(): Promise<Shift.ActiveShiftUserRow[]> {
    return listIn(await this.API.doPost({ url: 'shiftmanagement/getactiveshiftuserlist' }));
  }

  /** `folioid` names the orders, joined by commas. */
  async changeOwner(userid: Id, shiftid: Id, folioid: string): Promise<void> {
    const request = tunnel('shiftmanagement/transferorderownership', { userid, shiftid, folioid });
    unlessError(await this.API.doPost(request));
  }

  /** `printWith` "0" asks for the details. */
  async getReportData(
    shiftunkid: Id,
    printWith: '0' | '1',
    closedFlag: '0' | '1',
    currunttime: string,
  ): Promise<unknown> {
    const request = { shiftunkid, printWith, closedFlag, currunttime };
    return accepted(await this.API.doPost(tunnel('shiftmanagement/getReportData', request))).data;
  }

  /** Prints under the loader and tells a failure. True when the back office has counted the print. */
  async callPrint(shiftunkid: Id, withDetail: boolean, closed: boolean): Promise<boolean> {
    return !!(await this.failures.attempt(async () => {
      const now = new Date().toLocaleString();
      const data = await this.getReportData(shiftunkid, withDetail ? '0' : '1', closed ? '1' : '0', now);
      if (!(await this.handOver(data)) || !shiftunkid) return false;
      const counted = (await this.reportService()).updatePrintCount(shiftunkid);
      return isAccepted(await counted.catch(this.failures.log), 'Success');
    }));
  }

  /** A browser can't tell whether the viewer's window opened, so there the report always counts as printed. */
  private async handOver(data: unknown): Promise<boolean> {
    const reports = await this.reportService();
    const labels = { reportName: text('report.lbl_cashiershiftreport') };
    if (AppPlatform.isWeb) {
      reports.openReport(
        REPORT_TEMPLATE,
        { tDec: this.common.getDegitAfterDecimalForReport() },
        labels,
        data,
      );
      return true;
    }
    const html = await reports.generateHTML(data, labels, REPORT_TEMPLATE);
    return !!(await (await this.printService()).printMiniReport(html));
  }

  private sendOnce(url: string, request: object): Promise<unknown> {
    return this.internetService.whileReachable((signal) =>
      this.API.doPostArray(tunnel(url, request), signal),
    );
  }
}

// Most of these paths answer with a bare record or list, which has no word for success.

function shiftIn<Shown>(reply: unknown): Shown {
  if (!memberOf(reply, 'shiftunkid')) throw new Refusal(messageOf(reply), reply);
  return reply as Shown;
}

function listIn<Row>(reply: unknown): Row[] {
  if (!Array.isArray(reply)) throw new Refusal(messageOf(reply), reply);
  return reply as Row[];
}
