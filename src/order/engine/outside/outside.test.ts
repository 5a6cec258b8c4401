import { findOrderTotal } from '../find-order-total.ts';
import { nothingDue } from '../is-settled.ts';
import { isLive } from '../line-facts.ts';
import { type ExtraChargeLine, type OrderRecord, type PaymentLine, VoidKind } from '../order-record.ts';
import { isUnstored } from '../payment-facts.ts';
import { noteTrail, UNTRACED } from '../settlement/account-trail.ts';
import { effectsOf } from '../settlement/tenders.ts';
import { orderOf } from '../testing/master.fixture.ts';
import { Random, UNTIMED } from '../testing/random-order.fixture.ts';
import {
  chargesToMake,
  chargesToTakeBack,
  type HotelMemory,
  isDueAtHotel,
  isTakenBackByHand,
  stillOwed,
  voidsOf,
} from './hotel.ts';
import {
  afterAnswer,
  afterLook,
  afterSending,
  isInDoubt,
  isStray,
  isUnknown,
  learnt,
  messagesTo,
  NOTHING_TOLD,
  type TaxRoads,
  type Told,
  voucherToVoid,
  withDue,
} from './tax-office.ts';

const DIGITS = 2;
const CODED: TaxRoads = { printer: true, portal: false, keepsAnswers: true, hasOthers: true, digits: DIGITS };
const PLAIN: TaxRoads = { ...CODED, keepsAnswers: false };

/** What becomes of a voucher. Where no answer comes, the terminal can't tell how far it got. */
type Fate = 'answered' | 'answered late' | 'answer lost' | 'lost' | 'refused';
const FATES: Fate[] = ['answered', 'answered', 'answered late', 'answer lost', 'lost', 'refused'];
const HEARD = (): Fate => 'answered';

/** Each is corrected many times, and takes as long as fifty that are only reckoned. */
const ORDERS = Number(process.env['RANDOM_ORDERS'] ?? 10_000) / 50;

interface Mark {
  hash_code: unknown;
}

/** What a terminal remembers. */
class Terminal implements HotelMemory {
  told: Told | undefined;
  /** Of the voucher without an answer: what lies in the printer, and what comes late. */
  hasComeOut = false;
  late?: () => Told;
  /** Somebody has yet to hear of something. */
  isNoted = false;
  private readonly entries = new Map<string, 'done' | 'owed' | 'unanswered'>();

  isDone = (kind: string, mark: Mark) => this.stateOf(kind, mark) === 'done';
  isOwed = (kind: string, mark: Mark) => this.stateOf(kind, mark) === 'owed';
  isUnanswered = (kind: string, mark: Mark) => this.stateOf(kind, mark) === 'unanswered';
  /** The user reads it at once. */
  isUnread = () => false;
  note(kind: string, { hash_code }: Mark, what: 'done' | 'owed' | 'unanswered'): void {
    this.entries.set(`${kind} ${String(hash_code)}`, what);
  }

  private stateOf = (kind: string, { hash_code }: Mark) => this.entries.get(`${kind} ${String(hash_code)}`);
}

/** One order, and everybody who keeps a book about it. None of them forgives a request that doesn't fit his. */
class World {
  private readonly roads: TaxRoads;
  stored: OrderRecord = orderOf();
  /** The amounts of the sales that stand, by control code. */
  readonly sales = new Map<string, number>();
  /** The payments' amounts that the hotel is to collect, by charge. */
  readonly charges = new Map<string, number>();
  isLeftToUser = false;
  /** The payments of which the user has read that no answer came. */
  private readonly unsure = new Set<string>();
  private codes = 100;

  constructor(roads: TaxRoads) {
    this.roads = roads;
  }

  /** Through `terminal`. */
  save(order: OrderRecord, terminal: Terminal, atHotel = HEARD, fate = HEARD) {
    if (isUnknown(order, terminal.told, this.roads)) this.learn(terminal);
    terminal.told = withDue(terminal.told ?? NOTHING_TOLD, order, this.roads);
    const isHeard = this.tellHotel(order, terminal, atHotel);
    this.store(order);
    this.tellOfStandingCharges(order, terminal);
    this.lookAtHotel();
    terminal.isNoted = !(this.tellTaxOffice(terminal, fate) && isHeard);
  }

