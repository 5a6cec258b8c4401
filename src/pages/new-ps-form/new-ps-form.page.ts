import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import type { InventoryItem } from '../../core/records/master-data.ts';
import { sameId, type Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { createDefaultPhysicalStock } from '../../services/inventory/engine/defaults.ts';
import type { StockVoucher, VoucherHeader } from '../../services/inventory/engine/records.ts';
import {
  computeCount,
  type PhysicalStockLine as Line,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';
import { InventoryApiService, NEVER_BOUGHT } from '../../services/inventory/inventory-api.service.ts';
import { author, outletId } from '../../services/inventory/setup.ts';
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
import { CountImport } from './count-import.ts';

const STOCK_TYPES = [
  { id: '1', value: 'Opening Stock' },
  { id: '2', value: 'Closing Stock' },
];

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

  private readonly invApi = inject(InventoryApiService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('INVENTORY');

  private readonly editor = new VoucherEditor<Line>({
    kind: COUNT,
    blank: createDefaultPhysicalStock(author()),
    build: (items) => this.linesFor(items),
    compute: computeCount,
  });
  private readonly lines = this.editor.lines;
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
          label: text(COUNT.title),
          width: 124,
          text: (line) => plain(line.physicalstock),
          enter: (line, physicalstock) => this.lines.change(line, { physicalstock }),
        },
        this.lines.unitColumn('price'),
        this.editor.priceColumn(),
        ...differenceColumns(),
      ]),
    ],
    buttons: [{ label: text('import.lbl_import'), icon: 'download-outline', run: () => this.sheet.import() }],
    missing: () => (this.hasDuplicates() ? text('physicalstock.lbl_duplicateitems') : undefined),
    failureCode: 'ZQ_N_PS_01',
    cancelTitle: 'Cancel Order',
  });

  ngOnInit(): void {
    void this.editor.open(this.recalled, this.lastSelectedFilters);
    const { header } = this.editor;
    header.stockValue = STOCK_TYPES.find(({ id }) => sameId(id, header.stockID))?.value;
  }

  private hasDuplicates(): boolean {
    const { live } = this.editor;
    return new Set(live.map((line) => String(line.itemmasterunkid))).size < live.length;
  }

  /** Two requests for all items; the answer gives each its last purchase and book stock. */
  private async lookUp(ids: Id[], { filterdate, stockID }: VoucherHeader) {
    const purchases = byItem(await this.invApi.getLastPurchaseDetailMultiItem(ids));
    const levels = byItem(await this.invApi.getStockDetail(filterdate, ids, outletId(), stockID));
    return (id: Id) => {
      const row = purchases.get(String(id));
      const last = row && !sameId(row.lastpurchaseunit, 0) ? row : NEVER_BOUGHT;
      const { lastpurchaserate, lastpurchasedate, lastpurchaseunit, voucherno } = last;
      const bookstock = numberOf(levels.get(String(id))?.stock_on_hand);
      return {
        lastpurchaserate: numberOf(lastpurchaserate),
        lastpurchasedate,
        lastpurchaseunit,
        voucherno,
        bookstock,
      };
    };
  }

  private async linesFor(items: InventoryItem[]): Promise<Line[]> {
    const factsOf = await this.lookUp(
      items.map((item) => item.itemmasterunkid),
      this.editor.header,
    );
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
    if (live.length) {
      const ids = live.map((line) => line.itemmasterunkid);
      const factsOf = await this.failures.attempt(() => this.lookUp(ids, { ...header, ...fields }));
      if (!factsOf) return false;
      for (const line of live) this.lines.change(line, factsOf(line.itemmasterunkid));
    }
    Object.assign(header, fields);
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
    if (chosen && !sameId(chosen.id, selected.id))
      await this.moveTo({ stockID: chosen.id, stockValue: chosen.value });
  }
}

const byItem = <Row extends { itemmasterunkid: Id }>(rows: Row[] | null) =>
  new Map(rows?.map((row) => [String(row.itemmasterunkid), row]));
