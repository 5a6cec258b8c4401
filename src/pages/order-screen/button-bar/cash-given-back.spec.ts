import { TestBed } from '@angular/core/testing';
import type { Currency } from '../../../core/records/master-data.ts';
import { isOn, round4, roundTo } from '../../../order/engine/amounts.ts';
import { isOverpaid } from '../../../order/engine/is-settled.ts';
import { isLive } from '../../../order/engine/line-facts.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { isTakenHere } from '../../../order/engine/payment-facts.ts';
import { Regrouper, setOf } from '../../../order/engine/regroup/regrouper.ts';
import { takenIn } from '../../../order/engine/settlement/exchange.ts';
import { Settlement } from '../../../order/engine/settlement/settlement.ts';
import { effectsOf, kindOf } from '../../../order/engine/settlement/tenders.ts';
import { Random, UNTIMED } from '../../../order/engine/testing/random-order.fixture.ts';
import { storedMaster } from '../../../order/stored-master.ts';
import { AppPlatform } from '../../../platform/app-platform.ts';
import { shownTime } from '../../../services/settlement/shown-time.ts';
import { demo } from '../../../testing/back-office.ts';
import { closeTill, fault, type House, HOUSES, type StoredFolio, Till } from '../../../testing/till.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { ReasonPicker } from '../../../ui/pickers/reason-picker.service.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';
import { takeBackCorrection } from '../actions/saving.rules.ts';
import { SaveQuestions } from './save-questions.service.ts';

const houses = Object.keys(HOUSES) as House[];
const EVENINGS = [1, 2, 3, 4, 5, 6, 7, 8].map((seed) => [seed, houses[seed % houses.length]] as const);
const STEPS = 40;

afterEach(closeTill);

/** A cashier who takes what the screen asks for, and gives back what it tells him to; and nothing else. */
class Cashier {
  /** By currency id, in that currency. */
  readonly drawer = new Map<string, number>();
  readonly log: string[] = [];
  private orders: OrderRecord[] = [];
  private readonly till: Till;
  private readonly random: Random;

  constructor(till: Till, random: Random) {
    this.till = till;
    this.random = random;
    const alert = TestBed.inject(AlertService);
    vi.spyOn(alert, 'showAlertMessage').mockImplementation((title, message) => {
      this.log.push(`${title} ${message}`);
      if (title === 'Give this back in cash') this.giveBack(message);
      return Promise.resolve(true);
    });
    vi.spyOn(alert, 'confirm').mockResolvedValue(true);
    vi.spyOn(alert, 'askConfirmationOptions').mockResolvedValue({ action: true, data: 'button1' });
    vi.spyOn(TestBed.inject(ReasonPicker), 'pick').mockImplementation((_, { title = '' } = {}) => {
      this.log.push(`  ${title}`);
      // Now and then the guest is to get it later.
      if (this.random.oneIn(6) && !this.voiding) return Promise.reject();
      return Promise.resolve({ id: '1', value: '' });
    });
  }

  private voiding = false;
  private isOnline = true;
  /** By id, as another terminal still has them open. */
  private readonly elsewhere = new Map<string | undefined, OrderRecord>();

  get currencies(): Currency[] {
    return Object.values(this.till.storage.read('APP_currency') ?? {});
  }