  /** The hotel was to take its charges back, and then the void doesn't arrive. */
  failToVoid(terminal: Terminal, atHotel: () => Fate): void {
    // Nobody but the user can post to a room again.
    if (this.stored.paymentdata.some((line) => effectsOf(line).room)) return;
    terminal.isNoted = true;
    const order = structuredClone(this.stored);
    order.guestdata.isvoid = 1;
    this.tellHotel(order, terminal, atHotel);
    this.lookAtHotel();
  }

  /** What a terminal does by and by for what it had to leave, as soon as somebody has looked at the printer. */
  catchUp(terminal: Terminal): void {
    if (!terminal.isNoted) return;
    if (terminal.late) terminal.told = terminal.late();
    else if (isInDoubt(terminal.told!)) terminal.told = afterLook(terminal.told!, terminal.hasComeOut);
    terminal.late = undefined;
    const order = structuredClone(this.stored);
    const share = stillOwed(order, terminal);
    this.tellHotel(share, terminal, HEARD);
    this.tellOfStandingCharges(share, terminal);
    this.lookAtHotel();
    this.store(order);
    this.learn(terminal);
    terminal.isNoted = !this.tellTaxOffice(terminal, () => 'answered');
  }

  code = () => ++this.codes;

  private tellHotel(order: OrderRecord, terminal: Terminal, fate: () => Fate): boolean {
    let isHeard = true;
    const send = (payment: PaymentLine, carryOut: () => void): 'done' | 'owed' | 'unanswered' => {
      const end = fate();
      if (end === 'refused') isHeard = false;
      else if (end !== 'lost') carryOut();
      if (end === 'refused') return 'owed';
      if (end === 'answered') return 'done';
      this.unsure.add(String(payment.hash_code));
      return 'unanswered';
    };
    for (const payment of chargesToTakeBack(order, terminal)) {
      const key = String(payment.hash_code);
      for (const { kind, mark } of voidsOf(payment)) {
        if (terminal.isDone(kind, mark)) continue;
        if (terminal.isUnanswered(kind, mark)) this.unsure.add(key);
        else if (isTakenBackByHand(payment)) terminal.note(kind, mark, 'owed');
        else
          terminal.note(
            kind,
            mark,
            send(payment, () => expect(this.charges.delete(key)).toBe(true)),
          );
      }
    }
    for (const payment of chargesToMake(order, terminal)) {
      const charge = () => {
        expect(this.charges.has(String(payment.hash_code))).toBe(false);
        this.charges.set(String(payment.hash_code), payment.amount);
      };
      const end = send(payment, charge);
      if (end === 'owed') continue;
      noteTrail(payment, {
        charge: end === 'done' ? `charge,${this.code()}` : UNTRACED,
        parameters: '{}',
      });
    }
    // A room is charged by the request that stores the order.
    for (const payment of order.paymentdata)
      if (effectsOf(payment).room && isUnstored(payment))
        this.charges.set(String(payment.hash_code), payment.amount);
    return isHeard;
  }

  private tellOfStandingCharges(order: OrderRecord, terminal: Terminal): void {
    for (const payment of chargesToTakeBack(order, terminal).filter(isTakenBackByHand)) {
      this.unsure.add(String(payment.hash_code));
      for (const { kind, mark } of voidsOf(payment)) terminal.note(kind, mark, 'done');
    }
  }

  /** The user has read that nobody knows, and has the hotel hold what the order says. */
  private lookAtHotel(): void {
    for (const payment of this.stored.paymentdata.filter((line) => this.unsure.has(String(line.hash_code)))) {
      if (isDueAtHotel(this.stored, payment)) this.charges.set(String(payment.hash_code), payment.amount);
      else this.charges.delete(String(payment.hash_code));
    }
    this.unsure.clear();
  }

