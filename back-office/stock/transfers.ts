import { isOn } from '../../src/core/records/values.ts';
import { InventoryFolioType as Type, type VoucherLine } from '../../src/services/inventory/engine/records.ts';
import { isLive, numberOf } from '../../src/services/inventory/engine/values.ts';
import { outlets } from '../company/tables.ts';
import { workingDate } from '../core/clock.ts';
import { refuse } from '../core/refusal.ts';
import { documentOf, setStatus } from './documents.ts';
import { defineVoucher } from './vouchers.ts';

/** On which goods come that were sent on `day`: they can't have come before. */
function dayOfReceipt(day: string, receiver: string): string {
  const outlet = outlets.get(receiver);
  return outlet ? [day, workingDate(outlet)].sort()[1] : day;
}

/** The goods leave the sender at once, and reach the other outlet on the day on which it receives them. */
export const transfers = defineVoucher<VoucherLine>({
  types: { [Type.stockTransfer]: { title: 'Stock Transfer', prefix: 'ST', voidRight: '237' } },
  starts: ['PENDING', 'RECEIVED'],
  steps: { PENDING: ['PENDING', 'RECEIVED'] },
  right: (from, to) => (from === to ? '296' : '226'),
  moves({ status, other_outlet: outlet, day: sentOn, body }, isNew) {
    const day = isNew ? sentOn : dayOfReceipt(sentOn, outlet ?? '');
    return body.item_detail
      .filter(isLive)
      .flatMap(({ itemmasterunkid: item, unitunkid: unit, quantity, price: rate }) => {
        const sent = { item, unit, rate, quantity: 0 - numberOf(quantity) };
        return status === 'RECEIVED' ? [sent, { ...sent, quantity, outlet, day }] : [sent];
      });
  },
  saved({ other_outlet, body: { voucher_detail: header } }, isNew) {
    if (!outlets.get(other_outlet)) refuse('This outlet is not known.');
    if (!isNew || !header.indentunkid) return;
    const indent = documentOf(header.indentunkid, [Type.indent]);
    if (indent.status !== 'APPROVED') refuse('This indent is no longer open.');
    if (isOn(header.is_issued_from_indent)) setStatus(indent, 'COMPLETED');
  },
  /** The goods are back in the store, and the indent waits for them again. */
  voided({ body: { voucher_detail: header } }) {
    const indent = header.indentunkid && documentOf(header.indentunkid, [Type.indent]);
    if (indent && indent.status === 'COMPLETED') setStatus(indent, 'APPROVED');
  },
});
