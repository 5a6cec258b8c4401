/*
 * Fills the guest table from the seed's guests and from further ones built out of bare names.
 */
import type { Seed } from '../core/seed.ts';
import { BLANK_GUEST, guests, type Guest } from './tables.ts';

interface Section {
  guests: Partial<Guest>[];
  /** Further guests, who get a made-up number and one of the addresses. */
  names: string[];
  addresses: Partial<Guest>[];
}

export function seed(source: Seed): void {
  const section = source.section<Section>('guests');
  if (!section) return;
  // Each index gives its own number, and addresses are dealt in turn: with three of them, the
  // fourth name gets the first again.
  const further = section.names.map((name, index) => ({
    name,
    mobile: String(2_025_550_110 + index),
    email: `${name.toLowerCase().replace(/[^a-z]+/g, '.')}@example.com`,
    ...section.addresses[index % section.addresses.length],
  }));
  source.load(guests, [...section.guests, ...further], BLANK_GUEST);
}
