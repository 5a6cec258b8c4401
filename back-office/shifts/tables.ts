import type { DenominationEntry, ShiftTransactionType } from '../../src/services/shifts/shift-records.ts';
import { table } from '../core/store.ts';

/** Cash that went into or out of the drawer other than by an order. */
export interface ShiftMovement {
  id: string;
  trantype: ShiftTransactionType;
  trandatetime: string;
  currencyunkid: string;
  currencyamount: number;
  baseamount: number;
  remarks: string;
  isvoid?: boolean;
}

export interface CurrencyCount {
  currencyunkid: string;
  expected: number;
  counted: number;
  notes: DenominationEntry[];
}

/** As it stood at the end: an order that is voided later changes nothing of it. In the base currency. */
export interface Closing {
  closedby: string;
  cash: number;
  expected: number;
  counted: number;
  /** Expected less counted. */
  variance: number;
  currencies: CurrencyCount[];
}

/** Money that an order was paid with, or that went over the counter for one. */
export interface Taking {
  paymentmethod: string;
  paymenttype: string;
  currencyunkid?: string | null;
  amount: number;
  exchangeamount: number;
}

export interface Shift {
  shiftunkid: string;
  shiftno: number;
  userunkid: string;
  startedby: string;
  /** By the device's clock. */
  started_time: string;
  /** By the server's. */
  startdbtime: string;
  /** Empty while the shift is running. */
  closed_time: string;
  printcount: number;
  movements: ShiftMovement[];
  /** Beside the payments of its own orders: what accounts have paid, and what was given back for an order of another shift. */
  otherTakings?: Taking[];
  closing?: Closing;
}

export const shifts = table<Shift, 'shiftunkid'>('shift', 'shiftunkid', ['userunkid']);
