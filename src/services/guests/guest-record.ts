import type { Flag, Id } from '../../core/records/values.ts';

/** One guest, as the form edits it and the back office takes it. */
export interface GuestRecord {
  name: string;
  /** Empty until the guest is added. */
  guestunkid: Id;
  saluation: string;
  address: string;
  city: string;
  state: string;
  zipcode: string;
  country: string;
  mobile: string;
  phone: string;
  email: string;
  fax: string;
  /** "2024-03-05"; the form gives null for none. */
  birthdate: string | null;
  anniversary: string | null;
  gstin: string;
  isNew: Flag;
  format: 'Y-m-d';
}

export type GuestListRow = Pick<
  GuestRecord,
  'guestunkid' | 'name' | 'city' | 'mobile' | 'phone' | 'email'
> & {
  isactive: Flag;
};

export type GuestDetail = Partial<Omit<GuestRecord, 'gstin' | 'isNew' | 'format'>> & {
  gstin_number?: string;
};

export interface Country {
  country_name: string;
}

/** Fields that the detail lacks are empty. Without a detail it is a new guest. */
export function guestRecord(detail?: GuestDetail): GuestRecord {
  const field = (name: keyof GuestDetail) => String(detail?.[name] ?? '');
  return {
    name: field('name'),
    guestunkid: field('guestunkid'),
    saluation: field('saluation'),
    address: field('address'),
    city: field('city'),
    state: field('state'),
    zipcode: field('zipcode'),
    country: field('country'),
    mobile: field('mobile'),
    phone: field('phone'),
    email: field('email'),
    fax: field('fax'),
    birthdate: field('birthdate'),
    anniversary: field('anniversary'),
    gstin: field('gstin_number'),
    isNew: detail ? 0 : 1,
    format: 'Y-m-d',
  };
}