  /** As a back office does that keeps what it is sent, and gives ids. */
  private store(order: OrderRecord): void {
    const { FISCAL } = this.stored.guestdata;
    this.stored = structuredClone(order);
    Object.assign(this.stored.guestdata, { FISCAL, foliounkid: '1' });
    if (nothingDue(order, DIGITS) && order.paymentdata.some(isLive)) this.stored.guestdata.receiptno = '7';
    for (const payment of this.stored.paymentdata) {
      Object.assign(payment, { foliodetailunkid: String(payment.hash_code), add: 1 });
      delete payment.currentvoidpayment;
    }
  }

  private tellTaxOffice(terminal: Terminal, fate: () => Fate): boolean {
    terminal.told = withDue(terminal.told!, this.stored, this.roads, true);
    if (isInDoubt(terminal.told)) return false;
    for (const message of messagesTo(this.roads, this.stored, terminal.told)) {
      const told = terminal.told;
      const { sale, isVoid } = message;
      const voucher = isVoid ? voucherToVoid(this.stored, { sale, answers: told.answers }) : this.stored;
      const end = fate();
      const isRefused = end === 'refused' || (isVoid && !this.sales.has(String(voucher.guestdata.FISCAL)));
      if (isRefused && !isVoid) return false;
      if (isRefused) {
        this.voidByHand(sale.total);
        terminal.told = afterAnswer(told, message);
        continue;
      }
      const missing = `{"missing":${this.code()}}`;
      terminal.told = afterSending(told, message, missing);
      terminal.hasComeOut = end !== 'lost';
      const code = terminal.hasComeOut ? this.book(voucher, isVoid) : '';
      const hear = (): Told => {
        // Others may have told of the order by then.
        if (end === 'answered' || this.stored.guestdata.FISCAL === missing) this.keep(code);
        return afterAnswer(terminal.told!, message, code);
      };
      if (end === 'answered') terminal.told = hear();
      else this.keep(missing);
      if (end === 'answered late') terminal.late = hear;
      if (end !== 'answered') return false;
    }
    return true;
  }

  private keep(answer: string): void {
    if (this.roads.keepsAnswers) this.stored.guestdata.FISCAL = answer;
  }

  private learn(terminal: Terminal): void {
    const { told } = terminal;
    terminal.told = learnt(this.stored, told, this.roads);
    if (terminal.told === told) return;
    terminal.late = undefined;
    if (told && isStray(told, this.roads)) this.voidByHand(told.sale!.total);
  }

  private book(voucher: OrderRecord, isVoid: boolean): string {
    const code = `CC-${this.code()}`;
    const total = findOrderTotal(voucher).finalTotal;
    if (!isVoid) this.sales.set(code, total);
    else {
      const sold = String(voucher.guestdata.FISCAL);
      expect(total).toBe(this.sales.get(sold));
      this.sales.delete(sold);
    }
    return code;
  }

  /** The user has read that it can't be voided from the terminal. It may be one that never came out. */
  private voidByHand(total: number): void {
    this.isLeftToUser = true;
    const sold = [...this.sales].find(([, amount]) => amount === total);
    if (sold) this.sales.delete(sold[0]);
  }
}

const dishOf = (hash_code: number, total: number) =>
  ({ hash_code, total, rate: total, tax: [], void: 0, updated: 0 }) as unknown as ExtraChargeLine;

/** Then the order is voided. */
const LAST = 9;

type Tender = 'Cash' | 'Account' | 'Room';

function paymentOf(hash_code: number, amount: number, tender: Tender): PaymentLine {
  const paymenttype = { Cash: 'Cash', Account: 'CITYLEDGER', Room: 'ExternalPosting' }[tender];
  const payment = {
    hash_code,
    amount,
    paymenttype,
    void: 0,
    extracharge: [],
    description: `${tender}||`,
    add: 0,
  };
  if (tender === 'Account') noteTrail(payment as unknown as PaymentLine, { parameters: '{}' });
  return payment as unknown as PaymentLine;
}

