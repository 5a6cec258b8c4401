/*
 * Plays evenings in which one or two tills save, correct and void a few shared orders while their
 * vouchers to the tax office are answered, delayed, lost or refused. A Till holds what one
 * terminal remembers; an Evening holds the stored orders and the sales booked at the office. A
 * save stores the order and then tells the office of it, and what stays unanswered waits for
 * catchUp. The agreement check compares booked sales with what is due, so it has to follow a
 * catch-up unless the save went through undisturbed.
 */
import { findOrderTotal } from '../find-order-total.ts';
import { nothingDue } from '../is-settled.ts';
import { isLive } from '../line-facts.ts';
import {
  type ExtraChargeLine,
  type OrderItemLine,
  type OrderRecord,
  type PaymentLine,
  VoidKind,
} from '../order-record.ts';
import { orderOf } from '../testing/master.fixture.ts';
import { Random, times, UNTIMED } from '../testing/random-order.fixture.ts';
import { PrinterLine } from './printer-line.ts';
import {
  afterAnswer,
  afterLook,
  afterSending,
  isAwaited,
  isInDoubt,
  isStray,
  isUnknown,
  learnt,
  messagesTo,
  NOTHING_TOLD,
  type TaxMessage,
  type TaxRoads,
  type Told,
  voucherToVoid,
  withDue,
} from './tax-office.ts';
import { toldOf, type ToldSales, withTold } from './told-sales.ts';

const DIGITS = 2;
const CODED: TaxRoads = { printer: true, portal: false, keepsAnswers: true, hasOthers: true, digits: DIGITS };
const PLAIN: TaxRoads = { ...CODED, keepsAnswers: false };

/**
 * In `send`, "answered late" and "answer lost" both book the voucher, but the first can still be
 * heard during catchUp and the second never is. "lost" books nothing and is silent too; "refused"
 * books nothing, yet counts as hearing from the printer.
 */
type Fate = 'answered' | 'answered late' | 'answer lost' | 'lost' | 'refused';
const FATES: Fate[] = ['answered', 'answered', 'answered late', 'answer lost', 'lost', 'refused'];

/** Each is as much work as a hundred orders that are only reckoned. */
const EVENINGS = Number(process.env['RANDOM_ORDERS'] ?? 10_000) / 100;
/**
 * Also the number of entries a till keeps, and the number of closing steps in which each order is
 * voided once.
 */
const ORDERS = 4;
const SAVES = 20;

const totalOf = (order: OrderRecord) => findOrderTotal(order).finalTotal;

class Till {
  readonly line = new PrinterLine();
  isPrinterOff = false;
  /** The vouchers without an answer, since the last one that got any. */
  silences = 0;
  /** The orders of which the tax office has yet to hear. */
  readonly noted = new Set<number>();
  /** What has become of the vouchers without an answer, by order. */
  readonly unanswered = new Map<number, { hasComeOut: boolean; hearLate?: () => void }>();
  private sales: ToldSales = [];

  /**
   * Falls back to NOTHING_TOLD, so that there is a state to build on. `knows` keeps undefined,
   * which tells `isUnknown` and `learnt` that this till has no entry for the order.
   */
  of = (order: OrderRecord): Told => toldOf(this.sales, order) ?? NOTHING_TOLD;
  knows = (order: OrderRecord): Told | undefined => toldOf(this.sales, order);
  keep(order: OrderRecord, told: Told): void {
    this.sales = withTold(this.sales, order, told, ORDERS);
  }
}

/** Several orders at once. All were begun in the same second, so that they have the same client key. */
class Evening {
  readonly orders: OrderRecord[];
  /** What stands at the tax office, by control code. */
  readonly sales = new Map<string, { index: number; total: number }>();
  /** The orders of which users have read that a sale can't be voided from a till. It may be one that never came out. */
  private readonly standing: number[] = [];
  private readonly roads: TaxRoads;
  /**
   * One counter serves hash codes, control codes and the markers for missing answers, so no two of
   * them are equal within an evening.
   */
  private codes = 100;

