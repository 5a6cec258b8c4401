import { num, round4 } from '../../../order/engine/amounts.ts';
import { divisorOf, isLive } from '../../../order/engine/line-facts.ts';
import {
  type ItemDiscountLine,
  type ModifierLine,
  type OrderHeader,
  type OrderItemLine,
  type OrderRecord,
  type OrderTotals,
  type Voidable,
  VoidKind,
} from '../../../order/engine/order-record.ts';
import { type HubAmount, type HubCustomer, type HubItem, type HubOrder, momentOf } from '../hub-order.ts';

export interface FormFacts {
  /** Of a voided order: its lines count unless they had been voided one by one. */
  voided?: boolean;
  totalsOf(order: OrderRecord): OrderTotals;
  storeName?: string;
  paymentMethod?: string;
}

const VOID_WORDS: Record<number, string | undefined> = { 2: 'voided', 4: 'wastage', 5: 'rejected' };
const NO_VOUCHER = { is_merchant_discount: '', voucher_code: '', discount_category: '' };

const sumOf = (amounts: HubAmount[]) => round4(amounts.reduce((sum, { value }) => sum + num(value), 0));
const wentWithOrder = (part: Pick<Voidable, 'void'>) =>
  part.void !== VoidKind.voidItem && part.void !== VoidKind.wastageItem;

/** A copy to show: of an addition to a saved order, only the lines that the guest has added. */
export function shownPart<Order extends OrderRecord>(order: Order): Order {
  const copy = structuredClone(order);
  if (copy.guestdata.foliounkid && copy.neworderdata) copy.orderdata = copy.neworderdata;
  return copy;
}

function wholeOrder(record: OrderRecord): OrderRecord {
  const copy = structuredClone(record);
  if (copy.guestdata.foliounkid && copy.neworderdata) copy.orderdata.push(...copy.neworderdata);
  return copy;
}

/** An order record in the hub's form. */
export function hubFormOf(record: OrderRecord, facts: FormFacts): HubOrder {
  const { voided = false } = facts;
  const order = shownPart(record);
  const totals = facts.totalsOf(order);
  const header = order.guestdata;
  const counts = voided ? wentWithOrder : isLive;
  // A card that was declined, or that nobody has confirmed yet, is no payment.
  const payments = record.paymentdata.filter(
    (line) => counts(line) && line.void !== VoidKind.failOnlinePayment,
  );
  const due = voided ? payments.at(-1)?.baldue : facts.totalsOf(wholeOrder(record)).baldue;
  const time = momentOf(header.time);
  const details = {
    charges: [],
    delivery_type: 'Delivery',
    discounts: [],
    expected_delivery_time: '',
    gross_total: totals.finalTotal,
    net_total: totals.basepriceTotal,
    round_off: totals.roundoffTotal,
    next_states: [],
    order_remarks: header.remarks,
    ordered_time: time,
    payment_status: payments.length && round4(num(due)) <= 0 ? 'PAID' : 'PENDING',
    platform_ref_id: '',
    ref_id: header.guestunkid,
    source: voided ? 'app' : 'contactless',
    status: header.foliounkid ? 'Confirmed' : 'Placed',
    taxes: [],
    time,
    total_discount: round4(totals.totalDiscount + (voided ? 0 : totals.totalItemDiscount)),
    total_item_charge: 0,
    total_item_tax: totals.taxTotal,
    total_order_charge: totals.totalExtracharge,
    total_order_tax: 0,
    total_payment: totals.totalPaid,
    total_tax: totals.taxTotal,
    ...(voided && { isvoid: VOID_WORDS[header.isvoid] ?? '', total_tip: totals.totalTip }),
  };
  return {
    customer: customerOf(header, facts.paymentMethod ?? ''),
    order: { details, items: order.orderdata.filter(counts).map((line) => itemOf(line, voided)) },
    payments: payments.map(({ amount, paymenttype }) => ({
      amount,
      description: String(paymenttype ?? '').toUpperCase(),
    })),
    store: { ref_id: header.outletunkid, store_name: facts.storeName ?? '' },
  };
}

function customerOf(header: OrderHeader, paymentMethod: string): HubCustomer {
  return {
    address_instructions: '',
    address_line_1: header.address ?? '',
    address_line_2: '',
    city: '',
    country: '',
    customer_name: header.fname,
    email: header.email,
    latitude: '',
    longitude: '',
    phone: header.mobile,
    pincode: '',
    sub_locality: '',
    device_name: header.orderSource,
    table_name: header.table_name,
    order_type: header.type,
    room_no: header.room_no ?? '',
    paymentMethod,
  };
}

function itemOf(line: OrderItemLine, voided: boolean): HubItem {
  const shared = sharedMembers(line, voided);
  const options = line.modifier.map((modifier) => optionOf(modifier, voided));
  const item = { ...shared, description: line.remark, price: line.baseprice, net_amount: line.price };
  if (!voided) return { ...item, quantity: line.quantity, gross_amount: line.totalprice, options };
  const quantity = line.quantity / divisorOf(line);
  return {
    ...item,
    quantity,
    gross_amount: round4(line.baseprice * quantity + shared.total_tax),
    discounts: [shared, ...options].flatMap(({ discounts }) => discounts),
    options: options.map((option) => ({ ...option, discounts: [] })),
  };
}

function optionOf(modifier: ModifierLine, voided: boolean): HubItem {
  const isCharged = num(modifier.applyrateonsale) === 1;
  return {
    ...sharedMembers(modifier, voided),
    description: modifier.description ?? '',
    quantity: modifier.quantity,
    price: modifier.totalprice,
    net_amount: isCharged ? modifier.totalprice : 0,
    gross_amount: isCharged ? modifier.totalmodprice : 0,
    options: [],
  };
}

function sharedMembers(line: OrderItemLine | ModifierLine, voided: boolean) {
  const taxes = line.tax
    .filter(({ isexempt }) => !isexempt)
    .map((tax) => ({ title: tax.tax_name ?? '', value: tax.taxTotal }));
  const entryOf = (discount: ItemDiscountLine) => ({
    title: discount.discount_name ?? '',
    value: discount.discountamount,
    ...(voided && NO_VOUCHER),
  });
  const discounts = line.discount.filter(voided ? wentWithOrder : isLive).map(entryOf);
  return {
    ref_id: line.productunkid,
    title: line.product_name,
    baseprice: 'baseprice' in line ? line.baseprice : line.price,
    food_type: 'food_type' in line ? line.food_type : undefined,
    item_category: line.categoryunkid ?? '',
    charges: [],
    discounts,
    taxes,
    total_charge: 0,
    total_discount: sumOf(discounts),
    total_tax: sumOf(taxes),
  };
}
