/*
 * Sets up a DocumentRegister for goods receipts or returns by supplying its list, its reading, its
 * detail and its actions. The register calls back into this class for each document, which is
 * fetched, priced and given current names before detailOf turns it into what the pane shows. The
 * item catalog is kept between reads, while the charges come from storage once, at construction.
 * Adding and recalling both end in the `openForm` of the options.
 */
import { inject } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import type { Privilege } from '../../../core/privileges.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { sameId, type Id } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { toPriced, type PricedFolio } from '../../../services/inventory/engine/folio.ts';
import type { ItemCatalog } from '../../../services/inventory/engine/item-catalog.ts';
import { InventoryFolioType } from '../../../services/inventory/engine/records.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';
import { GrnService } from '../../../services/inventory/grn.service.ts';
import { InventoryItemsService } from '../../../services/inventory/inventory-items.service.ts';
import {
  InventoryPrintService,
  type InventoryFolio,
} from '../../../services/inventory/inventory-print.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { button, CommonActions, type VendorChoice } from './common-actions.ts';
import { folioRows } from './document-lists.ts';
import { DocumentRegister } from './document-register.ts';
import { pricedDetail } from './priced-detail.ts';
import type { DocumentDetail, RegisterDefinition, RegisterFilters } from './register-definition.ts';

export interface FolioRegisterOptions extends Pick<
  RegisterDefinition<PricedFolio>,
  'headerfor' | 'title' | 'emptyText'
> {
  type: InventoryFolio;
  rights: Record<'void' | 'print' | 'edit', Privilege>;
  /**
   * Labels the dropdown entry that lifts the vendor filter.
   */
  allVendors: string;
  /**
   * Without `purchaseOrder` the form starts a new document; with it, the form takes up the
   * recalled receipt or return.
   */
  openForm(params: { lastSelectedFilters: RegisterFilters; purchaseOrder?: PricedFolio }): Promise<void>;
}

/** The register of goods receipts or of goods returns. Made where `inject` works. */
export class FolioRegister {
  readonly register: DocumentRegister<PricedFolio, VendorChoice>;

  private readonly options: FolioRegisterOptions;
  private readonly grnService = inject(GrnService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly invPrint = inject(InventoryPrintService);
  private readonly extraCharges = inject(StorageService).read('APP_extracharge') ?? [];
  private readonly failures = new Failures('INVENTORY');
  /**
   * Stays unset until the first document is read, then serves all later ones.
   */
  private catalog?: ItemCatalog;

  constructor(options: FolioRegisterOptions) {
    this.options = options;
    const { headerfor, title, emptyText, type, rights } = options;
    // The privilege is looked up once, when the register is made, and the returned function
    // repeats that answer. A right that changes later shows only in a new register.
    const has = (right: Privilege) => {
      const isHeld = new Common().hasPrivilege(right);
      return () => isHeld;
    };
    this.register = new DocumentRegister<PricedFolio, VendorChoice>({
      headerfor,
      title,
      emptyText,
      party: { ...inject(CommonActions).vendorFilter(), all: options.allVendors },
      statuses: {},
      list: folioRows(type),
      read: (id) => this.getGrnDetail(id),
      // Being voided outranks the header's own status, since the register recognises voided
      // documents by this value alone. A live document without a status gives an empty string.
      statusOf: ({ order_detail: header }) => (isLive(header) ? (header.status ?? '') : 'VOIDED'),
      detail: detailOf,
      add: ({ lastSelectedFilters }) => options.openForm({ lastSelectedFilters }),
      void: {
        offered: has(rights.void),
        warnsOfStock: true,
        send: (ids, reason) => this.grnService.voidGrnDetail(ids, reason),
      },
      actions: [
        {
          ...button('print'),
          offered: has(rights.print),
          // Has neither a lock nor `fresh`, so it prints by the id of the document on screen
          // without reading it again.
          run: (folio) => this.invPrint.printGRN_GR(folio.order_detail.foliounkid ?? '', type),
        },
        {
          ...button('recall'),
          offered: has(rights.edit),
          lock: InventoryFolioType.goodsReceipt,
          // Because of the lock, the register reads the folio again and passes that one, not the
          // one on screen. The lock is still held when the form opens, and is released here only
          // if opening fails.
          run: (purchaseOrder, { lastSelectedFilters }) =>
            options.openForm({ purchaseOrder, lastSelectedFilters }),
        },
      ],
    });
  }

  private get isReturn(): boolean {
    return this.options.type === InventoryFolioType.goodsReturn;
  }

  /** Lines take the present names of their items and charges, where those are known. */
  private async getGrnDetail(id: Id): Promise<PricedFolio> {
    const folio = toPriced(await this.grnService.getGrnDetail(id), this.isReturn);
    // Assigned only after the answer is there, so a failed fetch leaves it unset and the next
    // document tries again.
    const catalog = (this.catalog ??= await this.invItems.getInventoryData());
    const itemIds = folio.item_detail.map((line) => line.linkmappingunkid);
    // Has to finish before the names are looked up in the same catalog. A failure is only logged,
    // and an item the catalog doesn't know keeps the name stored in its line.
    await this.invItems.getInactiveInventoryData(catalog, itemIds).catch(this.failures.log);
    for (const line of folio.item_detail) line.name = catalog.item(line.linkmappingunkid)?.name ?? line.name;
    for (const line of folio.charge_detail) {
      // Charges are matched by id against the stored ones; without a match the line's own name
      // stays.
      const charge = this.extraCharges.find((row) => sameId(row.extrachargeunkid, line.linkmappingunkid));
      line.name = charge?.chargename ?? line.name;
    }
    return folio;
  }
}

function detailOf(folio: PricedFolio): DocumentDetail {
  const { orderno, vendor_name, vendor_invoice_no, order_datetime, remark } = folio.order_detail;
  // Lines without an order number drop out and repeated numbers count once, so PO1, PO1, none and
  // PO2 give PO1,PO2.
  const poVoucherNo = [...new Set(folio.item_detail.flatMap((line) => line.PurchaseOrderNo || []))].join();
  // A missing remark or order number leaves an empty value in its place, so the array always has
  // five entries.
  const notes = [
    vendor_name,
    `${text('purchaseorder.lbl_invoiceno')}: ${vendor_invoice_no}`,
    `${text('common_report.lbl1')}: ${DateTimeUtil.formatedDateTime(order_datetime)}`,
    remark && `${text('front_common.lbl_remark')}: ${remark}`,
    poVoucherNo && `${text('goods_receipt_note.lbl_pono')}: ${poVoucherNo}`,
  ];
  // The priced part is spread last and would win over a number or notes of its own.
  return { number: orderno, notes, ...pricedDetail(folio) };
}
