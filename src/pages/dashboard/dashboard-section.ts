import { DestroyRef, Directive, inject, Input, type OnInit } from '@angular/core';
import { DateFormatService } from '../../core/dates/date-format.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Numeric, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { DashboardReportFilter } from '../../services/dashboard/dashboard-rows.ts';
import { DashboardService, type Report } from '../../services/dashboard/dashboard.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';

export interface DashboardSelection {
  /** "2024-03-05"; empty keeps the day. */
  date: string;
  outletunkid: Numeric;
}

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    /** Another day or outlet was chosen on the dashboard. */
    'app:selectOutlet': DashboardSelection;
    /** What the overview shows now. */
    'app:updateTabData': DashboardSelection;
    'app:fromChartDetails': { outletunkid: string; isAllOutlet: boolean };
  }
}

export const ALL_OUTLETS = '-1';
const NO_CONNECTION = 'App is unable to connect to our system. Please check your wifi or data connection.';

/** One round of reports. What it reads goes into its own `figures`, which a later load leaves behind. */
export interface Load<Figures> {
  figures: Figures;
  /** With the day as "2024-03-05". */
  day: DashboardReportFilter;
  /** With the day in the company's format. */
  written: DashboardReportFilter;
  /** Never rejects: a report that failed gives nothing. */
  read: <Members>(report: Report<Members>) => Promise<Members | undefined>;
}

/** A part of the dashboard that shows the figures of one day and outlet, and follows the choice of both. */
@Directive()
export abstract class DashboardSection<Figures> implements OnInit {
  /** "2024-03-05". */
  @Input() date = '';
  /** -1 for all of the user's outlets. */
  @Input() outletunkid: Numeric = '';

  protected readonly dashboardService = inject(DashboardService);
  protected readonly eventListener = inject(EventBus);
  protected readonly life = inject(DestroyRef);
  protected readonly formatDate = new DateFormatService();
  private readonly storage = inject(StorageService);
  private readonly loader = inject(LoaderService);
  private readonly zqAlert = inject(AlertService);

  /** What is missing in them is on its way, or has failed. */
  protected figures = this.noFigures();
  protected isLoading = false;
  /** Why the back office gives none. */
  protected reason = '';
  protected stopFollowing?: () => void;

  protected abstract noFigures(): Figures;
  protected abstract fill(load: Load<Figures>): Promise<unknown>;

  protected get allOutlets(): string {
    return (this.storage.read('APP_outlet') ?? []).map((outlet) => outlet.outletunkid).join();
  }

  protected get isAllOutlets(): boolean {
    return sameId(this.outletunkid, ALL_OUTLETS);
  }

  protected get outlets(): string {
    return this.isAllOutlets ? this.allOutlets : String(this.outletunkid);
  }

  ngOnInit(): void {
    this.stopFollowing = this.eventListener.subscribe(
      'app:selectOutlet',
      (selection) => this.follow(selection),
      this.life,
    );
    if (this.storage.getRaw('isoffline') === 'true')
      void this.zqAlert.showAlertMessage('No Internet Connection', NO_CONNECTION);
    else void this.startProcess();
  }

  /** An outlet that isn't the user's changes nothing. */
  protected follow({ date, outletunkid }: DashboardSelection): void {
    if (![ALL_OUTLETS, ...this.allOutlets.split(',')].includes(String(outletunkid))) return;
    this.outletunkid = outletunkid;
    this.date = date || this.date;
    void this.startProcess();
  }

  /** Adds to the shown figures. However many reports fail, that is said once. */
  protected async load(work: (load: Load<Figures>) => Promise<unknown>): Promise<void> {
    const { figures, date, outlets: outletunkid } = this;
    let failed = false;
    await work({
      figures,
      day: { startDate: date, outletunkid },
      written: { startDate: this.formatDate.date(date), outletunkid },
      read: async <Members>(report: Report<Members>) => {
        const result = await report.catch(() => undefined);
        const isRead = !!result && !result.failed;
        this.reason ||= result?.reason ?? '';
        failed ||= !isRead;
        return isRead ? result : undefined;
      },
    });
    if (failed && figures === this.figures && !this.life.destroyed)
      this.zqAlert.showNotification(this.reason || text('front_common.lbl_somethingwentwrong'));
  }

  protected async startProcess(): Promise<void> {
    const figures = (this.figures = this.noFigures());
    this.isLoading = true;
    this.reason = '';
    await this.loader.during(() => this.load((load) => this.fill(load)));
    if (figures === this.figures) this.isLoading = false;
  }
}
