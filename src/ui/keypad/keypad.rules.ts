import { toDecimals } from '../../order/engine/amounts.ts';
import type { KeypadNumber, KeypadParams } from './keypad-params.ts';

const DECIMALS = 4;
const SEAT_DIGITS = 3;

export type WeightField = 'QTY' | 'PRICE';

export function isSet(limit: KeypadNumber): limit is number | string {
  return limit !== undefined && limit !== null && limit !== '';
}

function decimalsOf(text: string): number {
  return text.split('.')[1]?.length ?? 0;
}

/** The text after one more key; undefined when the key is refused. */
function withKey(text: string, key: string, action: string): string | undefined {
  if (text.includes('.')) {
    const room = DECIMALS - decimalsOf(text);
    return key === '.' || room <= 0 ? undefined : text + key.slice(0, room);
  }
  if (key === '.') return `${text || '0'}.`;
  if (action === 'pin') return text + key;
  if (text === '0') return Number(key) ? key : text;
  return action === 'seat' && Number(text) ? (text + key).slice(0, SEAT_DIGITS) : text + key;
}

/** What has been typed on one keypad. It reads `params` at each use, so limits and price may change. */
export class KeypadEntry {
  /** What the keys edit; by weight, the selected field. */
  text: string;
  selected: WeightField = 'QTY';
  quantity: string;
  amount = '';
  /** Until the first press, typing replaces the initial value. */
  untouched = true;

  private readonly params: KeypadParams;

  constructor(params: KeypadParams) {
    this.params = params;
    this.text = this.quantity = String(params.initVal ?? '');
    this.link();
  }

  /** What Enter hands over. */
  get value(): string {
    return this.selected === 'PRICE' ? this.quantity : this.text;
  }

  get outOfRange(): boolean {
    const { min, max } = this.params;
    const number = Number(this.value);
    return isSet(min) && isSet(max) && !(number >= Number(min) && number <= Number(max));
  }

  get weighsNothing(): boolean {
    return !!this.params.soldByWeight && !Number(this.quantity);
  }

  get acceptable(): boolean {
    return this.value !== '' && !this.outOfRange && !this.weighsNothing;
  }

  /** What an embedded keypad tells its host after a key; without both limits nothing is an error. */
  get report(): { value: string; error: boolean } {
    const { min, max, soldByWeight } = this.params;
    const missing = this.text === '' || (this.text === '0' && Number(min) !== 0);
    return {
      value: soldByWeight ? this.quantity : this.text,
      error: isSet(min) && isSet(max) && (missing || this.outOfRange),
    };
  }

  /** `key` is a digit, "00" or "."; answers whether it was taken. */
  press(key: string): boolean {
    const text = withKey(this.untouched ? '' : this.text, key, this.params.action);
    if (text !== undefined) this.set(text);
    return text !== undefined;
  }

  backspace(): void {
    const mayBeEmpty = this.params.action === 'qty' || this.params.action === 'pin';
    this.set(this.text.slice(0, -1) || (mayBeEmpty ? '' : '0'));
  }

  clear(): void {
    this.set(this.params.action === 'pin' ? '' : '0');
  }

  select(field: WeightField): void {
    this.selected = field;
    this.text = field === 'QTY' ? this.quantity : this.amount;
  }

  /** Gives what brings everything back to how it is now. */
  remember(): () => void {
    const now = { ...this };
    return () => Object.assign(this, now);
  }

  /** After a change of the unit price: the quantity stays, the amount follows. */
  reprice(): void {
    this.select('QTY');
    this.link();
  }

  private set(text: string): void {
    this.untouched = false;
    this.text = text;
    this.link();
  }

  private link(): void {
    const price = Number(this.params.actualPrice ?? 0);
    if (this.selected === 'QTY') {
      this.quantity = this.text || '0';
      this.amount = toDecimals(Number(this.text) * price, DECIMALS);
    } else {
      this.amount = this.text || '0';
      this.quantity = toDecimals(price ? Number(this.text) / price : 0, DECIMALS);
    }
  }
}
