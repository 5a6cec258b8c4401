// The commands of a fiscal printer. Their fields stand in the order in which the device reads them.
import { parseJson } from '../../core/records/values.ts';
import { isOn, num, round4, tidy } from '../../order/engine/amounts.ts';
import { findOrderTotal } from '../../order/engine/find-order-total.ts';
import { divisorOf, isLive } from '../../order/engine/line-facts.ts';
import type {
  Amount,
  OrderItemLine,
  OrderRecord,
  PaymentLine,
  SoldLine,
  StoredTotals,
  TaxLine,
} from '../../order/engine/order-record.ts';

export const FiscalCommandId = {
  nonFiscalVoucher: 9,
  reprintNonFiscal: 10,
  sale: 14,
  reprintFiscal: 15,
  void: 16,
  cashIn: 103,
  cashOut: 104,
} as const;

export interface FiscalCommand {
  CommandId: number;
  [field: string]: unknown;
}

export interface VoucherContext {
  userName: string;
  /** The working date with the time of day, YYYY-MM-DD HH:MM:SS. */
  now: string;
  /** In place of their signs. */
  namesCurrencies: boolean;
}

const TAX_SLOTS = [1, 2, 3, 4];

const sum = <T>(parts: readonly T[], amountOf: (part: T) => Amount) =>
  round4(parts.reduce((total, part) => total + num(amountOf(part)), 0));

/** Leaves the order as it is. */
const fiscalTotals = (order: OrderRecord): StoredTotals => findOrderTotal(order);

/** The sale, or for a void request the void of the order as it was sold; undefined for the void of what the device has never seen. */
export function fiscalVoucher(order: OrderRecord, context: VoucherContext): FiscalCommand | undefined {
  const { guestdata: header, isVoidRequest } = order;
  const ControlCode = isVoidRequest ? controlCodeOf(header.FISCAL) : undefined;
  if (isVoidRequest && ControlCode === undefined) return undefined;

  const payments = order.paymentdata.filter(isLive);
  const surcharges = payments.flatMap((payment) => payment.extracharge.filter(isLive));
  const discounts = order.discountdata.filter(isLive);
  const allInPercent = discounts.every((discount) => isOn(discount.discount_type));
  return {
    UserName: context.userName,
    ProductName: 'Veltra',
    GuestName: header.fname ?? '',
    Address: header.address ?? '',
    PhoneNo: header.mobile ?? '',
    EmailId: header.email ?? '',
    CitizenNo: `${header.ref_no ?? ''}:${header.gstin_number ?? ''}`,
    Remark: header.remarks ?? '',
    Roundoff: order.roundoff.at(0)?.amount ?? '0.0000',
    GratuityAmount: sum(order.tipdata.filter(isLive), (tip) => tip.amount),
    VoucherDiscountPer: allInPercent ? sum(discounts, (discount) => discount.value) : 0,
    VoucherDiscountAmt: sum(discounts, (discount) => discount.discountamount),
    VoucherNo: header.receiptno,
    SurchargeAmount: sum([...order.extrachargedata.filter(isLive), ...surcharges], (charge) => charge.total),
    TotalAmount: fiscalTotals(order).finalTotal,
    FiscalDocumentNo: '',
    DataRows: { Row: itemRows(order) },
    PayRows: { Row: payments.map((payment) => paymentRow(payment, context)) },
    VoucherDate: `${context.now.replace(/\D/g, '')}000`,
    Custom2: header.gstin_number ?? '',
    Custom1: header.receiptno,
    CommandId: isVoidRequest ? FiscalCommandId.void : FiscalCommandId.sale,
    ControlCode,
  };
}

export function nonFiscalVoucher(order: OrderRecord): FiscalCommand {
  return {
    CommandId: FiscalCommandId.nonFiscalVoucher,
    VoucherNo: order.guestdata.receiptno,
    SurchargeAmount: 0,
    TotalAmount: fiscalTotals(order).finalTotal,
    FiscalDocumentNo: '',
    Custom2: order.guestdata.gstin_number ?? '',
    DataRows: { Row: itemRows(order) },
  };
}

