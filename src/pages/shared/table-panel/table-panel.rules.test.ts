import { expect, test } from 'vitest';
import { allowedActions, type PanelSource } from './table-panel.rules.ts';

const own = { foliounkid: '1', guestunkid: '11', userunkid: 'me', due: '12.50' };
const paid = { ...own, due: '0.00' };
const paidOnDevice = { ...own, due: undefined, balancedue: 0 };
const foreign = { ...own, userunkid: 'other' };

test.each([
  ['DINEIN', '72 75 76 168 247', [own], 1, 'newOrder recall settle print reprintKot void'],
  // The floor asks for that right even at one's own table.
  ['DINEIN', '72 75 76 168', [own, own], 2, 'void'],
  ['DINEIN', '80 81 82 76', [own], 1, 'settle transfer split print void'],
  ['DINEIN', '80 81 82 76', [own, own], 2, 'transfer merge mergeAndSettle void'],
  ['ROOMSERVICE', '80 82 83', [own, own], 2, 'merge mergeAndPrint void'],
  ['DINEIN', '81', [{ ...own, morvel_ref_id: 'hub' }], 1, 'print void'],
  ['DINEIN', '75', [paid], 1, 'print void'],
  ['DINEIN', '172', [paidOnDevice], 1, 'recall print void'],
  ['DINEIN', '172', [own], 1, 'print void'],
  ['DINEIN', '72 75', [own, foreign], 0, ''],
  ['DINEIN', '72 247', [foreign], 0, 'newOrder'],
  ['ROOMSERVICE', '72 76', [foreign], 1, 'newOrder settle post print void'],
  ['ROOMSERVICE', '76 hotelIsOff', [own], 1, 'settle print void'],
  ['ROOMSERVICE', '72 left', [], 0, ''],
])('%s, rights %s, cards %j, %i ticked: %s', (source, rights, cards, ticks, actions) => {
  const has = (right: string) => rights.split(' ').includes(right);
  const ticked = cards.slice(0, ticks);
  const state = { hasLeft: has('left'), hotelIsOff: has('hotelIsOff') };
  const facts = { source: source as PanelSource, cards, ticked, ...state, has };
  expect(allowedActions(facts).join(' ')).toBe(actions);
});
