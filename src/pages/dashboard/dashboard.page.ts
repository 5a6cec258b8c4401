/*
 * Holds the day and outlet that the dashboard's tabs work with, and keeps them in step with the
 * tabs through the event bus. On init it asks the day-close service for the working date and only
 * then selects the first tab. A day picked here goes out as 'app:selectOutlet', which the tabs
 * follow by loading anew. The overview tab answers with 'app:updateTabData', and that brings the
 * day and outlet held here up to date.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  type OnInit,
  ViewEncapsulation,
} from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { Common } from '../../core/common.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { DayCloseService } from '../../services/day-close/day-close.service.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { DateFieldComponent } from '../../ui/fields/date-field.component.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import type { DashboardSelection } from './dashboard-section.ts';
import { DashboardOverviewComponent } from './overview.component.ts';
import { DashboardRevenueComponent } from './revenue.component.ts';

/** Fixes the business day and the outlet; its two tabs read their reports themselves. */
@Component({
  selector: 'page-dashboard',
  imports: [
    DashboardOverviewComponent,
    DashboardRevenueComponent,
    DateFieldComponent,
    FooterComponent,
    HeaderComponent,
    IonContent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  templateUrl: './dashboard.page.html',
  styleUrl: './dashboard.css',
})
export class DashboardPage implements OnInit {
  private readonly eventListener = inject(EventBus);
  private readonly dayCloseService = inject(DayCloseService);
  private readonly loader = inject(LoaderService);
  private readonly storage = inject(StorageService);

  protected readonly reportTabs = [
    { key: 'TODAYOVERVIEW', title: text('front_common.lbl_overview') },
    { key: 'REVENUE', title: text('front_common.lbl_revenue') },
  ];
  /** No tab is shown until the working date is known. */
  protected readonly objReport = {
    selectedReport: '',
    startDate: '',
    outletunkid: new Common().getOutletID(),
  };
  /**
   * Set once on init and left alone when another day is picked, unlike `objReport.startDate`.
   */
  protected workingDay = '';

  constructor() {
    // Subscribed in the constructor because `inject(DestroyRef)` needs an injection context, which
    // `ngOnInit` no longer has.
    this.eventListener.subscribe('app:updateTabData', (shown) => this.follow(shown), inject(DestroyRef));
  }

  ngOnInit(): void {
    void this.loader.during(async () => {
      // A failed request becomes undefined, so the page still opens, with the fallback day of the
      // next line.
      const reply = await this.dayCloseService.fetchWorkingDate().catch(() => undefined);
      // Only the day part is kept, as in "2024-03-05 00:00:00" to "2024-03-05". An empty date
      // falls back just as a missing one does, hence `||`.
      this.workingDay = reply?.currentDate?.slice(0, 10) || dateText(DateTimeUtil.getWorkingDateTime());
      // Day and tab are set together, so a tab doesn't start with an empty date.
      Object.assign(this.objReport, { startDate: this.workingDay, selectedReport: this.reportTabs[0].key });
    });
  }

  protected dateChanged(date: string): void {
    this.objReport.startDate = date;
    this.eventListener.publish('app:selectOutlet', { date, outletunkid: this.objReport.outletunkid });
  }

  /**
   * An id that no stored outlet has leaves the outlet as it was, while the day is still taken
   * over. An empty day keeps the present one.
   */
  private follow({ date, outletunkid }: DashboardSelection): void {
    const outlet = this.storage.read('APP_outlet')?.find((row) => sameId(row.outletunkid, outletunkid));
    if (outlet) this.objReport.outletunkid = outlet.outletunkid;
    this.objReport.startDate = date || this.objReport.startDate;
  }
}
