import type { LedgerAccount } from '../../src/core/records/master-data.ts';
import { table } from '../core/store.ts';

export interface Account extends LedgerAccount {
  kind: 'CITYLEDGER' | 'NOCHARGE' | 'SUPPLIER';
  opening_balance: number;
}

export const accounts = table<Account, 'cfaccountunkid'>('account', 'cfaccountunkid', ['kind']);
