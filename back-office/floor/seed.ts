/*
 * Fills waiters and floors from the `floor` section, whose short form gives tables as names with
 * seats and assignments as lists of names on the waiter.
 */
import type { Waiter } from '../../src/core/records/master-data.ts';
import type { Seed } from '../core/seed.ts';
import { nextId } from '../core/store.ts';
import { floors, waiters } from './tables.ts';

interface Section {
  /** `serves`: the names of the tables that are assigned to the waiter. */
  waiters: (Waiter & { $: string; serves?: string[] })[];
  /** `tables`: the seats by table name. */
  floors: { $: string; floor_name: string; outletunkid: string; tables: Record<string, number> }[];
}

export function seed(source: Seed): void {
  const section = source.section<Section>('floor');
  // `serves` is needed only for the assignment below and is left out of the stored waiter.
  source.load(
    waiters,
    section?.waiters.map(({ serves, ...waiter }) => waiter),
  );
  for (const { $: floorunkid, tables, ...floor } of section?.floors ?? []) {
    const tablelist = Object.entries(tables).map(([table_name, capacity]) => {
      // The first waiter who lists the name gets the table. Floors aren't told apart, so equal
      // names share a waiter.
      const waiter = section?.waiters.find(({ serves }) => serves?.includes(table_name));
      const assigned = { waiterunkid: waiter?.$ ?? '', color: waiter?.color ?? '' };
      return { tableunkid: nextId(), table_name, floorunkid, capacity, ...assigned };
    });
    floors.save({ floorunkid, ...floor, tablelist });
  }
}
