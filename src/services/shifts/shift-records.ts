import type { Flag, Id, JsonText, Numeric } from '../../core/records/values.ts';

/** "BANK" is a drop into the safe. */
export type MovementKind = 'PAYIN' | 'PAYOUT' | 'BANK';
export type ShiftTransactionType = 'OPEN' | MovementKind;

/** One movement of money: into or out of a shift's drawer, or on a city-ledger account. */
export interface PayInOutRecord {
  /** Both empty for an account. */
  trantype: MovementKind | '';
  shiftunkid: Id;
  currencyunkid: Id;
  currencyamount: string;
  /** With 4 decimals. */
  baseamount: string;
  exchangerate1: Numeric;
  exchangerate2: Numeric;
  /** A hotel that took the payment has added "|request id|parameters". */
  remarks: string;
  trandatetime: string;
  setdate: string;
  account_code?: string;
  chargeid?: string[];
  mastertypeunkid?: Id;
  masterunkid?: Id;
  cheque?: string;
  /** The posting method through which the hotel was told. */
  pmspayment?: Id;
}

export interface ShiftTransactionRow {
  shiftdetailunkid: Id;
  trandate: string;
  trantype: ShiftTransactionType;
  remarks: string | null;
  /** In the movement's currency. */
  amount: Numeric;
  digitsafterdecimal?: Numeric;
  cur_prefix: string;
  cur_suffix: string;
  isvoid: Flag;
}

/** Times are display text, and amounts in the base currency. */
export interface ShiftHead {
  shiftunkid: Id;
  shiftno: Numeric;
  startedtime: string;
  opening_bal: Numeric;
}

export interface RunningShiftRecord extends ShiftHead {
  printcount: Numeric;
  cashpayment: Numeric;
  paid_in: Numeric;
  paid_out: Numeric;
  safe_drop: Numeric;
  expectedamt: Numeric;
  transactionlist?: ShiftTransactionRow[];
}

export interface ShiftSummaryRecord extends ShiftHead {
  printcount: Numeric;
  closedtime: string;
  exp_amt: Numeric;
  act_closing_bal: Numeric;
}

/** The shift's fields are there only for a user whose shift is running. */
export interface ShiftManagerListRow extends ShiftHead {
  userid: Id;
  name: string;
  username: string;
  exp_closing_bal: Numeric;
}

export interface ActiveShiftUserRow {
  userid: Id;
  name: string;
  shiftid: Id;
}

export interface DenominationEntry {
  Note: Numeric;
  Qty?: Numeric;
  Total?: Numeric;
  isActive?: Flag | boolean;
}

/** Fields that aren't named here go back as they came. */
interface CountedRow {
  sign: string;
  exp_closing_bal: Numeric;
  /** What was counted; missing or empty when nothing was. */
  currencyamount?: Numeric;
  baseamount?: Numeric;
  /** Expected less counted. */
  variance?: Numeric;
  trandatetime?: string;
}

/** One currency of a shift that is being closed. */
export interface ShiftClosingRow extends CountedRow {
  currencyunkid: Id;
  exchangerate1: Numeric;
  exchangerate2: Numeric;
  denominations?: JsonText;
  /** The amount comes from counted notes, and can't be typed over. */
  readonly?: boolean;
  shiftunkid?: Id;
}

/** One of several shifts that are closed together, in the base currency. */
export interface MultiShiftClosingRow extends CountedRow {
  shiftunkid: Id;
  name?: string;
  username?: string;
}

export interface ShiftEndRequest {
  closingData: ShiftClosingRow[];
  expectedBaseAmount: number;
  actualBaseAmount: number;
  varianceBaseAmount: number;
  shiftunkid: Id;
  closeddatetime: string;
  multiple: false;
}

export interface MultiShiftEndRequest {
  closingData: MultiShiftClosingRow[];
  /** The ids, joined by commas. */
  shiftunkid: string;
  closeddatetime: string;
  multiple: true;
}
