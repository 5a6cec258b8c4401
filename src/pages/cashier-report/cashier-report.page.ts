/*
 * Draws a report as HTML into a frame on the page, or has it printed. `load` fetches the report
 * definitions and the master filter lists, opens the first report and draws it at once. From then
 * on `reportForm` carries the filters, and it is replaced whenever a report is opened. `onSubmit`
 * is the one road to a report: it checks the form, then the printer, then asks for the HTML, and
 * sets `viewReport` only after the frame has been filled.
 */
import {
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  inject,
  type OnInit,
  ViewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { dateText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { BUILT_IN_TEMPLATE, type ReportDefinition } from '../../services/reports/report-records.ts';
import { ReportService } from '../../services/reports/report.service.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { DATE_RANGE, FilterForm } from '../shared/report-filters/filter-form.ts';
import { OptionLists } from '../shared/report-filters/option-lists.ts';
import { ReportFiltersComponent } from '../shared/report-filters/report-filters.component.ts';
import { ReportPrinterService } from '../shared/report-filters/report-printer.service.ts';

const CASHIER_SALES = '169';
/**
 * A change in one of these takes the drawn report off the page; see `follow`. A change of user
 * does not.
 */
const DATE_FIELDS = ['date', 'startDate', 'endDate'];

/** The few reports that a terminal shows itself and prints on its report printer. */
@Component({
  selector: 'page-cashier-report',
  imports: [
    FooterComponent,
    HeaderComponent,
    IconDirective,
    IonButton,
    IonContent,
    NotLoadedComponent,
    ReportFiltersComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './cashier-report.page.html',
  styleUrls: ['./cashier-report.page.css', '../shared/report-filters/report-buttons.css'],
})
export class CashierReportPage implements OnInit {
  protected readonly lists = new OptionLists();
  protected state: 'loading' | 'ready' | 'failed' = 'loading';
  protected reportList: ReportDefinition[] = [];
  protected selectedReport?: ReportDefinition;
  /**
   * An empty form stands in until `openSelectedReport` builds the real one.
   */
  protected reportForm = new FilterForm([]);
  protected formSubmitAttempt = false;
  protected viewReport = false;

  /**
   * `static` makes the frame available before `ngOnInit`, whose `load` draws into it. It must
   * therefore stay outside conditional blocks in the template.
   */
  @ViewChild('result', { static: true }) private result!: ElementRef<HTMLIFrameElement>;

  protected readonly reportService = inject(ReportService);
  private readonly reportPrinterService = inject(ReportPrinterService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('REPORT');

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    this.state = 'loading';
    this.lists.getOutletList();
    void this.lists.load('users');
    // An empty list needs no filter lists, so it is passed on without the second request. Any
    // answer but 'Success' to that request counts as no reports at all.
    const reports = await this.failures.attempt(async () => {
      const list = await this.reportService.getcashierReport();
      return !list.length || (await this.reportService.initMasterFilterList()) === 'Success'
        ? list
        : undefined;
    });
    // An empty list is still 'ready', with no report open. A `reason` left on the service makes it
    // 'failed' even though a list came back.
    this.state = reports && !this.reportService.reason ? 'ready' : 'failed';
    if (!reports?.length) return;
    this.reportList = reports;
    // Opening comes before submitting, because `onSubmit` reads `reportForm`, which has no filters
    // until then.
    this.openSelectedReport(reports[0]);
    await this.onSubmit('view', reports[0]);
  }

  /**
   * Builds a new form each time, so nothing entered for the previous report is carried over.
   */
  protected openSelectedReport(report: ReportDefinition): void {
    const today = DateTimeUtil.reportDay();
    const filters = this.reportService.getCommonFilter(report.mandatory_filter, report.filter);
    const form = new FilterForm(filters, today);
    for (const field of report.mandatory_filter ?? []) {
      // A mandatory date range brings the current outlet with it too, not only a mandatory outlet
      // field.
      if (field === DATE_RANGE || field === 'outlet') form.set({ outlet: this.lists.currentOutlet });
      if (field === 'date') form.set({ date: dateText(today) });
    }
    if (report.privilege === CASHIER_SALES) form.set({ includeCategory: true });
    this.selectedReport = report;
    this.reportForm = form;
    // Not awaited, so the report opens, and `load` can draw it, before the shifts have come.
    void this.lists.getShift(form);
  }

  protected follow(field: string): void {
    // A new date never stands beside the old day's figures.
    if (DATE_FIELDS.includes(field)) this.viewReport = false;
    // The shifts are read again for another user or a single date; the two ends of a date range do
    // not touch them.
    if (field === 'user' || field === 'date') void this.lists.getShift(this.reportForm);
  }

  /** Gives whether the report has been drawn. */
  protected async onSubmit(mode: 'view' | 'print', report: ReportDefinition): Promise<boolean> {
    // `load` submits the first report by itself, so this can be true before the user has pressed
    // anything.
    this.formSubmitAttempt = true;
    if (this.reportForm.invalid) {
      this.zqAlert.showNotification('Please fill up all the highlighted field.');
      return false;
    }
    if (this.reportForm.isInverted) {
      this.failures.tell(text('front_common.lbl_alert'), text('report.lbl_daterangvalidation_msg'));
      return false;
    }
    // `as const` keeps this a tuple of two, so that it can be spread as exactly two arguments
    // below.
    const noPrinter = [
      text('front_common.lbl_alert'),
      text('front_common.lbl_configdeviceforprint'),
    ] as const;
    // Asked before the report is fetched, so a terminal that cannot print makes no request for it.
    // Viewing needs no printer.
    if (mode === 'print' && !(await this.reportPrinterService.canPrint(...noPrinter))) return false;
    const html = await this.failures.attempt(() =>
      this.reportService.getReport(this.reportForm.value, report.privilege, BUILT_IN_TEMPLATE, report, mode),
    );
    // Printing gives false even when it went well, since nothing was drawn in the frame. A failed
    // or empty answer leaves the frame as it was.
    if (mode === 'print' || !html) return false;
    // A binding would be cleaned of the report's styles; the frame's sandbox keeps its scripts from running.
    this.result.nativeElement.srcdoc = html;
    return (this.viewReport = true);
  }

  protected async view(report: ReportDefinition, pane: HTMLElement): Promise<void> {
    // After a refused or failed submit the user stays with the filters, where the entries can be
    // corrected.
    if (await this.onSubmit('view', report)) this.turnTo(pane);
  }

  /** On a phone, filters and result are two pages. */
  protected turnTo(pane: HTMLElement): void {
    // `inline` moves sideways to the start of the pane, while `nearest` avoids vertical scrolling
    // when the pane is already in sight.
    pane.scrollIntoView({ block: 'nearest', inline: 'start' });
  }
}
