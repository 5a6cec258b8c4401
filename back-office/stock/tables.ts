import type { InventoryItem, InventoryUnit } from '../../src/core/records/master-data.ts';
import { table } from '../core/store.ts';

export const items = table<InventoryItem, 'itemmasterunkid'>('item', 'itemmasterunkid');
export const units = table<InventoryUnit, 'unitunkid'>('unit', 'unitunkid');
