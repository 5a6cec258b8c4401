import { ChangeDetectionStrategy, Component, inject, ViewEncapsulation } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TextPipe } from '../../core/texts/text.ts';
import { daysBefore, englishName } from '../../services/dashboard/calendar-days.ts';
import {
  type CashierDetailRow,
  grandTotal,
  rowsOf,
  type SalesStatisticRow,
} from '../../services/dashboard/dashboard-rows.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { DashboardSection, type Load } from './dashboard-section.ts';
import { endingOn, hourLabel, outletShares, type ShareList, summaryGroups } from './dashboard.rules.ts';
import { SalesChartComponent } from './sales-chart.component.ts';
import { amountsOf, type SalesChart } from './sales-chart.ts';
import { ShareBarsComponent } from './share-bars.component.ts';
import { SignedAmountPipe } from './signed-amount.pipe.ts';

export type ChartSection = 'sales_summary' | 'outlet_sales' | 'hourly_sales' | 'weekly_sales';

/** A period beside earlier ones, as a chart or as lists. */
interface Comparison {
  heading: string;
  total: number;
  caption: string;
  chart: SalesChart;
  lists: { title: string; rows: SalesStatisticRow[] }[];
}

/** Only the section's own is ever filled. */
interface Details {
  groups?: CashierDetailRow[][];
  outlets?: ShareList;
  comparison?: Comparison;
}

/** One section of the overview in full; it lies over the dashboard. */
@Component({
  selector: 'page-chart-detail',
  imports: [
    HeaderComponent,
    IconDirective,
    IonContent,
    NotLoadedComponent,
    SalesChartComponent,
    ShareBarsComponent,
    SignedAmountPipe,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  templateUrl: './chart-detail.page.html',
  styleUrl: './dashboard.css',
})
export class ChartDetailPage extends DashboardSection<Details> {
  section?: ChartSection;

  protected isTable = false;
  private readonly nav = inject(NavigatorService);

  /** Only on the way back: after a logout the overview would ask without a session. */
  ionViewWillLeave(): void {
    if (this.nav.active !== 'DashboardPage') return;
    this.stopFollowing?.();
    this.eventListener.publish('app:fromChartDetails', {
      outletunkid: this.outlets,
      isAllOutlet: this.isAllOutlets,
    });
  }

  /** Its texts say "Today" of whatever day it was opened for. */
  protected get shownDay(): string {
    return this.formatDate.date(this.date);
  }

  protected noFigures(): Details {
    return {};
  }

  protected async fill(load: Load<Details>): Promise<void> {
    const { figures, written, read } = load;
    if (this.section === 'hourly_sales') figures.comparison = await this.hourlySales(load);
    if (this.section === 'weekly_sales') figures.comparison = await this.weeklySales(load);
    if (this.section === 'sales_summary') {
      const result = await read(this.dashboardService.getReceiptSummaryReport(written));
      figures.groups = result && summaryGroups(result.receiptSummary);
    }
    if (this.section === 'outlet_sales') {
      const report = this.dashboardService.getOutletSummaryReport({
        ...written,
        outletunkid: this.allOutlets,
      });
      const result = await read(report);
      figures.outlets = result && outletShares(result.outletSummary);
    }
  }

  private async hourlySales({ day, read }: Load<Details>): Promise<Comparison | undefined> {
    const hoursOf = async (daysAgo: number) => {
      const report = this.dashboardService.getHourslyReport({
        ...day,
        startDate: daysBefore(day.startDate, daysAgo),
      });
      const result = await read(report);
      const hours = result && rowsOf(result.hourlyReport);
      return hours?.map((row, at) => ({ ...row, Tran_datetime: hourLabel(at) }));
    };
    const [today, yesterday = [], weekAgo = []] = await Promise.all([0, 1, 7].map(hoursOf));
    if (!today) return undefined;
    const previous = `Previous ${englishName(day.startDate, 'weekday')}`;
    return {
      heading: 'Hourly Sales Vorozirevo',
      total: grandTotal(today, 'Net_Amount'),
      caption: 'Today',
      chart: {
        labels: today.map((row) => row.Tran_datetime),
        series: [
          { label: 'Today', values: amountsOf(today), kind: 'line' },
          { label: 'Yesterday', values: amountsOf(yesterday), kind: 'line', colour: '--later-mark' },
          { label: previous, values: amountsOf(weekAgo), kind: 'line', colour: '--wait-mark' },
        ],
      },
      lists: [
        { title: 'Current Day', rows: today },
        { title: 'Yesterday', rows: yesterday },
        { title: previous, rows: weekAgo },
      ],
    };
  }

  private async weeklySales({ day, read }: Load<Details>): Promise<Comparison | undefined> {
    const weekOf = async (daysAgo: number) => {
      const report = this.dashboardService.getWeeklySalesReport({
        ...day,
        startDate: daysBefore(day.startDate, daysAgo),
      });
      const result = await read(report);
      return result && endingOn(day.startDate, result.weeklysalesreport);
    };
    const [current, previous = []] = await Promise.all([0, 7].map(weekOf));
    if (!current) return undefined;
    return {
      heading: 'Weekly Sales Vorozirevo',
      total: grandTotal(current, 'Net_Amount'),
      caption: 'Current Week',
      chart: {
        labels: current.map((row) => row.Tran_datetime.slice(0, 3)),
        series: [
          { label: 'Previous Week', values: amountsOf(previous), kind: 'line', colour: '--later-mark' },
          { label: 'Current Week', values: amountsOf(current), kind: 'bars' },
        ],
      },
      lists: [
        { title: 'Previous Week', rows: previous },
        { title: 'Current Week', rows: current },
      ],
    };
  }
}