  constructor(roads: TaxRoads, isNumberedHere: boolean) {
    this.roads = roads;
    this.orders = times(ORDERS, (index) => {
      const dish = { hash_code: ++this.codes, quantity: 1, tax: [], discount: [], modifier: [], void: 0 };
      const order = orderOf({ orderdata: [dish as unknown as OrderItemLine] });
      Object.assign(order.guestdata, { guestunkid: '1709650800' });
      // An empty number stays empty until `store` fills in "BK-0" and so on; until then these
      // orders share their guestunkid and have no number to tell them apart.
      Object.assign(order.guestdata, { display_order_no: isNumberedHere ? `D1-${index}` : '' });
      return order;
    });
  }

  /**
   * The order of steps matters: `learn` reads the stored order as it was before this save, and
   * `tell` reads the one that `store` has just put there. What is due is noted under the order as
   * the till had it, before the stored copy gets its new ids.
   */
  save(index: number, order: OrderRecord, till: Till, fate: () => Fate): void {
    if (isUnknown(order, till.knows(order), this.roads)) this.learn(index, till);
    till.keep(order, withDue(till.of(order), order, this.roads));
    this.store(index, order);
    this.tell(index, till, fate);
  }

  /** The printer is on again. The user has looked what lies in it; what comes late isn't there yet. */
  catchUp(till: Till, random: Random): void {
    till.isPrinterOff = false;
    const late: (() => void)[] = [];
    for (const [index, { hasComeOut, hearLate }] of till.unanswered) {
      const order = this.orders[index];
      // About half of the late answers arrive before the user looks. The others are held back
      // until the first round of telling is over, so that they meet a till that has moved on.
      if (hearLate && random.oneIn(2)) hearLate();
      else if (hearLate) late.push(hearLate);
      // The look finds a voucher whose answer was lost, but reports a late one as absent although
      // it is already booked. That is how a till can come to send a sale twice.
      if (isInDoubt(till.of(order))) till.keep(order, afterLook(till.of(order), hasComeOut && !hearLate));
      till.line.tryOne();
    }
    till.unanswered.clear();
    // `tell` deletes an order from `noted` once it is through, and a Set allows that while it is
    // iterated. Adding one that is still in it changes nothing, so a round visits an order once.
    const round = () => {
      for (const index of till.noted) {
        this.learn(index, till);
        this.tell(index, till, () => 'answered');
      }
    };
    // Two rounds are needed: a late answer puts its order back into `noted`, and the second round
    // sends whatever follows from it.
    round();
    for (const hear of late) hear();
    round();
  }

  expectInAgreement(index: number): void {
    const order = this.orders[index];
    const isSold = !order.guestdata.isvoid && order.paymentdata.some(isLive) && nothingDue(order, DIGITS);
    const due = isSold ? [totalOf(order)] : [];
    // A function rather than a value, because the loop below deletes from `sales` between the
    // calls.
    const held = () => [...this.sales].filter(([, sale]) => sale.index === index);
    // Whoever has a sale voided there sees which of them is due.
    this.standing
      .filter((one) => one === index)
      .forEach(() => {
        // Prefers a sale with a total that isn't due, else takes the first one beyond the number
        // due. With 50 due and 50 booked twice, no total is wrong, so the second goes; with 50
        // booked once, index 1 is undefined and nothing is deleted.
        const [wrong = held().at(due.length)] = held().filter(([, { total }]) => !due.includes(total));
        if (wrong) this.sales.delete(wrong[0]);
      });
    expect(held().map(([, { total }]) => total)).toEqual(due);
  }

  code = () => ++this.codes;

