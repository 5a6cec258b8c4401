import type { LedgerAccount } from '../../src/core/records/master-data.ts';
import type { AccountTransaction } from '../../src/order/api/account-records.ts';
import { table } from '../core/store.ts';

export interface Account extends LedgerAccount {
  kind: 'CITYLEDGER' | 'NOCHARGE' | 'SUPPLIER';
  opening_balance: number;
  city?: string;
  country?: string;
}

export const accounts = table<Account, 'cfaccountunkid'>('account', 'cfaccountunkid', ['kind']);

/** A receipt or payment that was entered in an account's ledger, as it was sent. */
export interface AccountEntry extends AccountTransaction {
  id: string;
  stored_at: string;
  isvoid: boolean;
}

export const accountEntries = table<AccountEntry, 'id'>('account_entry', 'id', ['contractunkid']);
