/*
 * Takes one payment through a series of steps, such as taking, saving, voiding and reading back,
 * and checks which facts then hold for it. Each step receives the order that the step before it
 * returned. The names of the facts that hold are joined and compared with the expected text, so a
 * fact that holds unexpectedly fails the case as well.
 */
import type { Currency } from '../../core/records/master-data.ts';
import { markedAsSaved } from '../roads/save.rules.ts';
import { type OrderRecord, VoidKind } from './order-record.ts';
import { isNewPayment, isTakenHere, isUnstored, isVoidedHere } from './payment-facts.ts';
import { readOrder } from './read-order.ts';
import { isDroppable, noteTrail } from './settlement/account-trail.ts';
import { Settlement } from './settlement/settlement.ts';
import { takeStoredIds } from './stored-ids.ts';
import { chargeOf, orderOf, testMaster } from './testing/master.fixture.ts';

const SHOWN = { displaydate: '05/03/2024', displaytime: '15:00' };
const currency = { currencyunkid: '1', exchangerate1: 1, exchangerate2: 1 } as Currency;
const settlementOf = (order: OrderRecord) => new Settlement(order, testMaster(), currency);

/** The order as a back office has it that adds its ids to what it was sent, and changes nothing else. */
function storedCopy(order: OrderRecord): OrderRecord {
  const copy = structuredClone(order);
  copy.guestdata.foliounkid = '1';
  // Only a line without an id gets one, so a payment that was stored before keeps its own.
  for (const line of copy.paymentdata) line.foliodetailunkid ??= '7';
  return copy;
}

/** What may happen to the one payment of an order. Each step gives the order as the terminal has it then. */
const STEPS = {
  taken(order: OrderRecord) {
    const settlement = settlementOf(order);
    settlement.take(settlement.paymentOf({ paymentmethod: 'Cash', paymenttype: 'Cash' }, SHOWN));
    return settlement.order;
  },
  'from a guest': (order: OrderRecord) =>
    readOrder({ ...order, paymentdata: [{ amount: 10, void: '0' }] } as object as OrderRecord),
  'awaits the gateway': (order: OrderRecord) => {
    // The payment stops counting without having been voided here, which is why the expected facts
    // lack both "new" and "voided here".
    order.paymentdata[0].void = VoidKind.failOnlinePayment;
    return order;
  },
  'charged at a hotel': (order: OrderRecord) => {
    // With a trail the payment is no longer droppable, though it is still new and unstored.
    noteTrail(order.paymentdata[0], { charge: 'accountcharge,5', parameters: '{}' });
    return order;
  },
  voided(order: OrderRecord) {
    const settlement = settlementOf(order);
    settlement.voidPayment(order.paymentdata[0], '3', SHOWN);
    return settlement.order;
  },
  'kept on the device': markedAsSaved,
  /** Nobody has heard the answer, so it goes up again, with the ids that were found there. */
  'sent again': (order: OrderRecord) => takeStoredIds(order, storedCopy(order)),
  'read back': (order: OrderRecord) => readOrder(storedCopy(order)),
};

/**
 * The order of these keys is the order of the names in the expected texts.
 */
const FACTS = {
  'taken here': isTakenHere,
  unstored: isUnstored,
  'voided here': isVoidedHere,
  new: isNewPayment,
  droppable: isDroppable,
};

// prettier-ignore
it.each<[string, string]>([
  ['taken',                                           'taken here, unstored, new, droppable'],
  ['taken, awaits the gateway',                       'taken here, unstored, droppable'],
  ['taken, charged at a hotel',                       'taken here, unstored, new'],
  ['taken, charged at a hotel, voided',               'taken here, unstored, voided here'],
  ['taken, sent again',                               'taken here, new'],
  ['taken, read back',                                ''],
  ['taken, read back, voided',                        'voided here'],
  ['taken, read back, voided, kept on the device',    'voided here'],
  ['taken, read back, voided, read back',             ''],
  ['taken, kept on the device',                       'unstored, new'],
  ['taken, kept on the device, voided',               'unstored, voided here'],
  ['taken, kept on the device, sent again',           ''],
  ['from a guest',                                    'unstored, new'],
])('a payment that was %s is "%s"', (steps, facts) => {
  // One untaxed charge of 10 leaves something to pay, so that the first step can take a payment.
  const unpaid = orderOf({ extrachargedata: [{ ...chargeOf(0), total: 10, rate: 10, tax: [], void: 0 }] as object as OrderRecord['extrachargedata'] });
  // The steps are split at ", ", so a step's name can't contain that. "taken, read back, voided"
  // takes the payment, gives it an id and reads it, then voids it: it is neither taken here nor
  // unstored any more, only "voided here".
  const order = (steps.split(', ') as (keyof typeof STEPS)[]).reduce((now, step) => STEPS[step](now), unpaid);
  const [payment] = order.paymentdata;
  // An empty text means that none of the facts holds.
  expect(Object.entries(FACTS).filter(([, holds]) => holds(payment)).map(([name]) => name).join(', ')).toBe(facts);
});
