/*
 * Defines the guest record, its table and the blank values that a seeded guest starts from.
 */
import { table } from '../core/store.ts';

export interface Guest {
  contractunkid: string;
  name: string;
  mobile: string;
  phone: string;
  email: string;
  address: string;
  zipcode: string;
  city: string;
  gstin_number: string;
  /**
   * '1' or '0' as text. Compare it with '1', since the text '0' is truthy as well.
   */
  isactive: string;
  /** What only the guest database's form asks for. */
  saluation?: string;
  state?: string;
  country?: string;
  fax?: string;
  birthdate?: string;
  anniversary?: string;
}

export const guests = table<Guest, 'contractunkid'>('guest', 'contractunkid', ['mobile']);

export const BLANK_GUEST: Omit<Guest, 'contractunkid'> = {
  name: '',
  mobile: '',
  phone: '',
  email: '',
  address: '',
  zipcode: '',
  city: '',
  gstin_number: '',
  isactive: '1',
};
