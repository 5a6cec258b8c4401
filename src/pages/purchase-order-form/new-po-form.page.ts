import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import { isOn, type Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { createDefaultPo, duplicateOf } from '../../services/inventory/engine/defaults.ts';
import {
  InventoryFolioType,
  type PurchaseOrderLine,
  type PurchaseOrderRecord,
} from '../../services/inventory/engine/records.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';
import { InventoryPrintService } from '../../services/inventory/inventory-print.service.ts';
import { PurchaseOrderService } from '../../services/inventory/purchase-order.service.ts';
import { author, outletSettings } from '../../services/inventory/setup.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { DocumentFormComponent } from '../shared/inventory/document-form.component.ts';
import { purchaseOrderRows, vendorOf } from '../shared/inventory/document-lists.ts';
import { filtersFor, linesChanged, type FormDefinition } from '../shared/inventory/form-definition.ts';
import { PricedEditor } from '../shared/inventory/priced-editor.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';

/** What has come of a line is no longer to be ordered otherwise. */
const receivedOf = ({ received_qty }: PurchaseOrderLine) => numberOf(received_qty);

/** Writes a new purchase order, a recalled one, or the copy of one. */
@Component({
  selector: 'page-new-po-form',
  imports: [DocumentFormComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-form [form]="form" />',
})
export class NewPoFormPage implements OnInit {
  operation: 'add' | 'edit' | 'duplicate' = 'add';
  purchaseOrder = createDefaultPo(author());
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);
  private readonly poService = inject(PurchaseOrderService);
  private readonly invPrint = inject(InventoryPrintService);
  private readonly common = new Common();

  private readonly editor = new PricedEditor({
    document: () => this.purchaseOrder,
    keys: ['purchaseordertranunkid', 'purchaseorderunkid'],
    useVendorPrice: isOn(outletSettings().fetchpricepo),
    showsLastPurchase: () => this.operation !== 'duplicate',
    least: receivedOf,
    locks: { unit: (line) => receivedOf(line) > 0 },
  });

  protected readonly form: FormDefinition = {
    headerfor: 'AddPurchaseOrder',
    title: text('navigation.lbl_purchaseorder'),
    number: () => this.header.orderno,
    storedId: () => this.header.purchaseorderunkid,
    lockType: InventoryFolioType.purchaseOrder,
    record: () => this.purchaseOrder,
    reread: (id) => this.poService.getPoDetail(id),
    fields: [
      {
        type: 'date',
        label: text('common_report.lbl1'),
        disabled: () => !this.common.hasPrivilege(Privilege.datePurchaseOrder),
        value: () => this.header.purchaseorder_datetime.slice(0, 10),
        set: (day) =>
          this.changeHeader({ purchaseorder_datetime: day + this.header.purchaseorder_datetime.slice(10) }),
      },
      this.editor.vendorField,
      {
        type: 'text',
        label: text('common.lbl_column_header_remark'),
        lines: 2,
        value: () => this.header.comment ?? '',
        set: (comment) => this.changeHeader({ comment }),
      },
    ],
    tables: [this.editor.itemTable, this.editor.chargeTable],
    totals: this.editor.totalRows,
    mayBeSaved: () => this.editor.confirmTotal(),
    list: purchaseOrderRows(),
    party: () => vendorOf(this.header),
    total: () => this.editor.totals.orderTotal.FinalTotal,
    send: () => this.send(),
    print: this.common.hasPrivilege(Privilege.printPurchaseOrder)
      ? (id) => this.invPrint.printPoVoucher(id)
      : undefined,
    isChanged: () =>
      linesChanged(
        this.header.purchaseorderunkid,
        this.purchaseOrder.item_detail,
        this.purchaseOrder.charge_detail,
      ),
    back: (saved) =>
      this.nav.setRoot('PurchaseOrderPage', {
        lastSelectedFilters: filtersFor(saved, this.lastSelectedFilters),
      }),
  };

  ngOnInit(): void {
    if (this.operation === 'duplicate') {
      this.purchaseOrder = duplicateOf(this.purchaseOrder, text('setting.lbl_new'), author());
    }
    void this.editor.open();
  }

  private get header(): PurchaseOrderRecord['order_detail'] {
    return this.purchaseOrder.order_detail;
  }

  private changeHeader(fields: Partial<PurchaseOrderRecord['order_detail']>): void {
    Object.assign(this.header, fields);
    if (this.header.purchaseorderunkid) this.editor.updatedOrder();
  }

  private send(): Promise<Id> {
    if (this.header.purchaseorderunkid) this.editor.updatedOrder();
    const order = structuredClone(this.purchaseOrder);
    for (const line of order.item_detail) line.taxgroupunkid ||= null;
    return this.poService.savePo(order);
  }
}
