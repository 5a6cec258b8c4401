import { deepStrictEqual, ok } from 'node:assert';
import type { Currency, PaymentTypeRecord } from '../../../core/records/master-data.ts';
import { round4, roundTo } from '../amounts.ts';
import { findOrderTotal } from '../find-order-total.ts';
import { isSettled } from '../is-settled.ts';
import { isLive } from '../line-facts.ts';
import { OrderItemModel } from '../order-item-model.ts';
import type { OrderMaster } from '../order-master.ts';
import { Fraction } from '../testing/fraction.fixture.ts';
import { chargeOf, orderOf, testMaster } from '../testing/master.fixture.ts';
import {
  buildOrder,
  Random,
  randomPlan,
  randomShop,
  seedOf,
  UNTIMED,
} from '../testing/random-order.fixture.ts';
import { type BulkOrder, bulkRequest, nextBatch } from './bulk-payment.ts';
import { takenIn } from './exchange.ts';
import { Settlement } from './settlement.ts';
import { denominationsOf } from './tender-entry.ts';
import { isMereLine, kindOf, type Tender, type TenderKind, TenderOffer } from './tenders.ts';

const ORDERS = Number(process.env['RANDOM_ORDERS'] ?? 5000);
const SHOWN = { displaydate: '05/03/2024', displaytime: '15:00' };

function currency(sign: string, exchangerate1: number, exchangerate2: number, digits = 2): Currency {
  const isbasecurrency = sign === 'Rs' ? '1' : '0';
  const rates = { exchangerate1, exchangerate2, isbasecurrency };
  return { currencyunkid: sign, sign, signplacement: 1, digitsafterdecimal: digits, ...rates };
}

const BASE = currency('Rs', 1, 1);
const DOLLAR = currency('$', 1, 80);
const CASH: Tender = { paymentmethod: 'Cash', paymenttype: 'Cash' };
const CARD: Tender = { paymentmethod: 'Card', paymenttype: 'Bank' };
const ROOM: Tender = { paymentmethod: 'Hotel', paymenttype: 'Posting' };
const PREMIUM: Tender = { ...CARD, extrachargeunkid: 'fee', extrachargetype: '0', extrachargepercent: '2.5' };
const CASH_FEE: Tender = { ...PREMIUM, ...CASH };
const withFee = (master: OrderMaster) => ({
  ...master,
  extraCharge: () => chargeOf(0, { extrachargeunkid: 'fee' }),
});

function billOf(price: number, digits = 2, roundOff = ''): Settlement {
  const master = { ...withFee(testMaster()), digits, roundOff };
  const line = new OrderItemModel(master).prepareItem({
    productunkid: '1',
    product_name: 'Menu',
    price,
    quantity: 1,
  });
  return new Settlement(orderOf({ orderdata: [line] }), master, { ...BASE, digitsafterdecimal: digits });
}

function pay(bill: Settlement, tender: Tender, amount?: string, money = bill.entry.baseCurrency) {
  bill.entry.currencyChange(money);
  if (amount) {
    bill.entry.clearMoneyTender();
    for (const key of amount) bill.entry.addDigit(key);
  }
  const fault = bill.faultOf(tender);
  if (fault) return fault;
  const payment = bill.paymentOf(tender, SHOWN, bill.surchargeOf(tender));
  bill.take(payment);
  return { ...payment.line, change: payment.changedue.amount, left: bill.totals.baldue };
}

