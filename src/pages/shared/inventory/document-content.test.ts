/*
 * Checks which differences between two copies of a document change the result of contentOf. Both
 * tables alter a few fields of one stored document and compare the two contents. Differences in
 * form must give equal contents, and differences in what people wrote must not.
 */
import { contentOf } from './document-content.ts';

const part = (type: string, value: number) => ({
  discounttype: type,
  discountValue: value,
  discountAmount: 0,
});
const line = {
  itemmasterunkid: '7',
  name: 'Lager',
  unitunkid: '3',
  quantity: '5.0000',
  price: 2,
  discount: part('0', 0),
  isvoid: '0',
};
const header = { voucher_no: 'PS-1', status: 'CREATED', remark: null, filterdate: '2024-03-05', isvoid: 0 };
/**
 * The two lines differ in their item alone, so neither can be mistaken for the other.
 */
const stored = { voucher_detail: header, item_detail: [line, { ...line, itemmasterunkid: '8' }] };

it.each<[string, object, boolean]>([
  [
    'marks, sums and forms of numbers',
    { quantity: 5, amount: 10, updated: 1, modified_datetime: 'now' },
    true,
  ],
  ['the kind of a discount of nothing', { discount: part('1', 0) }, true],
  ['a quantity', { quantity: 6 }, false],
  ['an item', { itemmasterunkid: '9' }, false],
  ['a unit', { unitunkid: '4' }, false],
  ['a discount', { discount: part('0', 5) }, false],
  ['a removal', { isvoid: 1 }, false],
])('tells by %s of a line whether somebody has changed it', (_, fields, isSame) => {
  // The altered line also moves to the end, so the cases that expect equality prove as well that
  // order is ignored.
  const changed = { ...stored, item_detail: [stored.item_detail[1], { ...line, ...fields }] };
  expect(contentOf(changed) === contentOf(stored)).toBe(isSame);
});

it.each<[object, boolean]>([
  [{ remark: '' }, true],
  [{ remark: 'Cellar' }, false],
  [{ filterdate: '2024-03-04' }, false],
  [{ status: 'APPROVED' }, false],
])('tells by a header with %j', (fields, isSame) => {
  // A remark of null and one of '' both come down to 0, hence the first case is no change.
  const changed = { ...stored, voucher_detail: { ...header, ...fields } };
  expect(contentOf(changed) === contentOf(stored)).toBe(isSame);
});
