/*
 * Asks the back office for sales figures and hands them on under the member names that the
 * dashboard reads. A public method builds its body from `period`, `statistics` or `variable`, or
 * by hand, and passes it to `ask`, mostly by way of `list`, which wraps plain rows under one
 * member. `ask` alone talks to the API and decides between the reply's figures and the defaults.
 * Nothing is cached between calls: the date format and the terminal's settings are read from
 * storage for each request.
 */
import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { messageOf } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { DateFormatService } from '../../core/dates/date-format.service.ts';
import { readDate } from '../../core/dates/date-forms.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { daysBefore, englishName } from './calendar-days.ts';
import {
  type CashierDetailRow,
  type CategorySalesRow,
  type DashboardReportFilter as Filter,
  type DayReport,
  grandTotal,
  type OutletSalesRow,
  type PaymentSummaryBlock,
  type Rows,
  rowsOf,
  type SalesStatisticRow,
  type SalesSummaryTotals,
  type VariableSalesRow,
  zeroTotals,
} from './dashboard-rows.ts';

/** `failed` marks the default figures of a report that was refused, for this `reason`, or got no answer. */
export type Report<Members> = Promise<Members & { failed?: true; reason?: string }>;
/**
 * The member is absent when neither the reply nor the defaults have rows, and it may hold the
 * single blank of `Rows`, which `rowsOf` turns into an empty array.
 */
type Listed<Member extends string, Row> = Report<Partial<Record<Member, Rows<Row>>>>;

/**
 * Reports come under `report_data`, except the payment summary, which lies beside it.
 */
interface ReportReply<Data> {
  report_data?: Data;
  paymentSummary?: PaymentSummaryBlock;
}

// prettier-ignore
const CASHIER_LABELS = [
  'lbl_receiptsummary', 'lbl_receipts', 'lbl_payments', 'lbl_voidreceipts', 'lbl_pax', 'lbl_salesperreceipt', 'lbl_salesperpax',
  'lbl_salessummary', 'lbl_totalamount', 'lbl_tax', 'lbl_discount', 'lbl_promodiscount', 'lbl_tip', 'lbl_extracharge',
  'lbl_roundoff', 'lbl_totalsales', 'lbl_settled', 'lbl_balance', 'lbl_categorysummary', 'lbl_total', 'lbl_taxsummary',
  'lbl_chargesummary', 'lbl_discountsummary', 'lbl_paymentsummary',
] as const;
const STATISTICS = 'report/salesstatistic';
const BY_VARIABLE = 'report/salesbyvariable';

/**
 * The dashboard's reports. A refused one resolves with its default figures, one without an answer rejects with them.
 * The statistics and the payments take their day as "2024-03-05", all others in the company's format.
 */
