/*
 * Enters an increase or a decrease of stock as a voucher. The voucher editor holds the header and
 * the lines, this page supplies what is special to an adjustment, and the shared form component
 * draws the result. While a line is on the form, its direction sits in quantitytype, apart from
 * its quantity. splitSign brings a stored line into that shape, on opening and after a reread, and
 * signedQuantity joins the two again when the line goes out.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import type { InventoryItem } from '../../core/records/master-data.ts';
import { text } from '../../core/texts/text.ts';
import { createDefaultStockAdjustment } from '../../services/inventory/engine/defaults.ts';
import type { StockVoucher } from '../../services/inventory/engine/records.ts';
import {
  computeAdjustment,
  signedQuantity,
  splitSign,
  type StockAdjustmentLine as Line,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { author } from '../../services/inventory/setup.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { DocumentFormComponent } from '../shared/inventory/document-form.component.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { voucherColumns } from '../shared/inventory/voucher-columns.ts';
import { VoucherEditor } from '../shared/inventory/voucher-editor.ts';
import { ADJUSTMENT, adjustmentName, adjustmentTypes } from '../shared/inventory/voucher-kinds.ts';

/** Adds stock or takes it away: as an adjustment, as wastage or as consumption. */
@Component({
  selector: 'page-new-sa-form',
  imports: [DocumentFormComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-form [form]="form" />',
})
export class NewStockAdjustmentFormPage implements OnInit {
  recalled?: StockVoucher;
  lastSelectedFilters?: RegisterFilters;

  private readonly invApi = inject(InventoryApiService);
  private readonly modalCtrl = inject(ModalService);

  private readonly editor = new VoucherEditor<Line>({
    kind: ADJUSTMENT,
    blank: createDefaultStockAdjustment(author()),
    build: (items) => this.linesFor(items),
    compute: computeAdjustment,
    // Works on a copy, so the line on the form keeps its quantity and its sign apart after
    // sending. Sending the bare quantity would lose the direction, which the form holds in
    // quantitytype.
    outgoing: (line) => ({ ...line, quantity: signedQuantity(line) }),
  });
  private readonly lines = this.editor.lines;

  protected readonly form = this.editor.form({
    headerfor: 'EditStockAdjustment',
    fields: [
      this.editor.dateField,
      {
        type: 'pick',
        label: text('front_common.lbl_type'),
        value: () => this.editor.header.transactionType ?? '',
        open: (tap) => this.openTypeSelection(tap),
      },
      this.editor.remarkField,
    ],
    tables: [
      this.lines.table([
        this.lines.nameColumn(),
        {
          ...this.editor.quantityColumn(),
          sign: {
            label: text('purchaseorder.lbl_adjustment_type'),
            text: (line) => (line.quantitytype ? '+' : '−'),
            // The flag is a number: 1 shows as + and flips to 0, while 0 shows as − and flips to
            // 1. A missing value counts as minus too.
            flip: (line) => this.lines.change(line, { quantitytype: line.quantitytype ? 0 : 1 }),
          },
        },
        this.lines.unitColumn('price'),
        this.editor.priceColumn(),
        voucherColumns().amount,
      ]),
    ],
    reread: async (id) => {
      const stored = await this.invApi.getVoucherRecord<Line>(id);
      // The record arrives with its lines as stored. They are split in place before the editor
      // gets them, or the sign column would not match the quantity beside it.
      stored.item_detail.forEach(splitSign);
      return stored;
    },
    failureCode: 'ZQ_N_SA_01',
    cancelTitle: 'Cancel Order',
  });

  ngOnInit(): void {
    // The promise is not awaited: the steps below run as soon as the call returns, on the header
    // and lines that the editor holds at that moment.
    void this.editor.open(this.recalled, this.lastSelectedFilters);
    const { header, voucher } = this.editor;
    // The type field shows transactionType, a name, which is worked out here from the header.
    header.transactionType = adjustmentName(header);
    voucher.item_detail.forEach(splitSign);
  }

  private linesFor(items: InventoryItem[]): Promise<Line[]> {
    // A new line starts with quantitytype 0, so it takes stock away until the user flips the sign.
    // Its other values come from the item and its last purchase.
    const lineFor = async (item: InventoryItem): Promise<Line> => {
      const last = await this.invApi.getLastPurchaseDetail(item.itemmasterunkid);
      return { ...this.editor.lineOf(item, last), quantitytype: 0 };
    };
    // The purchases are asked for side by side, and the lines still come back in the order of the
    // items. One failed request fails the whole batch, so no partial set of lines is added.
    return Promise.all(items.map(lineFor));
  }

  private async openTypeSelection(tap: Event): Promise<void> {
    const { header, voucher } = this.editor;
    const choices = {
      items: adjustmentTypes(),
      selected: { id: header.foliotypeunkid },
      showSearchBar: true,
    };
    const chosen = await unlessDismissed(this.modalCtrl.openDropdown(choices, tap));
    if (!chosen) return;
    // Id and name are written together, into the header object that the editor already holds.
    // Setting one alone would make the form show a different type from the one it sends.
    Object.assign(header, { foliotypeunkid: chosen.id, transactionType: chosen.value });
    // The type belongs to the header, yet the lines are marked as changed with it, even those
    // whose own figures stayed the same.
    for (const line of voucher.item_detail) line.updated = 1;
  }
}
