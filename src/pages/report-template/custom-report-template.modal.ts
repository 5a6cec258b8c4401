/*
 * Edits one column template of a report in a dialog: its name, its orientation and an ordered list
 * of column rows. The rows come from the report's definitions for a new template and from the
 * stored config for an existing one; they are changed in memory and turned back into the stored
 * form on saving. Adding, updating and deleting all end in the private `save`, which closes the
 * dialog with the result. Marking as default is sent at once and leaves the dialog open. The
 * opener must set the action, the template and the report before ngOnInit runs.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonReorder } from '@ionic/angular/ion-reorder';
import { IonReorderGroup } from '@ionic/angular/ion-reorder-group';
import { type Id, isOn } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import {
  ColumnBit,
  type ReportColumnDefinition,
  type ReportDefinition,
  type ReportTemplate,
  type TemplateColumnRow,
  type TemplateSaveRequest,
} from '../../services/reports/report-records.ts';
import { ReportTemplateService } from '../../services/reports/report-template.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures, failureText } from '../../ui/failures.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { FormFieldComponent } from '../../ui/fields/form-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { columnChoices, hasBit, newRows, savedColumns, savedRows } from './report-template.rules.ts';
import { UploadCustomTemplateComponent } from './upload-custom-template.component.ts';

export type TemplateAction = 'add' | 'edit';

export interface TemplateResult {
  action: TemplateAction | 'delete';
  templateunkid: Id;
}

/**
 * The ids run from 1 to 3 and are what a row's `width` holds; they are also added up into the
 * total width.
 */
const WIDTHS = ['small', 'medium', 'large'].map((value, at) => ({ id: at + 1, value }));