  private store(index: number, sent: OrderRecord): void {
    const order = structuredClone(sent);
    // FISCAL comes from the stored order, not from the one sent: a till with an older copy must
    // not overwrite an answer that was kept in the meantime.
    const { FISCAL } = this.orders[index].guestdata;
    Object.assign(order.guestdata, { FISCAL, foliounkid: `${index + 1}`, guestunkid: `17096508${index}0` });
    order.guestdata.display_order_no ||= `BK-${index}`;
    if (order.paymentdata.some(isLive) && nothingDue(order, DIGITS)) order.guestdata.receiptno = `${index}`;
    for (const part of [...order.orderdata, ...order.paymentdata])
      part.foliodetailunkid = String(part.hash_code);
    this.orders[index] = order;
  }

  private learn(index: number, till: Till): void {
    const [order, told] = [this.orders[index], till.knows(this.orders[index])];
    const now = learnt(order, told, this.roads);
    // `learnt` is compared by identity: the same object back means there is nothing new to keep.
    if (now === told) return;
    if (told && isStray(told, this.roads)) this.standing.push(index);
    till.keep(order, now);
  }

  private tell(index: number, till: Till, fate: () => Fate): void {
    const order = this.orders[index];
    // Noted before anything is sent, so that each early return below leaves the order open for
    // catchUp. It is removed only when the last message has been answered or there was none to
    // send.
    till.noted.add(index);
    till.keep(order, withDue(till.of(order), order, this.roads, true));
    if (isInDoubt(till.of(order))) return;
    for (const message of messagesTo(this.roads, order, till.of(order)))
      if (!till.line.admits() || !this.send(index, till, message, fate)) return;
    till.noted.delete(index);
  }

  /** False without an answer. */
  private send(index: number, till: Till, message: TaxMessage, fate: () => Fate): boolean {
    const { sale, isVoid } = message;
    const order = this.orders[index];
    const told = till.of(order);
    // A void needs the voucher of the sale that was told earlier, since the order may have another
    // total by now.
    const voucher = isVoid ? voucherToVoid(order, { ...told, sale }) : order;
    const missing = `{"missing":${this.code()}}`;
    // The till remembers the sending, with its unique marker, before the outcome is known; without
    // that, a silent voucher would leave no trace to resolve later.
    till.keep(order, afterSending(told, message, missing));
    const end = till.isPrinterOff ? 'lost' : fate();
    const sold = this.sales.get(String(voucher.guestdata.FISCAL));
    // The office can void only what it has under that code with that same total.
    const isUntraced = isVoid && sold?.total !== totalOf(voucher);
    // Nothing is booked here. A void is kept as answered and left to the users as standing, and
    // true lets the next message go out; a refused sale returns false, so its order stays noted.
    if (isUntraced || end === 'refused') {
      if (isUntraced) till.line.tryOne();
      else this.hearFrom(till);
      till.keep(order, isVoid ? afterAnswer(told, message) : afterLook(till.of(order), false));
      if (isVoid) this.standing.push(index);
      return isVoid;
    }
    const code = end === 'lost' ? '' : this.book(index, voucher, isVoid);
    const hear = () => {
      this.hearFrom(till);
      // Read anew, because this may run in catchUp, long after the sending, when the till's memory
      // has changed.
      const now = till.of(order);
      till.noted.add(index);
      // If the marker is no longer awaited, the till has given this sale up, so the booked voucher
      // is one too many and is left to the users.
      if (isAwaited(now, missing)) till.keep(order, afterAnswer(now, message, code));
      else if (!isVoid) this.standing.push(index);
      // A late answer may replace only its own marker; FISCAL may hold the code of a newer voucher
      // by then.
      if (end === 'answered' || this.orders[index].guestdata.FISCAL === missing) this.keepAnswer(index, code);
    };
    if (end === 'answered') return (hear(), true);
    till.line.leftUnanswered();
    till.silences++;
    // The marker goes into the stored order, where the other till can see that an answer is
    // missing.
    this.keepAnswer(index, missing);
    const hearLate = end === 'answered late' ? hear : undefined;
    till.unanswered.set(index, { hasComeOut: end !== 'lost', hearLate });
    return false;
  }

