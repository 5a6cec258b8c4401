import { paths } from '../core/paths.ts';
import { items, units } from './tables.ts';

paths({
  'inv_item/getInventoryData': { run: () => ({ data: { items: items.all(), units: units.all() } }) },
});
