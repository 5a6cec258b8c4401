/** What a manager can be asked to approve. */
export type ManagerOperation =
  | 'OrderDiscount'
  | 'ItemDiscount'
  | 'canOrderAfterDayCloseHours'
  | 'VoidOrder'
  | 'VoidItem'
  | 'CashBack'
  | 'Guestcheck'
  | 'Receipt'
  | 'ReprintReceipt'
  | 'ReprintGuestcheck';

export interface ManagerCredentials {
  username: string;
  password: string;
  operation: string;
}

/** The back office's word on a manager who may do the operation. */
export interface ManagerGrant<Discount = unknown> {
  userunkid: string;
  privileges: string[] | string;
  discount?: Discount[];
}

/** The result of the manager prompt. */
export interface ManagerApproval<Discount = unknown> {
  action: true;
  /** The discounts that the manager may give; empty unless a discount was asked for. */
  data: Discount[];
  userunkid: string;
  privileges: ManagerGrant['privileges'];
}

/** Asks the back office about a manager. The session service provides it. */
export abstract class ManagerCheck {
  /** Rejects with `{ status: 'error', message }`, the message being for the user. */
  abstract validateManager(credentials: ManagerCredentials): Promise<{ data: ManagerGrant }>;
}
