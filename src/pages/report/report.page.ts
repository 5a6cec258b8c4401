/*
 * Loads the catalogue of reports, keeps track of the chosen one and sends its filled form off to
 * be shown, printed or exported. `load` fetches the catalogue with its filters and saved templates
 * and opens the first report; from then on `openSelectedReport` is the way to change or reset a
 * report, as it renews templates, form and queue notice together. `onSubmit` checks the form
 * before anything runs, and `run` waits for the templates. Searching and favourites don't copy the
 * catalogue: they set `isShow` and `isFavourite` on its rows in place.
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
import { isOn } from '../../core/records/values.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { ReportExportService } from '../../services/reports/report-export.service.ts';
import type { ReportDefinition, ReportGroup } from '../../services/reports/report-records.ts';
import { type ReportMode, ReportService } from '../../services/reports/report.service.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { FormPickComponent } from '../../ui/fields/form-pick.component.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import type { TemplateAction } from '../report-template/custom-report-template.modal.ts';
import { ReportFiltersComponent } from '../shared/report-filters/report-filters.component.ts';
import { ReportPrinterService } from '../shared/report-filters/report-printer.service.ts';
import { ReportForm } from './report-form.ts';
import { reportOf, showMatches, withCustomGroup } from './report.rules.ts';
import { TemplateChoice } from './template-choice.ts';

/** Their figures are incomplete while stock postings wait in the back office's queue. */
const QUEUED_REPORTS = ['198', '199', '283', '220', '301'];

/**
 * An action that is missing here gets its own name as caption, see `captionOf`.
 */
const ACTION_CAPTIONS: Partial<Record<string, TextKey>> = {
  report: 'report.lbl_report',
  xlxs: 'report.lbl_export_xlxs',
  txt: 'report.lbl_export_txt',
  reset: 'report.lbl_reset',
  print: 'report.lbl_print',
};

