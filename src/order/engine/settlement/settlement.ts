import type { Currency } from '../../../core/records/master-data.ts';
import { num, round4, roundTo, sameId, text4, tidy } from '../amounts.ts';
import { isLive } from '../line-facts.ts';
import type { OrderMaster } from '../order-master.ts';
import {
  type Amount,
  type ExtraChargeLine,
  type OrderRecord,
  type OrderTotals,
  type PaymentLine,
  VoidKind,
} from '../order-record.ts';
import { OrderTotalsCalculator } from '../order-totals.ts';
import { PaymentFactory } from '../payment-factory.ts';
import { isUnstored, isVoidedHere } from '../payment-facts.ts';
import { inWholeSteps } from '../round-off.ts';
import { hasRates, withSign } from './exchange.ts';
import { TenderEntry } from './tender-entry.ts';
import {
  effectsOf,
  isExternalPosting,
  isOwnPosting,
  kindOf,
  takesOnlyPostings,
  type Tender,
} from './tenders.ts';

/** What the guest gets back. The texts carry their currency's sign. */
export interface ChangeDue {
  /** The last payment cleared the balance. */
  show: boolean;
  amount: string;
  amountNonFormatted: number;
  amountinbase: string;
  exchangedvalue: Amount;
  moneytendered: string;
  billamount: string;
}

export const NO_CHANGE: ChangeDue = {
  show: false,
  amount: '',
  amountNonFormatted: 0,
  amountinbase: '',
  exchangedvalue: '',
  moneytendered: '',
  billamount: '',
};

export type PaymentFault =
  'noAmount' | 'paidInFull' | 'aboveDue' | 'postingOnly' | 'posted' | 'partialPosting';

export interface Surcharge {
  line: ExtraChargeLine;
  /** By how much the rounded bill grows, in the base currency. */
  growth: number;
}

/** A payment that has been worked out, and is not in the order yet. */
export interface Payment {
  line: PaymentLine;
  changedue: ChangeDue;
}

/** The date and time as the user reads them. */
export type ShownTime = Required<Pick<PaymentLine, 'displaydate' | 'displaytime'>>;

/** One order while it is being paid. It changes the order that it is given. */
export class Settlement {
  order: OrderRecord;
  totals!: OrderTotals;
  readonly entry: TenderEntry;

  private readonly master: OrderMaster;
  private readonly calculator: OrderTotalsCalculator;
  private readonly factory: PaymentFactory;

  constructor(order: OrderRecord, master: OrderMaster, baseCurrency: Currency) {
    this.order = order;
    this.master = master;
    this.calculator = new OrderTotalsCalculator(master);
    this.factory = new PaymentFactory(master);
    this.entry = new TenderEntry(baseCurrency, master.digits);
    this.reset();
  }

  /** A room is charged with the order, and so with all of it. */
  get isWholeBillTendered(): boolean {
    const isTendered = this.entry.compare(this.entry.fromBase(this.totals.finalTotal)) === 0;
    return isTendered && !this.order.paymentdata.some(isLive);
  }

  /**
   * What it pays of the balance, in the base currency and its coins: fractions of a cent would be missing in the drawer.
   * Anything above the balance is change.
   */
  get paidNow(): number {
    return round4(this.totals.baldue - this.entry.restInBase);
  }

  /** Totals afresh, and the balance tendered in the base currency. Forgets a surcharge that wasn't paid. */
  reset(): void {
    this.totals = this.calculator.calculateOrderAmount(this.order);
    this.entry.reset(this.totals.baldue);
  }

  /** In the base currency, and in its coins. */
  addToTip(amount: number): void {
    this.keepTip(amount);
    this.reset();
  }

  /** What of the change can be a tip, in the base currency: no more than leaves the guest owing nothing. */
  get tipInChange(): number {
    const change = this.entry.toBase(this.entry.change);
    // Half a coin is not rounded up.
    const inCoins = roundTo(Math.max(change - 1e-4, 0), this.master.digits);
    return inWholeSteps(inCoins, this.order.roundoff[0].description);
  }

  /** It lies on the table already, in whichever currency. */
  tipTheChange(): void {
    this.keepTip(this.tipInChange);
    this.totals = this.calculator.calculateOrderAmount(this.order);
    this.entry.owe(this.totals.baldue);
  }

  /** Why the tendered amount can't be taken in this tender. */
  faultOf(tender: Tender): PaymentFault | undefined {
    const { entry } = this;
    const { room, change } = effectsOf(tender);
    if (entry.tendered <= 0) return 'noAmount';
    if (this.totals.baldue <= 0) return 'paidInFull';
    if (this.paidNow <= 0) return 'noAmount';
    if (!change && entry.change > 0) return 'aboveDue';
    if (takesOnlyPostings(this.order.guestdata) && (!room || isExternalPosting(tender))) return 'postingOnly';
    if (this.order.paymentdata.some((line) => isOwnPosting(line) && isLive(line))) return 'posted';
    return room && !this.isWholeBillTendered ? 'partialPosting' : undefined;
  }

