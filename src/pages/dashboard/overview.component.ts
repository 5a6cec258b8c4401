/*
 * Reads one day's sales reports into a `DayFigures` and turns them into key figures, chart series
 * and share lists for the template. The base class starts each round through `fill`; the weekly
 * chart is read only when it is chosen. Every result is written to the figures of its own load, so
 * a late answer can't mix into a newer day or outlet. While a chart detail page is open, this
 * section stops following the dashboard's choice and waits for that page's event instead.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { FixedDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import type { Numeric } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { daysBefore } from '../../services/dashboard/calendar-days.ts';
import {
  type CategorySalesRow,
  rowsOf,
  type SalesSummaryTotals,
} from '../../services/dashboard/dashboard-rows.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import type { ChartSection } from './chart-detail.page.ts';
import { ALL_OUTLETS, DashboardSection, type DashboardSelection, type Load } from './dashboard-section.ts';
import {
  categoryShares,
  endingOn,
  hourLabel,
  outletShares,
  paymentShares,
  portalShares,
  rankedCategories,
  ratio,
  type ShareList,
  variableShares,
} from './dashboard.rules.ts';
import { PaymentOverviewComponent } from './payment-overview.component.ts';
import { SalesChartComponent } from './sales-chart.component.ts';
import { amountsOf, type SalesChart } from './sales-chart.ts';
import { ShareCardComponent } from './share-card.component.ts';
import { SignedAmountPipe, UNKNOWN } from './signed-amount.pipe.ts';

type Graph = 'hourly' | 'weekly';

/**
 * The results of one load. A field left undefined hasn't come yet or its report failed, which is
 * different from a list without rows.
 */
class DayFigures {
  summary?: SalesSummaryTotals;
  charts: Partial<Record<Graph, SalesChart>> = {};
  /** The week is on its way, or has come. */
  hasWeek = false;
  orderTypes?: ShareList;
  onlineOrders?: ShareList;
  topItems?: ShareList;
  outlets?: ShareList;
  payments?: ShareList;
  categories?: ShareList;
  allCategories: CategorySalesRow[] = [];

  /**
   * Net sales over receipts, so 1000 from 8 receipts gives 125. Without receipts the report's own
   * figure is used, or 0; undefined means that the summary itself is missing.
   */
  get perReceipt(): Numeric | undefined {
    if (!this.summary) return undefined;
    const { Total_Net_Sales, Rec_Total, Sales_Per_Reciept } = this.summary;
    return Number(Rec_Total) > 0 ? ratio(Total_Net_Sales, Rec_Total) : Sales_Per_Reciept || 0;
  }
}