  async step(): Promise<void> {
    const index = this.random.int(0, Math.min(this.orders.length, 2));
    const shown = this.orders[index] ?? (await this.newOrder());
    const behind = this.isOnline && this.random.oneIn(6) && this.elsewhere.get(shown.guestdata.foliounkid);
    const opened = behind || shown;
    const order = structuredClone(opened);
    const deeds = [
      'add',
      'takeOff',
      'takeOff',
      'pay',
      'pay',
      'payPart',
      'voidPayment',
      'move',
      'void',
    ] as const;
    const deed = order.guestdata.foliounkid || order.unsynced ? this.random.of(deeds) : 'pay';
    this.log.push(`${deed} ${order.guestdata.display_order_no}`);
    const live = order.orderdata.filter(isLive);
    const tip = order.tipdata.find(isLive);
    if (deed === 'move') return this.move(order);
    if (deed === 'void') return this.void(order);
    if (deed === 'add') this.till.addLine(order, this.random.int(1, 2));
    if (deed === 'takeOff' && live.length < 2) return;
    if (deed === 'takeOff')
      Object.assign(tip ?? this.random.of(live), { void: 1, updated: -1, reason: '1', voiduserunkid: '1' });
    if (deed === 'pay' || deed === 'payPart') this.pay(order, deed === 'payPart');
    if (deed === 'voidPayment') this.voidPayment(order);
    this.till.orderOp.calculateOrderAmount(order);
    const entry: UnsavedOrderEntry = { modified: order, original: opened };
    if (!(await TestBed.inject(SaveQuestions).mayKeepSurplus(entry))) return;
    const loss =
      this.isOnline && !behind && this.random.oneIn(6) && this.random.of(['lose-reply', 'lose-request']);
    if (loss) await fault('order/save', loss, { times: 99 });
    if (loss) this.log.push(`  ${loss}`);
    const saved = await this.till.save(order).catch((refusal: unknown) => {
      // The browser build keeps no order that may not have arrived.
      if (!behind && !loss) throw refusal;
      this.log.push(`  ${String(refusal)}`);
      takeBackCorrection(entry);
      this.returnTaken(order);
    });
    if (this.isOnline && opened.guestdata.foliounkid) this.elsewhere.set(opened.guestdata.foliounkid, opened);
    if (saved) this.orders[index] = saved;
    if (loss) await demo('faults', undefined, 'DELETE');
  }

  /** For a while; then all goes up, and is opened anew. */
  async changeLine(): Promise<boolean> {
    if (!AppPlatform.isWeb && this.random.oneIn(this.isOnline ? 6 : 3)) this.isOnline = !this.isOnline;
    this.till.setOnline(this.isOnline);
    if (this.isOnline) await this.readAll();
    return this.isOnline;
  }

  /** What its orders say. */
  async expected(): Promise<Map<string, number>> {
    const folios = (await demo<StoredFolio[]>('table/folio')).filter(({ state }) => state !== 'voided');
    const cash = folios
      .flatMap(({ paymentdata }) => paymentdata)
      .filter((line) => isLive(line) && kindOf(line) === 'CASH');
    return new Map(
      this.currencies.map((currency) => [
        currency.currencyunkid,
        round4(cash.reduce((sum, line) => sum + takenIn(currency, line), 0)),
      ]),
    );
  }

  private pay(order: OrderRecord, isPart: boolean): void {
    const base = this.currencies.find((row) => isOn(row.isbasecurrency))!;
    const settlement = new Settlement(order, storedMaster, base);
    if (settlement.totals.baldue <= 0) return;
    if (this.random.oneIn(4)) settlement.addToTip(this.random.int(1, 3));
    const currency = this.random.oneIn(4) ? this.random.of(this.currencies) : base;
    settlement.entry.currencyChange(currency);
    if (isPart) {
      settlement.entry.clearMoneyTender();
      settlement.entry.addDigit('5');
    }
    const tender = this.till.tender(this.random.oneIn(5) ? 'CARD' : 'CASH');
    if (settlement.faultOf(tender)) return;
    if (kindOf(tender) === 'CASH' && !isPart && this.random.oneIn(4)) {
      settlement.entry.addSpecialDigit('100');
      if (this.random.oneIn(2)) settlement.tipTheChange();
    }
    const payment = settlement.paymentOf(tender, shownTime(), settlement.surchargeOf(tender));
    settlement.take(payment);
    this.log.push(`  ${tender.paymentmethod} ${payment.line.amount} in ${currency.sign}`);
    if (kindOf(tender) === 'CASH') this.put(currency, takenIn(currency, payment.line));
  }

  /** The guest gets back what he has just given for an order that can't be saved. */
  private returnTaken({ paymentdata }: OrderRecord): void {
    const taken = paymentdata.filter((line) => isLive(line) && isTakenHere(line) && kindOf(line) === 'CASH');
    for (const line of taken)
      for (const currency of this.currencies) this.put(currency, -takenIn(currency, line));
  }

  private voidPayment(order: OrderRecord): void {
    const base = this.currencies.find((row) => isOn(row.isbasecurrency))!;
    const live = order.paymentdata.filter(isLive);
    if (live.length)
      new Settlement(order, storedMaster, base).voidPayment(this.random.of(live), '1', shownTime());
  }