@Injectable({ providedIn: 'root' })
export class DashboardService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly formatDate = new DateFormatService();

  getSalesSummaryReport({
    startDate,
    outletunkid,
  }: Filter): Report<{ salessummry: SalesSummaryTotals; categorysummary: Rows<CategorySalesRow> }> {
    // Undefined without a selected terminal or without that setting.
    const { exclude_voided_by_splitormerge } =
      this.storage.read('selectedTerminal')?.outletconfig?.other ?? {};
    const body = {
      templateunkid: '',
      include_no_charge: 0,
      outletunkid,
      format: this.format,
      startDate,
      exclude_voided_by_splitormerge,
    };
    // Made anew for each call: when the reply has no summary, the totals below are this very
    // object and are written to. A shared one would carry one day's payments into the next report.
    const blank = { salessummry: zeroTotals(), categorysummary: [] as Rows<CategorySalesRow> };
    return this.ask('report/dailyflash', body, blank, ({ report_data: day = {} }: ReportReply<DayReport>) => {
      const totals = day.summary ?? blank.salessummry;
      // `rowsOf` makes an empty list of blanks and missing reports, so `voided` is the first row
      // or undefined.
      const [payments, [voided]] = [rowsOf(day.payment), rowsOf(day.voidordercount)];
      // Payment rows outweigh the summary's own figure. Without rows, an empty text or list leaves
      // that figure alone, and only a null or missing `payment` sets it to 0.
      if (payments.length) totals.Total_Payment = grandTotal(payments, 'Total').toFixed(4);
      else if (!day.payment && day.payment !== '') totals.Total_Payment = '0';
      // Tests for the row and not for its count, so a count of 0 also replaces the summary's
      // figure.
      if (voided) totals.Total_Void_order = voided.Cnt;
      return { salessummry: totals, categorysummary: day.category ?? [] };
    });
  }

  getHourslyReport(filter: Filter): Listed<'hourlyReport', SalesStatisticRow> {
    return this.list('hourlyReport', STATISTICS, this.statistics(filter, 'HOURLY'));
  }

  /** The seven days that end with the given one, Sunday first. */
  getWeeklySalesReport(filter: Filter): Listed<'weeklysalesreport', SalesStatisticRow> {
    return this.list('weeklysalesreport', STATISTICS, this.statistics(filter, 'WEEKLY'));
  }

  getWeeklyRevenue(filter: Filter): Listed<'weeklyRevenue', SalesStatisticRow> {
    return this.list('weeklyRevenue', STATISTICS, this.statistics(filter, 'WEEKLY'));
  }

  getMonthlyRevenue(filter: Filter): Listed<'monthlyRevenue', SalesStatisticRow> {
    // Undefined takes the key out of the JSON body, where `statistics` would send an empty text.
    // Both dates are the given day; the longer span shows only in `year` and `month`.
    return this.list('monthlyRevenue', STATISTICS, {
      ...this.statistics(filter, 'DAILY'),
      templateunkid: undefined,
    });
  }

  getYearlyRevenue(filter: Filter): Listed<'yearlyRevenue', SalesStatisticRow> {
    return this.list('yearlyRevenue', STATISTICS, {
      ...this.statistics(filter, 'MONTHLY'),
      templateunkid: undefined,
    });
  }

  getOutletSummaryReport({ startDate, outletunkid }: Filter): Listed<'outletSummary', OutletSalesRow> {
    // prettier-ignore
    return this.list('outletSummary', 'report/salessummarydetail', {
      ...this.period(startDate), searchtext: '', userid: '', productunkid: '', categoryunkid: '', terminalunkid: '', outletunkid,
      templateunkid: '', businesssourceunkid: '', seasonmasterunkid: '', include_no_charge: 0, only_no_charge: 0,
    });
  }

  getpaymentSummary({ startDate, outletunkid }: Filter): Report<{ paymentSummary?: PaymentSummaryBlock }> {
    // This day comes as "2024-03-05", so it is converted before `period`, which sends dates as
    // they are.
    const body = { ...this.period(this.formatDate.date(startDate)), outletunkid };
    return this.ask('report/paymentsummary', body, {}, ({ paymentSummary }) =>
      paymentSummary ? { paymentSummary } : {},
    );
  }

  getReceiptSummaryReport({ startDate, outletunkid }: Filter): Listed<'receiptSummary', CashierDetailRow> {
    const labels = Object.fromEntries(
      CASHIER_LABELS.map((key) => [key, text(`cashier_sales_report.${key}`)]),
    );
    // prettier-ignore
    return this.list('receiptSummary', 'report/cashierdetail', {
      ...this.period(startDate), outletunkid, userid: '', includetax: true, includecharge: true, includediscount: true,
      includepayment: true, include_no_chanrge: true, ...labels,
    });
  }

  getOrdertypeSummaryReport(filter: Filter): Report<{ ordertypesummary: VariableSalesRow[] }> {
    // Here `rowsOf` turns a report written as one blank into an empty array, so this member is an
    // array in any resolved report. The reports that go through `list` pass the blank on.
    const blank = { ordertypesummary: [] as VariableSalesRow[] };
    return this.ask(
      BY_VARIABLE,
      this.variable(filter, 3),
      blank,
      ({ report_data }: ReportReply<Rows<VariableSalesRow>>) => ({ ordertypesummary: rowsOf(report_data) }),
    );
  }

  getOnlineOrderSummaryReport(filter: Filter): Listed<'onlineOrderSummary', VariableSalesRow> {
    // Zero rows for a refused report or a reply without `report_data`. A reply with an empty list,
    // or with the one blank, is passed on as it is.
    const blank = ['Zomato', 'Swiggy', 'Uber Eats'].map((Description) => ({
      Description,
      Count: '0.00',
      Value: '0.00',
    }));
    return this.list<'onlineOrderSummary', VariableSalesRow>(
      'onlineOrderSummary',
      BY_VARIABLE,
      this.variable(filter, 9, 1),
      blank,
    );
  }

  /** The five items sold in the largest quantity. */
  getTopItemsReport(filter: Filter): Listed<'topItemsReport', VariableSalesRow> {
    return this.list('topItemsReport', BY_VARIABLE, this.variable(filter, 8, 2, 5));
  }

  private get format(): string | undefined {
    return this.storage.read('companySetting')?.dateFormat;
  }

  /**
   * Without an end the period is a single day. Both dates must already be written in `format`,
   * which is only sent along.
   */
  private period(startDate: string, endDate = startDate): object {
    return { startDate, endDate, format: this.format };
  }

  private statistics(
    { startDate: day, outletunkid }: Filter,
    timeperiod: 'HOURLY' | 'WEEKLY' | 'DAILY' | 'MONTHLY',
  ): object {
    // Counted back before the conversion, as `daysBefore` reads days like "2024-03-05". Six days
    // back make seven with the day itself: 2024-01-02 starts at 2023-12-27. Year and month follow
    // the last day, so that week is sent as January 2024.
    const first = daysBefore(day, timeperiod === 'WEEKLY' ? 6 : 0);
    // prettier-ignore
    return {
      ...this.period(this.formatDate.date(first), this.formatDate.date(day)), outletunkid, userid: '', terminalunkid: '',
      searchtext: '', timeperiod, year: readDate(day).getFullYear(), month: englishName(day, 'month'), templateunkid: '',
      include_no_chanrge: 0, source: 'VeltraWEB_Dashboard',
    };
  }

  /**
   * An unused `range` or `rangein` goes out as an empty text, so the keys are in the body either
   * way.
   */
  private variable(
    { startDate, outletunkid }: Filter,
    variable: number,
    range: number | '' = '',
    rangein: number | '' = '',
  ): object {
    // prettier-ignore
    return {
      ...this.period(startDate), outletunkid, userid: '', searchtext: '', variable, range, rangein, templateunkid: '',
      include_no_chanrge: 0,
    };
  }

  private list<Member extends string, Row>(
    member: Member,
    url: string,
    body: object,
    blank?: Row[],
  ): Listed<Member, Row> {
    // Leaves the member out when there are no rows to give, instead of setting it to undefined.
    // The one blank counts as rows here, being a text that isn't empty.
    const record = (rows?: Rows<Row>) =>
      (rows ? { [member]: rows } : {}) as Partial<Record<Member, Rows<Row>>>;
    return this.ask(url, body, record(blank), ({ report_data }: ReportReply<Rows<Row>>) =>
      record(report_data ?? blank),
    );
  }

  /**
   * `NoInfer` keeps `blank` from shaping `Members`: the type comes from `read` and the caller's
   * return type, and the defaults are checked against it.
   */
  private async ask<Data, Members extends object>(
    url: string,
    body: object,
    blank: NoInfer<Members>,
    read: (reply: ReportReply<Data>) => Members,
  ): Report<Members> {
    // Ready before the request, since a rejection and a refusal both hand it out.
    const failed = { ...blank, failed: true as const };
    // The error itself is dropped, so a caller that catches this gets the default figures and
    // `failed`, but no `reason`.
    const reply = await this.API.doPost<unknown, ReportReply<Data>>(tunnel(url, body)).catch(() =>
      Promise.reject(failed),
    );
    if (!reply) throw { status: 'error', message: 'no-response' };
    // Only the exact lower-case word lets `read` see the reply; "Success" already counts as
    // refused. An empty message becomes an undefined `reason`.
    return reply.status === 'success' ? read(reply) : { ...failed, reason: messageOf(reply) || undefined };
  }
}
