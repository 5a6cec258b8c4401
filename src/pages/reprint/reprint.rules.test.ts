/*
 * Checks under which heading a line is offered, how its quantity reads and what the printed copy
 * holds. The copies are also run through the label printing itself, so that both sides agree on
 * split quantities.
 */
import { expect, test } from 'vitest';
import type { OrderItemLine } from '../../order/engine/order-record.ts';
import { getItemsForLabelPrint } from '../../print/engine/label-items.ts';
import { blocksOf, quantityText, readyToPrint } from './reprint.rules.ts';

/**
 * A whole, live line of quantity 1 that isn't held; each case overrides what it is about.
 */
const line = (fields: object) =>
  ({ quantity: 1, devideBy: 1, void: 0, hold: 0, holdcourse: 0, ...fields }) as OrderItemLine;

// The last two columns are the expected headings for the kitchen and for labels; undefined means
// that no block takes the line.
test.each([
  ['1', 0, '7', 'active', 'label'],
  ['1', 1, '7', 'void', 'label'],
  ['1', 3, '', 'wastage', undefined],
  ['0', 0, '', 'noKot', 'noLabel'],
  ['0', 1, '', 'voidNoKot', undefined],
  ['0', 3, null, undefined, 'label'],
])(
  'on the KOT %s, void kind %i, label printer %j: under %s and %s',
  (printon_kot, kind, label, ...blocks) => {
    // Void kinds get a reason here, because a void line without one counts as moved and not as
    // called off.
    const lines = [line({ printon_kot, void: kind, reason: kind ? '9' : '', label_deviceunkid: label })];
    expect([false, true].map((forLabels) => blocksOf(lines, forLabels).at(0)?.kind)).toEqual(blocks);
  },
);

test('a dish that has moved to another order is none to be called off', () => {
  expect(blocksOf([line({ printon_kot: '1', void: 1 })], false)).toEqual([]);
});

// The ticket's figure is the undivided quantity and the label's the share: 3 split by 2 gives 3
// and 1.5.
test.each([
  [{ quantity: 3, devideBy: 2 }, '3/2', 3, 1.5],
  [{ quantity: 4, devideBy: 2, hold: 1 }, '2', 4, 2],
  [{ quantity: 0.35, soldbyweight: '1' }, '0.35', 0.35, 0.35],
])('%j reads %s; a ticket gets %d to divide, the labels are %d', (fields, shown, ticket, labels) => {
  const chosen = line({ ...fields, addFlag: 1, modifier: [], label_deviceunkid: 'L' });
  const copy = readyToPrint(chosen, () => undefined);
  const [label] = getItemsForLabelPrint([copy], 'L');
  expect([quantityText(chosen), copy.difference, label.totalQty]).toEqual([shown, ticket, labels]);
});

// `hold` decides: with `holdcourse` alone nothing is fired, so the copy keeps it and `updated`
// stays 0.
test.each([
  [
    { hold: 1, holdcourse: 1 },
    { hold: 0, holdcourse: 0, updated: 1 },
  ],
  [
    { hold: 0, holdcourse: 1 },
    { hold: 0, holdcourse: 1, updated: 0 },
  ],
])('the copy of %j becomes %j', (held, fired) => {
  const chosen = line({ ...held, updated: 0 });
  expect(readyToPrint(chosen, (copy) => (copy.updated = 1))).toMatchObject(fired);
  // The chosen line must keep its hold marks, as firing may touch the copy alone.
  expect(chosen).toMatchObject(held);
});
