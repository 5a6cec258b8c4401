/*
 * Keeps the list of templates for the open report and the one that is selected for its next run.
 * `open` selects a provisional template and starts a load that may replace it; whoever needs the
 * final choice has to wait for `loading` first. The list is loaded again after the editor closes,
 * and an answer for a report that is no longer open is ignored.
 */
import { inject } from '@angular/core';
import { type Id, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import {
  BUILT_IN_TEMPLATE,
  type ReportDefinition,
  type ReportTemplate,
} from '../../services/reports/report-records.ts';
import { ReportTemplateService } from '../../services/reports/report-template.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import type { TemplateAction, TemplateResult } from '../report-template/custom-report-template.modal.ts';

/**
 * It isn't part of the loaded list, so looking it up there gives -1.
 */
const BUILT_IN: ReportTemplate = {
  templateunkid: BUILT_IN_TEMPLATE,
  name: 'Default',
  reportconfig: { columns: [] },
};

/**
 * The editor's code is fetched when it is wanted, not together with the page.
 */
const loadEditor = async () =>
  (await import('../report-template/custom-report-template.modal.ts')).CustomReportTemplateModal;

/** The chosen report's templates, and the one that its next run uses. Made where `inject` works. */
export class TemplateChoice {
  selectedTemplate = BUILT_IN;
  /** Ends when the list is there: until then it isn't known which template is the default. */
  loading?: Promise<void>;

  private readonly reportTemplateService = inject(ReportTemplateService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('REPORT');
  private templateData: ReportTemplate[] = [];
  private report?: ReportDefinition;

  open(report: ReportDefinition): void {
    // `this.report` is set before the load starts, because `getTemplateData` compares its answer
    // with it.
    const { templateunkid, templetname: name = '' } = (this.report = report);
    this.templateData = [];
    // The row of a saved template brings its own id and name, which stand in until the list
    // arrives; a plain report starts with the built-in one.
    this.selectedTemplate = templateunkid ? { ...BUILT_IN, templateunkid, name } : BUILT_IN;
    this.loading = this.getTemplateData(report, templateunkid);
  }

  async openTemplateList(tap: Event): Promise<void> {
    // The built-in template is put first by hand, since the loaded list doesn't hold it.
    const items = [BUILT_IN, ...this.templateData].map((template) => ({
      id: template.templateunkid,
      value: template.name,
      template,
    }));
    const selected = { id: this.selectedTemplate.templateunkid };
    const row = await unlessDismissed(this.modalCtrl.openDropdown({ items, selected }, tap));
    // Closing the list without a choice keeps the present template.
    if (row) this.selectedTemplate = row.template;
  }

  /** Gives what the editor has changed, if anything. */
  async addEditTemplate(
    templateAction: TemplateAction,
    report: ReportDefinition,
  ): Promise<TemplateResult | undefined> {
    // A load that is still running would replace both the list and the selection under the editor.
    await this.loading;
    const template = this.selectedTemplate;
    // Found by identity, which works because the selection is taken from this very list. The
    // built-in template gives -1 and so can't be edited.
    const index = this.templateData.indexOf(template);
    if (templateAction === 'edit' && index < 0)
      return void this.failures.tell(text('front_common.lbl_alert'), text('common_report.lbl_edittemplate'));
    const params = {
      templateAction,
      templateIndex: String(index),
      selectedtemplateData: template,
      selectedReportData: report,
    };
    const result = await unlessDismissed(this.modalCtrl.openLargeModal(loadEditor(), params));
    // Also without a result: the default mark is stored at once.
    this.loading = this.getTemplateData(report, result?.templateunkid ?? template.templateunkid);
    return result;
  }

  /** Without an id, the last template that is marked as the default is chosen. */
  private async getTemplateData(report: ReportDefinition, id?: Id): Promise<void> {
    const list = await this.reportTemplateService.getTemplateList(report.privilege).catch(this.failures.log);
    // After a failure, or when another report has been opened meanwhile, the provisional choice
    // made by `open` stays.
    if (!list || report !== this.report) return;
    this.templateData = list;
    // An id that is no longer in the list, as after a deletion, falls back to the built-in
    // template.
    this.selectedTemplate =
      list.findLast((row) => (id ? sameId(row.templateunkid, id) : Number(row.isdefault) === 1)) ?? BUILT_IN;
  }
}