/** The stored reply's `Message` is itself a list of "name":value pairs. Throws when the reply is no JSON. */
function controlCodeOf(storedReply: unknown): unknown {
  const text = typeof storedReply === 'string' && storedReply;
  const { Message = '' } = JSON.parse(text || '{}') as { Message?: string };
  const value = /"ControlCode"\s*:\s*("(?:[^"\\]|\\.)*"|\d+)/.exec(Message ?? '')?.[1];
  return parseJson(value);
}

function itemRows({ orderdata }: OrderRecord): object[] {
  return orderdata.filter(isLive).flatMap((line) => [itemRow(line), ...modifierRows(line)]);
}

function itemRow(line: OrderItemLine): object {
  return {
    Price: fullPrice(line, line.baseprice, line.quantity),
    ...discountFields(line),
    ...taxFields(line.tax),
    Type: '',
    ...productFields(line),
    Quantity: line.quantity / divisorOf(line),
    UnitName: line.description,
  };
}

function modifierRows(line: OrderItemLine): object[] {
  return line.modifier.filter(isLive).map((modifier) => {
    const Quantity = tidy(modifier.quantity * (line.quantity / divisorOf(line)));
    return {
      ...discountFields(modifier),
      ...taxFields(modifier.tax),
      Quantity,
      Type: 'S',
      Price: fullPrice(modifier, modifier.price, Quantity),
      ...productFields(modifier),
      UnitName: line.description,
    };
  });
}

const productFields = (part: SoldLine) => ({
  ItemCode: part.SKU ?? '',
  HsnCode: part.hsncode ?? '',
  Description: part.product_name,
});

function discountFields(part: SoldLine) {
  const discounts = part.discount.filter(isLive);
  const allInPercent = discounts.every((discount) => isOn(discount.discounttype));
  return {
    DiscountPer: allInPercent ? sum(discounts, (discount) => discount.discountvalue) : 0,
    DiscountAmt: sum(discounts, (discount) => discount.discountamount),
  };
}

/** The device takes the discount off itself, so a price that a promotion has lowered is raised again. */
function fullPrice(part: SoldLine, price: number, quantity: number): number {
  const lowered = part.discount.some((discount) => isLive(discount) && isOn(discount.ispromodiscount));
  return lowered ? tidy(price + discountFields(part).DiscountAmt / quantity) : price;
}

function taxFields(taxes: readonly TaxLine[]): object {
  const slot = (n: number, name: unknown, rate: number | undefined, amount: number) => ({
    [`Tax${n}Name`]: name,
    [`Tax${n}`]: rate,
    [`Tax${n}Amount`]: amount,
  });
  const filled = taxes.map((tax, index) => {
    const rate = num(tax.tax_type) ? undefined : num(tax.tax_rate);
    return isOn(tax.isexempt) ? {} : slot(index + 1, tax.tax_name, rate, num(tax.taxTotal));
  });
  const empty = TAX_SLOTS.slice(taxes.length).map((n) => slot(n, '', 0, 0));
  return Object.assign({}, ...filled, ...empty.reverse()) as object;
}

function paymentRow(payment: PaymentLine, { namesCurrencies }: VoucherContext): object {
  const slots = (suffix: string, value: unknown) =>
    Object.fromEntries(TAX_SLOTS.map((n) => [`Tax${n}${suffix}`, value]));
  return {
    ...{ Type: '', ItemCode: '', HsnCode: '', Description: '', Price: '', Quantity: '', UnitName: '' },
    ...slots('', 0),
    ...slots('Amount', 0),
    ...slots('Name', ''),
    DiscountPer: 0,
    DiscountAmt: 0,
    PaymentType: payment.shortcode || payment.paymenttype,
    PaymentName: payment.paymentmethod,
    Amount: num(payment.amount),
    CurrencyName: namesCurrencies ? payment.currencyname : payment.sign,
    CurrencyAmount: payment.exchangeamount,
    Exchangerate: payment.exchangerate2,
  };
}
