import { isOn, num } from '../engine/amounts.ts';
import { markTold } from '../engine/kitchen.ts';
import { isSettled } from '../engine/is-settled.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { isTakenHere } from '../engine/payment-facts.ts';

/** What a second tap on Save, or the save itself, may change without making it another order. */
const PASSING_FIELDS = new Set([
  'updated_at',
  'modified_datetime',
  'menuitemstockisactive',
  'description',
  'draft',
  'pushed',
]);
const BAR_CODE_LENGTH = 4;

/** With other payments it is another bill, of which no receipt has been printed yet. */
export const isPaidAnew = ({ paymentdata }: OrderRecord): boolean =>
  paymentdata.some((payment) => isTakenHere(payment) || num(payment.updated) !== 0);

/** Only the back office's copy of the order has the number that its tickets or its receipt need. */
export const awaitsNumber = ({ guestdata }: OrderRecord): boolean =>
  !guestdata.display_order_no || (isOn(guestdata.generateReceiptNo) && !guestdata.receiptno);

/** Whatever has settled it, a paid order gets its receipt number. Of a no-charge order the user decides. */
export function numberIfPaid(order: OrderRecord, digits: number): void {
  const { receiptno, ordertype } = order.guestdata;
  if (!receiptno && ordertype !== 'NOCHARGE' && isSettled(order, digits))
    order.guestdata.generateReceiptNo = 1;
}

export function contentOf(order: OrderRecord): string {
  return JSON.stringify(order, (key, value: unknown) => (PASSING_FIELDS.has(key) ? undefined : value));
}

/** A copy in which nothing is new any more: the kitchen has seen the lines, the drawer the payments. */
export function markedAsSaved(order: OrderRecord): OrderRecord {
  const saved = structuredClone(order);
  saved.guestdata.isNewOrder = 0;
  for (const line of saved.orderdata) {
    Object.assign(line, { addFlag: 1, oldquantity: line.quantity });
    markTold(line);
    // The next void is another one, with a kind and a reason of its own.
    delete line.wasVoided;
    for (const modifier of line.modifier) {
      modifier.short_name ??= '';
      delete modifier.printed;
      Object.assign(modifier, { addFlag: 1, oldquantity: modifier.quantity });
    }
    for (const discount of [line, ...line.modifier].flatMap((part) => part.discount)) discount.isNew = 0;
  }
  for (const discount of saved.discountdata) discount.isNew = 0;
  for (const charge of saved.extrachargedata) charge.isnew = 0;
  for (const payment of saved.paymentdata.filter(isTakenHere)) payment.add = 1;
  return saved;
}

export interface BarOrder {
  waitercode: string;
  tablecode: string;
  /** One code for each unit to pour, joined by ",". */
  Itemcode: string;
}

/** What was added since the last save, for the bar controller; undefined when that is nothing. */
export function barOrderOf({ guestdata, orderdata }: OrderRecord): BarOrder | undefined {
  const codes = orderdata
    .filter(isLive)
    .flatMap((line) => [
      ...repeated(line.bccode, line.quantity - num(line.oldquantity)),
      ...line.modifier
        .filter(isLive)
        .flatMap(({ bccode, quantity, oldquantity }) =>
          repeated(bccode, quantity * line.quantity - num(line.oldquantity) * num(oldquantity)),
        ),
    ]);
  if (!codes.length) return undefined;
  const dineIn = guestdata.ordertype === 'DINEIN';
  return {
    waitercode: dineIn ? tail(guestdata.waiterunkid) : guestdata.userunkid,
    tablecode: dineIn ? tail(guestdata.tableunkid) : '0',
    Itemcode: codes.join(),
  };
}

function repeated(code: string | null | undefined, count: number): string[] {
  return code && count > 0 ? Array<string>(Math.ceil(count)).fill(code) : [];
}

const tail = (id: string | null) => String(id ?? '').slice(-BAR_CODE_LENGTH);