describe('a payment', () => {
  const cleared = { baldue: '0.0000', left: 0 };
  // prettier-ignore
  it.each<[string, number, Tender, string | undefined, Currency, object | string]>([
    ['cash with change', 87.5, CASH, '100', BASE, { ...cleared, amount: 87.5, exchangeamount: '87.5000', change: 'Rs 12.50', description: 'Cash|||Rs 100.00|Rs 12.50', paymentremarks: '0|Rs 100.00|Rs 12.50' }],
    ['a part by card', 87.5, CARD, '50', BASE, { amount: 50, exchangeamount: '0.0000', baldue: -37.5, left: 37.5, description: 'Card||', paymentremarks: '', change: '' }],
    ['a card above the due', 87.5, CARD, '100', BASE, 'aboveDue'],
    ['nothing', 87.5, CASH, '0.', BASE, 'noAmount'],
    ['a part to a room', 87.5, ROOM, '50', BASE, 'partialPosting'],
    ['foreign cash with change', 160, CASH, '3', DOLLAR, { ...cleared, amount: 160, exchangeamount: '2.0000', change: '$ 1.00' }],
    ['a part in foreign cash', 160, CASH, '0.5', DOLLAR, { amount: 40, exchangeamount: '0.5000', left: 120 }],
    ['a part in foreign cash between two cents', 22.4, CASH, '0.1001', currency('£', 1, 79.17, 4), { amount: 7.92, exchangeamount: '0.1001', left: 14.48 }],
    ['the foreign amount as shown, rounded down', 160.3, CASH, '2.00', DOLLAR, { ...cleared, amount: 160.3, change: '$ 0.00' }],
    ['the foreign amount as shown, rounded up', 160.5, CARD, '2.01', DOLLAR, { ...cleared, amount: 160.5 }],
    ['a surcharge', 100, PREMIUM, undefined, BASE, { ...cleared, amount: 102.5, extracharge: [{ total: 2.5 }] }],
    ['a surcharge between two cents', 87.5349, PREMIUM, undefined, BASE, { ...cleared, amount: 89.72 }],
    ['a surcharge on a part', 100, PREMIUM, '33.33', BASE, { amount: 34.16, left: 66.67 }],
    ['a surcharge on a part of what is handed over', 100, CASH_FEE, '150', BASE, { ...cleared, amount: 102.5, change: 'Rs 47.50', description: 'Cash|||Rs 150.00|Rs 47.50' }],
    ['a surcharge that is more than the change', 100, CASH_FEE, '101', BASE, { ...cleared, amount: 102.5, change: 'Rs 0.00' }],
    ['a surcharge in foreign cash', 160, CASH_FEE, '3', DOLLAR, { ...cleared, amount: 164, change: '$ 0.95' }],
    ['a fixed surcharge, in foreign money', 160, { ...PREMIUM, extrachargetype: '1', extrachargepercent: 8 }, undefined, DOLLAR, { ...cleared, amount: 168, exchangeamount: '2.1000' }],
  ])('%s', (_, due, tender, amount, money, expected) => {
    expect({ paid: pay(billOf(due), tender, amount, money) }).toMatchObject({ paid: expected });
  });

  const EURO = currency('€', 1, 15);
  const CENT = currency('$', 1, 25400);
  const DINAR = currency('BD', 1, 2.5, 3);
  // prettier-ignore
  it.each<[due: number, digits: number, Tender, typed: string, Currency | undefined, object | string]>([
    [22, 0, CASH, '0.60', EURO, { amount: 9, left: 13, change: '' }],
    [22, 0, CASH, '1.47', EURO, { amount: 22, left: 0, change: '€ 0.00' }],
    [22, 0, CARD, '1.48', EURO, 'aboveDue'],
    [22, 0, CASH, '12.5', undefined, { amount: 12, left: 10 }],
    [50000, 0, CASH, '1.50', CENT, { amount: 38100, left: 11900 }],
    [50000, 0, CASH, '2.40', CENT, { amount: 50000, left: 0, change: '$ 0.43' }],
    [10, 2, CASH, '3.996', DINAR, { amount: 9.99, left: 0.01 }],
    [10, 2, CASH, '4.0009', DINAR, { amount: 10, change: 'BD 0.000' }],
  ])('of %d with %d decimals is compared in the decimals of the money handed over: %#', (due, digits, tender, typed, money, expected) => {
    expect({ paid: pay(billOf(due, digits), tender, typed, money) }).toMatchObject({ paid: expected });
  });

  it('by a room is for the whole bill, also when the rest of it is typed as the whole', () => {
    const bill = billOf(100);
    pay(bill, CASH, '40');
    expect([pay(bill, ROOM), pay(bill, ROOM, '60')]).toEqual(['partialPosting', 'partialPosting']);
    bill.voidPayment(bill.order.paymentdata[0], '9', SHOWN);
    bill.reset();
    expect(pay(bill, ROOM)).toMatchObject({ amount: 100, left: 0 });
  });

  it('that is not taken leaves no surcharge behind', () => {
    const bill = billOf(100);
    bill.paymentOf(PREMIUM, SHOWN, bill.surchargeOf(PREMIUM));
    bill.reset();
    expect([bill.totals.baldue, bill.entry.tendered]).toEqual([100, 100]);
  });

  it('that is voided takes its surcharge along, and only one that clears asks for a receipt', () => {
    const bill = billOf(100);
    pay(bill, PREMIUM, '40');
    expect(bill.order.guestdata.generateReceiptNo).toBe(0);
    pay(bill, CASH);
    expect(bill.order.guestdata.generateReceiptNo).toBe(1);
    bill.voidPayment(bill.order.paymentdata[0], '9', SHOWN);
    expect(bill.totals).toMatchObject({ finalTotal: 100, totalPaid: 60, baldue: 40 });
    expect(bill.order.paymentdata[0]).toMatchObject({ void: 1, updated: -1, extracharge: [{ void: 1 }] });
  });
});