  /** What paying the tendered amount this way would cost. Changes nothing. */
  surchargeOf(objPayment: Tender): Surcharge | undefined {
    if (!effectsOf(objPayment).surcharge) return undefined;
    const objScreen = { moneytender: this.paidNow };
    const trial = { ...this.order, roundoff: this.order.roundoff.map((line) => ({ ...line })) };
    const { surChargeData, finalTotal } = this.calculator.calculateOrderAmount(trial, {
      objPayment,
      objScreen,
    });
    if (surChargeData.total === undefined) return undefined;
    const growth = round4(finalTotal - this.totals.finalTotal, finalTotal);
    return { line: surChargeData as ExtraChargeLine, growth };
  }

  /** The line for the tendered amount. With a surcharge, `reset` must follow whether it is taken or not. */
  paymentOf(tender: Tender, shown: ShownTime, surcharge?: Surcharge): Payment {
    const { entry } = this;
    const growth = surcharge?.growth ?? 0;
    if (surcharge) entry.raise(growth);
    const { clears, tendered, selectedCurrency } = entry;
    const amount = round4(this.paidNow + growth);
    const partInCurrency = entry.isInBase ? 0 : tendered;
    const line: PaymentLine = {
      ...this.factory.initPaymentObj({
        ...tender,
        ...shown,
        amount,
        exchangeamount: text4(clears ? entry.fromBase(amount) : partInCurrency),
        currencyunkid: selectedCurrency.currencyunkid,
        exchangerate1: selectedCurrency.exchangerate1,
        exchangerate2: selectedCurrency.exchangerate2,
        extracharge: surcharge ? [surcharge.line] : [],
        baldue: clears ? '0.0000' : -entry.due,
        paymentremarks: '',
        time: this.master.now(),
      }),
      account_code: (kindOf(tender) === 'CITYLEDGER' && tender.account_code) || '',
      shortcode: tender.shortcode,
      add: 0,
    };
    if (!clears) return { line, changedue: NO_CHANGE };

    const changedue = this.changeDue(this.totals.finalTotal + growth);
    const cash = `|${changedue.moneytendered}|${changedue.amount}`;
    return { line: { ...line, description: line.description + cash, paymentremarks: `0${cash}` }, changedue };
  }

  take({ line, changedue }: Payment): void {
    this.order.paymentdata.push(line);
    this.order.guestdata.generateReceiptNo = changedue.show ? 1 : 0;
    this.reset();
  }

  /** For a line that nobody else has heard of. */
  remove(line: PaymentLine): void {
    this.order.paymentdata = this.order.paymentdata.filter((other) => other !== line);
    this.order.guestdata.generateReceiptNo = 0;
    this.reset();
  }

  voidPayment(line: PaymentLine, reason: string, shown: ShownTime): void {
    const voided = {
      updated: -1,
      void: VoidKind.voidItem,
      voidtime: this.master.now(),
      voiduserunkid: this.master.userId,
    };
    const { displaydate: voiddisplaydate, displaytime: voiddisplaytime } = shown;
    Object.assign(line, voided, { reason, voiddisplaydate, voiddisplaytime, currentvoidpayment: true });
    for (const surcharge of line.extracharge) Object.assign(surcharge, voided);
    this.reset();
  }

  /** What has been paid above the total, in the base currency's coins. */
  get surplus(): number {
    return -roundTo(this.totals.baldue, this.master.digits);
  }

  /** The same tender pays what the bill costs now without that payment, if that is anything, at that payment's rate. */
  payAnew(line: PaymentLine, tender: Tender, currency: Currency, reason: string, shown: ShownTime): void {
    const hadSurcharge = line.extracharge.some(isLive);
    this.voidPayment(line, reason, shown);
    if (this.surplus >= 0) return;
    const { exchangerate1 = '', exchangerate2 = '' } = line;
    const rates = { exchangerate1, exchangerate2 };
    this.entry.currencyChange(hasRates(rates) ? { ...currency, ...rates } : currency);
    this.take(this.paymentOf(tender, shown, hadSurcharge ? this.surchargeOf(tender) : undefined));
  }

  /** What this order has put on the account, or taken off, that its balance at the back office doesn't know of yet. */
  unsavedOnAccount(accountId: string | undefined): number {
    const sumOf = (lines: PaymentLine[]) => lines.reduce((sum, line) => sum + num(line.amount), 0);
    const lines = this.order.paymentdata.filter((line) => sameId(line.cfaccountunkid, accountId));
    const added = lines.filter((line) => isLive(line) && isUnstored(line));
    const takenOff = lines.filter((line) => isVoidedHere(line) && !isUnstored(line));
    return round4(sumOf(added) - sumOf(takenOff));
  }

  private keepTip(amount: number): void {
    const value = roundTo(amount, this.master.digits);
    const { tipdata } = this.order;
    if (value) tipdata.push(this.factory.initTip({ value }, tipdata.length));
  }

  private changeDue(billTotal: number): ChangeDue {
    const { change, tendered, selectedCurrency, baseCurrency, isInBase } = this.entry;
    const amountinbase = String(tidy(this.entry.toBase(change)));
    return {
      show: true,
      amount: withSign(change, selectedCurrency),
      amountNonFormatted: change,
      amountinbase,
      exchangedvalue: isInBase ? amountinbase : change,
      moneytendered: withSign(tendered, selectedCurrency),
      billamount: withSign(billTotal, baseCurrency),
    };
  }
}