/** The catalogue of reports, and the filters and actions of the chosen one. */
@Component({
  selector: 'page-report',
  imports: [
    FooterComponent,
    FormPickComponent,
    HeaderComponent,
    IconDirective,
    IonButton,
    IonContent,
    NotLoadedComponent,
    ReportFiltersComponent,
    SearchFieldComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './report.page.html',
  styleUrls: ['./report.page.css', '../shared/report-filters/report-buttons.css'],
})
export class ReportPage implements OnInit {
  protected readonly isOn = isOn;
  protected readonly reportForm = new ReportForm();
  protected readonly templates = new TemplateChoice();
  /**
   * The rows are changed in place by the search and the favourite mark, so the chosen report is
   * one of these same objects.
   */
  protected lstMasterReports: ReportGroup[] = [];
  protected selectedReport?: ReportDefinition;
  protected selectedReportGroupKey = '';
  protected search_report_text = '';
  protected showFavRpt = false;
  protected formSubmitAttempt = false;
  protected showQueueInfo = false;
  /**
   * An empty catalogue counts as failed too.
   */
  protected state: 'loading' | 'ready' | 'failed' = 'loading';

  @ViewChild('panes', { static: true }) private panes!: ElementRef<HTMLElement>;

  protected readonly reportService = inject(ReportService);
  private readonly reportExportService = inject(ReportExportService);
  private readonly reportPrinterService = inject(ReportPrinterService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('REPORT');

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    this.state = 'loading';
    const groups = await this.failures.attempt(async () => {
      const catalogue = await this.reportService.initMasterReportList();
      // Without any report there is no use in asking for filters and templates; undefined leads to
      // the failed state below.
      if (!catalogue.length) return undefined;
      // These two don't depend on each other and are fetched together. Filters that don't answer
      // 'Success' fail the whole load, while missing templates just leave the catalogue without
      // their group.
      const [filters, all] = await Promise.all([
        this.reportService.initMasterFilterList(),
        this.completed(catalogue),
      ]);
      return filters === 'Success' ? all : undefined;
    });
    // A group may be empty, so the first one that has a report is taken.
    const first = groups?.find(({ list }) => list.length);
    this.state = first ? 'ready' : 'failed';
    if (!groups || !first) return;
    this.lstMasterReports = groups;
    // Assigned directly, because `selectReportGroup` would close the group if a repeated load
    // finds it already open.
    this.selectedReportGroupKey = first.key;
    this.openSelectedReport(first.list[0]);
    this.reportForm.loadLists();
  }

  protected get isNothingShown(): boolean {
    // Before the catalogue is ready an empty list means nothing, so the state is asked first.
    return this.state === 'ready' && !this.lstMasterReports.some(({ isShow }) => isOn(isShow));
  }

  protected filterReportList(search: string, onlyFavourites: boolean): void {
    // Kept, because `addEditTemplate` has to apply the same search again to a renewed catalogue.
    [this.search_report_text, this.showFavRpt] = [search, onlyFavourites];
    showMatches(this.lstMasterReports, search, onlyFavourites);
    // With a search, the first visible row decides which group opens; without one, it is the
    // visible row of the chosen report.
    const isWanted = (row: ReportDefinition) =>
      row.isShow && (search || row.activeId === this.selectedReport?.activeId);
    const group = this.lstMasterReports.find(({ list }) => list.some(isWanted));
    // Assigned and not toggled: the next letter typed may lead to the same group, which must then
    // stay open.
    if (group && search) this.selectedReportGroupKey = group.key;
    else if (group) this.selectReportGroup(group.key);
  }

  protected selectReportGroup(key: string): void {
    // Choosing the open group closes it, as an empty key belongs to no open group.
    this.selectedReportGroupKey = key === this.selectedReportGroupKey ? '' : key;
  }

  protected async toggleFavourite(row: ReportDefinition): Promise<void> {
    const status = isOn(row.isFavourite) ? '0' : '1';
    // The row isn't touched before the server has answered 'success', so a failed request leaves
    // the mark as it was.
    const result = await this.reportService.toggleFavourite(row, status).catch(this.failures.log);
    if (result === 'Failure')
      this.failures.tell(text('front_common.lbl_alert'), text('common_report.lbl_wrong'));
    if (result !== 'success') return;
    row.isFavourite = status;
    // While favourites alone are shown, a row that has just lost its mark would otherwise stay
    // visible until the next search.
    if (this.showFavRpt && status === '0') row.isShow = 0;
    this.zqAlert.showNotification(
      text(status === '1' ? 'common_report.lbl_favadd' : 'common_report.lbl_favremove'),
    );
  }

  protected openSelectedReport(report: ReportDefinition): void {
    // Set before the queue is asked, since `getInvQueueStatus` compares its late answer with this
    // field.
    this.selectedReport = report;
    this.formSubmitAttempt = false;
    // Starts loading the templates without waiting for them; `run` does the waiting.
    this.templates.open(report);
    this.reportForm.build(report);
    void this.getInvQueueStatus(report);
  }

  /** On a phone, catalogue and report are two pages. */
  protected turnTo(pane: 0 | 1): void {
    // The index is the order of the panes in the template: 0 is the catalogue, 1 the report. With
    // 'nearest' the page doesn't move vertically if the pane is already in view.
    this.panes.nativeElement.children[pane].scrollIntoView({ block: 'nearest', inline: 'start' });
  }

  protected async getInvQueueStatus(report: ReportDefinition): Promise<void> {
    // Cleared first, so that the notice of the report before doesn't stay while the answer is
    // awaited or when this report needs none.
    this.showQueueInfo = false;
    if (!QUEUED_REPORTS.includes(report.privilege)) return;
    const isWaiting = await this.reportService.alertForConsuption().catch(this.failures.log);
    // Another report may have been opened in the meantime; the answer for the old one is then
    // dropped.
    if (report === this.selectedReport) this.showQueueInfo = !!isWaiting;
  }

  protected async addEditTemplate(action: TemplateAction, report: ReportDefinition): Promise<void> {
    const result = await this.templates.addEditTemplate(action, report);
    if (!result) return;
    // The open row may be the deleted template itself. The search by `privilege` finds the
    // catalogue's own report, because the group of templates comes last.
    if (result.action === 'delete')
      this.openSelectedReport(reportOf(this.lstMasterReports, report.privilege) ?? report);
    // The present list can be passed in again, since `withCustomGroup` removes the old group of
    // templates before it adds the new one.
    this.lstMasterReports = await this.completed(this.lstMasterReports);
    // The rows of the new group were just made, so the current search has to mark them again.
    showMatches(this.lstMasterReports, this.search_report_text, this.showFavRpt);
  }

  protected captionOf(action: string): string {
    // A known action gets its translated caption; for another one the first letter is raised, so
    // "email" would read "Email".
    const key = ACTION_CAPTIONS[action];
    return key ? text(key) : action.charAt(0).toUpperCase() + action.slice(1);
  }

  protected async onSubmit(action: string, report: ReportDefinition): Promise<void> {
    // Stands before the checks, because a form that is invalid must still be resettable.
    if (action === 'reset') return this.openSelectedReport(report);
    const { form } = this.reportForm;
    // Set before the checks, so that it stays true when they refuse the form; opening a report
    // sets it back.
    this.formSubmitAttempt = true;
    if (form.invalid) return this.zqAlert.showNotification(text('report.lbl_validate_field_msg'));
    // An inverted date range isn't covered by `invalid` and gets a message of its own.
    if (form.isInverted)
      return this.failures.tell(text('front_common.lbl_alert'), text('report.lbl_daterangvalidation_msg'));

    if (action === 'report') await this.run(report, action);
    if (
      action === 'print' &&
      (await this.reportPrinterService.canPrint('Alert', text('common_report.lbl_template')))
    )
      await this.run(report, action);
    // The export takes the form's values alone: it neither uses the chosen template nor waits for
    // the list of them.
    if (action === 'xlxs')
      await this.failures.attempt(() =>
        this.reportExportService.exportReport(form.value, report.privilege, report.api, report.action),
      );
  }

  private async run(report: ReportDefinition, mode: ReportMode): Promise<void> {
    await this.failures.attempt(async () => {
      // The selected template has to be read after this wait, because the arriving list may still
      // replace it with the one marked as default.
      await this.templates.loading;
      const template = this.templates.selectedTemplate.templateunkid;
      await this.reportService.getReport(
        this.reportForm.form.value,
        report.privilege,
        template,
        report,
        mode,
      );
    });
  }

  /** The reports can be run without the list of saved templates. */
  private async completed(catalogue: ReportGroup[]): Promise<ReportGroup[]> {
    const custom = await this.reportService.loadCustomReport().catch(this.failures.log);
    return custom ? withCustomGroup(catalogue, custom) : catalogue;
  }
}