it('is on the account only while nobody else counts it', () => {
  const bill = billOf(100);
  const line = { ...bill.paymentOf({ ...CARD, cfaccountunkid: '8' }, SHOWN).line, amount: 10 };
  const saved = { ...line, foliodetailunkid: '1' };
  bill.order.paymentdata = [line, saved, { ...line, void: 1 }, { ...line, cfaccountunkid: '9' }, line];
  expect(bill.unsavedOnAccount('8')).toBe(20);
  bill.voidPayment(saved, '9', SHOWN);
  bill.voidPayment(line, '9', SHOWN);
  expect(bill.unsavedOnAccount('8')).toBe(-10);
});

describe('the tendered amount', () => {
  it.each([
    [25, '0 . 0 5', '0.05'],
    [25, '. 5 .', '0.5'],
    [25, '00 7', '7'],
    [25, '1 . 2 3 4', '1.23'],
    [25, '1 . 5 00', '1.50'],
    [59.19, '+100', '100'],
    [25, '+20 +5', '25'],
    [25, '6 0 +5 +0.5', '65.5'],
    [25, 'exact +50', '50'],
    [25, '+20 < 5 +5', '30'],
    [25, '1 2 < < 4', '4'],
    [87.5, '< 2', '87.2'],
    [22.3755, '< 5', '22.35'],
    [25, '+10 7', '7'],
    [25, '1 exact 2', '2'],
    [25, '1 00 00 00 00 00 00 00 0 9', '1000000000000000'],
    [25.5, 'near', '26.00'],
  ])('on %d, %s gives %s', (due, keys, expected) => {
    const { entry } = billOf(due);
    for (const key of keys.split(' ')) {
      if (key === '<') entry.backspace();
      else if (key === 'near') entry.addNearValue();
      else if (key === 'exact') entry.addExactValue();
      else if (key.startsWith('+')) entry.addSpecialDigit(key.slice(1));
      else entry.addDigit(key);
    }
    expect(entry.moneytender).toBe(expected);
  });

  it('is typed anew for each payment', () => {
    const bill = billOf(87.5);
    bill.entry.addDigit('4');
    bill.take(bill.paymentOf(CASH, SHOWN));
    bill.entry.addDigit('2');
    bill.entry.addDigit('0');
    expect(bill.entry.tendered).toBe(20);
  });

  it('is a note alone where it was converted, or what an earlier payment left', () => {
    const bill = billOf(160);
    bill.entry.addDigit('9');
    bill.entry.currencyChange(DOLLAR);
    bill.entry.addSpecialDigit('1');
    expect(bill.entry.tendered).toBe(1);
    bill.take(bill.paymentOf(CASH, SHOWN));
    bill.entry.addSpecialDigit('100');
    expect([bill.entry.tendered, bill.entry.change]).toEqual([100, 20]);
  });

  it('goes along into another currency and back', () => {
    const { entry } = billOf(160);
    entry.currencyChange(DOLLAR);
    expect([entry.baldue, entry.tendered]).toEqual([2, 2]);
    entry.currencyChange(entry.baseCurrency);
    expect(entry.tendered).toBe(160);
  });

  it('has five slots for notes, however many the currency has', () => {
    const denominations = JSON.stringify([
      { Note: 5, isActive: true },
      { Note: '10', isActive: '0' },
    ]);
    const slots = denominationsOf({ ...BASE, denominations }).map(
      ({ value, active }) => `${value}${active ? '!' : ''}`,
    );
    expect(slots).toEqual(['5!', '10', '', '', '']);
  });
});