  private hearFrom(till: Till): void {
    till.line.answered();
    till.silences = 0;
  }

  private keepAnswer(index: number, answer: string): void {
    if (this.roads.keepsAnswers) this.orders[index].guestdata.FISCAL = answer;
  }

  private book(index: number, voucher: OrderRecord, isVoid: boolean): string {
    const code = `CC-${this.code()}`;
    // A void removes the sale and books none in its place, but still gets a code of its own.
    if (isVoid) this.sales.delete(String(voucher.guestdata.FISCAL));
    else this.sales.set(code, { index, total: totalOf(voucher) });
    return code;
  }
}

/** Dishes come and go, also on a paid bill, and payments are taken and voided. */
function correct(order: OrderRecord, evening: Evening, random: Random): void {
  const { extrachargedata, paymentdata } = order;
  const dish = { hash_code: evening.code(), total: random.int(1, 99), rate: 1, tax: [], void: 0, updated: 0 };
  const [first, ...others] = extrachargedata.filter(isLive);
  // Taken off only if another charge remains, so a correction never empties the order.
  const isTakenOff = others.length > 0 && random.oneIn(3);
  if (isTakenOff) first.void = VoidKind.voidItem;
  else if (!first || random.oneIn(2)) extrachargedata.push(dish as unknown as ExtraChargeLine);
  if (random.oneIn(4)) for (const payment of paymentdata) payment.void = VoidKind.voidItem;
  // Found after the changes above, so a payment covers the whole balance and settles the order at
  // its new total.
  const amount = findOrderTotal(order).baldue;
  const payment = { hash_code: evening.code(), amount, paymenttype: 'Cash', void: 0, extracharge: [] };
  if (amount > 0 && random.oneIn(2)) paymentdata.push(payment as unknown as PaymentLine);
}

it.each([
  ['one till', 1, CODED],
  ['one till whose answers nobody keeps', 1, PLAIN],
  ['two tills', 2, CODED],
  ['two tills whose answers nobody keeps', 2, PLAIN],
])('each sale is told once at %s, whatever becomes of the vouchers', UNTIMED, (_, count, roads) => {
  for (let seed = 1; seed <= EVENINGS; seed++) {
    const random = new Random(seed);
    const evening = new Evening(roads, random.oneIn(2));
    const tills = times(count, () => new Till());
    try {
      for (let step = 0; step < SAVES; step++) {
        const isLast = step >= SAVES - ORDERS;
        // The closing steps take the orders from last to first: steps 16 to 19 give the indexes 3
        // to 0.
        const index = isLast ? SAVES - 1 - step : random.int(0, ORDERS - 1);
        const order = structuredClone(evening.orders[index]);
        correct(order, evening, random);
        if (isLast) order.guestdata.isvoid = 1;
        const till = random.of(tills);
        till.isPrinterOff = random.oneIn(4);
        const isWell = random.oneIn(2) && !till.isPrinterOff;
        // The next guest doesn't wait for what is open about others.
        const isFree = till.silences < 2 && tills.every(({ noted }) => !noted.has(index));
        evening.save(index, order, till, () => (isWell ? 'answered' : random.of(FATES)));
        // Checked at once only if this save was answered and no till had anything open for the
        // order; otherwise a difference is expected until catchUp.
        if (isWell && isFree) evening.expectInAgreement(index);
        if (!random.oneIn(4) && !isLast) continue;
        // Every till catches up before any order is checked, as one till's open voucher can
        // concern an order that another has changed.
        for (const one of tills) evening.catchUp(one, random);
        for (const each of evening.orders.keys()) evening.expectInAgreement(each);
      }
    } catch (fault) {
      throw new Error(`Seed ${seed}`, { cause: fault });
    }
  }
});
