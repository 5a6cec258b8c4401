import type { Currency } from '../../../core/records/master-data.ts';
import { type Numeric, parseJson } from '../../../core/records/values.ts';
import { isOn, num, round4, roundTo, toDecimals } from '../../engine/amounts.ts';
import { divisorOf, isLive, isVoided } from '../../engine/line-facts.ts';
import type {
  OrderItemLine,
  OrderRecord,
  OrderTotals,
  PaymentLine,
  SoldLine,
} from '../../engine/order-record.ts';
import { idOf } from '../../engine/settlement/account-trail.ts';
import type { TaxSlot, TaxSums } from './posting-taxes.ts';

/** The outside hotel systems, by their `pms_code`. */
export const PmsCode = { Guestline: 1, Viewpoint: 2 } as const;

/** 1 charges, -1 takes the charge back. */
export type Sign = 1 | -1;

/** The `jsondata` of a posting payment type. */
export interface PostingConfig {
  authcode?: string;
  currency?: string;
  pms_code?: Numeric;
  Parameters_values?: Record<string, unknown>;
}

export interface PmsCommonRequest {
  operation: string;
  operationtype: string;
  pms_code: Numeric;
  auth: { name: string; value: unknown }[];
  data: object;
  outletunkid?: string;
  order?: OrderRecord;
  paymentdata?: OrderRecord['paymentdata'];
}

/** With an outside hotel system, the fields carry that system's folio data instead. */
export type RoomInfo = Record<
  'masterfolio' | 'room' | 'guestname' | 'arrival' | 'departure' | 'roomType' | 'ratetype' | 'resno',
  string
>;

/** An order whose lines carry the hotel system's category codes. */
export type MappedOrder = OrderRecord & { TotalTax: TaxSums; nontaxItem: never[] };

export const postingConfigOf = (type: { jsondata?: string | null }): PostingConfig =>
  parseJson(type.jsondata) ?? {};

export function authOf(parameters: Record<string, unknown> = {}): PmsCommonRequest['auth'] {
  return Object.entries(parameters).map(([name, value]) => ({ name, value }));
}

/** An order that was taken at a table has none. */
export function roomInfoOf(roominfo: string | null): RoomInfo {
  const fields = (roominfo ?? '').split('|');
  const [masterfolio, room = '', guestname = '', arrival = '', departure = '', ...rest] = fields;
  const [roomType = '', ratetype = '', resno = ''] = rest;
  return { masterfolio, room, guestname, arrival, departure, roomType, ratetype, resno };
}

/** What the void of a charge names of it. */
export interface ChargedRoom extends RoomInfo {
  /** The hotel's own id of the charge. */
  chargeid: string;
  folio: string;
}

const ROOM_FIELDS = 6;

/**
 * As the payment names it, since the order may have been taken for another room. Once charged, the order's first field
 * holds the request's id and, where the payment says nothing, its third may hold room and folio.
 */
export function chargedRoomOf(roominfo: string | null, payment: PaymentLine): ChargedRoom {
  const info = roomInfoOf(roominfo);
  const chargeid = idOf(info.masterfolio);
  const fields = payment.description.split('|');
  // The back office may have put a field of its own before them.
  const end = fields.indexOf(payment.paymentmethod, ROOM_FIELDS);
  if (end >= 0) {
    const [room, folio, roomType, ratetype, resno, guestname] = fields.slice(end - ROOM_FIELDS, end);
    return { ...info, room, masterfolio: folio, roomType, ratetype, resno, guestname, chargeid, folio };
  }
  if (!info.guestname.includes('/')) return { ...info, chargeid, folio: info.ratetype };
  const [roomType, ratetype] = info.guestname.split('/');
  return { ...info, roomType, ratetype, chargeid, folio: roomType };
}

/** The amounts of a room charge in the hotel's currency. */
export function chargeAmounts(paid: Numeric, slots: TaxSlot[], currency: Currency) {
  const digits = num(currency.digitsafterdecimal);
  const convert = (value: Numeric) =>
    roundTo(num(currency.exchangerate1) * (num(value) / num(currency.exchangerate2)), digits);
  const converted = (value: string) => value && toDecimals(convert(value), digits);
  const tax = slots.map((slot) =>
    Object.fromEntries(Object.entries(slot).map(([name, v]) => [name, converted(v)])),
  );
  const taxes = tax.flatMap((slot) => Object.entries(slot)).filter(([name]) => !name.includes('taxable'));
  const amount = convert(paid);
  const gross = taxes.reduce((rest, [, value]) => rest - num(value), amount);
  return { amount, tax, gross_amount: roundTo(gross, digits, amount) };
}

export interface ItemisedStyle {
  pmsCode: number;
  sign: Sign;
  /** Of the base currency. */
  digits: number;
  /** What was charged of it, if others have added to the order since. */
  share?: number;
}

