import { table } from '../core/store.ts';

/** Cash that went into or out of the drawer other than by an order. */
export interface ShiftMovement {
  trantype: 'OPEN' | 'PAYIN' | 'PAYOUT' | 'BANK';
  trandatetime: string;
  currencyunkid: string;
  currencyamount: number;
  baseamount: number;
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
}

export const shifts = table<Shift, 'shiftunkid'>('shift', 'shiftunkid', ['userunkid']);
