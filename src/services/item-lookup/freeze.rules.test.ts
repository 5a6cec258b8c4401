/*
 * Checks `frozenAfter` for outlet 7 with items 1 and 12 frozen, one notice per row; undefined
 * means that nothing changed.
 */
import { expect, it } from 'vitest';
import type { FrozenItem } from '../../core/records/master-data.ts';
import { type FreezeNotice, frozenAfter } from './freeze.rules.ts';

const item = (unkid: string): FrozenItem => ({ unkid, product_type: 'ITEM', freeze_reason: null });

// Ids are compared whole: releasing "2" leaves 12 frozen, and the unknown 40 is ignored.
it.each<[FreezeNotice, string[] | undefined]>([
  [{ status: 'FREEZE', FreezeUnFreezeItemsList: [item('3')] }, ['1', '12', '3']],
  [{ status: 'FREEZE', FreezeUnFreezeItemsList: [item('3')], outletunkid: '8' }, undefined],
  [{ status: 'UNFREEZE', unkid: '12,40' }, ['1']],
  [{ status: 'UNFREEZE', unkid: '2' }, undefined],
])('the notice %j leaves %j frozen', (notice, ids) => {
  // The notice is spread last, so a row's own `outletunkid` replaces the 7.
  const frozen = frozenAfter([item('1'), item('12')], { outletunkid: '7', ...notice }, '7');
  expect(frozen?.map(({ unkid }) => unkid)).toEqual(ids);
});
