import type { DayCounts } from '../../core/guest-message.ts';
import type { Flag, Id, Numeric } from '../../core/records/values.ts';

// All dates are texts like "2024-03-05".

export interface DayCloseOutletRow {
  outletunkid: Id;
  outlet_name: string;
  workingdate: string;
  next_audit_date: string;
  /** Running orders, and past synchronised ones that are still open. */
  count: Numeric;
  syncOrderCount: Numeric;
  /** "YES" when the day may be closed now. */
  status: string;
}

export interface DayCloseOrderRow {
  foliounkid: Id;
  guestunkid: Id;
  outletunkid: Id;
  orderno: string;
  /** An `OrderTypeCode`. */
  order_type: Numeric;
  table_name: string;
  foliodatetime: string;
  takenby: string;
  total: Numeric;
  payment: Numeric;
  due: Numeric;
  paymenttype: string;
}

export interface RunningOrders {
  orders: DayCloseOrderRow[];
  dayCloseDate: string;
  serverdate: string;
}

/** The next working date lies from `mindate` to `serverdate`. */
export interface DayCloseSummary extends DayCounts {
  currentdate: string;
  serverdate: string;
  mindate: string;
}

export interface SignedInUser {
  name: string;
  /** A device's name, "Browser" or "IONBROWSER". */
  login_from: string;
  logindatetime: string;
  appdeviceunkid?: Id;
  /** The asking terminal's own entry. */
  isSelf?: Flag | boolean;
}

export interface OutletSignedInUsers {
  outletunkid: Id;
  users: SignedInUser[];
}
