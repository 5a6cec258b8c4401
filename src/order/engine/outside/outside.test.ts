import { findOrderTotal } from '../find-order-total.ts';
import { isLive } from '../line-facts.ts';
import { type ExtraChargeLine, type OrderRecord, type PaymentLine, VoidKind } from '../order-record.ts';
import { isUnstored } from '../payment-facts.ts';
import { awaitsCharge, noteTrail } from '../settlement/account-trail.ts';
import { effectsOf } from '../settlement/tenders.ts';
import { orderOf } from '../testing/master.fixture.ts';
import { Random, UNTIMED } from '../testing/random-order.fixture.ts';
import { chargesToMake, chargesToTakeBack, type HotelMemory, voidsOf } from './hotel.ts';
import {
  isPaid,
  isUnknown,
  messagesTo,
  NOTHING_TOLD,
  type TaxRoads,
  type Told,
  toldByOthers,
  voucherToVoid,
} from './tax-office.ts';

const PRINTER: TaxRoads = { printer: true, portal: false, keepsAnswers: true };

/** Each is corrected many times, and takes as long as fifty that are only reckoned. */
const ORDERS = Number(process.env['RANDOM_ORDERS'] ?? 10_000) / 50;

/** What a terminal remembers. */
class Terminal implements HotelMemory {
  told: Told | undefined;
  private readonly entries = new Map<string, 'done' | 'owed'>();

  isDone = (kind: string, { hash_code }: { hash_code: unknown }) =>
    this.entries.get(`${kind} ${String(hash_code)}`) === 'done';
  isOwed = (kind: string, { hash_code }: { hash_code: unknown }) =>
    this.entries.get(`${kind} ${String(hash_code)}`) === 'owed';
  note(kind: string, { hash_code }: { hash_code: unknown }, what: 'done' | 'owed'): void {
    this.entries.set(`${kind} ${String(hash_code)}`, what);
  }
}

/** One order, and everybody who keeps a book about it. None of them forgives a request that doesn't fit his. */
class World {
  stored: OrderRecord = orderOf();
  /** The amounts of the sales that stand, by control code. */
  readonly sales = new Map<string, number>();
  /** The payments' amounts that the hotel is to collect, by charge. */
  readonly charges = new Map<string, number>();
  private codes = 100;

  /** Through `terminal`; whoever `hears` not refuses, or is out of reach. */
  save(order: OrderRecord, terminal: Terminal, hears = (): boolean => true): void {
    if (isUnknown(order, terminal.told)) terminal.told = toldByOthers(this.stored, PRINTER);
    terminal.told ??= NOTHING_TOLD;
    this.tellHotel(order, terminal, hears);
    this.store(order);
    this.tellTaxOffice(terminal, hears);
  }

  /** What a terminal does by and by for what it had to leave. */
  catchUp(terminal: Terminal): void {
    const order = structuredClone(this.stored);
    this.tellHotel(order, terminal, () => true);
    this.store(order);
    this.tellTaxOffice(terminal, () => true);
  }

  code = () => ++this.codes;

  private tellHotel(order: OrderRecord, terminal: Terminal, hears: () => boolean): void {
    for (const payment of chargesToTakeBack(order, terminal))
      for (const { kind, mark } of voidsOf(payment)) {
        if (terminal.isDone(kind, mark)) continue;
        if (!hears()) terminal.note(kind, mark, 'owed');
        else {
          expect(this.charges.delete(String(payment.hash_code))).toBe(true);
          terminal.note(kind, mark, 'done');
        }
      }
    for (const payment of chargesToMake(order, terminal)) {
      if (!awaitsCharge(payment) || !hears()) continue;
      this.charges.set(String(payment.hash_code), payment.amount);
      noteTrail(payment, { charge: `charge,${payment.hash_code}`, parameters: '{}' });
    }
    // A room is charged by the request that stores the order.
    for (const payment of order.paymentdata)
      if (effectsOf(payment).room && isUnstored(payment))
        this.charges.set(String(payment.hash_code), payment.amount);
  }

