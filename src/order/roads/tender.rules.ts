import type { PaymentTypeRecord } from '../../core/records/master-data.ts';
import { isOn } from '../../core/records/values.ts';
import { round4 } from '../engine/amounts.ts';
import type { StoredTotals } from '../engine/order-record.ts';

export type TenderQuestions = Pick<
  PaymentTypeRecord,
  'reference' | 'remark' | 'mandatoryreference' | 'mandatoryremark'
>;

/** The limit counts the account's payments of the day or month, which only the back office knows. */
export const isPeriodLimit = (kind: unknown): kind is 'DAILY' | 'MONTHLY' =>
  kind === 'DAILY' || kind === 'MONTHLY';

/** The credit left when the order reaches the limit; undefined while it stays below. */
export function creditLeftIfExceeded(
  kind: unknown,
  limit: number,
  { finalTotal, totalPaid }: Pick<StoredTotals, 'finalTotal' | 'totalPaid'>,
  paidInPeriod: number,
): number | undefined {
  if (kind === 'ONORDER') return finalTotal >= limit ? limit - totalPaid : undefined;
  const exceeded = isPeriodLimit(kind) && round4(paidInPeriod + finalTotal - totalPaid) >= limit;
  return exceeded ? Math.max(round4(limit - paidInPeriod), 0) : undefined;
}

/** The caption that says what is wrong with the entries; undefined when nothing is. */
export function additionalInfoFault(type: TenderQuestions, reference: string, remark: string) {
  const lacksReference = isOn(type.reference) && isOn(type.mandatoryreference) && !reference.trim();
  const lacksRemark = isOn(type.remark) && isOn(type.mandatoryremark) && !remark.trim();
  if (lacksReference && lacksRemark) return 'front_common.lbl_reference_remark_mandatory';
  if (lacksReference) return 'front_common.lbl_reference_mandatory';
  if (lacksRemark) return 'front_common.lbl_remark_mandatory';
  // The payment's description keeps its fields apart with this sign.
  return `${reference}${remark}`.includes('|') ? 'front_common.lbl_pipe_not_allowed' : undefined;
}
