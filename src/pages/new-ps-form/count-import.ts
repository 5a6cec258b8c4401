/*
 * Turns a sheet of counted quantities into lines of the voucher being edited. The import wizard
 * supplies the rows, the user decides about items that are already on the form, `sortCountRows`
 * picks the rows to take, and the `build` function passed in makes full lines of their items. The
 * form's lines stay as they are until all of that is done; then each taken row is put in, and one
 * notice tells of repeated, left out and blank rows.
 */
import { inject } from '@angular/core';
import type { InventoryItem } from '../../core/records/master-data.ts';
import { isEmpty } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import {
  sortCountRows,
  unitFields,
  type CountRow,
  type PhysicalStockLine as Line,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';
import { nameList, someNames } from '../../services/inventory/messages.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import type { ImportResult } from '../import-wizard/import-wizard.modal.ts';
import type { VoucherEditor } from '../shared/inventory/voucher-editor.ts';

/** Brings the rows of a count sheet onto the form. Made where `inject` works. */
export class CountImport {
  private readonly editor: VoucherEditor<Line>;
  /**
   * Has to answer one line for each item, in the order given: `import` pairs lines with rows by
   * position.
   */
  private readonly build: (items: InventoryItem[]) => Promise<Line[]>;
  private readonly modalCtrl = inject(ModalService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('INVENTORY');

  constructor(editor: VoucherEditor<Line>, build: (items: InventoryItem[]) => Promise<Line[]>) {
    this.editor = editor;
    this.build = build;
  }

  async import(): Promise<void> {
    const sheet = await this.readSheet();
    if (!sheet) return;
    const rows = sheet.data as unknown as CountRow[];
    const { catalog, live, lines } = this.editor;
    const inSheet = new Set(rows.map((row) => String(row.itemmasterunkid)));
    const both = live.filter((line) => inSheet.has(String(line.itemmasterunkid)));
    // Without a common item this gives false and asks nothing; a dismissed question gives
    // undefined. False is therefore an answer to go on with, and only undefined ends the import.
    const replaces = await unlessDismissed(this.askImportItemConfirmation(both));
    if (replaces === undefined) return;

    const counted = new Map(both.map((line) => [String(line.itemmasterunkid), line]));
    const { taken, repeated, leftOut } = sortCountRows(rows, catalog, new Set(counted.keys()), replaces);
    const items = taken.flatMap((row) => catalog.item(row.itemmasterunkid) ?? []);
    // No items means no build, and the `[]` is truthy, so a sheet without a usable row still gets
    // its notice at the end. A failed build gives no list, and the form stays untouched.
    const built = items.length ? await this.failures.attempt(() => this.build(items)) : [];
    if (!built) return;
    taken.forEach(({ itemmasterunkid: id, unitunkid, Price, Quantity }, at) => {
      const old = counted.get(String(id));
      // The price and the unit it is for must come from the same line: the one on the form if the
      // item is there, else the new one. They matter only when the sheet gives no price and this
      // one is converted to the sheet's unit.
      const { price, unitunkid: priced } = old ?? built[at];
      const own = {
        ...unitFields(catalog, id, unitunkid),
        price: numberOf(isEmpty(Price) ? catalog.convertPrice(id, price, priced, unitunkid) : Price),
        physicalstock: numberOf(Quantity),
      };
      // The later spread wins: a line built with a count of 1 takes the 12 of a row whose Quantity
      // is 12. `old` is undefined for an item that wasn't on the form.
      lines.put({ ...built[at], ...own }, old);
    });
    this.tellOfTheRest(
      repeated,
      leftOut,
      sheet.blank.map((row) => String(row['ItemName'] ?? '')),
    );
  }

  private tellOfTheRest(repeated: string[], leftOut: string[], blank: string[]): void {
    if (!repeated.length && !leftOut.length && !blank.length) return;
    const lacking = `${blank.length} ${text('physicalstock.lbl_without_quantity')} <b>${someNames(blank)}</b>`;
    // Heads the left out and the blank rows alike. With 0 left out and 3 blank, a line break takes
    // the place of the names, and `lacking` follows with its 3.
    const others = text('physicalstock.lbl_not_imported') + (leftOut.length ? nameList(leftOut) : '<br>');
    const notice = [
      repeated.length ? text('physicalstock.lbl_repeated') + nameList(repeated) : '',
      leftOut.length || blank.length ? others : '',
      blank.length ? lacking : '',
    ];
    void this.zqAlert.showAlertMessage(text('front_common.lbl_warning'), notice.join(''));
  }

  private async readSheet(): Promise<ImportResult | undefined> {
    // Loaded when an import starts: at the top only the type of its result is imported, which
    // leaves no code behind.
    const wizard = import('../import-wizard/import-wizard.modal.ts').then(
      (module) => module.ImportWizardModal,
    );
    return unlessDismissed(
      this.modalCtrl.openLargeModal(wizard, {
        excelSheetHeader: ['ItemName', 'Quantity', 'Unit', 'Price'],
        figure: 'Quantity',
        exportSheetName: 'InventoryItemStock',
        url: 'inv_voucher/import_validate',
      }),
    );
  }

  /** Whether the sheet's rows are to replace these lines. */
  private async askImportItemConfirmation(lines: Line[]): Promise<boolean> {
    if (!lines.length) return false;
    const listed = someNames(lines.map((line) => line.name));
    const question = [
      text('physicalstock.lbl_import_confirmation_msg1'),
      text('physicalstock.lbl_import_confirmation_msg2'),
    ];
    const answer = await this.zqAlert.askConfirmationOptions({
      title: text('front_common.lbl_confirmation'),
      message: `${question.join('<br/>')}<br/><br/><p><b>${listed}</b></p>`,
      button1: text('physicalstock.lbl_import_confirmation_op1'),
      button2: text('physicalstock.lbl_import_confirmation_op2'),
    });
    return answer.data === 'button1';
  }
}