  private async move(order: OrderRecord): Promise<void> {
    const lines = order.orderdata.filter(isLive);
    if (!this.isOnline || lines.length < 2) return;
    const stored = await this.till.orderOp.getOrderOnlineData(order.guestdata.foliounkid!);
    const moved = stored.orderdata.filter(isLive).slice(0, 1);
    const outcome = new Regrouper(storedMaster).transfer(
      stored,
      await this.emptyOrder(),
      structuredClone(moved),
    );
    // The editor refuses it.
    if (typeof outcome === 'string' || isOverpaid(outcome[0], 2)) return;
    await this.till.orderOp.saveSpliteMergeTransfer(setOf(outcome), 'OTHER');
  }

  private async newOrder(): Promise<OrderRecord> {
    const order = await this.till.take(this.random.int(1, 3));
    return this.till.addLine(this.till.addLine(order), 2);
  }

  private async emptyOrder(): Promise<OrderRecord> {
    const order = await this.till.take();
    return { ...order, orderdata: [] };
  }

  private async void({ guestdata, paymentdata }: OrderRecord): Promise<void> {
    if (!this.isOnline || this.random.oneIn(2)) return;
    this.voiding = true;
    const isSettled = paymentdata.length > 0;
    const row = { foliounkid: guestdata.foliounkid!, orderDate: guestdata.time.slice(0, 10), isSettled };
    await this.till.orderOp.initVoidOrder([row]);
    this.voiding = false;
    this.orders = this.orders.filter((other) => other.guestdata.foliounkid !== guestdata.foliounkid);
  }

  /** As it is opened next time. */
  private async readAll(): Promise<void> {
    if (!AppPlatform.isWeb) await this.till.synchronise();
    const folios = await demo<StoredFolio[]>('table/folio');
    const ids = folios.filter(({ state }) => state !== 'voided').map(({ foliounkid }) => foliounkid);
    this.orders = [];
    for (const id of ids) this.orders.push(await this.till.orderOp.getOrderOnlineData(id));
  }

  private put({ currencyunkid }: Currency, amount: number): void {
    this.drawer.set(currencyunkid, round4((this.drawer.get(currencyunkid) ?? 0) + amount));
  }

  private giveBack(message: string): void {
    for (const currency of this.currencies)
      for (const part of message.split(/, | \+ |: /)) {
        const amount = Number(part.replace(currency.sign, ''));
        if (part.includes(currency.sign) && amount) this.put(currency, -amount);
      }
  }
}

/** With the surcharge of the demo's dearest card. */
function chargeForCash({ storage }: Till): void {
  const types = Object.entries(storage.read('APP_paymenttype') ?? {});
  const { extrachargeunkid, extrachargetype, extrachargepercent } = types
    .map(([, type]) => type)
    .find((type) => effectsOf(type).surcharge)!;
  const fee = { extrachargeunkid, extrachargetype, extrachargepercent };
  const dearer = types.map(
    ([id, type]) => [id, kindOf(type) === 'CASH' ? { ...type, ...fee } : type] as const,
  );
  storage.add('APP_paymenttype', Object.fromEntries(dearer));
}

it.each(EVENINGS)(
  'holds in the drawer what the orders say, however they are changed, paid, voided and moved: seed %d, numbered by the %s',
  UNTIMED,
  async (seed, house) => {
    const till = await Till.openIn(house);
    await demo('table/folio', undefined, 'DELETE');
    await demo('table/menu_stock', { set: { product_stock: 9999 } });
    if (seed % 2) chargeForCash(till);
    const cashier = new Cashier(till, new Random(seed));
    try {
      for (let step = 0; step < STEPS; step++) {
        // What was paid yesterday goes back today.
        if (step === STEPS / 2) await demo('clock', { days: 1 });
        await cashier.step();
        if (!(await cashier.changeLine())) continue;
        const expected = await cashier.expected();
        cashier.log.push(`  = ${JSON.stringify([...expected.values()])}`);
        expect(cashier.log.filter((words) => /^ +0\.00 /.test(words))).toEqual([]);
        expect([...expected.keys()].map((id) => roundTo(cashier.drawer.get(id) ?? 0, 2))).toEqual(
          [...expected.values()].map((amount) => roundTo(amount, 2)),
        );
      }
    } catch (cause) {
      throw new Error(`${String(cause)}\n${cashier.log.join('\n')}`, { cause });
    } finally {
      vi.restoreAllMocks();
    }
  },
);
