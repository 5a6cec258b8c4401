/*
 * Checks which questions `canOrderItem` raises for a product, one changed field or receipt type at
 * a time. Each case lays its changes over the same soup, and only the answers that are set are
 * compared. The clock is replaced by a rule on the closing time, so the results don't depend on
 * when the tests run.
 */
import { describe, expect, it } from 'vitest';
import type { MenuProduct } from '../../core/records/menu-records.ts';
import { ItemOrderRules } from './item-order-rules.ts';

/**
 * Anything that closes at 11:00 is out of hours; a record without times is on offer.
 */
const rules = new ItemOrderRules({ checkTiming: (record) => record.active_time_to !== '11:00' });
const soup: MenuProduct = {
  productunkid: '1',
  menutranunkid: '9',
  product_name: 'Soup',
  price: 6,
  sortkey: 1,
  isactive: '1',
};
/**
 * Keyed by product id, then by group id. The soup's own id, 1, is left out, so it has no
 * modifiers.
 */
const modifiers = {
  2: { 7: { isforcemodifier: '0' } },
  3: { 7: { isforcemodifier: '0' }, 8: { isforcemodifier: '1' } },
  4: { 8: { isforcemodifier: '1', active_time_to: '11:00' } },
};

describe('what a product needs before it is ordered', () => {
  // Receipt types: 0 is by seat and course, 1 by seat, 2 plain, 3 by course.
  it.each<[string, Partial<MenuProduct>, number, object]>([
    ['plain list', {}, 2, { isActive: true }],
    ['by seat and course', {}, 0, { isActive: true, askPax: true, askCourse: true }],
    ['by seat', {}, 1, { isActive: true, askPax: true }],
    ['by course, having none', { courseunkid: '' }, 3, { isActive: true, askCourse: true }],
    ['by course, having one', { courseunkid: '4' }, 3, { isActive: true }],
    ['quantity', { ask_qty: '1', soldbyweight: '' }, 2, { isActive: true, askQty: 1 }],
    ['weight', { ask_qty: 1, soldbyweight: '1' }, 2, { isActive: true, askQty: 2 }],
    ['weight that is never asked', { ask_qty: '0', soldbyweight: '1' }, 2, { isActive: true }],
    ['optional modifiers', { productunkid: '2' }, 2, { isActive: true }],
    ['forced modifiers', { productunkid: '3' }, 2, { isActive: true, hasModifiers: true }],
    ['forced modifiers that are out of hours', { productunkid: '4' }, 2, { isActive: true }],
    ['out of hours', { active_time_to: '11:00', isopenprice: '1' }, 2, { isOpenPrice: true }],
    ['switched off', { isactive: '0', isfreeze: 1, ask_qty: '1' }, 0, {}],
    ['empty item group', { isitemgroup: '1', products: {} }, 0, { isActive: true, isItemGroup: true }],
    [
      'frozen item group',
      { isitemgroup: '1', isfreeze: 1, products: { 1: soup } },
      0,
      { isActive: true, isItemGroup: true, isFreeze: true, hasProduct: true },
    ],
  ])('%s', (_, product, receiptType, expected) => {
    const result = rules.canOrderItem({ ...soup, ...product }, receiptType, modifiers);
    // Drops false and 0, so a flag that is wrongly set fails a case just as a missing one does.
    expect(Object.fromEntries(Object.entries(result).filter(([, value]) => value))).toEqual(expected);
  });
});
