import { expect, test } from 'vitest';
import { outletChoices, type OutletFacts } from './outlet-change.rules.ts';
import type { StripNotice } from './running-order-strip.ts';
import { applyNotice, hasRoomForNewOrder } from './strip.rules.ts';

const add = (key: string, table?: string, isNew = true): StripNotice => ({
  action: 'add-new-order',
  data: {
    order_type: table ? 1 : 2,
    guestunkid: key,
    display_order_no: key,
    isChild: !!table,
    parentId: table,
    parentName: table,
    isNew,
    setDirty: isNew,
  },
});
const remove = (guestunkid: string): StripNotice => ({ action: 'remove-order', data: { guestunkid } });
const recall = (guestunkid: string): StripNotice => ({
  action: 'order-recall-success',
  data: { guestunkid },
});
const dirty = (guestunkid: string, state: boolean): StripNotice => ({
  action: 'modify-dirty-state',
  data: { guestunkid, state },
});
const stripAfter = (notices: StripNotice[]) => notices.reduce(applyNotice, []);

// ">" is the active button, "*" its dot.
test.each<[string, StripNotice[], string]>([
  ['a new order becomes the active one', [add('a'), add('b')], 'a* >b*'],
  ['an order that is there changes nothing', [add('a'), add('b'), add('a')], 'a* >b*'],
  ['orders of a table share its button', [add('a', 'T1'), add('b', 'T2'), add('c', 'T1')], '>T1* T2*'],
  ['a recall finds the order inside its table', [add('a', 'T1'), add('b', 'T2'), recall('a')], '>T1* T2*'],
  ['a change puts the dot on the table', [add('a', 'T1', false), dirty('a', true)], '>T1*'],
  ['the dot stays for the other order', [add('a', 'T1'), add('b', 'T1'), dirty('b', false)], '>T1*'],
  ['the dot goes with its order', [add('a', 'T1', false), add('b', 'T1'), remove('b')], '>T1'],
  ['a table goes with its last order', [add('a', 'T1'), add('b', 'T2'), remove('a')], '>T2*'],
  ['single orders are saved and removed', [add('a'), add('b'), dirty('b', false), remove('a')], '>b'],
])('%s', (_, notices, shown) => {
  const buttons = stripAfter(notices).map(
    (entry) => `${entry.isactive ? '>' : ''}${entry.label}${entry.isDirty ? '*' : ''}`,
  );
  expect(buttons.join(' ')).toBe(shown);
});

test('five unsaved orders are the most, over all tables; saved ones do not count', () => {
  const four = [add('a', 'T1'), add('b', 'T1'), add('c', 'T1'), add('d', 'T2'), add('saved', 'T2', false)];
  expect(hasRoomForNewOrder(stripAfter(four))).toBe(true);
  expect(hasRoomForNewOrder(stripAfter([...four, add('e', 'T2')]))).toBe(false);
});

const all: OutletFacts['all'] = [
  { outletunkid: '1', outlet_name: 'Here', outlettype: 'BOTH', outlet_peripheral_enable: 1 },
  { outletunkid: '2', outlet_name: 'Bar', outlettype: 'OUTLET', outlet_peripheral_enable: '0' },
  { outletunkid: '3', outlet_name: 'Pool', outlettype: 'OUTLET', outlet_peripheral_enable: '1' },
  { outletunkid: '4', outlet_name: 'Store', outlettype: 'STORE', outlet_peripheral_enable: '1' },
];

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
  expect(choices.map(({ value, disable }) => (disable ? `(${value})` : value)).join(' ')).toBe(offered);
});
