import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { memberOf } from '../../core/api/http.ts';
import { accepted, inSession, isAccepted, messageOf, Refusal } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { type ComboRow, type Reply, RequestError } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { later } from '../../core/later.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, type Numeric, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { Failures } from '../../ui/failures.ts';
import { ViewerWindow } from '../../ui/viewer-window.ts';
import { ReportExportService } from './report-export.service.ts';
import {
  CUSTOM_GROUP,
  type CustomReportRow,
  type FilterValues,
  type ReportCommonFilter,
  type ReportDefinition,
  type ReportFilterField,
  type ReportGroup,
  type ReportLabels,
  type ReportRequestInfo,
} from './report-records.ts';
import { REPORT_REQUESTS } from './report-requests.ts';
import { HAND_OVER_MS, reportText, resolvedLabels, runOf } from './report-run.ts';
import { bodyOf, descriptionOf } from './request-rules.ts';

/** To the report printer, as HTML for the page, or into the back office's viewer. */
export type ReportMode = 'print' | 'view' | 'report';

export interface ReportReply {
  report_data?: unknown;
  templatedata?: { mrtjson?: string } | null;
}

type SavedTemplateRow = ComboRow & Pick<ReportDefinition, 'reportname' | 'privilege' | 'action'>;

const ACCOUNTING_POSTING = '353';
const TAX_ANALYSIS = 'report/taxanalysis';
const CONTENT_TYPE = '<meta http-equiv="Content-Type" content="text/html; charset=utf-8"></meta>';

