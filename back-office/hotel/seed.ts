/*
 * Loads the stays of the seed's hotel section, passing `DEFAULTS` for the fields they leave out.
 */
import type { Seed } from '../core/seed.ts';
import { stays, type Stay } from './tables.ts';

const DEFAULTS = {
  authcode: 'brindlecove-hotel',
  guestemail: '',
  guestmobile: '',
  ratetype: 'Room only',
  adult: '2',
  child: '0',
  remarks: '',
};

export function seed(source: Seed): void {
  source.load(stays, source.section<{ stays: Stay[] }>('hotel')?.stays, DEFAULTS);
}
