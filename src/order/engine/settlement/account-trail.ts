import type { PaymentLine } from '../order-record.ts';

/** Method, reference, remark, tendered and change; a hotel account's request id comes after them. */
const OWN_FIELDS = 5;

const isChargedToAccount = ({ description }: PaymentLine): boolean => !!description.split('|')[OWN_FIELDS];

/** Taken in a settlement, and known neither to the back office nor to a hotel. */
export const isUntold = (line: PaymentLine): boolean =>
  line.add === 0 && !line.foliodetailunkid && !isChargedToAccount(line);

export function withAccountTrail({ description }: PaymentLine, trail: string): string {
  const fields = description.split('|');
  return [...Array.from({ length: OWN_FIELDS }, (_, at) => fields[at] ?? ''), trail].join('|');
}
