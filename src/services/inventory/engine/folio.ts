import { isOn, sameId, type Flag, type Id, type Numeric } from '../../../core/records/values.ts';
import { noAdjustment, noDiscount, type Author } from './defaults.ts';
import { lacksUnit, type ItemCatalog } from './item-catalog.ts';
import { calculateInvOrderTotal } from './pricing.ts';
import {
  InventoryFolioType,
  type Adjustment,
  type Discount,
  type LineTax,
  type PricedDocument,
  type PricedHeader,
  type PurchaseOrderLine,
} from './records.ts';
import { isLive, numberOf } from './values.ts';

interface FolioPart {
  foliodetailunkid?: Id;
  updated: Flag;
  tran_datetime?: string | null;
  modified_datetime?: string;
}

/** `type` 1 adds. */
type FolioAdjustment = FolioPart & { type: Flag; amount: Numeric };
/** `type` 1 is an amount, else a percentage. */
type FolioDiscount = FolioAdjustment & { value: Numeric };
/** One of the two entries in the vendor's account. */
type Posting = FolioPart & { crdb: Flag; amount: Numeric; baseamount?: Numeric; linkmappingunkid?: Id };

/** A line of a goods receipt or return while it is shown or edited. */
export interface ReceiptLine extends PurchaseOrderLine {
  is_received_from_po?: Flag;
  /** Taken over from an order on this visit: its quantity and unit are settled. */
  includeInGRN?: boolean;
  ordered_qty?: Numeric;
  remaining_qty?: number;
  PurchaseOrderNo?: string;
}

type Renamed = 'qty' | 'rate' | 'discount' | 'adjustment' | 'taxlist' | 'oldtaxlist' | 'voidreasonid';

/** Unlike in an order's line, `price` is that of one unit and `amount` the gross. */
export interface FolioLine extends Omit<ReceiptLine, Renamed> {
  quantity: Numeric;
  finalAmount: Numeric;
  discounts: FolioDiscount[];
  adjustment: FolioAdjustment;
  taxes: LineTax[];
  /** The ids of the tax rows that a change of group does away with. */
  oldtaxes?: string;
  reasonunkid?: Id;
  linkmasterunkid?: Id;
  crdb?: Flag;
  modifyby?: Id | null;
}

interface FolioFields {
  foliounkid?: Id;
  orderno: string;
  order_type: 'GRN' | 'GR';
  foliotypeunkid?: Numeric;
  order_datetime: string;
  order_date: string;
  terminalunkid: Id;
  outletunkid: Id;
  vendor_invoice_no: string;
  remark: string;
  notificationtypeunkid: string;
  status?: string;
  isvoid?: Flag;
  /** The vendor that it was opened with. */
  oldcontract?: Id;
  is_received_from_po: Flag;
  purchaseorderunkid?: Id;
  po_no?: string;
  mark_po_complete: boolean;
  /** The order's lines that were open before this receipt. */
  notReceivedCount?: number;
}

/** A goods receipt or return as it travels. */
export interface PurchaseFolio {
  order: FolioFields &
    Pick<PricedHeader, 'updated' | 'modified_datetime'> & {
      customer: { contractunkid: Id; name: string; updated?: Flag };
      name: string;
      discounts: FolioDiscount[];
      adjustment: FolioAdjustment;
      extracharge: FolioLine[];
    };
  items: FolioLine[];
  payments: Posting[];
}

/** The same in the shape that the screens work on. */
export interface PricedFolio extends PricedDocument<ReceiptLine> {
  order_detail: PricedHeader & FolioFields;
  payments: Posting[];
}

export interface GrnListRow {
  foliounkid: Id;
  orderno: string;
  /** The vendor. */
  name: string;
  vendor_invoice_no: string;
  purchaseorder_time: string;
  Total: Numeric;
  grn_status: string;
  isvoid: Flag;
}

export function createDefaultGRN({ origin, now }: Author, order_type: 'GRN' | 'GR' = 'GRN'): PricedFolio {
  return {
    order_detail: {
      orderno: 'New',
      order_type,
      ...(order_type === 'GR' && { foliotypeunkid: Number(InventoryFolioType.goodsReturn) }),
      order_datetime: now,
      order_date: '',
      modified_datetime: '',
      terminalunkid: origin.terminalunkid,
      outletunkid: origin.outletunkid,
      vendor: '',
      vendor_name: 'Select Vendor',
      vendor_invoice_no: '',
      remark: '',
      notificationtypeunkid: '',
      updated: 0,
      discount: noDiscount(),
      adjustment: noAdjustment(),
      is_received_from_po: 0,
      mark_po_complete: false,
    },
    item_detail: [],
    charge_detail: [],
    payments: [],
  };
}

function discountOf(entry?: FolioDiscount): Discount {
  if (!entry) return noDiscount();
  const { type, value, amount, ...rest } = entry;
  return { ...rest, discounttype: type, discountValue: value, discountAmount: amount };
}

function adjustmentOf(entry?: FolioAdjustment): Adjustment {
  if (!entry) return noAdjustment();
  const { type, amount, ...rest } = entry;
  return { ...rest, adjustmenttype: type, adjustmentAmount: amount };
}