/** The drawer then holds that very money, and the guest owes nothing more. */
it('change that becomes a tip leaves what was handed over as it is', () => {
  const random = new Random(seedOf(process.env['SEED']));
  const monies = [
    BASE,
    DOLLAR,
    currency('€', 1, 1.075),
    currency('BD', 1, 2.5, 3),
    currency('¥', 157.31, 1, 0),
  ];
  for (let round = 0; round < 500; round++) {
    const rule = random.of(['', '', '1', '+20', '-10', '100', '0.1']);
    const bill = billOf(random.int(1, 50000) / 100, random.of([0, 2, 2]), rule);
    const { entry } = bill;
    const due = bill.totals.baldue;
    const money = random.of(monies);
    entry.currencyChange(money);
    entry.moneytender = (entry.baldue * (1 + random.int(0, 100) / 100)).toFixed(
      Number(money.digitsafterdecimal),
    );
    const { tendered, change } = entry;
    const tip = bill.tipInChange;
    bill.tipTheChange();
    const told = JSON.stringify({ round, rule, money: money.sign, due, tendered, change, tip });
    deepStrictEqual(
      [entry.tendered, entry.selectedCurrency, bill.totals.totalTip],
      [tendered, money, tip],
      told,
    );
    ok(entry.clears && bill.totals.baldue === round4(due + tip), told);
    if (!rule) ok(entry.toBase(entry.change) < 1, told);
  }
});

