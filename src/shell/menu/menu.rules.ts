import { readDate } from '../../core/dates/date-forms.ts';
import type { ActiveOrderTypes, MultiMode, ShiftData } from '../../core/records/session-records.ts';
import { isEmpty, isNonZero } from '../../core/records/values.ts';
import { searchable } from '../../core/search-text.ts';
import type { TextKey } from '../../core/texts/text.ts';
import type { PlatformType } from '../../platform/app-platform.ts';
import {
  INVENTORY_MENU,
  MANAGER_MENU,
  type MenuEntry,
  MenuGroup,
  type MenuRow,
  ORDERING_MENU,
  OTHER_MENU,
  WEB_INVENTORY,
} from './menu-entries.ts';

export interface MenuFacts {
  platform: PlatformType;
  outletType: string;
  /** The codes really held: being system-defined opens only the inventory's gate. */
  privileges: readonly string[];
  activeTypes: Partial<ActiveOrderTypes>;
  hotelPosting: boolean;
  shifts: boolean;
  dayClose: boolean;
  contactless: boolean;
  /** The company has the inventory, and the user passes its gate. */
  inventory: boolean;
  peripheralMode: boolean;
  caption: (key: TextKey) => string;
}

export interface MenuSection {
  key: MenuGroup;
  value: MenuEntry[];
  menuGroup: string;
}

const HEADINGS = { 1: 'Ordering', 2: 'Manager', 3: 'Inventory', 4: 'Other', 5: 'Manager' };
const OF_A_STORE = ['REPORT', 'ACCOUNTLOOKUP'];
const HOUR_MS = 3_600_000;

export function buildMenu(facts: MenuFacts): MenuSection[] {
  const isStore = facts.outletType === 'STORE';
  const isWeb = facts.platform === 'web';
  const hasInventory = facts.inventory && (isStore || facts.outletType === 'BOTH');
  const inGroup = (group: MenuGroup) => (row: MenuRow) => ({ ...row, group, pagetitle: titleOf(row, facts) });

  const manager = MANAGER_MENU.flatMap((row) => {
    if (row.defaultPageName === 'REPORT' && !isWeb) row = { ...row, opens: 'web' };
    if (!isStore || row.defaultPageName === 'SHIFTMANAGEMENT') return inGroup(MenuGroup.Manager)(row);
    return OF_A_STORE.includes(row.defaultPageName) ? inGroup(MenuGroup.StoreManager)(row) : [];
  });
  const inventory = isWeb
    ? INVENTORY_MENU.map(inGroup(MenuGroup.Inventory))
    : [inGroup(MenuGroup.Manager)(WEB_INVENTORY)];
  const entries = [
    ...(isStore ? [] : ORDERING_MENU.map(inGroup(MenuGroup.Ordering))),
    ...manager,
    ...(hasInventory ? inventory : []),
    ...(isStore ? [] : OTHER_MENU.map(inGroup(MenuGroup.Other))),
  ].filter((entry) => entry.pagetitle && isOffered(entry, facts));

  return Object.values(MenuGroup)
    .map((key) => ({ key, value: entries.filter(({ group }) => group === key), menuGroup: HEADINGS[key] }))
    .filter(({ value }) => value.length);
}

export function searchMenu(sections: MenuSection[], searchText: string): MenuSection[] {
  const wanted = searchable(searchText.trim());
  const matches = ({ pagetitle }: MenuEntry) => searchable(pagetitle).includes(wanted);
  return sections
    .map((section) => ({ ...section, value: section.value.filter(matches) }))
    .filter(({ value }) => value.length);
}

/** A single-mode user is held to one order type, but may always end the shift. */
export function isWithinMode(entry: MenuRow, { op, st }: Partial<MultiMode> = {}): boolean {
  if (!isNonZero(st) || entry.defaultPageName === 'SHIFTMANAGEMENT') return true;
  return Number(op) === 0 || Number(op) === entry.orderType;
}

/** Hours are rounded: a shift of eight is over after seven and a half. */
export function isShiftOver({ startdbtime, maxshifttime }: ShiftData, now: Date): boolean {
  if (!startdbtime || isEmpty(maxshifttime)) return false;
  const hours = Math.abs(Math.round((now.getTime() - readDate(startdbtime).getTime()) / HOUR_MS));
  return hours >= Number(maxshifttime);
}

function titleOf({ title }: MenuRow, facts: MenuFacts): string {
  return typeof title === 'string' ? facts.caption(title) : title.fixed;
}

function isOffered(row: MenuRow, facts: MenuFacts): boolean {
  const conditions: Partial<Record<string, boolean>> = {
    ROOMSERVICE: facts.hotelPosting,
    MINIREPORT: facts.platform !== 'web',
    BLOCKLIST: facts.contactless,
    SHIFTMANAGEMENT: facts.shifts,
    DAYCLOSE: facts.dayClose,
    SHORTCUTLIST: facts.platform === 'electron',
    PeripheralSettings: facts.peripheralMode,
  };
  return (
    (conditions[row.defaultPageName] ?? true) &&
    (!row.privilege || facts.privileges.includes(row.privilege)) &&
    (!row.needs || !!facts.activeTypes[row.needs])
  );
}
