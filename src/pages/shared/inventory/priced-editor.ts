import { inject } from '@angular/core';
import type { ExtraCharge, InventoryItem } from '../../../core/records/master-data.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { isOn, sameId, type Id } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { roundTo } from '../../../order/engine/amounts.ts';
import { storedMaster } from '../../../order/stored-master.ts';
import { newPurchaseLine } from '../../../services/inventory/engine/defaults.ts';
import { ItemCatalog } from '../../../services/inventory/engine/item-catalog.ts';
import {
  calculateInvOrderTotal,
  checkDiscount,
  getTranDetail,
  rememberTaxes,
  reverseCalculation,
  type PurchaseOrderTotals,
} from '../../../services/inventory/engine/pricing.ts';
import type {
  PricedDocument,
  PurchaseOrderLine as Line,
  VendorPrice,
} from '../../../services/inventory/engine/records.ts';
import { isLive, numberOf, PRICE_DIGITS } from '../../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import { InventoryItemsService } from '../../../services/inventory/inventory-items.service.ts';
import { outletSettings } from '../../../services/inventory/setup.ts';
import { VendorPrices } from '../../../services/inventory/vendor-prices.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { CommonActions } from './common-actions.ts';
import { DocumentLines, itemChoices } from './document-lines.ts';
import type { PickField } from './form-definition.ts';
import { plain, type LineTable, type TotalRow } from './grid.ts';
import { pricedTotals } from './priced-detail.ts';
import { adjustmentSign, discountTypeSign, PricedTables, type TableOptions } from './priced-tables.ts';
import { VendorList } from './vendor-list.ts';

const FIXED_CHARGE = '2';

export interface PricedOptions extends TableOptions {
  document(): PricedDocument;
  /** As in `LinesOptions`. */
  keys: (keyof Line)[];
  /** New lines take the vendor's listed price, and a new vendor offers to reprice the lines. */
  useVendorPrice?: boolean;
  /** Laid over every line that is picked. */
  newLine?(): Partial<Line>;
}

/** Vendor, item lines, extra charges and totals of a form with prices. Made where `inject` works. */
export class PricedEditor {
  catalog = new ItemCatalog();
  totals!: PurchaseOrderTotals;
  readonly items: DocumentLines<Line>;
  readonly charges: DocumentLines<Line>;
  readonly itemTable: LineTable<Line>;
  readonly chargeTable: LineTable<Line>;
  readonly totalRows: TotalRow[];
  readonly vendorField: PickField = {
    type: 'pick',
    label: text('purchaseorder.lbl_vendor'),
    placeholder: 'Select Vendor',
    value: () => (this.hasVendor ? this.header.vendor_name : ''),
    lacks: () => (this.hasVendor ? undefined : text('purchaseorder.lbl_selectvendor')),
    open: (tap) => this.openVendorSelection(tap),
  };

