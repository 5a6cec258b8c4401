import { num, round4, sameId, text4 } from '../../order/engine/amounts.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../../order/engine/order-record.ts';
import { isUnstored, isVoidedHere } from '../../order/engine/payment-facts.ts';
import { pick } from '../../order/engine/pick.ts';
import { kindOf } from '../../order/engine/settlement/tenders.ts';
import { isSamePart } from '../../order/engine/stored-ids.ts';

const VOID_FIELDS = [
  'updated',
  'void',
  'voidtime',
  'voiduserunkid',
  'reason',
  'voiddisplaydate',
  'voiddisplaytime',
  'currentvoidpayment',
] as const;

/**
 * `order`, as it goes to a back office where another terminal has corrected the same paid bill, too. Each has voided the
 * same cash, and taken it anew for a total without the other's change. So the void made here is one of what was taken
 * there, and less is left of it: by just what was given back here.
 */
export function correctedTwice(order: OrderRecord, stored: OrderRecord | undefined): OrderRecord {
  if (!stored) return order;
  const storedAs = (line: PaymentLine) => stored.paymentdata.find((theirs) => isSamePart(line, theirs));
  // Of cash that an earlier push has brought, there may be less by now.
  const own = order.paymentdata.map((line) => (isCash(line) && isLive(line) && storedAs(line)) || line);
  const anew = own.find((line) => isCash(line) && isLive(line) && isUnstored(line));
  if (!anew) return { ...order, paymentdata: own };

  const isAlike = (line: PaymentLine) => isCash(line) && sameId(line.currencyunkid, anew.currencyunkid);
  /** What of it was given back here, and is not on the bill any more. */
  const missing = (line: PaymentLine): number => {
    const theirs = storedAs(line);
    if (!theirs) return 0;
    if (isLive(theirs)) return num(line.amount) - num(theirs.amount);
    // An earlier push may have brought the void made here.
    return sameId(line.voiduserunkid, theirs.voiduserunkid) ? 0 : num(line.amount);
  };
  const back = own.filter((line) => isVoidedHere(line) && isAlike(line));
  const givenBack = round4(back.reduce((sum, line) => sum + missing(line), 0));
  if (givenBack <= 0) return { ...order, paymentdata: own };

  const theirs = stored.paymentdata.filter(
    (line) => isLive(line) && isAlike(line) && !own.some((other) => isSamePart(line, other)),
  );
  const amount = round4([anew, ...theirs].reduce((sum, line) => sum + num(line.amount), -givenBack));
  const voided = pick(back[0], VOID_FIELDS);
  const asVoided = (line: PaymentLine): PaymentLine => ({
    ...line,
    ...voided,
    extracharge: line.extracharge.map((surcharge) => ({ ...surcharge, ...voided })),
  });
  const left = {
    ...anew,
    amount,
    exchangeamount: text4((num(anew.exchangeamount) * amount) / num(anew.amount)),
    // What was tendered is another sum by now.
    description: anew.description.split('|').slice(0, 3).join('|'),
    paymentremarks: '',
  };
  const rest = own.map((line) => (line !== anew ? line : amount > 0 ? left : asVoided(anew)));
  return { ...order, paymentdata: [...rest, ...theirs.map(asVoided)] };
}

const isCash = (payment: PaymentLine): boolean => kindOf(payment) === 'CASH';
