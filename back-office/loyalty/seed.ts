/*
 * Fills in the loyalty data of the demo: provider settings go into the listed outlets, then the
 * members are loaded. Outlets and products must be there already, since both are looked up.
 */
import { products } from '../catalog/tables.ts';
import { outlets } from '../company/tables.ts';
import type { Seed } from '../core/seed.ts';
import { type Member, members } from './tables.ts';

interface Section {
  outlets: string[];
  provider: string;
  setting: object;
  /** A coupon's products are named by their code. */
  members: Member[];
}

export function seed(source: Seed): void {
  const section = source.section<Section>('loyalty');
  if (!section) return;
  // Unknown outlet ids are passed over.
  for (const outlet of section.outlets.flatMap((id) => outlets.get(id) ?? [])) {
    Object.assign((outlet.outletconfiglist.other ??= {}), {
      third_party_loyalty_name: section.provider,
      [`${section.provider}_loyalty_setting`]: JSON.stringify(section.setting),
    });
    outlets.save(outlet);
  }
  for (const product of section.members
    .flatMap(({ coupons }) => coupons)
    .flatMap((one) => one.products ?? [])) {
    // Swaps the product code for the product's id before the load; an unknown code stays as it is.
    product._id = products.find({ SKU: product._id })?.productunkid ?? product._id;
  }
  source.load(members, section.members);
}