/** The amounts of a charge for an outside system, line by line. Guestline wants texts where Viewpoint wants numbers. */
export function itemisedAmounts(order: MappedOrder, totals: OrderTotals, style: ItemisedStyle) {
  const { pmsCode, sign } = style;
  const money = moneyText(style);
  const discount = totals.totalDiscount + totals.totalItemDiscount;
  return {
    grossamount: money(totals.basepriceTotal),
    totaldiscount: pmsCode === PmsCode.Guestline ? money(-sign * discount) : discount,
    totaltax: money(totals.taxTotal),
    totaladjustment: money(totals.roundoffTotal),
    tipamount: money(totals.totalTip),
    chargeamount: money(totals.totalExtracharge),
    totalamount: pmsCode === PmsCode.Guestline ? money(totals.finalTotal) : totals.finalTotal,
    totaltaxdetail: Object.values(order.TotalTax).map(({ tax_name, tax_per, tax }) => ({
      taxname: tax_name,
      taxper: tax_per,
      taxamount: money(sign * tax),
    })),
    itemdetail: order.orderdata
      .filter(isLive)
      .flatMap((line) => billedParts(line, (modifier) => !isVoided(modifier)))
      .map((billed) => itemRecord(billed, style)),
  };
}

const moneyText =
  ({ digits, share = 1 }: ItemisedStyle) =>
  (value: number) =>
    toDecimals(value * share, digits);

/** An item or a modifier, with this order's share of its amounts. */
interface BilledPart {
  part: SoldLine;
  isModifier: boolean;
  base: number;
  total: number;
}

/** The modifiers, then the item. A split divides only the item, so its divisor holds for all of them. */
function billedParts(line: OrderItemLine, counts: (modifier: SoldLine) => boolean): BilledPart[] {
  const billed = (part: SoldLine, base: number, total: number) => ({
    part,
    isModifier: part !== line,
    base: base / divisorOf(line),
    total: total / divisorOf(line),
  });
  return [
    ...line.modifier
      .filter(counts)
      .map((part) => billed(part, part.quantity * line.quantity * part.price, part.totalmodprice)),
    billed(line, line.quantity * line.baseprice, line.totalprice),
  ];
}

function itemRecord({ part, isModifier, base, total }: BilledPart, style: ItemisedStyle) {
  const signed = (value: number) => moneyText(style)(style.sign * value);
  const fixedTaxes = part.tax.filter((tax) => !isOn(tax.can_exempt));
  return {
    category: part.category_name,
    categorycode: part.cat_code,
    itemname: part.alternate_name,
    itemcode: part.SKU ?? '',
    unitname: '',
    unitcode: '',
    ismodifier: String(isModifier),
    qty: 1,
    rate: style.pmsCode === PmsCode.Guestline ? signed(base) : base,
    grossamount: signed(base),
    discountamount: signed(
      part.discount.filter(isLive).reduce((sum, given) => sum - num(given.discountamount), 0),
    ),
    taxamount: signed(fixedTaxes.reduce((sum, tax) => sum + num(tax.taxTotal), 0)),
    adjustment: '0',
    totalamount: signed(total),
    taxdetail: (isModifier ? fixedTaxes : part.tax).map((tax) => ({
      taxname: tax.tax_name,
      taxcode: part.cat_code,
      taxper: tax.tax_rate,
      taxamount: signed(num(tax.taxTotal)),
    })),
  };
}

/** That `share` of the amounts, for a charge to a hotel account. The lines carry the hotel's category codes already. */
export function accountChargeAmounts(
  lines: readonly OrderItemLine[],
  totals: OrderTotals,
  digits: number,
  share = 1,
) {
  const exact = (value: number) => round4(value * share);
  const money = (value: number) => toDecimals(value * share, digits);
  const detail = ({ part, isModifier, base, total }: BilledPart) => ({
    category: part.category_name,
    categorycode: part.cat_code,
    itemname: part.alternate_name,
    ismodifier: String(isModifier),
    qty: 1,
    rate: exact(base),
    discountamount: money(
      part.discount.filter(isLive).reduce((sum, given) => sum + num(given.discountamount), 0),
    ),
    totalamount: money(total),
  });
  return {
    grossamount: money(totals.basepriceTotal),
    totaldiscount: exact(totals.totalDiscount + totals.totalItemDiscount),
    totaltax: money(totals.taxTotal),
    totaladjustment: money(totals.roundoffTotal),
    tipamount: money(totals.totalTip),
    chargeamount: money(totals.totalExtracharge),
    totalamount: exact(totals.finalTotal),
    itemdetail: lines
      .filter(isLive)
      .flatMap((line) => billedParts(line, isLive))
      .map(detail),
  };
}
