import type { Flag, Id, Numeric } from '../../../core/records/values.ts';
import type { TaxRate } from '../../../order/engine/order-record.ts';
import type { ProductTaxLine } from '../../../order/engine/tax-calculator.ts';

/** The kinds of document and of lock. Returns lock as receipts; wastage and consumption as adjustments. */
export const InventoryFolioType = {
  goodsReceipt: '4',
  physicalStock: '5',
  stockAdjustment: '6',
  manufacture: '7',
  purchaseOrder: '8',
  stockTransfer: '9',
  marketList: '10',
  indent: '11',
  goodsReturn: '12',
  wastage: '13',
  consumption: '14',
} as const;
export type InventoryFolioType = (typeof InventoryFolioType)[keyof typeof InventoryFolioType];

export interface Vendor {
  id: Id;
  company: string;
  /** The contact. */
  name: string;
}

export interface VendorPrice {
  /** The item. */
  id: Id;
  /** Of one `unitunkid`. */
  price: Numeric;
  unitunkid: Id;
  taxgroupunkid: Id;
}

export interface LastPurchaseInfo {
  /** Of one `lastpurchaseunit`. */
  lastpurchaserate: number;
  lastpurchasedate: string;
  lastpurchaseunit: Id;
  /** Empty for an item that was never bought. */
  voucherno: string;
}

/** Quantities are in base units; a limit of 0 or less is none. */
export interface StockLevel {
  itemmasterunkid: Id;
  stock_on_hand: Numeric;
  /** For show, with its unit. */
  stock: string;
  min_qty: Numeric;
  max_qty: Numeric;
}

export interface UnitChange {
  price: number;
  c_factor: number;
  base_unitunkid: Id;
  unitunkid: Id;
  unit_name: string;
}

/** What the lines of all kinds have in common. */
export interface DocumentLine extends Partial<LastPurchaseInfo> {
  name: string;
  /** A removed stored line stays in its list, and counts nowhere. */
  isvoid: Flag;
  /** 0 not stored yet, 1 stored and changed, -1 stored and removed. */
  updated?: Flag;
  /** Picked on this form, perhaps in the place of a stored line. */
  isNew?: boolean;
  /** "0": the item or charge is no longer in use. */
  isactive?: Flag;
  unitunkid: Id;
  unit_name?: string;
  c_factor?: Numeric;
  base_unitunkid?: Id;
  /** Decimals of the quantity. */
  dad?: Numeric;
  voidreasonid?: Id;
  voiddatetime?: string | null;
  modified_datetime?: string | null;
}

interface OrderKeys {
  purchaseorderunkid?: Id;
  purchaseordertranunkid?: Id;
}

interface OrderPart extends OrderKeys {
  /** Its id on a goods receipt or return. */
  foliodetailunkid?: Id;
  updated: Flag;
  modified_datetime?: string;
}

export interface Discount extends OrderPart {
  /** 1 an amount, else a percentage. */
  discounttype: Flag;
  discountValue: Numeric;
  discountAmount: Numeric;
}

export interface Adjustment extends OrderPart {
  /** 1 adds, else subtracts. */
  adjustmenttype: Flag;
  adjustmentAmount: Numeric;
}

export type LineTax = TaxRate & Partial<ProductTaxLine> & OrderKeys & { taxgroup_name?: string };

/** An item or an extra charge with price, discount, taxes and adjustment. */
export interface PurchaseOrderLine extends DocumentLine, OrderKeys {
  /** The item or the charge. */
  linkmappingunkid: Id;
  masterunkid: Id;
  qty: Numeric;
  rate: Numeric;
  /** `rate` times `qty`. */
  price: Numeric;
  baseamount: Numeric;
  discount: Discount;
  taxgroupunkid: Id | null;
  taxlist: LineTax[];
  /** As stored: a line keeps the rates that it was saved with. */
  oldtaxgroupunkid?: Id | null;
  oldtaxlist?: LineTax[];
  taxgroupchanged?: Flag;
  totalWithTax: Numeric;
  adjustment: Adjustment;
  amount: Numeric;
  tran_datetime: string;
  parentunkid?: Id;
  /** The line's own id on a goods receipt or return. */
  foliodetailunkid?: Id;
  itemmasterunkid?: Id;
  units?: string;
  wastage?: Numeric;
  receive_history?: { grnno: string; grndate: string; quantity: Numeric }[];
  received_qty?: Numeric;
}