/** A return's item lines arrive negative, and are shown, edited and sent without that sign. */
function lineOf(line: FolioLine, isSigned = false): ReceiptLine {
  const { quantity, finalAmount, discounts, adjustment, taxes, reasonunkid, oldtaxes, ...rest } = line;
  const unsigned = (value: Numeric) => (isSigned && numberOf(quantity) < 0 ? 0 - numberOf(value) : value);
  return {
    ...rest,
    qty: unsigned(quantity),
    rate: line.baseamount,
    price: unsigned(line.amount),
    totalWithTax: unsigned(line.totalWithTax),
    amount: unsigned(finalAmount),
    discount: discountOf(discounts?.[0]),
    adjustment: adjustmentOf(adjustment),
    taxlist: (taxes ?? []).filter((tax) => !isOn(tax.void)),
    voidreasonid: reasonunkid,
  };
}

export function toPriced({ order, items, payments }: PurchaseFolio, isReturn = false): PricedFolio {
  const { customer, name, discounts, adjustment, extracharge, ...header } = order;
  return {
    order_detail: {
      ...header,
      remark: header.remark ?? '',
      vendor: customer.contractunkid,
      vendor_name: customer.name,
      oldcontract: customer.contractunkid,
      discount: discountOf(discounts?.[0]),
      adjustment: adjustmentOf(adjustment),
    },
    item_detail: (items ?? []).map((line) => lineOf(line, isReturn)),
    charge_detail: (extracharge ?? []).map((line) => lineOf(line)),
    payments: payments ?? [],
  };
}

/** What was stored goes back as changed. */
const marked = <Part extends { foliodetailunkid?: Id }>(part: Part) => ({
  ...part,
  updated: part.foliodetailunkid ? (1 as const) : (0 as const),
});

function discountEntry(discount: Discount, tran_datetime: string): FolioDiscount {
  const { discounttype: type, discountValue: value, discountAmount: amount, ...rest } = discount;
  return marked({ tran_datetime, ...rest, type, value, amount });
}

function adjustmentEntry(adjustment: Adjustment, tran_datetime: string): FolioAdjustment {
  const { adjustmenttype: type, adjustmentAmount: amount, ...rest } = adjustment;
  return marked({ tran_datetime, ...rest, type, amount });
}

function folioLine(line: ReceiptLine, { origin, now }: Author): FolioLine {
  const { qty, rate, discount, adjustment, taxlist, oldtaxlist = [], voidreasonid, ...rest } = line;
  const storedId = ({ taxunkid }: LineTax) =>
    line.isNew ? undefined : oldtaxlist.find((old) => sameId(old.taxunkid, taxunkid))?.foliodetailunkid;
  return {
    crdb: '1',
    linkmasterunkid: line.masterunkid,
    is_received_from_po: '0',
    ...rest,
    quantity: qty,
    baseamount: rate,
    price: rate,
    amount: line.price,
    finalAmount: line.amount,
    discounts: [discountEntry(discount, now)],
    adjustment: adjustmentEntry(adjustment, now),
    taxes: taxlist.map((tax) => marked({ ...tax, foliodetailunkid: tax.foliodetailunkid ?? storedId(tax) })),
    ...(isOn(line.taxgroupchanged) && { oldtaxes: oldtaxlist.map((tax) => tax.foliodetailunkid).join() }),
    reasonunkid: voidreasonid,
    modifyby: numberOf(line.updated) ? origin.userunkid : null,
  };
}

/** The record to send; the folio stays as it is. Refuses a live line whose unit has no known factor. */
export function toFolio(folio: PricedFolio, catalog: ItemCatalog, digits: number, by: Author): PurchaseFolio {
  const {
    vendor,
    vendor_name: name,
    discount,
    adjustment,
    purchaseorderunkid,
    ...header
  } = folio.order_detail;
  const { order_datetime: tran_datetime } = header;
  const { orderDiscount, FinalTotal: amount } = calculateInvOrderTotal(folio, digits).orderTotal;
  const isLinked =
    header.order_type !== 'GR' && folio.item_detail.some((line) => isOn(line.is_received_from_po));
  const items = folio.item_detail.map((line) => {
    const unit = catalog.unit(line.linkmappingunkid, line.unitunkid);
    if (!unit && isLive(line)) throw lacksUnit(line);
    const { c_factor, wastage, base_unitunkid } = unit ?? line;
    const own = {
      tran_datetime,
      c_factor,
      wastage,
      base_unitunkid,
      taxgroupunkid: line.taxgroupunkid || null,
    };
    return { remark: '', ...folioLine(line, by), ...own };
  });
  const payments = [1, 0].map((crdb, at) => {
    const stored = folio.payments.at(at);
    const changed = stored?.foliodetailunkid && { baseamount: amount, modified_datetime: by.now };
    return marked({ crdb, ...stored, ...changed, amount, tran_datetime, linkmappingunkid: vendor });
  });
  return {
    order: {
      ...header,
      ...(isLinked ? { purchaseorderunkid } : { is_received_from_po: 0 }),
      order_date: header.order_date && tran_datetime.slice(0, 10),
      updated: 1,
      modified_datetime: by.now,
      name,
      customer: { contractunkid: vendor, name, updated: sameId(vendor, header.oldcontract) ? 0 : 1 },
      discounts: [discountEntry({ ...discount, discountAmount: orderDiscount }, by.now)],
      adjustment: adjustmentEntry(adjustment, by.now),
      extracharge: folio.charge_detail.map((line) => folioLine(line, by)),
    },
    items,
    payments,
  };
}
