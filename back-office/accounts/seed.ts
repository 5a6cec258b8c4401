/*
 * Passes the seed's accounts, or undefined without that section, to the loader together with
 * default field values.
 */
import type { Seed } from '../core/seed.ts';
import { accounts, type Account } from './tables.ts';

const DEFAULTS = {
  userpin: '',
  credit_limit: '',
  creditlimit_type: 'NOLIMIT',
  email: '',
  mobile: '',
  opening_balance: 0,
};

export function seed(source: Seed): void {
  source.load(accounts, source.section<{ accounts: Account[] }>('accounts')?.accounts, DEFAULTS);
}