describe('what is offered', () => {
  const type = (id: string, paymenttype: string, more = {}): PaymentTypeRecord => {
    return { paymenttypeunkid: id, linkmasterunkid: `m${id}`, paymentmethod: id, paymenttype, ...more };
  };
  const types = [
    type('1', 'cash'),
    type('3', 'Bank'),
    type('5', 'Bank', { remark: '1' }),
    type('15', 'ExternalPosting'),
  ];
  const KINDS: TenderKind[] = ['CASH', 'BANK', 'CITYLEDGER', 'POSTING'];

  it.each([
    [{}, 'CASH BANK CITYLEDGER POSTING', '1 3 5 15'],
    [{ paymenttypeunkid: '[]' }, 'CASH BANK CITYLEDGER POSTING', '1 3 5 15'],
    [{ credit: '1' }, 'CITYLEDGER', ''],
    [{ credit: '0', paymenttypeunkid: '{"Bank":"3,15","Posting":"1"}' }, 'BANK', '3'],
    [{ paymenttypeunkid: '{"ExternalPosting":"15"}' }, 'CITYLEDGER POSTING', '15'],
  ])('by %o', (settings, kinds, ids) => {
    const offer = new TenderOffer(types, [settings]);
    expect(KINDS.filter((kind) => offer.offers(kind)).join(' ')).toBe(kinds);
    expect(KINDS.flatMap((kind) => offer.methodsOf(kind).map((one) => one.paymenttypeunkid)).join(' ')).toBe(
      ids,
    );
  });

  it('to several orders is what each of them may have, and no room where the hotel is off', () => {
    const settings = [
      { paymenttypeunkid: '{"Cash":"1","Bank":"3,5","ExternalPosting":"15"}' },
      {},
      { paymenttypeunkid: '{"Bank":"5"}' },
    ];
    const offered = (count: number, postsToHotel = true) => {
      const offer = new TenderOffer(types, settings.slice(0, count), { postsToHotel });
      return KINDS.flatMap((kind) => offer.methodsOf(kind).map((one) => one.paymenttypeunkid)).join(' ');
    };
    expect([offered(2), offered(2, false), offered(3)]).toEqual(['1 3 5 15', '1 3 5', '5']);
  });

  it.each([
    ['DINEIN', '4', 'm1', '1'],
    ['DELIVERY', '5', 'm3', '3'],
    ['DINEIN', '4', 'm3', undefined],
    ['DINEIN', '5', 'm5', undefined],
    ['ROOMSERVICE', '4', 'm1', undefined],
  ] as const)('%s with kind %s and method %s starts with %s', (orderType, paymenttype, paymentmethod, id) => {
    const offer = new TenderOffer(types, [{ paymenttype, paymentmethod }]);
    expect(offer.defaultMethod(orderType)?.paymenttypeunkid).toBe(id);
  });

  /** Whether Quick pay and the bulk settlement may write a line and be done. */
  it.each<[string, object, boolean | undefined]>([
    ['Cash', {}, true],
    ['bank', { reference: '1' }, true],
    ['Bank', { cardprocessing: '1', jsondata: '{}' }, false],
    ['Bank', { extrachargeunkid: '7' }, false],
    ['Cash', { extrachargeunkid: '7' }, false],
    ['CITYLEDGER', {}, false],
    ['Posting', {}, false],
    ['ExternalPosting', {}, false],
    ['Voucher', {}, true],
    ['Cash', { paymenttypeunkid: '2' }, undefined],
  ])('%s %o as the default tender is a mere line: %s', (paymenttype, more, isMere) => {
    const settings = { paymentmethod: 'm9', paymenttypeunkid: `{"${paymenttype}":"9,8"}` };
    const offer = new TenderOffer([type('9', paymenttype, more), type('8', paymenttype)], [settings]);
    const method = offer.defaultTender;
    expect(method && isMereLine(method)).toBe(isMere);
  });
});

it('a bulk request has one order for each key, with its own due and without the PIN', () => {
  const order = (foliounkid: string, guestunkid: string, due: string): BulkOrder => {
    return { foliounkid, guestunkid, due, outletunkid: '2', ordertype: 'DINEIN' };
  };
  const batch = nextBatch([order('1', 'a', '10.5'), order('2', 'b', '4'), order('3', 'a', '7')]);
  const account = { cfaccountunkid: '8', business_name: 'Club', name: 'Ben', userpin: '2468' };
  const line = { paymenttype: 'CITYLEDGER', type: 'cityledger', description: 'Club', userpin: '', baldue: 0 };
  expect(bulkRequest(batch, account, currency('€', 2, 1), SHOWN, testMaster())).toMatchObject({
    a: {
      guestdata: { foliounkid: '1', generateReceiptNo: 1 },
      paymentdata: [{ ...line, amount: '10.5', exchangeamount: 21 }],
    },
    b: {
      guestdata: { foliounkid: '2' },
      orderdata: [],
      paymentdata: [{ ...line, amount: '4', exchangeamount: 8 }],
    },
  });
});

const moniesOf = ({ entry }: Settlement): Currency[] => [
  entry.baseCurrency,
  entry.baseCurrency,
  DOLLAR,
  currency('BD', 2, 5, 3),
  currency('¥', 157.31, 1, 0),
];

/** Dishes are taken off the paid bill, and what was too much goes back in cash, as far as there was any. */
function shrinkAtRandom(bill: Settlement, random: Random): void {
  const { order } = bill;
  for (const line of order.orderdata.filter(isLive).slice(1)) if (random.oneIn(2)) line.void = 1;
  bill.reset();
  if (bill.surplus <= 0) return;
  const cash = () => order.paymentdata.filter((line) => isLive(line) && kindOf(line) === 'CASH');
  for (const line of cash().reverse()) {
    if (bill.surplus <= 0) break;
    const money = moniesOf(bill).find(({ currencyunkid }) => currencyunkid === line.currencyunkid)!;
    const today = { ...money, exchangerate2: Number(money.exchangerate2) * random.of([0.5, 1, 2]) };
    const count = order.paymentdata.length;
    bill.payAnew(line, line.extracharge.length ? CASH_FEE : CASH, today, '1', SHOWN);
    for (const anew of order.paymentdata.slice(count))
      ok(takenIn(money, anew) <= takenIn(money, line), `More ${money.sign} than had been paid`);
  }
  ok(bill.surplus === 0 || (bill.surplus > 0 && !cash().length), `${bill.surplus} is left`);
}

