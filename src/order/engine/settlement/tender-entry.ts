import type { Currency } from '../../../core/records/master-data.ts';
import { parseJson } from '../../../core/records/values.ts';
import { isOn, num, round4, roundTo, sameId, tidy, toDecimals } from '../amounts.ts';
import type { Amount, Flag } from '../order-record.ts';
import { toBaseCurrency, toOtherCurrency } from './exchange.ts';

export interface Denomination {
  /** Empty in a slot that the currency doesn't fill. */
  value: string;
  active: boolean;
}

const SLOTS = 5;
const LONGEST = 16;

export function denominationsOf(currency: Currency): Denomination[] {
  const notes = parseJson<{ Note?: Amount; isActive?: Flag | boolean }[]>(currency.denominations) ?? [];
  return Array.from({ length: SLOTS }, (_, slot) => {
    const value = String(notes[slot]?.Note ?? '');
    return { value, active: value !== '' && isOn(notes[slot].isActive) };
  });
}

/**
 * The amount that the guest hands over, against the balance. All amounts are in the selected currency, and are typed,
 * shown and compared in its decimals.
 */
export class TenderEntry {
  /** As typed, so "12." and "0.0" occur. */
  moneytender = '0';
  selectedCurrency: Currency;
  activeDenomination: Denomination[];

  readonly baseCurrency: Currency;
  private readonly baseDigits: number;
  private balanceInBase = 0;
  /** What the cashier has entered of it. A digit goes on with digits only; a note adds to both. */
  private entered: 'nothing' | 'notes' | 'digits' = 'nothing';

  constructor(baseCurrency: Currency, digits: number) {
    this.baseCurrency = this.selectedCurrency = baseCurrency;
    this.activeDenomination = denominationsOf(baseCurrency);
    this.baseDigits = digits;
  }

  get digits(): number {
    return this.isInBase ? this.baseDigits : num(this.selectedCurrency.digitsafterdecimal);
  }

  get isInBase(): boolean {
    return sameId(this.selectedCurrency.currencyunkid, this.baseCurrency.currencyunkid);
  }

  get tendered(): number {
    return num(this.moneytender) || 0;
  }

  get baldue(): number {
    return this.fromBase(this.balanceInBase);
  }

  /** Also when the base currency has no coin for the rest. */
  get clears(): boolean {
    return this.restInBase <= 0;
  }

  /** What would still be due, in the base currency's coins. */
  get restInBase(): number {
    if (this.compare(this.baldue) >= 0) return 0;
    const rest = roundTo(
      this.balanceInBase - this.toBase(this.tendered),
      this.baseDigits,
      this.balanceInBase,
    );
    return Math.max(rest, 0);
  }

  get due(): number {
    return this.clears ? 0 : tidy(this.baldue - this.tendered, this.baldue);
  }

  get change(): number {
    return this.compare(this.baldue) > 0 ? tidy(this.tendered - this.baldue, this.tendered) : 0;
  }

  get exactduevalue(): string {
    return toDecimals(this.baldue, this.digits);
  }

  get nearduevalue(): string {
    return toDecimals(roundTo(num(this.exactduevalue), 0), this.digits);
  }

  /** Above 0 when more is tendered than `amount`. */
  compare(amount: number): number {
    return roundTo(this.tendered, this.digits) - roundTo(amount, this.digits);
  }

  toBase(amount: number): number {
    return this.isInBase ? amount : toBaseCurrency(amount, this.selectedCurrency);
  }

  fromBase(amount: number): number {
    return this.isInBase ? amount : toOtherCurrency(amount, this.selectedCurrency);
  }

  /** Back to the base currency, with the whole balance tendered. */
  reset(balanceInBase: number): void {
    this.currencyChange(this.baseCurrency);
    this.balanceInBase = balanceInBase;
    this.put(String(balanceInBase));
  }

  /** The bill has grown by a tip that is given already: what is tendered stays. */
  owe(balanceInBase: number): void {
    this.balanceInBase = balanceInBase;
  }

  /** The bill has grown by what this very payment costs: that much more is handed over, or less comes back. */
  raise(growthInBase: number): void {
    const { due, change, tendered } = this;
    this.balanceInBase = round4(this.balanceInBase + growthInBase);
    if (!change || tendered < this.baldue) this.put(String(tidy(this.baldue - due, this.baldue)));
  }

  /** What was tendered is converted along, as far as there are coins for it. The whole balance stays the whole. */
  currencyChange(currency: Currency): void {
    const isWhole = this.compare(this.baldue) === 0;
    const inBase = this.toBase(this.tendered);
    this.selectedCurrency = currency;
    this.activeDenomination = denominationsOf(currency);
    this.put(String(isWhole ? this.baldue : roundTo(this.fromBase(inBase), this.digits)));
  }

  addDigit(key: string): void {
    const typed = this.entered === 'digits' ? this.moneytender : '';
    const decimals = typed.split('.').at(1);
    if (key === '.' && decimals !== undefined) return;
    const taken = decimals === undefined ? key : key.slice(0, this.digits - decimals.length);
    if (!taken) return;
    this.entered = 'digits';
    if (decimals === undefined && !num(typed)) this.moneytender = key === '.' ? '0.' : key;
    else if (typed.length < LONGEST) this.moneytender = typed + taken;
  }

  /** The guest gives this note, and not the balance that was put there as well. */
  addSpecialDigit(denomination: string): void {
    const given = this.entered === 'nothing' ? 0 : this.tendered;
    this.put(String(tidy(given + num(denomination))));
    this.entered = 'notes';
  }

  /** Takes the last digit that the cashier sees, and lets the next ones go on from there. */
  backspace(): void {
    const shown = this.entered === 'digits' ? this.moneytender : String(roundTo(this.tendered, this.digits));
    this.moneytender = shown.slice(0, -1) || '0';
    this.entered = 'digits';
  }

  clearMoneyTender(): void {
    this.put('0');
  }

  addNearValue(): void {
    this.put(this.nearduevalue);
  }

  addExactValue(): void {
    this.put(this.exactduevalue);
  }

  /** For the cashier, whose next key replaces it. */
  private put(amount: string): void {
    this.moneytender = amount;
    this.entered = 'nothing';
  }
}
