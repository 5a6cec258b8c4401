import { describe, expect, test } from 'vitest';
import { MANAGER_MENU, ORDERING_MENU } from './menu-entries.ts';
import { buildMenu, isShiftOver, isWithinMode, type MenuFacts } from './menu.rules.ts';

const FACTS: MenuFacts = {
  platform: 'web',
  outletType: 'BOTH',
  privileges: [],
  activeTypes: { dinein: true, takeaway: true, roomservice: true, delivery: true, nocharge: true },
  hotelPosting: false,
  shifts: false,
  dayClose: false,
  contactless: false,
  inventory: true,
  peripheralMode: false,
  caption: (key) => key,
};

describe('the menu', () => {
  test.each<[codes: string, more: Partial<MenuFacts>, expected: string]>([
    ['152 155 158 192 193', { outletType: 'STORE' }, '3: PURCHASEORDER; 5: REPORT ACCOUNTLOOKUP'],
    [
      '155 158 192 193',
      { outletType: 'STORE', platform: 'android', shifts: true },
      '2: SHIFTMANAGEMENT INVENTORY; 5: REPORT ACCOUNTLOOKUP',
    ],
    ['151 170 160 313 37', {}, '1: DINEIN; 2: NOSALE'],
    [
      '151 170 160 313 37',
      { hotelPosting: true, dayClose: true, contactless: true, peripheralMode: true },
      '1: DINEIN ROOMSERVICE; 2: BLOCKLIST DAYCLOSE NOSALE; 4: PeripheralSettings',
    ],
    ['151 152 154', { activeTypes: { takeaway: true } }, '1: TAKEAWAY ORDERSUMMARY'],
    ['155', { platform: 'electron' }, '2: REPORT MINIREPORT; 4: SHORTCUTLIST'],
    ['192 193', { outletType: 'OUTLET' }, ''],
    ['192 193', { inventory: false }, ''],
    ['151 152', { caption: (key) => (key === 'navigation.lbl21' ? '' : key) }, '1: TAKEAWAY'],
  ])('with %s and %j', (codes, more, expected) => {
    const shown = buildMenu({ ...FACTS, privileges: codes.split(' '), ...more }).map(
      ({ key, value }) => `${key}: ${value.map((entry) => entry.defaultPageName).join(' ')}`,
    );
    expect(shown.join('; ')).toBe(expected);
  });

  test.each([
    ['DINEIN', '2', '0', true],
    ['DINEIN', '2', '1', false],
    ['DASHBOARD', '2', '1', false],
    ['TAKEAWAY', '2', '1', true],
    ['SHIFTMANAGEMENT', '2', '1', true],
    ['DASHBOARD', '0', '1', true],
  ])('%s for op %s, st %s: %s', (name, op, st, allowed) => {
    const entry = [...ORDERING_MENU, ...MANAGER_MENU].find((row) => row.defaultPageName === name)!;
    expect(isWithinMode(entry, { op, st })).toBe(allowed);
  });

  test.each([
    ['2024-03-04 10:31:00', 8, false],
    ['2024-03-04 10:30:00', '8', true],
    ['2024-03-01 10:30:00', undefined, false],
    ['nonsense', 8, false],
  ])('at 18:00 a shift from %s with at most %s hours is over: %s', (startdbtime, maxshifttime, over) => {
    expect(isShiftOver({ startdbtime, maxshifttime }, new Date(2024, 2, 4, 18))).toBe(over);
  });
});
