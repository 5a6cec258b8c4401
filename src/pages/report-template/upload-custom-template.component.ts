/*
 * Lets the user pick an exported template file and ends with its columns. The file is checked for
 * being there, for being JSON and for belonging to the same report, in that order, before the
 * service is asked to decrypt its config. Some failures close the dialog, while others leave it
 * open for another try.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { memberOf } from '../../core/api/http.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import type {
  ReportDefinition,
  ReportTemplate,
  TemplateColumn,
} from '../../services/reports/report-records.ts';
import { ReportTemplateService } from '../../services/reports/report-template.service.ts';
import { Failures } from '../../ui/failures.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';

/** Ends with the columns of an exported template. It stores nothing. */
@Component({
  selector: 'upload-custom-template',
  imports: [DialogHeaderComponent, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  styles: `
    input {
      inline-size: 100%;
      font: inherit;
    }
    input::file-selector-button {
      min-block-size: var(--tap);
      margin-inline-end: var(--s3);
      padding-inline: var(--s4);
      border: 1px solid var(--edge);
      border-radius: var(--round-m);
      background: none;
      font: inherit;
    }
  `,
  template: `
    <header [dialogTitle]="'template.lblupload' | text" (dismiss)="close()"></header>
    <div class="scroll">
      <input #chooser type="file" accept=".json" [attr.aria-label]="'template.lblupload' | text" />
    </div>
    <footer>
      <ion-button (click)="updateTemplate(chooser.files?.[0])">{{ 'common.lbl_upload' | text }}</ion-button>
    </footer>
  `,
})
export class UploadCustomTemplateComponent extends Dialog<TemplateColumn[]> {
  /**
   * Set by the opener; its id goes along with the request to decrypt.
   */
  selectedTemplateData!: ReportTemplate;
  selectedReportData!: ReportDefinition;

  private readonly reportTemplateService = inject(ReportTemplateService);
  private readonly failures = new Failures('REPORT');

  protected async updateTemplate(file?: File): Promise<void> {
    if (!file) return this.giveUp('common.lbl_upload_file');
    // Response serves as the JSON reader for the file. Content that does not parse becomes
    // undefined and meets the same warning as a file that holds just `null`; the dialog stays
    // open.
    const content: unknown = await new Response(file).json().catch(() => undefined);
    if (!content) return this.failures.tell('Warning', text('report.lbl_no_template_file'));
    // Both sides are compared as text, so 101 and '101' match.
    if (String(memberOf(content, 'report_type')) !== String(this.selectedReportData.action))
      return this.giveUp('common.lbl_diff_filetype');
    const request = {
      templateunkid: this.selectedTemplateData.templateunkid,
      reportconfig: memberOf(content, 'json_data'),
    };
    const config = await this.failures.attempt(() =>
      this.reportTemplateService.getDecryptedTemplate(request),
    );
    // After a failed request there is no config, and the dialog stays open with the file still
    // chosen.
    if (config) this.close(config.columns);
  }

  /**
   * Closes without columns, so the template dialog keeps the rows it has.
   */
  private giveUp(message: TextKey): void {
    this.failures.tell('Warning', text(message));
    this.close();
  }
}