/** Tips, parts, currencies, surcharges and voids at random, and then the rest with the key for the exact amount. */
function settleAtRandom(bill: Settlement, random: Random): void {
  const { entry } = bill;
  const monies = moniesOf(bill);
  const tenders = [
    CASH,
    CASH,
    CARD,
    PREMIUM,
    CASH_FEE,
    { ...PREMIUM, extrachargetype: '1', extrachargepercent: '0.35' },
  ];
  for (let step = 0; bill.totals.baldue > 0; step++) {
    ok(step < 6, 'the exact amount must settle the order');
    const isLast = step >= 4 || random.oneIn(3);
    const live = bill.order.paymentdata.filter(isLive);
    if (random.oneIn(6)) bill.addToTip(random.int(1, 2000) / 100);
    if (live.length && random.oneIn(8)) bill.voidPayment(random.of(live), '1', SHOWN);
    const [tender, money] = [random.of(tenders), step < 5 ? random.of(monies) : entry.baseCurrency];
    entry.currencyChange(money);
    if (isLast) entry.addExactValue();
    else entry.moneytender = ((entry.baldue * random.int(1, 150)) / 100).toFixed(random.int(0, 2));
    if (bill.faultOf(tender)) continue;

    const payment = bill.paymentOf(tender, SHOWN, bill.surchargeOf(tender));
    const handed = Fraction.of(entry.moneytender);
    bill.take(payment);
    // What stays in the till is worth the payment, to within the smallest coin.
    const rate = Fraction.of(money.exchangerate2).div(Fraction.of(money.exchangerate1));
    const kept = handed.minus(Fraction.of(payment.changedue.amountNonFormatted.toFixed(8))).times(rate);
    const worth = payment.line.amount;
    const coin = 10 ** -Number(entry.baseCurrency.digitsafterdecimal);
    const slack = payment.changedue.show
      ? 10 ** -Number(money.digitsafterdecimal) * rate.toNumber() + coin
      : coin / 2 + 1e-4;
    deepStrictEqual(worth, roundTo(Number(worth), Number(entry.baseCurrency.digitsafterdecimal)));
    ok(Math.abs(kept.toNumber() - worth) <= slack, `${kept.toFixed(4)} was kept for ${worth}`);
    deepStrictEqual(bill.totals.baldue === 0, payment.changedue.show);
  }
}

it(`the payments of ${ORDERS} random orders make their totals exactly`, UNTIMED, () => {
  const seed = seedOf(process.env['SEED']);
  const random = new Random(seed);
  let shop = randomShop(random);
  for (let count = 0; count < ORDERS; count++) {
    if (count % 50 === 0) shop = randomShop(random);
    const { digits } = shop.master;
    const order = buildOrder({ ...randomPlan(random, shop.catalog), payments: [] }, shop.master);
    const bill = new Settlement(order, withFee(shop.master), currency('Rs', 1, 1, digits));
    if (bill.totals.baldue <= 0) continue;
    try {
      settleAtRandom(bill, random);
      const amounts = order.paymentdata.filter(isLive).map(({ amount }) => Fraction.of(amount.toFixed(4)));
      const paid = amounts.reduce((sum, amount) => sum.plus(amount));
      deepStrictEqual(paid.toNumber(), findOrderTotal(order).finalTotal);
      ok(isSettled(order, digits));
      if (findOrderTotal(order).finalTotal > 0) shrinkAtRandom(bill, random);
    } catch (cause) {
      throw new Error(`Order ${count} of SEED=${seed}`, { cause });
    }
  }
});
