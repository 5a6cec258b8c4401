import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { readSheet } from 'read-excel-file/browser';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { Flag } from '../../core/records/values.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { FormPickComponent } from '../../ui/fields/form-pick.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { RowWindowDirective } from '../../ui/lists/row-window.directive.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import {
  type FieldMapping,
  type ImportRow,
  isBlank,
  isRefused,
  isUnchanged,
  mapped,
  readRows,
} from './import-wizard.rules.ts';

export type { ImportRow };

export interface ImportResult {
  is_validdata: 0 | 1;
  /** As the back office validated them, in the file's order. */
  data: ImportRow[];
  /** Those in which nobody filled in anything. */
  blank: ImportRow[];
  /** Those that say what they said when they were exported. */
  unchanged: ImportRow[];
}

const BATCH = 100;
const noRows = (): ImportResult => ({ is_validdata: 1, data: [], blank: [], unchanged: [] });
const HEADINGS = { 2: 'import.lbl_file_data', 3: 'import.lbl_map', 4: 'import.lbl_validatedata' } as const;

/**
 * Brings a spreadsheet's rows into a screen: file, preview, columns, validation. It ends only with rows that the
 * back office has all seen and found valid:
 * `openLargeModal(ImportWizardModal, { excelSheetHeader, figure, exportSheetName, url })`.
 */
@Component({
  selector: 'import',
  imports: [
    DialogHeaderComponent,
    FormCheckComponent,
    FormPickComponent,
    IconDirective,
    IonButton,
    RowWindowDirective,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './import-wizard.modal.html',
  styleUrl: './import-wizard.modal.css',
})
export class ImportWizardModal extends Dialog<ImportResult> {
  /** The fields that every row is to have. */
  excelSheetHeader: string[] = [];
  /** The field that people fill in. Rows without it are left out, for an empty cell isn't 0. */
  figure = '';
  /** The column, if the file has it, with the figures as they were exported. Rows that still say so are left out. */
  asExported = '';
  /** Names the empty file that the first step offers. */
  exportSheetName = '';
  /** The inner path that validates rows. */
  url = '';

  protected readonly headings = HEADINGS;
  protected step: 1 | 2 | 3 | 4 = 1;
  protected excelSheetTempHeader: string[] = [];
  protected mapFieldsArr: ImportResult = noRows();
  protected mapFieldArrSelection: FieldMapping[] = [];
  protected invalidData = false;
  /** Set when the last batch is back. */
  protected refused?: ImportRow[];

  private readonly API = inject(ApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('IMPORT');

  protected get rows(): ImportRow[] {
    return (this.invalidData && this.refused) || this.mapFieldsArr.data;
  }

  private get isMapped(): boolean {
    return this.mapFieldArrSelection.every(({ value }) => value);
  }

  /** A further column may hold the figures that are meant. */
  private get hasChoice(): boolean {
    const known = [...this.excelSheetHeader, this.asExported];
    return this.excelSheetTempHeader.some((column) => !known.includes(column));
  }

  /** Undefined for a valid cell, and while validation runs. */
  protected problemOf(row: ImportRow, field: string): string | undefined {
    const message = row[`${field}_msg`];
    return this.refused && message !== 'success' ? String(message ?? '') : undefined;
  }

  protected explain(problem: string): void {
    this.zqAlert.showNotification(problem);
  }

  protected async readExcelfile(chooser: HTMLInputElement): Promise<void> {
    const files = Array.from(chooser.files ?? []);
    // Else the same file, once mended, couldn't be chosen again.
    chooser.value = '';
    if (files.length !== 1) return this.warn('import.lbl_multiplefile');
    const cells = await this.loader.during(() => readSheet(files[0])).catch(this.failures.log);
    if (!cells) return this.warn('import.lbl_unreadable');
    const { header, rows } = readRows(cells);
    if (!rows.length) return this.warn('import.lbl_norecord');
    this.excelSheetTempHeader = header;
    this.mapFieldsArr.data = rows;
    this.mapFieldArrSelection = this.excelSheetHeader.map((key) => ({
      key,
      value: header.includes(key) ? key : '',
    }));
    this.step = 2;
  }

  protected next(): void {
    if (this.step === 1) this.warn('common.lbl16');
    else if (this.step === 2 && (this.hasChoice || !this.isMapped)) this.step = 3;
    else if (this.step < 4) void this.validate();
    else if (!this.mapFieldsArr.is_validdata) this.warn('import.lbl_makeproperdata');
    else if (this.refused) this.close(this.mapFieldsArr);
  }

  protected async openSelection(mapping: FieldMapping): Promise<void> {
    const data = this.excelSheetTempHeader
      .filter((id) => id !== mapping.value)
      .map((id) => ({ id, value: id }));
    const column = await unlessDismissed(this.modalCtrl.pickOne({ title: 'Select Map Field', data }));
    if (column) mapping.value = column.value;
  }

  protected getFileFormat(): void {
    if (!this.isOnline()) return;
    this.API.export(
      [Object.fromEntries(this.excelSheetHeader.map((field) => [field, '']))],
      this.exportSheetName,
    );
  }

  protected reset(): void {
    this.step = 1;
    this.mapFieldsArr = noRows();
    this.mapFieldArrSelection = [];
    this.refused = undefined;
  }

  private async validate(): Promise<void> {
    if (!this.isMapped) return this.warn('common.lbl18');
    const all = mapped(this.mapFieldsArr.data, this.mapFieldArrSelection);
    const isLeft = (row: ImportRow) => isUnchanged(row, this.figure, this.asExported);
    const filled = all.filter((row) => !isBlank(row, this.figure));
    const rows = filled.filter((row) => !isLeft(row));
    if (!rows.length) return this.warn('import.lbl_nothing_filled_in');
    this.mapFieldsArr.blank = all.filter((row) => isBlank(row, this.figure));
    this.mapFieldsArr.unchanged = filled.filter(isLeft);
    this.mapFieldsArr.data = rows;
    this.step = 4;
    try {
      const validated = await this.loader.during(() => this.import_validate(rows));
      this.mapFieldsArr.data = validated;
      this.refused = validated.filter(isRefused);
    } catch (failure) {
      this.reset();
      this.failures.report(failure, { fallback: 'Something went wrong ZQ-IMPORT01' });
    }
  }

  private async import_validate(rows: ImportRow[]): Promise<ImportRow[]> {
    const validated: ImportRow[] = [];
    for (let start = 0; start < rows.length; start += BATCH) {
      if (!this.isOnline()) return Promise.reject(false);
      const progress = `${text('import.lbl_validatedata')}: ${start} / ${rows.length}`;
      validated.push(
        ...(await this.loader.during(() => this.callService(rows.slice(start, start + BATCH)), progress)),
      );
    }
    return validated;
  }

  private async callService(import_data: ImportRow[]): Promise<ImportRow[]> {
    const request = tunnel(this.url, { import_data, outletunkid: new Common().getOutletID() });
    const { data, is_validdata } = accepted(
      await this.API.doPostArray<ImportRow[] | null, { is_validdata?: Flag }>(request),
    );
    const unseen = import_data.slice(data?.length ?? 0).map((row) => ({ ...row, can_import: 0 }));
    if (String(is_validdata) === '0' || unseen.length) this.mapFieldsArr.is_validdata = 0;
    return [...(data ?? []), ...unseen];
  }

  private isOnline(): boolean {
    return (
      this.internetService.online ||
      this.failures.refusal(text('import.lbl_nointernet'), text('import.lbl_needinternet'))
    );
  }

  private warn(message: TextKey): void {
    this.failures.tell(text('front_common.lbl_warning'), text(message));
  }
}
