/*
 * Lets the user enter counted stock and compares it with what the books hold for a chosen date and
 * stock type. One `VoucherEditor` holds the header and the lines; the books, the uncounted lines
 * and the sheet import all work on that same editor. A typed count goes to `CountBooks`, which
 * reads the book stock anew when there is a connection. A change of date or type reads the books
 * for all lines first, and the header follows only if that worked. Before a save the uncounted
 * lines are settled, then the books, and either can stop it.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import type { InventoryItem } from '../../core/records/master-data.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { createDefaultPhysicalStock } from '../../services/inventory/engine/defaults.ts';
import type { StockVoucher, VoucherHeader } from '../../services/inventory/engine/records.ts';
import {
  computeCount,
  STOCK_TYPES,
  stockTypeName,
  type PhysicalStockLine as Line,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { author } from '../../services/inventory/setup.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { DocumentFormComponent } from '../shared/inventory/document-form.component.ts';
import type { DateField } from '../shared/inventory/form-definition.ts';
import { plain } from '../shared/inventory/grid.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { differenceColumns } from '../shared/inventory/voucher-columns.ts';
import { VoucherEditor } from '../shared/inventory/voucher-editor.ts';
import { COUNT } from '../shared/inventory/voucher-kinds.ts';
import { CountBooks } from './count-books.ts';
import { CountImport } from './count-import.ts';
import { UncountedLines } from './uncounted-lines.ts';

/** Sets what was counted beside what the books hold at the start or the end of a day. */
@Component({
  selector: 'page-new-ps-form',
  imports: [DocumentFormComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-form [form]="form" />',
})
export class NewPhysicalStockFormPage implements OnInit {
  recalled?: StockVoucher;
  lastSelectedFilters?: RegisterFilters;

  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('INVENTORY');

  /**
   * Comes before the parts below, since they are built from it. Its `build` names `uncounted`,
   * which doesn't exist yet at this point; that works because the function runs only later, when
   * items are added.
   */
  private readonly editor: VoucherEditor<Line> = new VoucherEditor<Line>({
    kind: COUNT,
    blank: createDefaultPhysicalStock(author()),
    build: async (items) => this.uncounted.add(await this.linesFor(items)),
    compute: computeCount,
  });
  private readonly lines = this.editor.lines;
  private readonly books = new CountBooks(this.editor);
  private readonly uncounted = new UncountedLines(this.editor);
  /**
   * Takes `linesFor` directly, without the `uncounted.add` of the editor's `build`: the rows of a
   * sheet bring their own quantity.
   */
  private readonly sheet = new CountImport(this.editor, (items) => this.linesFor(items));

  protected readonly form = this.editor.form({
    headerfor: 'EditPhysicalStock',
    fields: [
      { ...this.editor.dateField, set: (day) => this.onDateChange(day) } satisfies DateField,
      {
        type: 'pick',
        label: text('physicalstock.lbl_stock_type'),
        value: () => this.editor.header.stockValue ?? '',
        open: (tap) => this.openStockSelection(tap),
      },
      this.editor.remarkField,
    ],
    tables: [
      this.lines.table([
        this.lines.nameColumn(),
        {
          label: text('physicalstock.lbl_physicalstock'),
          counted: true,
          text: (line) => plain(line.physicalstock),
          enter: (line, physicalstock) => {
            this.uncounted.count(line);
            this.books.count(line, physicalstock);
          },
        },
        this.lines.unitColumn('price'),
        { ...this.editor.priceColumn(), times: false },
        ...differenceColumns(() => this.editor.header),
      ]),
    ],
    buttons: [{ label: text('import.lbl_import'), icon: 'download-outline', run: () => this.sheet.import() }],
    missing: () => (this.hasDuplicates() ? text('physicalstock.lbl_duplicateitems') : undefined),
    // The books come second because `books.settle` works on the lines that are live by then and
    // may ask the user when they were counted. If the uncounted lines aren't settled, that
    // question isn't put.
    mayBeSaved: async () => (await this.uncounted.settle()) && this.books.settle(),
    failureCode: 'ZQ_N_PS_01',
    cancelTitle: 'Cancel Order',
  });

  ngOnInit(): void {
    // Not awaited: `open` runs as far as its first await, and only then is the header taken from
    // the editor and given the name of its stock type.
    void this.open();
    const { header } = this.editor;
    header.stockValue = stockTypeName(header);
  }

  private async open(): Promise<void> {
    const { recalled } = this;
    await this.editor.open(recalled, this.lastSelectedFilters);
    // Has to wait for the editor to hold the recalled lines. If the books can't be read, the lines
    // keep the book stock they were recalled with.
    if (recalled) await this.failures.attempt(() => this.books.refresh());
  }

  /**
   * Compares distinct items with lines: items 7, 7 and 9 make 2 ids for 3 lines, so the answer is
   * true. An empty form compares 0 with 0 and has none.
   */
  private hasDuplicates(): boolean {
    const { live } = this.editor;
    return new Set(live.map((line) => String(line.itemmasterunkid))).size < live.length;
  }

  /**
   * Reads purchases and book stock for all items together, at the time the header names, and keeps
   * the order of the items, on which the import relies. Each line starts with a count of 1;
   * `bookstock` bypasses `lineOf` and is set on the finished line.
   */
  private async linesFor(items: InventoryItem[]): Promise<Line[]> {
    const ids = items.map((item) => item.itemmasterunkid);
    const factsOf = await this.books.lookUp(ids, this.editor.header);
    return items.map((item) => {
      const { bookstock, ...last } = factsOf(item.itemmasterunkid);
      return { ...this.editor.lineOf(item, last), physicalstock: 1, bookstock };
    });
  }

  /**
   * Takes the count to another day or stock type, keeping what was counted, and tells whether lines changed.
   * When the books can't be read it stays where it is: its differences would be those of another day.
   */
  private async moveTo(fields: Partial<VoucherHeader>): Promise<boolean> {
    const { header, live } = this.editor;
    // The new time is a merged copy, so the header still names the old one while the books are
    // read. `books.moveTo` resolves to nothing, so `true` is what tells success from a failed
    // attempt.
    const move = () => this.books.moveTo({ ...header, ...fields }).then(() => true);
    if (live.length && !(await this.failures.attempt(move))) return false;
    Object.assign(header, fields);
    // False means here that there were no lines to change, though the header has moved; after a
    // failed reading it means that nothing has moved.
    return live.length > 0;
  }

  private async onDateChange(filterdate: string): Promise<boolean> {
    const hasMoved = await this.moveTo({ filterdate });
    if (hasMoved) this.editor.computeAll();
    return hasMoved;
  }

  private async openStockSelection(tap: Event): Promise<void> {
    const selected = { id: this.editor.header.stockID ?? '' };
    const chosen = await unlessDismissed(
      this.modalCtrl.openDropdown({ items: STOCK_TYPES, selected, showSearchBar: true }, tap),
    );
    // Id and name are passed together, so the field shows the type that the books were read for.
    // Choosing the type already set reads nothing.
    if (chosen && !sameId(chosen.id, selected.id))
      await this.moveTo({ stockID: chosen.id, stockValue: chosen.value });
  }
}
