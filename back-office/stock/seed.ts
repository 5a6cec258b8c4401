import type { InventoryItem, InventoryUnit } from '../../src/core/records/master-data.ts';
import type { Seed } from '../core/seed.ts';
import { items, units } from './tables.ts';

export function seed(source: Seed): void {
  const section = source.section<{ units: InventoryUnit[]; items: InventoryItem[] }>('stock');
  source.load(units, section?.units);
  source.load(items, section?.items);
}
