import type { OrderRecord } from './order-record.ts';

type Part = Record<string, unknown>;

/** The fields that the record types promise as numbers, on whichever part they stand. */
const NUMBERS = new Set(
  `void updated hash_code isexempt hold holdcourse addFlag addcourse add isnew pax quantity oldquantity
  difference devideBy price baseprice apply_rate totalprice totalmodprice prediscountprice discountvalue
  productPrice value rate total isvoid isNewOrder generateReceiptNo contactupdated ordertypechanged
  sync_attempt receipt_print_counter guestcheck_print_counter expected_delivery_time`.split(/\s+/),
);
const TEXTS = new Set(['taxTotal', 'manageordno', 'display_order_no', 'receiptno', 'modifiedBy', 'reason']);

/**
 * Gives an order from the back office or a guest's device the types that the record promises, in place:
 * numbers as numbers, ids as text, and an empty list for each missing one.
 */
export function readOrder<T extends Partial<OrderRecord>>(received: T): T & OrderRecord {
  const order = received as Part;
  if (received.guestdata) convert(order['guestdata'] as Part, 'type');
  for (const line of listOf(order, 'orderdata')) {
    for (const sold of [line, ...listOf(line, 'modifier')]) {
      listOf(sold, 'tax');
      listOf(sold, 'discount', 'discountamount');
    }
  }
  for (const charge of listOf(order, 'extrachargedata')) listOf(charge, 'tax');
  for (const payment of listOf(order, 'paymentdata', 'amount')) {
    for (const surcharge of listOf(payment, 'extracharge')) listOf(surcharge, 'tax');
    // A back office may send back just what it was sent, and then the payment, or its void, would be new for ever.
    if (!payment['foliodetailunkid']) continue;
    if (payment['add'] === 0) payment['add'] = 1;
    delete payment['currentvoidpayment'];
  }
  listOf(order, 'tipdata', 'amount');
  listOf(order, 'discountdata');
  for (const line of listOf(order, 'roundoff')) line['amount'] = String(line['amount']);
  return received as T & OrderRecord;
}

/** The owner's list, made when missing, with its parts converted. */
function listOf(owner: Part, name: string, ownNumber?: string): Part[] {
  if (!Array.isArray(owner[name])) owner[name] = [];
  const parts = owner[name] as Part[];
  for (const part of parts) convert(part, ownNumber);
  return parts;
}

function convert(part: Part, ownNumber?: string): void {
  for (const [field, value] of Object.entries(part)) {
    if (typeof value === 'number') {
      if (field.endsWith('unkid') || TEXTS.has(field)) part[field] = String(value);
    } else if (typeof value === 'string' && value !== '' && (NUMBERS.has(field) || field === ownNumber)) {
      const number = Number(value);
      // A change code too long for a number must go back as it came.
      if (Math.abs(number) <= Number.MAX_SAFE_INTEGER) part[field] = number;
    }
  }
}