export interface PricedHeader {
  /** "0" or empty: none. */
  vendor: Id;
  vendor_name: string;
  discount: Discount;
  adjustment: Adjustment;
  updated: Flag;
  modified_datetime: string;
}

/** The shape in which purchase orders, goods receipts and returns are edited and shown. */
export interface PricedDocument<Line extends PurchaseOrderLine = PurchaseOrderLine> {
  order_detail: PricedHeader;
  item_detail: Line[];
  charge_detail: Line[];
}

export interface Origin {
  terminalunkid: Id;
  outletunkid: Id;
  userunkid: Id;
}

export type PurchaseOrderStatus = '' | 'CREATED' | 'APPROVED' | 'REJECTED' | 'COMPLETED' | 'VOIDED';

export interface PurchaseOrderRecord extends PricedDocument {
  order_detail: PricedHeader &
    Origin & {
      purchaseorderunkid: Id;
      status: PurchaseOrderStatus;
      /** An order made from indents or a market list has none. */
      comment?: string | null;
      orderno: string;
      purchaseorder_datetime: string;
    };
}

/** An order made from indents or a market list; the back office completes its header. */
export interface VendorOrder {
  order_detail: Omit<Origin, 'userunkid'> &
    Pick<PricedHeader, 'vendor' | 'discount' | 'adjustment'> & {
      vendorname: string;
      orderno: string;
      purchaseorder_datetime: string;
    };
  item_detail: PurchaseOrderLine[];
  charge_detail: [];
}

export interface PurchaseOrderRow {
  purchaseorderunkid: Id;
  purchaseorderno: string;
  /** The vendor. */
  name: string;
  purchaseorder_time: string;
  Total: Numeric;
  status: PurchaseOrderStatus;
  isvoid: Flag;
}

export interface VoucherHeader extends Origin {
  voucherunkid: Id;
  foliotypeunkid: Numeric;
  status: string;
  isvoid: Flag;
  voucher_no: string;
  modifiyby_userunkid: Id;
  remark: string;
  to_outletunkid: Id;
  filterdate: string;
  voucher_date?: string;
  voucher_time: string;
  modified_datetime?: string;
  updated?: Flag;
  voiduserunkid?: Id;
  voiddatetime?: string;
  voidreasonunkid?: Id;
  // Adjustments
  transactionID?: string;
  transactionType?: string;
  // Counts: "1" opening stock, "2" closing stock
  stockID?: string;
  stockValue?: string;
  processing_date?: string;
  // Transfers
  to_outletname?: string;
  outlet_name?: string;
  received_from_outletname?: string;
  is_lock?: string;
  checked?: string;
  indentunkid?: Id;
  /** 1 asks the back office to complete that indent. */
  is_issued_from_indent?: Flag;
}

export interface VoucherLine extends DocumentLine {
  voucherdetailunkid?: Id;
  voucherunkid?: Id;
  itemmasterunkid: Id;
  quantity: Numeric;
  price: Numeric;
  amount: Numeric;
  /** When the item was put on the document. */
  tran_datetime?: string;
}

/** A transfer, a count, an adjustment or a production. */
export interface StockVoucher<Line extends VoucherLine = VoucherLine> {
  voucher_detail: VoucherHeader;
  item_detail: Line[];
}

export interface VoucherRow {
  voucherunkid: Id;
  voucher_no: string;
  voucher_time: string;
  foliotypeunkid: Numeric;
  amount: Numeric;
  status: string;
  isvoid: Flag;
  outlet_name?: string;
  to_outletname?: string;
}
