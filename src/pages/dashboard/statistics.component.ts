/*
 * Loads three reports and shows each as a card of bars. The base class is given the blank figures
 * and a fill method; the replies then replace the figures one by one, in whatever order they
 * arrive. The template reads the same figures, and drops the marketplace card without rows and the
 * top items card on null.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TextPipe } from '../../core/texts/text.ts';
import { DashboardSection, type Load } from './dashboard-section.ts';
import { NO_SHARES, portalShares, type ShareList, variableShares } from './dashboard.rules.ts';
import { ShareBarsComponent } from './share-bars.component.ts';

interface Statistics {
  orderTypes: ShareList;
  onlineOrders: ShareList;
  /** Null when the back office says that nothing was sold. */
  topItems: ShareList | null;
}

const CHANNELS = ['Zomato', 'Swiggy'];

/** A day's order types, marketplaces and top items as bars. */
@Component({
  selector: 'statistics',
  imports: [ShareBarsComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'stack' },
  template: `
    <share-bars
      kind="order-type"
      [heading]="('report.lbl63' | text) + ' Summary'"
      [list]="figures.orderTypes"
    />
    @if (figures.onlineOrders.rows.length) {
      <share-bars kind="online-order" heading="Online Order Summary" [list]="figures.onlineOrders" />
    }
    @if (figures.topItems) {
      <share-bars kind="top-item" heading="Top Selling Items" [list]="figures.topItems" />
    }
  `,
})
export class DashboardStatisticsComponent extends DashboardSection<Statistics> {
  /**
   * Top items start as a list and not as null, because null already means that nothing was sold
   * and would hide the card.
   */
  protected noFigures(): Statistics {
    return { orderTypes: NO_SHARES, onlineOrders: NO_SHARES, topItems: NO_SHARES };
  }

  /**
   * The three requests start together, and none waits for another. A reply that is missing leaves
   * its figure as it was.
   */
  protected fill({ figures, written, read }: Load<Statistics>): Promise<unknown> {
    const reports = this.dashboardService;
    return Promise.all([
      read(reports.getOrdertypeSummaryReport(written)).then(
        (result) => result && (figures.orderTypes = variableShares(result.ordertypesummary)),
      ),
      read(reports.getOnlineOrderSummaryReport(written)).then(
        (result) => result && (figures.onlineOrders = portalShares(result.onlineOrderSummary, CHANNELS)),
      ),
      read(reports.getTopItemsReport(written)).then((result) => {
        // A single space in place of the rows is the reply for no sales and becomes null. It has
        // to be told apart before variableShares, which is given rows only.
        const rows = result?.topItemsReport;
        if (result) figures.topItems = rows === ' ' ? null : variableShares(rows);
      }),
    ]);
  }
}
