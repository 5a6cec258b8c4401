/*
 * Checks two header rules on plain data, without Angular: how many unsaved orders leave room for
 * another, and which outlets a user may change to.
 */
import { expect, test } from 'vitest';
import { outletChoices, type OutletFacts } from './outlet-change.rules.ts';
import { hasRoomForNewOrder } from './strip.rules.ts';

test('five unsaved orders are the most, over all tables; saved ones do not count', () => {
  const table = (label: string, ...unsaved: boolean[]) => ({
    label,
    order_type: 1,
    orders: unsaved.map((isNew, index) => ({ guestunkid: `${label}-${index}`, isNew })),
  });
  // 3 + 1 unsaved make four, which leaves room although five orders are listed; 3 + 2 make five,
  // which doesn't.
  expect(hasRoomForNewOrder([table('T1', true, true, true), table('T2', true, false)])).toBe(true);
  expect(hasRoomForNewOrder([table('T1', true, true, true), table('T2', true, true)])).toBe(false);
});

const all: OutletFacts['all'] = [
  { outletunkid: '1', outlet_name: 'Here', outlettype: 'BOTH', outlet_peripheral_enable: 1 },
  { outletunkid: '2', outlet_name: 'Bar', outlettype: 'OUTLET', outlet_peripheral_enable: '0' },
  { outletunkid: '3', outlet_name: 'Pool', outlettype: 'OUTLET', outlet_peripheral_enable: '1' },
  { outletunkid: '4', outlet_name: 'Store', outlettype: 'STORE', outlet_peripheral_enable: '1' },
];

// Each case overrides a few defaults. With `modePerOutlet`, only outlets with the current one's
// peripheral setting remain: 1 gives Pool, 0 gives Bar, with numbers and strings compared alike.
test.each<[Partial<OutletFacts>, string]>([
  [{}, 'Bar Pool'],
  [{ withStores: true }, 'Bar Pool Store'],
  [{ modePerOutlet: true }, 'Pool'],
  [{ modePerOutlet: true, current: { outletunkid: '1', outlet_peripheral_enable: 0 } }, 'Bar'],
  [{ own: all.slice(0, 2) }, 'Bar (Pool)'],
])('outlets offered, case %#', (facts, offered) => {
  const choices = outletChoices({
    all,
    own: all,
    current: all[0],
    withStores: false,
    modePerOutlet: false,
    ...facts,
  });
  // Parentheses mark a choice that is listed but disabled, like Pool for a user whose own outlets
  // are the first two.
  expect(choices.map(({ value, disable }) => (disable ? `(${value})` : value)).join(' ')).toBe(offered);
});
