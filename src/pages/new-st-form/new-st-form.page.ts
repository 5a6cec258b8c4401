/*
 * Sends stock to another outlet, starting from nothing, from a recalled transfer or from an
 * indent. The voucher editor holds the document, while the addressee, the stock on hand and the
 * issued indent are helpers that read it through callbacks. Opening loads the voucher, the
 * destinations and the indent's earlier transfers together, and fills in the issued lines last.
 * Before a save the checks run, and what they return is kept in marks for the sending that
 * follows.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import type { InventoryItem } from '../../core/records/master-data.ts';
import { isNonZero } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { createDefaultStockT } from '../../services/inventory/engine/defaults.ts';
import type { IndentRecord } from '../../services/inventory/engine/indent.ts';
import {
  InventoryFolioType,
  type StockVoucher,
  type VoucherLine,
} from '../../services/inventory/engine/records.ts';
import {
  computeTransfer,
  issueLine,
  transferFor,
  type IssuedLine,
} from '../../services/inventory/engine/transfer.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { author } from '../../services/inventory/setup.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { DocumentFormComponent } from '../shared/inventory/document-form.component.ts';
import { filtersFor } from '../shared/inventory/form-definition.ts';
import type { LineTable } from '../shared/inventory/grid.ts';
import { Addressee } from '../shared/inventory/other-outlet.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { StockOnHand } from '../shared/inventory/stock-on-hand.ts';
import { voucherColumns } from '../shared/inventory/voucher-columns.ts';
import { VoucherEditor } from '../shared/inventory/voucher-editor.ts';
import { TRANSFER } from '../shared/inventory/voucher-kinds.ts';
import { IssuedIndent } from './issued-indent.ts';
import { TransferChecksService, type TransferMarks } from './transfer-checks.service.ts';

/** Sends stock to another outlet: a new transfer, a recalled one, or the one that issues an indent. */
@Component({
  selector: 'page-new-st-form',
  imports: [DocumentFormComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-form [form]="form" />',
})
export class NewStockTransferFormPage implements OnInit {
  recalled?: StockVoucher;
  issued?: IndentRecord;
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);
  private readonly invApi = inject(InventoryApiService);
  private readonly checks = inject(TransferChecksService);
  private readonly loader = inject(LoaderService);
  /**
   * Reads the indent when asked, since it is not yet set while the fields are being made.
   */
  private readonly indent = new IssuedIndent(() => this.issued);
  private marks?: TransferMarks;
  /**
   * A recalled transfer's lines as they came, for the checks to compare with. Empty for a new
   * transfer and for the issue of an indent.
   */
  private storedLines: VoucherLine[] = [];

  /**
   * The callbacks refer to destination and stock, which are made further down, so they must not
   * run before the page is fully constructed. With the type written out, TypeScript need not infer
   * it from fields that refer to each other.
   */
  private readonly editor: VoucherEditor<VoucherLine> = new VoucherEditor<VoucherLine>({
    kind: TRANSFER,
    blank: createDefaultStockT(author()),
    offers: (item) => this.destination.carries(item),
    build: (items) => Promise.all(items.map((item) => this.lineFor(item))),
    compute: computeTransfer,
    changed: () => void this.stock.follow(),
  });
  private readonly stock = new StockOnHand(() => this.editor.live);
  private readonly destination = new Addressee({
    header: () => this.editor.header,
    hasLines: () => this.editor.live.length > 0,
    // Takes out the lines still live, and with them everything hasLines looks at.
    removeLines: () => this.editor.lines.remove(...this.editor.live),
  });

  protected readonly form = this.editor.form({
    headerfor: 'AddStockkTransfer',
    caption: text('physicalstock.lbl_forwardstock'),
    fields: [
      { ...this.editor.dateField, set: (day: string) => this.onDateChange(day) },
      // What an indent was granted for goes to the outlet that asked.
      { ...this.destination.field, disabled: () => isNonZero(this.editor.header.indentunkid) },
      this.editor.remarkField,
      this.stock.field,
    ],
    tables: [this.table()],
    // While an indent is issued, the record held is the indent and not the new transfer, because
    // two users could otherwise issue the same goods. In the other cases it is the transfer
    // itself, under its own lock type.
    holds: () =>
      this.issued
        ? { id: this.issued.indent_detail.indentunkid, type: InventoryFolioType.indent }
        : { id: this.editor.header.voucherunkid, type: TRANSFER.lockType },
    mayBeSaved: () => this.passChecks(),
    isWatched: () => !!this.issued,
    // Relies on passChecks having run for this save, as that is where marks gets its value.
    send: () => this.editor.send(this.marks),
    failureCode: 'NEW_ST-01',
    back: (saved) => this.back(saved),
  });

  ngOnInit(): void {
    if (this.recalled) this.form.caption = `Forward ${text('common_report.lbl_stock')}`;
    // A deep copy, made before the editor opens the voucher. With a shared reference, an edit on
    // the form would change the stored lines as well, and the checks would see no difference.
    this.storedLines = structuredClone(this.recalled?.item_detail ?? []);
    void this.loader.during(() => this.open());
  }

  private async open(): Promise<void> {
    // An indent goes before a recalled transfer: if both were set, the voucher made from the
    // indent would be opened.
    const issue = this.issued && transferFor(this.issued, author());
    await Promise.all([
      this.editor.open(issue ?? this.recalled),
      this.destination.load(),
      this.indent.open(),
    ]);
    // Waits for the editor to be open, because issue looks up items in its catalogue. The lines
    // are changed in place, in the voucher the editor was given.
    if (issue) await Promise.all(issue.item_detail.map((line) => this.issue(line)));
  }

  private async issue(line: IssuedLine): Promise<void> {
    const { catalog } = this.editor;
    const item = catalog.item(line.itemmasterunkid);
    // An item that the catalogue does not have leaves its line as transferFor made it.
    if (item) issueLine(line, await this.lineFor(item), catalog, storedMaster.digits);
  }

  private async lineFor(item: InventoryItem): Promise<VoucherLine> {
    return this.editor.lineOf(item, await this.invApi.getLastPurchaseDetail(item.itemmasterunkid));
  }

  private table(): LineTable<VoucherLine> {
    const { lines } = this.editor;
    const table = lines.table([
      lines.nameColumn(text('order.lbl49')),
      this.editor.quantityColumn(),
      lines.unitColumn('price'),
      this.editor.priceColumn(),
      voucherColumns().amount,
      { ...this.stock.column, label: text('common_report.lbl_sonhand') },
    ]);
    // Replaces the table's own answer for an item that can't be added with that of the
    // destination, which also decides in offers what may be picked.
    table.add.lacks = this.destination.lacks;
    return table;
  }

  private onDateChange(day: string): void {
    // This setter takes the place of the one in dateField, so it has to store the day itself
    // before the whole voucher is computed again.
    this.editor.header.filterdate = day;
    this.editor.computeAll();
  }

  private async passChecks(): Promise<boolean> {
    const { voucher, catalog } = this.editor;
    // Asked first, so that nobody answers the questions about stock for an indent that is no
    // longer due. It may also throw, which ends the save as well.
    if (!(await this.indent.isDue())) return false;
    this.marks = await this.checks.pass(voucher, this.storedLines, catalog, !!this.issued);
    // The marks are an object whenever the checks pass, so even is_issued_from_indent 0 counts as
    // a yes. Only undefined stops the save.
    return !!this.marks;
  }

  /** After an issue the filters are those of the indents, and mean nothing to the transfers. */
  private back(saved?: RegisterFilters): Promise<void> {
    const { issued, lastSelectedFilters } = this;
    // Leaving an issue without saving goes back to the received indents, with the filters that
    // were set there. After a saved issue the way leads to the transfers, without those filters.
    if (issued && !saved)
      return this.nav.setRoot('IndentPage', { indentTab: 'RECEIVED', lastSelectedFilters });
    const own = issued ? undefined : lastSelectedFilters;
    return this.nav.setRoot('StockTransferPage', { lastSelectedFilters: filtersFor(saved, own) });
  }
}
