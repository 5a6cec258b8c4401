import type { MenuConfig, MenuProduct } from '../../src/core/records/menu-records.ts';
import { menuConfig } from '../catalog/menu.ts';

/** Every entry of a menu, the variants of its item groups too. */
export function entriesOf(menuunkid?: string): MenuProduct[] {
  return Object.values((menuConfig(menuunkid) as MenuConfig).menugroup ?? {})
    .flatMap((group) => Object.values(group.menusubgroup))
    .flatMap((subgroup) => Object.values(subgroup.products))
    .flatMap((entry) => [entry, ...Object.values(entry.products ?? {})]);
}
