import type { OrderRecord, PaymentLine, StoredTotals } from '../../src/order/engine/order-record.ts';
import { table } from '../core/store.ts';

export type FolioState = 'running' | 'settled' | 'voided' | 'wastage';

export interface VoidData {
  kind: 'voided' | 'wastage';
  user: string;
  /** Who was signed in, where somebody else has approved it. */
  teller?: string;
  time: string;
  reasonunkid: string;
  /** "SPLIT", "MERGE" or "OTHER" when its lines went into other orders. */
  absorbedBy?: string;
}

/** An order as the devices read it, and what only the back office knows about it. */
export interface Folio extends OrderRecord {
  foliounkid: string;
  guestunkid: string;
  outlet: string;
  day: string;
  state: FolioState;
  /** Client key and change code of the first save, by which a copy without `foliounkid` is known again. */
  born: string;
  sums: StoredTotals;
  paymentdata: (PaymentLine & { shift?: string })[];
  voided?: VoidData;
  /** Synchronised after its day was closed. */
  syncedLate?: boolean;
  /** Digests of the last copies that came without an id, so that a repeat changes nothing. */
  taken: string[];
  /** The version (header `hash_code`) that last changed the header or a part, by "header" or the part's id. */
  changedIn: Record<string, number>;
  /** Which device changed the quantity of a line by how much, and `upon` which version. */
  quantityChanges?: { line?: string; by: number; device?: string; upon: number }[];
  /** Likewise which field of a line was overwritten, and what it held. */
  fieldChanges?: { line?: string; field: string; was: string; device?: string; upon: number }[];
  /** Set while the order is exactly what one device last sent, which may never have got the answer. */
  lastSender?: { sender: string; base: number; stamp: string };
}

/** An order or a document that somebody is working on. */
export interface Lock {
  id: string;
  kind: string;
  record: string;
  login: string;
  /** Time in ms. */
  takenAt: number;
}

interface Counter {
  id: string;
  name: string;
  last: number;
}

export const folios = table<Folio, 'foliounkid'>('folio', 'foliounkid', [
  'outlet',
  'day',
  'state',
  'guestunkid',
  'born',
]);
export const locks = table<Lock, 'id'>('lock', 'id', ['record']);
const counters = table<Counter, 'id'>('counter', 'id', ['name']);

/** Counts from 1, for each outlet and kind of number. */
export function nextNumber(outletunkid: string, kind: string): number {
  const name = `${outletunkid} ${kind}`;
  const counter = counters.find({ name });
  return (counter ? counters.save({ ...counter, last: counter.last + 1 }) : counters.add({ name, last: 1 }))
    .last;
}

/** The stored orders among ids joined by commas, in the order asked for. */
export function foliosOf(ids: string): Folio[] {
  return [...new Set(ids.split(','))].flatMap((id) => folios.get(id.trim()) ?? []);
}

/** The order as devices get it. */
export function deviceCopy(folio: Folio): OrderRecord {
  const { guestdata, orderdata, discountdata, extrachargedata, paymentdata, tipdata, roundoff, trandata } =
    folio;
  return { guestdata, orderdata, discountdata, extrachargedata, paymentdata, tipdata, roundoff, trandata };
}
