import type { Id, Numeric } from '../../core/records/values.ts';

export interface CityLedgerAccount {
  contractunkid: Id;
  name: string;
  city: string;
  country: string;
  mobile: string;
  email: string;
  /** The balance. */
  openingbal: Numeric;
  /** The account at the hotel. */
  account_code?: string;
}

export interface CashieringFilter {
  toDate: string;
  startDate: string;
  /** The account's id. */
  accounttype: string;
  format: 'Y-m-d';
  orderby: string;
}

export interface CashieringRow {
  foliodetailunkid: Id;
  Tran_Datetime: string;
  /** Shown as the order's number, and `Order_No` as the receipt's. */
  Folio_No: string;
  Order_No: string;
  Outlet: string;
  Master_Name: string;
  /** Fields joined by "|". After the row's own come the hotel's request id and parameters, if it was told. */
  Description?: string | null;
  Credit: Numeric;
  Debit: Numeric;
  Balance: Numeric;
  isvoid?: Numeric | null;
  mastertypunkid: Numeric;
  /** "PAYMENT" was entered in the ledger, "POSTING" came from an order. */
  Tran_Type: string;
  plumo_token?: string | null;
  /** Anything but "0" came from a goods receipt. */
  is_grn?: Numeric | null;
}

/** A receipt or a payment that is entered in the ledger. */
export interface AccountTransaction {
  setdate: string;
  contractunkid: Id;
  currencyunkid: Id;
  /** "0" receives, "1" pays. */
  crdb: '0' | '1';
  exchangerate1: Numeric;
  exchangerate2: Numeric;
  format: 'Y-m-d';
  /** The payment's method, and its type. */
  masterunkid: Id;
  mastertypeunkid: Id;
  cheque: string;
  comment: string;
  /** In its currency. */
  amount: Numeric;
  baseamount: string;
  userunkid: Id;
  /** The hotel's charges that it pays. */
  chargeid: string[];
  outletunkid: Id;
  template_type: 'receivable' | 'payable';
}