/** Adds or changes one of a report's column templates. A failed request leaves it open, with all that was entered. */
@Component({
  selector: 'custom-report-template',
  imports: [
    DialogHeaderComponent,
    FormCheckComponent,
    FormFieldComponent,
    IconDirective,
    IonButton,
    IonReorder,
    IonReorderGroup,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './custom-report-template.modal.html',
  styleUrl: './custom-report-template.modal.css',
})
export class CustomReportTemplateModal extends Dialog<TemplateResult> implements OnInit {
  templateAction: TemplateAction = 'add';
  /** The template's place in the page's list. */
  templateIndex = '-1';
  /**
   * Needed when adding too: saveTemplate reads its id before it looks at the action.
   */
  selectedtemplateData!: ReportTemplate;
  selectedReportData!: ReportDefinition;

  protected readonly alignments = ['Left', 'Center', 'Right'] as const;
  protected readonly orientations = [
    { id: 'Portrait', caption: 'common_report.lbl_portrait' },
    { id: 'Landscape', caption: 'common_report.lbl_landscape' },
  ] as const;
  protected template_name = 'New Report';
  protected orientation: 'Portrait' | 'Landscape' = 'Portrait';
  protected columns: TemplateColumnRow[] = [];
  protected isdefault = false;
  /**
   * Set by the first attempt to save and not taken back, so it stays true while missing entries
   * are filled in.
   */
  protected submitted = false;
  /**
   * True only between an import and the next reset.
   */
  protected show_reset = false;

  private readonly reportTemplateService = inject(ReportTemplateService);
  private saving?: ReturnType<ReportTemplateService['saving']>;
  private readonly modalCtrl = inject(ModalService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('REPORT');

  ngOnInit(): void {
    if (this.templateAction === 'add') return void (this.columns = newRows(this.definitions));
    const { name, isdefault, reportconfig } = this.selectedtemplateData;
    this.template_name = name;
    // A config without page settings keeps the initial Portrait.
    this.orientation = reportconfig.page_setting?.orientation ?? this.orientation;
    this.isdefault = Number(isdefault) === 1;
    // The stored columns are loaded the same way as when an import is undone.
    this.resetTemplate();
  }

  /**
   * Goes by what the column's definition permits, not by whether the row is grouped at present;
   * that is `hasgroup`.
   */
  protected isGroupRequired(row: TemplateColumnRow): boolean {
    return this.allows(row, ColumnBit.group);
  }

  protected isHasTotalRequired(row: TemplateColumnRow): boolean {
    return this.allows(row, ColumnBit.total);
  }

  /**
   * Turns a stored width into its entry: '2' gives index 1, medium. A missing width, 0 or anything
   * above 3 finds no entry and counts as large.
   */
  protected widthOf({ width }: TemplateColumnRow): (typeof WIDTHS)[number] {
    return WIDTHS[Number(width) - 1] ?? WIDTHS[2];
  }

  protected async openWidth(row: TemplateColumnRow, tap: Event): Promise<void> {
    const width = await unlessDismissed(
      this.modalCtrl.openDropdown({ items: WIDTHS, selected: this.widthOf(row) }, tap),
    );
    if (width) row.width = width.id;
  }

  protected async openColumsSelection(): Promise<void> {
    const data = columnChoices(this.columns, this.definitions);
    const ticked = await unlessDismissed(
      this.modalCtrl.pickMany({ title: text('common.lbl_selectcolumns'), data, defaultSelected: true }),
    );
    // Each choice carries its row, so a column that stays ticked keeps its edits. One that is
    // unticked loses them: if picked again later, it is rebuilt from its definition.
    if (ticked) this.columns = ticked.map(({ row }) => row);
  }

  /** A `handle` that was moved by a key keeps the focus. */
  protected reorderItems(from: number, to: number, handle?: HTMLElement): void {
    // The inner splice runs first, as an argument, so `to` counts in the list without the moved
    // row: A, B, C from 0 to 2 becomes B, C and then B, C, A. The lower bound matters because
    // splice would count a negative index from the end.
    this.columns.splice(Math.max(to, 0), 0, ...this.columns.splice(from, 1));
    // Moving a row's element can cost it the focus, so the handle is focused in a later task,
    // after the move.
    setTimeout(() => handle?.focus());
  }

  protected async saveTemplate(): Promise<void> {
    this.submitted = true;
    const name = this.template_name.trim();
    // Stops without a message of its own when the trimmed name is empty or a column lacks its
    // caption or alignment. `submitted` is set before this, so it is true even when nothing is
    // sent.
    if (!name || this.columns.some(({ caption, align }) => !caption || !align)) return;
    const { privilege: privilegeunkid, reportname: reportName, lineformat } = this.selectedReportData;
    // Number keeps widths held as text from being joined: '1', '2' and '3' give 6.
    const totalwidth = this.columns.reduce((sum, { width }) => sum + Number(width), 0);
    const page_setting = { orientation: this.orientation, totalwidth, lineformat };
    // The config travels as JSON text, and stringify drops undefined members, such as an empty
    // formula. The name is sent both inside it and beside it.
    const reportconfig = JSON.stringify({
      page_setting,
      columns: savedColumns(this.columns),
      template_name: name,
    });
    const fields = { name, privilegeunkid, reportconfig, reportName };
    const { templateunkid } = this.selectedtemplateData;
    // A new template has no id to send; `save` takes it from the reply.
    if (this.templateAction === 'add') await this.save('add', { action: 'ADD', ...fields });
    else await this.save('edit', { action: 'UPDATE', index: this.templateIndex, templateunkid, ...fields });
  }

  protected async deleteTemplate(): Promise<void> {
    const question = {
      title: 'Confirm',
      message: text('report.lbl_del_template_msg'),
      primaryButton: 'Delete',
      danger: true,
    };
    if (!(await unlessDismissed(this.zqAlert.askConfirmation(question)))) return;
    await this.save('delete', { action: 'DELETE', templateunkid: this.selectedtemplateData.templateunkid });
  }

  protected async markAsDefault(isdefault: boolean): Promise<void> {
    const request = {
      templateunkid: this.selectedtemplateData.templateunkid,
      privilegeunkid: this.selectedReportData.privilege,
      isdefault,
    };
    // Shown before the request is answered and put back if it fails. The flag is not part of what
    // saveTemplate sends.
    this.isdefault = isdefault;
    try {
      await this.loader.during(() => this.reportTemplateService.setMarkAsDefault(request));
    } catch (failure) {
      this.isdefault = !isdefault;
      this.zqAlert.showNotification(failureText(failure));
    }
  }

  /** The stored template, without what has been changed here. */
  protected async exportTemplate(): Promise<void> {
    const stored = await this.reportTemplateService
      .getTemplate(this.selectedtemplateData.templateunkid)
      .catch(this.failures.log);
    if (!stored) return;
    // UploadCustomTemplateComponent reads `report_type` and `json_data` from this file, so
    // renaming either here breaks the import.
    const content = {
      report_type: this.selectedReportData.action,
      json_data: stored.reportconfig,
      templatename: stored.name,
    };
    this.reportTemplateService.exportTemplate(JSON.stringify(content), stored.name);
  }

  protected async importTemplate(): Promise<void> {
    const params = {
      selectedTemplateData: this.selectedtemplateData,
      selectedReportData: this.selectedReportData,
    };
    const columns = await unlessDismissed(
      this.modalCtrl.openSmallModal(UploadCustomTemplateComponent, params),
    );
    if (!columns) return;
    // Only the columns are replaced; name and orientation stay as entered. Nothing is stored until
    // the template is saved.
    this.columns = savedRows(columns, this.definitions);
    this.show_reset = true;
  }

  protected resetTemplate(): void {
    this.columns = savedRows(this.selectedtemplateData.reportconfig.columns, this.definitions);
    this.show_reset = false;
  }

  private get definitions(): ReportColumnDefinition[] {
    return this.selectedReportData.crtColumns ?? [];
  }

  /**
   * A column missing from the definitions has no type, and hasBit then answers false, so it
   * permits neither group nor total.
   */
  private allows(row: TemplateColumnRow, bit: number): boolean {
    return hasBit(this.definitions.find(({ columnname }) => columnname === row.columnname)?.column_type, bit);
  }

  private async save(action: TemplateResult['action'], request: TemplateSaveRequest): Promise<void> {
    // Created on first use and kept, so another attempt after a failed request goes through the
    // same object.
    this.saving ??= this.reportTemplateService.saving(this.selectedReportData.privilege);
    // The local constant keeps the type without undefined inside the callback, where TypeScript
    // would not narrow the field.
    const { saving } = this;
    const reply = await this.failures.attempt(() => saving.send(request));
    if (!reply) return;
    // A delete request can succeed while the reply says that the template is in use. The user is
    // then warned and the dialog stays open.
    if (action === 'delete' && isOn(reply.used))
      this.zqAlert.showWarningMessage(
        text('front_common.lbl_cannotdelete'),
        text('front_common.lbl_notdeletemsg'),
      );
    else this.close({ action, templateunkid: request.templateunkid ?? reply.templateunkid ?? '' });
  }
}
