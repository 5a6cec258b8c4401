import type { Currency } from '../../core/records/master-data.ts';
import { isOn, num, roundTo, tidy, toDecimals } from '../../order/engine/amounts.ts';
import type { OrderRecord, OrderTotals, PaymentLine } from '../../order/engine/order-record.ts';

export type MoneyFormat = Pick<Currency, 'sign' | 'signplacement' | 'digitsafterdecimal'>;

export interface CdsLine {
  itemName: string;
  price: number;
  formattedPrice: string;
  quantity: number;
  netAmount: number;
  formattedNetAmount: string;
  grossAmount: number;
  formattedGrossAmount: string;
  modifiers: CdsLine[];
}

/** The `data` of "order-detail". */
export type CdsOrder = ReturnType<typeof generateCDSObject>;

/** What the settlement dialog has shown of the change, in its own texts. */
export interface ChangeShown {
  show?: boolean | number | string;
  amount?: string;
  amountNonFormatted?: number;
  amountinbase?: string;
  moneytendered?: string;
  billamount?: string;
}

export function getFormattedAmount(amount: number, format: MoneyFormat): string {
  const digits = toDecimals(amount, Number(format.digitsafterdecimal));
  const placed = { '1': `${format.sign} ${digits}`, '2': `${digits} ${format.sign}` };
  return placed[String(format.signplacement) as '1'] ?? digits;
}

const isLive = (line: { void?: number | string }) => !Number(line.void);
const isShown = (line: { void?: number | string; printon_receipt?: number | string }) =>
  isLive(line) && isOn(line.printon_receipt);

export function generateCDSObject(order: OrderRecord, totals: OrderTotals, base: MoneyFormat) {
  const money = (amount: number) => getFormattedAmount(amount, base);
  const line = (itemName: string, price: number, quantity: number, net: number, gross: number): CdsLine => ({
    itemName,
    price,
    formattedPrice: money(price),
    quantity: roundTo(quantity, Number(base.digitsafterdecimal)),
    netAmount: tidy(net),
    formattedNetAmount: money(net),
    grossAmount: tidy(gross),
    formattedGrossAmount: money(gross),
    modifiers: [],
  });

  const items = order.orderdata.filter(isShown).map((item) => {
    const shares = num(item.devideBy) || 1;
    const quantity = num(item.quantity) / shares;
    const price = num(item.baseprice);
    const modifiers = (item.modifier ?? []).filter(isShown).map((modifier) => {
      const times = quantity * num(modifier.quantity);
      const gross = num(modifier.totalmodprice) / shares;
      return line(modifier.product_name, num(modifier.price), times, num(modifier.totalprice) * times, gross);
    });
    return {
      ...line(item.product_name, price, quantity, price * quantity, num(item.totalprice) / shares),
      modifiers,
    };
  });
  const charges = order.extrachargedata
    .filter(isLive)
    .map((charge) => line(charge.chargename, num(charge.rate), 0, 0, num(charge.total)));

  return {
    items,
    charges,
    order: {
      chargeTotal: totals.totalExtracharge,
      formattedChargeTotal: money(totals.totalExtracharge),
      taxTotal: totals.taxTotal,
      formattedTaxTotal: money(totals.taxTotal),
      discountTotal: totals.totalDiscount,
      formattedDiscountTotal: money(totals.totalDiscount),
      netTotal: totals.basepriceTotal,
      formattedNetTotal: money(totals.basepriceTotal),
      grossTotal: totals.finalTotal,
      formattedGrossTotal: money(totals.finalTotal),
    },
  };
}

interface Tendered {
  amount: number;
  format: MoneyFormat;
  /** Then the settlement dialog names only the last part. */
  isInParts?: boolean;
}

/** All that was paid. One payment in a foreign currency is shown in that. */
export function tenderedOf(
  payments: readonly PaymentLine[],
  currencies: Partial<Record<string, MoneyFormat>> | undefined,
  base: MoneyFormat,
): Tendered {
  const live = payments.filter(isLive);
  const foreign = live.length === 1 ? num(live[0].exchangeamount) : 0;
  if (foreign > 0) return { amount: foreign, format: currencies?.[live[0].currencyunkid ?? ''] ?? base };
  const amount = tidy(live.reduce((sum, payment) => sum + num(payment.amount), 0));
  return { amount, format: base, isInParts: live.length > 1 };
}

/** The `data` of "order-settled". */
export function settlementOf(
  grossTotal: number,
  base: MoneyFormat,
  tendered: Tendered,
  change: ChangeShown = {},
) {
  const shown = change.show === true || Number(change.show) === 1 ? change : {};
  const given = tendered.isInParts ? tidy(tendered.amount + num(shown.amountinbase)) : tendered.amount;
  const ofDialog = tendered.isInParts ? undefined : shown.moneytendered;
  return {
    changeDue: shown.amountNonFormatted ?? 0,
    formattedChangeDue: shown.amount ?? getFormattedAmount(0, tendered.format),
    grossTotal,
    formattedGrossTotal: shown.billamount ?? getFormattedAmount(grossTotal, base),
    moneyTendered: given,
    formattedMoneyTendered: ofDialog ?? getFormattedAmount(given, tendered.format),
  };
}
