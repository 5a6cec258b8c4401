/*
 * Checks `chooseLanding` with a table of cases, each a multimode setting, the codes held and
 * whatever differs from the defaults in `land`. The rows cover the ordinary user, the one held to
 * a single module, the store and the two redirects.
 */
import { describe, expect, test } from 'vitest';
import type { PageName } from '../pages.ts';
import { chooseLanding, type Landing, type LandingFacts } from './landing.rules.ts';

/**
 * All types are on, so only a row with its own `activeTypes` can fail for a missing type.
 */
const ALL_TYPES = { dinein: true, takeaway: true, roomservice: true, delivery: true, nocharge: true };
const page = (name: PageName): Landing => ({ kind: 'page', page: name });
const order = (orderType: number): Landing => ({ kind: 'newOrder', orderType });
const denied = (title: string): Landing => ({ kind: 'denied', title });
const REFUSED: Landing = { kind: 'refused' };
const STORE = { outletType: 'STORE' };

/** `mode` is "op st". */
function land(mode: string, codes: string, more: Partial<LandingFacts>): Landing {
  const [op, st] = mode.split(' ');
  // `more` is spread last and replaces whole values: `{ takeaway: true }` leaves dine-in unset
  // rather than on.
  return chooseLanding({
    outletType: 'BOTH',
    multimode: { op, st },
    privileges: codes.split(' '),
    activeTypes: ALL_TYPES,
    ...more,
  });
}

type Case = [mode: string, codes: string, more: Partial<LandingFacts>, expected: Landing];

describe('the landing', () => {
  // An `op` without a destination, such as 9, falls back to the order summary with `st` 0 but is
  // refused with `st` 1. For stores the page list in the rules decides, not the order of the codes
  // in a row.
  test.each<Case>([
    ['0 0', '154', {}, page('OrderSummaryPage')],
    ['1 0', '151', {}, page('DineInPage')],
    ['2 1', '152', {}, order(2)],
    ['3 0', '170', {}, page('RoomServicePage')],
    ['4 1', '189', {}, page('DeliveryManagerPage')],
    ['5 0', '251', {}, order(5)],
    ['9 0', '154', {}, page('OrderSummaryPage')],
    ['3 0', '152 154', {}, denied('Room Service')],
    ['1 0', '151', { activeTypes: { takeaway: true } }, denied('Dine-In')],
    ['2 1', '152', { activeTypes: { dinein: true } }, REFUSED],
    ['2 1', '154', {}, REFUSED],
    ['9 1', '154', {}, REFUSED],
    ['2 0', '192 263 193', STORE, page('PurchaseOrderPage')],
    ['2 0', '192 238 263', STORE, page('IndentPage')],
    ['2 0', '192', STORE, denied('Inventory')],
    ['2 0', '193 152', STORE, { kind: 'inventoryRefused' }],
    ['2 0', '152 192 209', { redirect: 'INVENTORY' }, page('PhysicalStockPage')],
    ['2 0', '152 155', { redirect: 'REPORT' }, page('ReportPage')],
    ['2 0', '152', { redirect: 'REPORT' }, REFUSED],
  ])('mode %s with %s and %j', (mode, codes, more, expected) => {
    expect(land(mode, codes, more)).toEqual(expected);
  });
});