/** What may be done to an order before it is saved. Each changes it, or finds nothing to do. */
const CORRECTIONS: Record<string, (order: OrderRecord, world: World, random: Random) => void> = {
  addDish: ({ extrachargedata }, world, random) =>
    extrachargedata.push(dishOf(world.code(), random.int(1, 9999))),
  /** Also from a paid bill: then more has been paid than it costs. */
  takeOffDish({ extrachargedata }) {
    const [dish, ...others] = extrachargedata.filter(isLive);
    if (others.length) dish.void = VoidKind.voidItem;
  },
  voidPayment({ paymentdata }, _, random) {
    const live = paymentdata.filter(isLive);
    if (live.length) Object.assign(random.of(live), { void: VoidKind.voidItem, currentvoidpayment: true });
  },
  pay(order, world, random) {
    const due = findOrderTotal(order).baldue;
    if (due <= 0) return;
    const isWhole = !order.paymentdata.some(isLive);
    const tender = random.of(['Cash', 'Account', isWhole ? 'Room' : 'Cash'] as const);
    const amount = random.oneIn(3) && tender !== 'Room' && due > 1 ? Math.floor(due / 2) : due;
    order.paymentdata.push(paymentOf(world.code(), amount, tender));
  },
};

function expectInAgreement({ stored, sales, charges }: World): void {
  const live = stored.guestdata.isvoid ? [] : stored.paymentdata.filter(isLive);
  const isSold = live.some((line) => !effectsOf(line).room) && nothingDue(stored, DIGITS);
  expect([...sales.values()]).toEqual(isSold ? [findOrderTotal(stored).finalTotal] : []);
  const atHotel = live.filter((line) => line.paymenttype !== 'Cash').map(({ amount }) => amount);
  expect([...charges.values()].sort()).toEqual(atHotel.sort());
}

it.each([
  ['one terminal', 1, CODED, false],
  ['one terminal whose words and answers are often lost', 1, CODED, true],
  ['one whose answers nobody keeps', 1, PLAIN, true],
  ['two terminals', 2, CODED, false],
  ['two whose printers lose answers', 2, CODED, true],
  ['two that know nothing of each other', 2, PLAIN, false],
  ['two such whose printers lose answers', 2, PLAIN, true],
])(
  'hotel and tax office hold what the order says, however it is corrected at %s',
  UNTIMED,
  (_, count, roads, losesWords) => {
    for (let seed = 1; seed <= ORDERS; seed++) {
      const random = new Random(seed);
      const world = new World(roads);
      const terminals = Array.from({ length: count }, () => new Terminal());
      // What a hotel hasn't heard from one terminal, the other one doesn't know.
      const atHotel = () => (losesWords && count === 1 ? random.of(FATES) : 'answered');
      const fate = () => (losesWords ? random.of(FATES) : 'answered');
      const steps: string[] = [];
      try {
        for (let step = 0; step <= LAST; step++) {
          const order = structuredClone(world.stored);
          const names = Object.keys(CORRECTIONS).filter(() => step < LAST && random.oneIn(2));
          for (const name of names) CORRECTIONS[name](order, world, random);
          if (step === LAST) order.guestdata.isvoid = 1;
          const terminal = random.of(terminals);
          steps.push(`${names.join('+')} at ${terminals.indexOf(terminal)}`);
          world.save(order, terminal, atHotel, fate);
          if (losesWords && random.oneIn(2)) continue;
          if (count === 1 && random.oneIn(3)) world.failToVoid(terminal, atHotel);
          if (losesWords || count === 1) for (const one of terminals) world.catchUp(one);
          expectInAgreement(world);
        }
        if (!losesWords && roads.keepsAnswers) expect(world.isLeftToUser).toBe(false);
      } catch (fault) {
        throw new Error(`Seed ${seed}: ${steps.join(', ')}`, { cause: fault });
      }
    }
  },
);
