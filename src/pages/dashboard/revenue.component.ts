/*
 * Builds the weekly, monthly and yearly revenue views, each with a total, a caption, table rows
 * and a chart made from the same rows. The base class starts a load through `fill`, which reads
 * the weekly view and the chosen one; another view is read when it is first chosen. `fillView`
 * stores each view under its kind in the figures of its load, and a placeholder there keeps a
 * running request from being repeated.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { text, TextPipe } from '../../core/texts/text.ts';
import { daysBefore, englishName } from '../../services/dashboard/calendar-days.ts';
import {
  grandTotal,
  type Rows,
  rowsOf,
  type SalesStatisticRow,
} from '../../services/dashboard/dashboard-rows.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { DashboardSection, type Load } from './dashboard-section.ts';
import { weekEnds, weekLabel } from './dashboard.rules.ts';
import { SalesChartComponent } from './sales-chart.component.ts';
import { amountsOf, type SalesChart } from './sales-chart.ts';
import { SignedAmountPipe } from './signed-amount.pipe.ts';

/**
 * These are also the names of the methods that read the views, as `fillView` calls them by kind.
 */
type Graph = 'weekly' | 'monthly' | 'yearly';

interface RevenueRow {
  col: string;
  /** Null for a week whose report failed. */
  val: number | null;
  /**
   * Given for weeks only, since their labels don't tell the dates.
   */
  daterange?: string;
  /**
   * Marks the week, day or month that the chosen date belongs to.
   */
  isCurrent: boolean;
}

interface Revenue {
  /** Missing while it isn't known. */
  total?: number;
  caption: string;
  rows: RevenueRow[];
  chart?: SalesChart;
}

/** A view is missing until it is asked for, and again when its report has failed. */
type Views = Partial<Record<Graph, Revenue>>;

/**
 * Stands for a view on its way, and for one not asked for. It is shared by all loads, so it must
 * never be changed in place.
 */
const AWAITED: Revenue = { caption: '', rows: [] };

function revenue(label: string, caption: string, rows: RevenueRow[]): Revenue {
  // The sum of all rows, which suits a month or a year; `weekly` replaces it with its last week's
  // amount.
  const total = grandTotal(rows, 'val');
  const series = [{ label, values: rows.map(({ val }) => val), kind: 'area' as const }];
  return { total, caption, rows, chart: { labels: rows.map(({ col }) => col), series } };
}

/** Rows labelled by as many of their first letters as `current` has. */
function periods(report: Rows<SalesStatisticRow>, current: string): RevenueRow[] {
  // Amounts and rows are matched by position, so both must come from the same list in the same
  // order. With `current` "Mar", a row "March" gets the label "Mar" and counts as current.
  const amounts = amountsOf(rowsOf(report));
  return rowsOf(report).map(({ Tran_datetime }, at) => {
    const col = Tran_datetime.slice(0, current.length);
    return { col, val: amounts[at], isCurrent: col === current };
  });
}

/** The revenue of the last five weeks, of the month's days and of the year's months. */
@Component({
  selector: 'revenue',
  imports: [NotLoadedComponent, SalesChartComponent, SignedAmountPipe, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dash scroll' },
  templateUrl: './revenue.component.html',
})
export class DashboardRevenueComponent extends DashboardSection<Views> {
  protected readonly graphs = [
    { kind: 'weekly', caption: text('common_report.lbl_weekly'), heading: text('common.lbl_weekly_revenue') },
    {
      kind: 'monthly',
      caption: text('common_report.lbl_monthly'),
      heading: text('common.lbl_monthly_revenue'),
    },
    { kind: 'yearly', caption: text('common_report.lbl_yearly'), heading: text('common.lbl_yearly_revenue') },
  ] as const;
  /**
   * Must stay below `graphs`, as fields are initialized in the order in which they are written.
   */
  protected graph: (typeof this.graphs)[number] = this.graphs[0];

  protected get shown(): Revenue {
    return this.figures[this.graph.kind] ?? AWAITED;
  }

  /**
   * Called while the base class is being set up, so it can't depend on fields of this class.
   */
  protected noFigures(): Views {
    return {};
  }

  protected fill(load: Load<Views>): Promise<unknown> {
    // With the weekly view chosen, both calls name the same kind; the second finds the placeholder
    // and returns, so the reports are read once.
    return Promise.all([this.fillView('weekly', load), this.fillView(this.graph.kind, load)]);
  }

  protected changeGraph(graph: typeof this.graph): void {
    this.graph = graph;
    void this.load((load) => this.fillView(graph.kind, load));
  }

  private async fillView(kind: Graph, load: Load<Views>): Promise<void> {
    if (load.figures[kind]) return;
    // The placeholder has to be set before the first await. A view that failed replaces it with
    // undefined, which lets a later choice of the same view try again.
    load.figures[kind] = AWAITED;
    load.figures[kind] = await this[kind](load);
  }

  /**
   * Sends five requests at once, one for each week, and keeps the rows oldest first whichever
   * answer comes first. For 2024-03-15 the last row is "Week-11", covering 9 to 15 March.
   */
  private async weekly({ day, read }: Load<Views>): Promise<Revenue | undefined> {
    const weekTo = async (end: string): Promise<RevenueRow> => {
      const report = await read(this.dashboardService.getWeeklyRevenue({ ...day, startDate: end }));
      return {
        col: weekLabel(end),
        val: report ? grandTotal(rowsOf(report.weeklyRevenue), 'Net_Amount') : null,
        daterange: `${this.formatDate.date(daysBefore(end, 6))} - ${this.formatDate.date(end)}`,
        isCurrent: end === day.startDate,
      };
    };
    const rows = await Promise.all(weekEnds(day.startDate).map(weekTo));
    // One failed week leaves a null in its row and the view stands. Only when all five fail is the
    // view given up, so that it can be asked for again.
    if (rows.every(({ val }) => val === null)) return undefined;
    const { col, daterange, val } = rows[rows.length - 1];
    // The total is that of the week ending on the chosen day, not of all five; if that week
    // failed, it is missing rather than 0.
    return { ...revenue('Weekly Revenue', `${col},${daterange}`, rows), total: val ?? undefined };
  }

  private async monthly({ day, read }: Load<Views>): Promise<Revenue | undefined> {
    const report = await read(this.dashboardService.getMonthlyRevenue(day));
    const month = englishName(day.startDate, 'month');
    return (
      report?.monthlyRevenue &&
      revenue('Monthly Revenue', month, periods(report.monthlyRevenue, day.startDate.slice(8)))
    );
  }

  private async yearly({ day, read }: Load<Views>): Promise<Revenue | undefined> {
    const report = await read(this.dashboardService.getYearlyRevenue(day));
    // Three letters set the length of the row labels too, as `periods` cuts each row to the length
    // of what it compares with.
    const month = englishName(day.startDate, 'month').slice(0, 3);
    return (
      report?.yearlyRevenue &&
      revenue('Yearly Revenue', day.startDate.slice(0, 4), periods(report.yearlyRevenue, month))
    );
  }
}