  private readonly options: PricedOptions;
  private readonly invApi = inject(InventoryApiService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly actions = inject(CommonActions);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly extraCharges = (inject(StorageService).read('APP_extracharge') ?? []).filter((charge) =>
    sameId(charge.extrachargetype, FIXED_CHARGE),
  );
  private readonly vendorPrices = new VendorPrices();
  private readonly vendors = new VendorList();

  constructor(options: PricedOptions) {
    this.options = options;
    const shared = {
      keys: options.keys,
      parts: ['discount', 'adjustment'] satisfies (keyof Line)[],
      removedMark: -1,
      catalog: () => this.catalog,
      itemOf: (line: Line) => line.linkmappingunkid,
      compute: (line: Line, isStored: boolean) => this.compute(line, isStored),
      changed: () => this.calculateAllTotal(),
    };
    this.items = new DocumentLines<Line>({
      ...shared,
      lines: () => options.document().item_detail,
      offered: () => itemChoices(this.catalog.active),
      keeps: (line) => (options.least?.(line) ?? 0) > 0,
      build: (ids) => this.itemLines(ids.flatMap((id) => this.catalog.item(id) ?? [])),
    });
    this.charges = new DocumentLines<Line>({
      ...shared,
      lines: () => options.document().charge_detail,
      offered: () =>
        this.extraCharges.map((charge) => ({ id: charge.extrachargeunkid, value: charge.chargename })),
      build: (ids) =>
        this.extraCharges
          .filter((charge) => ids.includes(String(charge.extrachargeunkid)))
          .map((charge) => ({ ...chargeLine(charge), ...options.newLine?.() })),
      picker: { title: text('dinein.lbl43'), noneLeft: 'There is no active extra charge for selection.' },
    });
    const tables = new PricedTables();
    this.itemTable = tables.ofItems(this.items, () => this.totals.itemTotal, {
      ...options,
      enterTotal: (line, total) => this.enterTotal(line, total),
    });
    this.chargeTable = tables.ofCharges(this.charges, () => this.totals.ecTotal, options);
    this.totalRows = pricedTotals(() => this.totals, [this.discountRow(), this.adjustmentRow()]);
  }

  get hasVendor(): boolean {
    return !!this.header.vendor && !sameId(this.header.vendor, 0);
  }

  /** Call it once the document is there. */
  async open(): Promise<void> {
    const { item_detail, charge_detail } = this.options.document();
    for (const line of [...item_detail, ...charge_detail]) {
      line.isNew = !this.items.isStored(line);
      if (!line.isNew) rememberTaxes(line);
    }
    this.calculateAllTotal();
    await this.loader.during(async () => {
      const vendors = this.vendors.prepare();
      this.catalog = await this.invItems.getInventoryData(item_detail.map((line) => line.linkmappingunkid));
      await vendors;
    });
    for (const line of item_detail) {
      line.unit_name = this.catalog.unit(line.linkmappingunkid, line.unitunkid)?.unit_name ?? line.unit_name;
    }
  }

  calculateAllTotal(): void {
    this.totals = calculateInvOrderTotal(this.options.document(), storedMaster.digits);
    const { discount } = this.header;
    const amount = this.totals.orderTotal.orderDiscount;
    if (amount !== numberOf(discount.discountAmount)) this.touch(discount);
    discount.discountAmount = amount;
  }

  /** Marks the header as changed. */
  updatedOrder(): void {
    Object.assign(this.header, { updated: 1, modified_datetime: storedMaster.now() });
  }

  /** For `mayBeSaved`: a total of 0 or less is asked about. */
  async confirmTotal(): Promise<boolean> {
    if (this.totals.orderTotal.FinalTotal > 0) return true;
    return this.zqAlert.confirm(text('front_common.lbl_orderTotalmsg'), text('front_common.lbl_orderTotal'));
  }

  private get header(): PricedDocument['order_detail'] {
    return this.options.document().order_detail;
  }

  private compute(line: Line, isStored: boolean): void {
    line.rate = roundTo(numberOf(line.rate), PRICE_DIGITS);
    getTranDetail(line, storedMaster, this.catalog, isStored);
    this.header.modified_datetime = storedMaster.now();
  }

  private enterTotal(line: Line, total: number): void {
    reverseCalculation(line, total, storedMaster, this.catalog, this.items.isStored(line));
    this.items.change(line);
  }

  private async itemLines(items: InventoryItem[]): Promise<Line[]> {
    const [prices, purchases] = await Promise.all([
      Promise.all(items.map((item) => this.listedPrice(item.itemmasterunkid))),
      Promise.all(items.map((item) => this.invApi.getLastPurchaseDetail(item.itemmasterunkid))),
    ]);
    return items.map((item, at) => {
      const { itemmasterunkid: id, name, unitunkid } = item;
      const last = isOn(outletSettings().uselastpurchaserate) ? purchases[at] : undefined;
      const unit_name = this.catalog.unit(id, unitunkid)?.unit_name;
      const price = this.catalog.startPrice(item, { listed: prices[at], last });
      return newPurchaseLine(
        {
          name,
          linkmappingunkid: id,
          unitunkid,
          unit_name,
          ...purchases[at],
          ...price,
          ...this.options.newLine?.(),
        },
        storedMaster.now(),
      );
    });
  }

  private async listedPrice(itemId: Id): Promise<VendorPrice | undefined> {
    if (!this.options.useVendorPrice || !this.hasVendor) return undefined;
    return this.vendorPrices.find(this.header.vendor, itemId);
  }

  private async openVendorSelection(tap: Event): Promise<void> {
    // An event forgets its control once it has been handled.
    const anchor = { currentTarget: tap.currentTarget } as Event;
    const vendors = await this.vendors.read();
    const chosen = vendors && (await this.actions.chooseVendor(vendors, this.header.vendor, anchor));
    if (!chosen || sameId(chosen.id, this.header.vendor)) return;
    Object.assign(this.header, { vendor: chosen.id, vendor_name: chosen.value });
    this.updatedOrder();
    await this.askPriceUpdateVendorWise();
  }

  private async askPriceUpdateVendorWise(): Promise<void> {
    const lines = this.options.document().item_detail.filter(isLive);
    if (!this.options.useVendorPrice || !lines.length) return;
    const question = text('purchaseorder.lbl_applyvendorprice');
    if (!(await unlessDismissed(this.zqAlert.confirm(question, undefined, { orNo: true })))) return;
    const prices = await this.loader.during(() =>
      Promise.all(lines.map((line) => this.listedPrice(line.linkmappingunkid))),
    );
    lines.forEach((line, at) => {
      const listed = prices[at];
      const price = listed && this.catalog.listedPrice(listed, line.unitunkid);
      if (price) this.items.change(line, price);
    });
  }

  private discountRow(): Omit<TotalRow, 'label'> {
    const changed = () => {
      checkDiscount(this.header.discount);
      this.ownChanged(this.header.discount);
    };
    return {
      text: () => plain(this.header.discount.discountValue),
      enter: (_, value) => {
        this.header.discount.discountValue = value;
        changed();
      },
      sign: discountTypeSign<void>(() => this.header.discount, changed),
    };
  }

  private adjustmentRow(): Omit<TotalRow, 'label'> {
    const changed = () => this.ownChanged(this.header.adjustment);
    return {
      text: () => plain(this.header.adjustment.adjustmentAmount),
      enter: (_, value) => {
        this.header.adjustment.adjustmentAmount = value;
        changed();
      },
      sign: adjustmentSign<void>(() => this.header.adjustment, changed),
    };
  }

  private ownChanged(part: Line['discount' | 'adjustment']): void {
    this.touch(part);
    this.updatedOrder();
    this.calculateAllTotal();
  }

  private touch(part: Line['discount' | 'adjustment']): void {
    Object.assign(part, { updated: part.purchaseorderunkid ? 1 : 0, modified_datetime: storedMaster.now() });
  }
}

function chargeLine(charge: ExtraCharge): Line {
  const { chargename: name, extrachargeunkid: linkmappingunkid, rate = 0, taxgroupunkid = '' } = charge;
  const masterunkid = charge.linkmasterunkid ?? '';
  return newPurchaseLine({ name, linkmappingunkid, masterunkid, rate, taxgroupunkid }, storedMaster.now());
}
