import type {
  Adjustment,
  Discount,
  Origin,
  PurchaseOrderLine,
  PurchaseOrderRecord,
  StockVoucher,
  VendorOrder,
  VoucherHeader,
  VoucherLine,
} from './records.ts';

/** Who writes a new document, and the working date and time at which. */
export interface Author {
  origin: Origin;
  now: string;
}

export const noDiscount = (): Discount => ({
  discounttype: '0',
  discountValue: 0,
  discountAmount: 0,
  updated: 0,
});

export const noAdjustment = (): Adjustment => ({ adjustmentAmount: 0, adjustmenttype: '1', updated: 0 });

export function createDefaultPo({ origin, now }: Author): PurchaseOrderRecord {
  return {
    order_detail: {
      purchaseorderunkid: '',
      status: '',
      comment: '',
      orderno: 'New',
      vendor: '0',
      vendor_name: 'Select Vendor',
      updated: 0,
      ...origin,
      adjustment: { ...noAdjustment(), modified_datetime: '' },
      discount: { ...noDiscount(), modified_datetime: '' },
      purchaseorder_datetime: now,
      modified_datetime: '',
    },
    item_detail: [],
    charge_detail: [],
  };
}

/** One of the item or charge, not computed yet. */
export function newPurchaseLine(
  fields: Pick<PurchaseOrderLine, 'name' | 'linkmappingunkid' | 'rate' | 'taxgroupunkid'> &
    Partial<PurchaseOrderLine>,
  now: string,
): PurchaseOrderLine {
  return {
    masterunkid: '-1',
    qty: 1,
    unitunkid: '',
    lastpurchaserate: 0,
    price: 0,
    baseamount: 0,
    discount: noDiscount(),
    taxlist: [],
    totalWithTax: 0,
    adjustment: noAdjustment(),
    amount: 0,
    tran_datetime: now,
    updated: 0,
    isvoid: 0,
    ...fields,
  };
}

/** A copy of a stored order that saves as a new one. */
export function duplicateOf(stored: PurchaseOrderRecord, orderno: string, by: Author): PurchaseOrderRecord {
  const order = structuredClone(stored);
  const header = Object.assign(order.order_detail, by.origin, {
    purchaseorderunkid: '',
    status: '',
    orderno,
    purchaseorder_datetime: by.now,
    updated: 0,
  });
  const lines = [...order.item_detail, ...order.charge_detail];
  const parts = lines.flatMap((line) => [line, line.discount, line.adjustment, ...line.taxlist]);
  for (const part of [header.discount, header.adjustment, ...parts]) {
    delete part.purchaseorderunkid;
    delete part.purchaseordertranunkid;
    Object.assign(part, { updated: 0 });
  }
  for (const line of lines) {
    line.tran_datetime = by.now;
    delete line.parentunkid;
    delete line.receive_history;
    delete line.received_qty;
  }
  return order;
}

/** One order for each vendor of the lines, by rising vendor id. */
export function ordersByVendor(
  lines: (PurchaseOrderLine & { vendor: string; vendorname: string })[],
  { origin: { terminalunkid, outletunkid }, now }: Author,
): VendorOrder[] {
  const names = new Map(lines.map((line) => [String(line.vendor), line.vendorname]));
  return [...names]
    .sort(([a], [b]) => Number(a) - Number(b))
    .map(([vendor, vendorname]) => ({
      order_detail: {
        adjustment: noAdjustment(),
        discount: noDiscount(),
        purchaseorder_datetime: now,
        vendor,
        vendorname,
        orderno: 'New',
        terminalunkid,
        outletunkid,
      },
      item_detail: lines.filter((line) => String(line.vendor) === vendor),
      charge_detail: [],
    }));
}

const voucher =
  (own: (day: string) => Partial<VoucherHeader> & Pick<VoucherHeader, 'foliotypeunkid'>) =>
  <Line extends VoucherLine>({ origin, now }: Author): StockVoucher<Line> => ({
    voucher_detail: {
      voucherunkid: '',
      ...origin,
      status: 'CREATED',
      isvoid: '0',
      voucher_no: 'New',
      modifiyby_userunkid: '',
      remark: '',
      to_outletunkid: '',
      filterdate: now.slice(0, 10),
      voucher_time: now.slice(11),
      ...own(now.slice(0, 10)),
    },
    item_detail: [],
  });

export const createDefaultStockAdjustment = voucher((voucher_date) => ({
  foliotypeunkid: '6',
  voucher_date,
  transactionID: 'ADJ',
  transactionType: 'Adjustment',
}));

export const createDefaultPhysicalStock = voucher((processing_date) => ({
  foliotypeunkid: '5',
  voiduserunkid: '',
  voiddatetime: '',
  modified_datetime: '',
  stockID: '1',
  stockValue: 'Opening Stock',
  processing_date,
}));

export const createDefaultManufacture = voucher(() => ({
  foliotypeunkid: '7',
  isvoid: 0,
  filterdate: '',
  voucher_time: '',
}));

export const createDefaultStockT = voucher((voucher_date) => ({
  foliotypeunkid: 9,
  status: 'PENDING',
  isvoid: 0,
  voucher_date,
  voiduserunkid: '',
  voiddatetime: '',
  voidreasonunkid: '',
  to_outletname: '',
  is_lock: '',
  received_from_outletname: '',
  updated: 0,
  checked: '',
  outlet_name: '',
  is_issued_from_indent: 0,
}));