  /** As a back office does that keeps what it is sent, and gives ids. */
  private store(order: OrderRecord): void {
    const { FISCAL } = this.stored.guestdata;
    this.stored = structuredClone(order);
    Object.assign(this.stored.guestdata, { FISCAL, foliounkid: '1' });
    if (isPaid(order) && order.paymentdata.some(isLive)) this.stored.guestdata.receiptno = '7';
    for (const payment of this.stored.paymentdata) {
      Object.assign(payment, { foliodetailunkid: String(payment.hash_code), add: 1 });
      delete payment.currentvoidpayment;
    }
  }

  private tellTaxOffice(terminal: Terminal, hears: () => boolean): void {
    for (const { sale, isVoid } of messagesTo(PRINTER, this.stored, terminal.told!)) {
      if (!hears()) return;
      const code = `CC-${this.code()}`;
      if (isVoid) {
        const voucher = voucherToVoid(this.stored, { sale, answers: terminal.told!.answers });
        const sold = String(voucher.guestdata.FISCAL);
        expect(findOrderTotal(voucher).finalTotal).toBe(this.sales.get(sold));
        this.sales.delete(sold);
      } else this.sales.set(code, findOrderTotal(structuredClone(this.stored)).finalTotal);
      terminal.told = { sale: isVoid ? undefined : sale, answers: [...terminal.told!.answers, code] };
      this.stored.guestdata.FISCAL = code;
    }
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
    extrachargedata.push(dishOf(world.code(), random.int(1, 40))),
  takeOffDish({ extrachargedata, paymentdata }) {
    const dish = extrachargedata.find(isLive);
    if (dish && !paymentdata.some(isLive)) dish.void = VoidKind.voidItem;
  },
  voidPayment({ paymentdata }, _, random) {
    const live = paymentdata.filter(isLive);
    if (live.length) Object.assign(random.of(live), { void: VoidKind.voidItem, currentvoidpayment: true });
  },
  pay(order, world, random) {
    const due = findOrderTotal(structuredClone(order)).baldue;
    if (due <= 0) return;
    const isWhole = !order.paymentdata.some(isLive);
    const tender = random.of(['Cash', 'Account', isWhole ? 'Room' : 'Cash'] as const);
    const amount = random.oneIn(3) && tender !== 'Room' && due > 1 ? Math.floor(due / 2) : due;
    order.paymentdata.push(paymentOf(world.code(), amount, tender));
  },
};

function expectInAgreement({ stored, sales, charges }: World): void {
  const live = stored.guestdata.isvoid ? [] : stored.paymentdata.filter(isLive);
  const isSold = live.some((line) => !effectsOf(line).room) && isPaid(stored);
  expect([...sales.values()]).toEqual(isSold ? [findOrderTotal(structuredClone(stored)).finalTotal] : []);
  const atHotel = live.filter((line) => line.paymenttype !== 'Cash').map(({ amount }) => amount);
  expect([...charges.values()].sort()).toEqual(atHotel.sort());
}

it.each([
  ['one terminal', 1, false],
  ['one terminal whose words are often lost', 1, true],
  ['two terminals', 2, false],
])(
  'hotel and tax office hold what the order says, however it is corrected at %s',
  UNTIMED,
  (_, count, losesWords) => {
    for (let seed = 1; seed <= ORDERS; seed++) {
      const random = new Random(seed);
      const world = new World();
      const terminals = Array.from({ length: count }, () => new Terminal());
      const steps: string[] = [];
      try {
        for (let step = 0; step <= LAST; step++) {
          const order = structuredClone(world.stored);
          const names = Object.keys(CORRECTIONS).filter(() => step < LAST && random.oneIn(2));
          for (const name of names) CORRECTIONS[name](order, world, random);
          if (step === LAST) order.guestdata.isvoid = 1;
          const terminal = random.of(terminals);
          steps.push(`${names.join('+')} at ${terminals.indexOf(terminal)}`);
          world.save(order, terminal, () => !losesWords || !random.oneIn(3));
          if (losesWords && random.oneIn(2)) continue;
          if (losesWords) world.catchUp(terminal);
          expectInAgreement(world);
        }
      } catch (fault) {
        throw new Error(`Seed ${seed}: ${steps.join(', ')}`, { cause: fault });
      }
    }
  },
);