/** One day's sales: key figures, a chart, and six lists. */
@Component({
  selector: 'overview',
  imports: [
    FixedDecimalPipe,
    IconDirective,
    NotLoadedComponent,
    SalesChartComponent,
    ShareCardComponent,
    SignedAmountPipe,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dash scroll' },
  templateUrl: './overview.component.html',
})
export class DashboardOverviewComponent extends DashboardSection<DayFigures> {
  private readonly nav = inject(NavigatorService);
  private readonly modalCtrl = inject(ModalService);

  protected readonly UNKNOWN = UNKNOWN;
  protected graph: Graph = 'hourly';
  protected readonly graphs = [
    { kind: 'hourly', caption: text('common_report.lbl_hourly') },
    { kind: 'weekly', caption: text('common_report.lbl_weekly') },
  ] as const;
  /**
   * Set while a chart detail page is open, which also keeps a second one from being opened.
   */
  private stopWaiting?: () => void;

  /**
   * The base class calls this from a field initializer, before the fields of this class exist, so
   * it must not read them.
   */
  protected noFigures(): DayFigures {
    return new DayFigures();
  }

  /**
   * Two rounds: the second group of requests starts only when the first has finished. `read` turns
   * a failed report into undefined, so one failure leaves its own field empty and doesn't keep the
   * others from being filled. The outlet list is asked for all of the user's outlets, whichever
   * one is chosen.
   */
  protected async fill(load: Load<DayFigures>): Promise<void> {
    const { figures, day, written, read } = load;
    const reports = this.dashboardService;
    await Promise.all([
      this.salesSummary(load),
      this.hourlySales(load),
      read(reports.getOutletSummaryReport({ ...written, outletunkid: this.allOutlets })).then(
        (result) => (figures.outlets = result && outletShares(result.outletSummary)),
      ),
      read(reports.getpaymentSummary(day)).then(
        (result) => (figures.payments = result && paymentShares(result.paymentSummary)),
      ),
      this.graph === 'weekly' && this.weeklySales(load),
    ]);
    await Promise.all([
      read(reports.getOrdertypeSummaryReport(written)).then(
        (result) => (figures.orderTypes = result && variableShares(result.ordertypesummary)),
      ),
      read(reports.getOnlineOrderSummaryReport(written)).then(
        (result) => (figures.onlineOrders = result && portalShares(result.onlineOrderSummary)),
      ),
      read(reports.getTopItemsReport(written)).then(
        (result) => (figures.topItems = result && variableShares(result.topItemsReport)),
      ),
    ]);
  }

  protected override follow(selection: DashboardSelection): void {
    super.follow(selection);
    // Published after the base class has taken the selection, so that an empty date goes out as
    // the day that was kept.
    this.eventListener.publish('app:updateTabData', { date: this.date, outletunkid: selection.outletunkid });
  }

  protected changeGraph(kind: Graph): void {
    this.graph = kind;
    // Goes through `load` rather than `startProcess`, so the week is added and the figures already
    // shown stay. After a failed report `hasWeek` is false again, and choosing the week once more
    // repeats the request.
    if (kind === 'weekly' && !this.figures.hasWeek) void this.load((load) => this.weeklySales(load));
  }

  protected openPayDetail(data: PaymentOverviewComponent['data'] = [], title: string): void {
    void unlessDismissed(this.modalCtrl.openSmallModal(PaymentOverviewComponent, { data, title }));
  }

  /** The page on top follows the choice meanwhile; when it has gone, everything is read afresh. */
  protected async chartDetails(section: ChartSection): Promise<void> {
    if (this.stopWaiting) return;
    // Clearing `stopWaiting` lets the details be opened again. `ngOnInit` then subscribes anew and
    // reloads; the old subscription was ended before the page opened, so there is still just one.
    const resume = () => {
      this.stopWaiting?.();
      this.stopWaiting = undefined;
      this.ngOnInit();
    };
    this.stopFollowing?.();
    this.stopWaiting = this.eventListener.subscribe(
      'app:fromChartDetails',
      ({ outletunkid, isAllOutlet }) => {
        this.outletunkid = isAllOutlet ? ALL_OUTLETS : outletunkid;
        resume();
      },
      this.life,
    );
    try {
      await this.nav.push('ChartDetailPage', { section, date: this.date, outletunkid: this.outletunkid });
    } catch (error) {
      // If the page can't be opened, its event won't come, and without this the section would stay
      // cut off from the day and outlet choice.
      resume();
      throw error;
    }
  }

  private async salesSummary({ figures, written, read }: Load<DayFigures>): Promise<void> {
    const day = await read(this.dashboardService.getSalesSummaryReport(written));
    if (!day) return;
    figures.summary = day.salessummry;
    // The full ranking is kept beside the share list, which holds the five largest categories at
    // most.
    figures.allCategories = rankedCategories(day.categorysummary);
    figures.categories = categoryShares(figures.allCategories);
  }

  private async hourlySales({ figures, day, read }: Load<DayFigures>): Promise<void> {
    const report = await read(this.dashboardService.getHourslyReport(day));
    if (!report) return;
    const values = amountsOf(rowsOf(report.hourlyReport));
    // Labels come from the position alone: the first value is "1h", the second "2h".
    figures.charts.hourly = {
      labels: values.map((_, at) => hourLabel(at)),
      series: [{ label: 'Hourly sales', values, kind: 'area' }],
    };
  }

  private async weeklySales({ figures, day, read }: Load<DayFigures>): Promise<void> {
    // Set before the request, so that switching away and back while it runs doesn't send a second
    // one.
    figures.hasWeek = true;
    const report = await read(this.dashboardService.getWeeklySalesReport(day));
    figures.hasWeek = !!report;
    if (!report) return;
    // The rows must end with the chosen day, because the labels below count back from it: row 0 is
    // six days earlier, row 6 the day itself. For 2024-03-13, a Wednesday, the first label is
    // Thursday with the date of 2024-03-07.
    const week = endingOn(day.startDate, report.weeklysalesreport);
    figures.charts.weekly = {
      labels: week.map((row, at) => [
        row.Tran_datetime.slice(0, 3),
        this.formatDate.date(daysBefore(day.startDate, 6 - at)),
      ]),
      series: [{ label: text('common_report.lbl_sales'), values: amountsOf(week), kind: 'bars' }],
    };
  }
}