/** The back office's report catalogue and report engine. Online only; nothing of a report is stored. */
@Injectable({ providedIn: 'root' })
export class ReportService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly viewerWindow = inject(ViewerWindow);
  private readonly reportExportService = inject(ReportExportService);
  private readonly printService = later(
    async () => (await import('../../print/print.service.ts')).PrintService,
  );
  private readonly failures = new Failures('REPORT');
  private readonly common = new Common();

  /** Why the back office has refused one of the lists since the page began to read them. */
  reason = '';
  private lstMasterFilter = new Map<string, ReportFilterField>();
  private lstMasterReport: ReportDefinition[] = [];

  /** Empty when it can't be read. */
  async initMasterReportList(): Promise<ReportGroup[]> {
    this.reason = '';
    const groups = await this.list<ReportGroup>('report/getMasterReportList', this.asker).catch(
      this.failures.log,
    );
    if (!groups?.length) return [];
    for (const group of groups) group.groupname = reportText(group.groupname);
    this.lstMasterReport = groups.flatMap((group) => group.list);
    for (const report of this.lstMasterReport) report.reportname = reportText(report.reportname);
    return groups;
  }

  /** The group of saved templates, if any belongs to a report of the catalogue. */
  async loadCustomReport(): Promise<ReportGroup<CustomReportRow>[]> {
    const saved = (await this.API.getCombo('customreport', false)) as SavedTemplateRow[];
    const list = saved.flatMap(({ id, reportname: templetname, privilege, action }) => {
      const reportname = this.lstMasterReport.find((report) =>
        sameId(report.privilege, privilege),
      )?.reportname;
      const activeId = `${id}_${privilege}`;
      return reportname
        ? { reportname, templetname, privilege, action, isShow: 1, activeId, templateunkid: id }
        : [];
    });
    return list.length
      ? [{ key: CUSTOM_GROUP, groupname: text('report.lbl_customreports'), isShow: 1, list }]
      : [];
  }

  /** Offline it says so and rejects; after any other failure the earlier definitions stay. */
  async initMasterFilterList(): Promise<'Success' | 'Error'> {
    if (!this.internetService.checkOnline()) throw false;
    const request = { companyCode: this.common.getCompanyunkid() };
    const filters = await this.list<ReportFilterField>('report/reportGroupFieldsList', request).catch(
      this.failures.log,
    );
    if (!filters) return 'Error';
    this.lstMasterFilter = new Map(filters.map((filter) => [filter.field, filter]));
    return 'Success';
  }

  /** Copies, the mandatory ones first. A name without a definition has no `type`, and shows nothing. */
  getCommonFilter(mandatoryFields: string[] = [], optionalFields: string[] = []): ReportFilterField[] {
    const copy = (mandatory: boolean) => (field: string) => ({
      field,
      ...this.lstMasterFilter.get(field),
      mandatory,
    });
    return [...mandatoryFields.map(copy(true)), ...optionalFields.map(copy(false))];
  }

  async getcashierReport(): Promise<ReportDefinition[]> {
    this.reason = '';
    const reports = await this.list<ReportDefinition>('report/getCashiertReportList', this.asker);
    return reports.map((report) => ({
      ...report,
      reportname: reportText(report.reportname),
      languageJson: resolvedLabels(report.languageJson),
    }));
  }

  /** Runs a report; "print" and "view" give its HTML. A failure has been told, and rejects with nothing. */
  async getReport(
    values: FilterValues,
    reportId: string,
    templateId: string | undefined,
    info: ReportRequestInfo,
    mode: ReportMode = 'report',
  ): Promise<string | undefined> {
    try {
      const request = REPORT_REQUESTS.get(reportId);
      if (!request) throw new Refusal('');
      const run = runOf(values, templateId);
      const data = JSON.stringify(bodyOf(request.body, run));
      if (reportId === ACCOUNTING_POSTING)
        return void (await this.reportExportService.SendJDEData(data, info));
      const changed = { ...info, ...request.info?.(run, info) };
      return await this.commonFunctionForReport(data, descriptionOf(request.says, run), changed, mode);
    } catch (failure) {
      return Promise.reject(this.failures.report(failure, { fallback: engineMessage(failure) }));
    }
  }

  /** The page that the back office draws for report data. Rejects with a failure that the caller tells. */
  async generateHTML(
    data: unknown,
    labels: ReportLabels,
    mrtName: string,
    commonFilter?: Partial<ReportCommonFilter>,
  ): Promise<string> {
    const reply = await this.API.doGetHtmlData<unknown, { response?: string }>({
      reportData: JSON.stringify(data),
      reportName: labels['reportName'],
      mrtName,
      jsonFilter: labels,
      commonFilter,
      textFormats: this.textFormats,
    });
    const { response } = accepted(reply, 'Success');
    if (!response) throw new Refusal('', reply);
    return response.replace(CONTENT_TYPE, ' ');
  }

  /** Shows report data in the back office's viewer, in a new window. */
  openReport(
    pagename: string,
    header: Partial<ReportCommonFilter>,
    labels: ReportLabels,
    data: unknown,
    template?: ReportReply['templatedata'],
  ): void {
    const fields = {
      pagename,
      filterdata: JSON.stringify(header),
      labelsjson: JSON.stringify(labels),
      jsondataForm: JSON.stringify(data ?? null),
      ...(template?.mrtjson && { templatemrtFrom: JSON.stringify(JSON.parse(template.mrtjson)) }),
      textFormats: this.textFormats,
    };
    void this.viewerWindow.show(fields);
  }

  /** The header record for a page with this filter description. */
  commonFilter(fData = ''): ReportCommonFilter {
    return {
      fData,
      tDec: this.common.getDegitAfterDecimalForReport(),
      comName: this.common.getCompanysetting().companyname ?? '',
      printBy: this.getPrintedByWithDateTime(),
      summaryof: text('common_report.lbl84'),
    };
  }

  getPrintedByWithDateTime(): string {
    const { name } = this.common.getUserSetting();
    const time = DateTimeUtil.formatedDateTime(new Date());
    return `${text('common_report.lbl_printby')} ${name} ${text('common_report.lbl_at')} ${time}`;
  }

  /** Gives the reply's `status`. */
  async toggleFavourite(report: ReportDefinition, status: '0' | '1'): Promise<unknown> {
    const request = {
      userunkid: this.common.getUserID(),
      privilegeunkid: report.activeId,
      status,
      companyunkid: this.common.getCompanyunkid(),
    };
    const reply = await this.API.doPost(tunnel('report/favourite', request));
    const front = this.storage.read('frontSetting');
    if (isAccepted(reply) && front) {
      const marks = typeof front.favouriteids === 'object' ? front.favouriteids : {};
      this.storage.add('frontSetting', {
        ...front,
        favouriteids: { ...marks, [parseInt(report.privilege, 10)]: status },
      });
    }
    return memberOf(reply, 'status');
  }

  /** Whether inventory postings are still waiting in the back office's queue. */
  async alertForConsuption(): Promise<boolean> {
    const request = tunnel('report/getInvQueueStatus', { companyunkid: this.common.getCompanyunkid() });
    return !!accepted(await this.API.doPostArray(request)).data;
  }

  /** NaN when the back office doesn't say. */
  async getcompanycreatedyear(): Promise<number> {
    const request = {
      url: 'report/getcompanycreatedyear',
      data: { companycode: this.common.getCompanyunkid() },
    };
    const reply = inSession(await this.API.doGet<unknown, { year?: Numeric }>(request));
    return isAccepted(reply) ? parseInt(String(reply.year), 10) : NaN;
  }

  updatePrintCount(shiftunkid: Id): Reply {
    return this.API.doPost(tunnel('shiftmanagement/updatePrintCount', { shiftunkid }));
  }

  /** Sent once and without a time limit: a slow report is neither cut off nor run twice. */
  private async commonFunctionForReport(
    data: string,
    description: string,
    { api, mrt, languageJson }: ReportRequestInfo,
    mode: ReportMode,
  ): Promise<string | undefined> {
    const reply = inSession(
      await this.API.doPost<unknown, ReportReply>({ url: api, data, isSingleHit: '1' }),
    );
    if (!reply || (/^error$/i.test(reply.status) && !reply.report_data))
      throw new Refusal(messageOf(reply), reply);

    const { guestregCaption, ...taxCaptions } = this.storage.read('Caption') ?? {};
    const labels = { ...resolvedLabels(languageJson), ...(api === TAX_ANALYSIS && taxCaptions) };
    const header = this.commonFilter(description);
    if (mode === 'report') {
      setTimeout(
        () => this.openReport(mrt, header, labels, reply.report_data, reply.templatedata),
        HAND_OVER_MS,
      );
      return undefined;
    }
    const html = await this.generateHTML(reply.report_data, labels, mrt, header);
    const delivered = mode === 'view' || (await (await this.printService()).printMiniReport(html));
    return delivered ? html : Promise.reject(false);
  }

  /** These lists arrive as JSON text; a refusal is an empty list. */
  private async list<Row>(url: string, request: object): Promise<Row[]> {
    const reply = inSession(await this.API.doPost<string>(tunnel(url, request)));
    if (isAccepted(reply)) return JSON.parse(reply.data) as Row[];
    this.reason ||= messageOf(reply);
    return [];
  }

  private get asker(): object {
    return { companyCode: this.common.getCompanyunkid(), userId: this.common.getUserID() };
  }

  private get textFormats(): string {
    const { decimalSymbol, digitGroupingSymbol } = this.common.getCompanysetting();
    return JSON.stringify({
      decimalSymbol,
      digitGroupingSymbol,
      cur_digitsafterdecimal: this.common.getCurDigitsAfterDecimal(),
    });
  }
}

/** A report engine that gives up answers with a bare text, "code-message". A web page is not from it. */
function engineMessage(failure: unknown): string | undefined {
  const body = failure instanceof RequestError ? failure.error : undefined;
  return (typeof body === 'string' && !body.includes('<') && body.split('-')[1]) || undefined;
}
