/** A number as the records hold it. Missing, null and '' mean "not set"; 0 is set. */
export type KeypadNumber = number | string | null | undefined;

export interface KeypadParams {
  /** Comes back with the value. "qty", "seat", "pin" and "tip" have entry rules or hints of their own. */
  action: string;
  title?: string;
  min?: KeypadNumber;
  max?: KeypadNumber;
  initVal?: KeypadNumber;
  showDot?: boolean;
  /** A quantity and an amount, linked by `actualPrice`; the value is always the quantity. */
  soldByWeight?: boolean;
  actualPrice?: KeypadNumber;
  /** "password" masks the entry. */
  inputType?: string;
  isModal?: boolean;
}

export interface KeypadResult {
  action: string;
  value: string;
}

/** From an embedded keypad: with `error` and `next` after every key, without them on Enter. */
export interface KeypadReport extends KeypadResult {
  error?: boolean;
  next?: false;
}
