import type { PaymentTypeRecord } from '../../core/records/master-data.ts';
import { type JsonText, parseJson } from '../../core/records/values.ts';

const MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');

export type DayAndMonth<Prefix extends string> = Record<`${Prefix}_date` | `${Prefix}_month`, string>;

/** The ways of paying that charge a hotel room, by id. `allowed` is the outlet's list; an empty one allows all. */
export function postingMethods(methods: PaymentTypeRecord[], allowed?: JsonText): PaymentTypeRecord[] {
  const { Posting, ExternalPosting } = parseJson<Partial<Record<string, string>>>(allowed) ?? {};
  const ids = [Posting, ExternalPosting].flatMap((list) => (list ? String(list).split(',') : []));
  return methods
    .filter(({ paymenttype }) => /^(external)?posting$/i.test(paymenttype))
    .filter(({ paymenttypeunkid }) => !ids.length || ids.includes(String(paymenttypeunkid)))
    .sort((a, b) => String(a.paymenttypeunkid).localeCompare(b.paymenttypeunkid, 'en', { numeric: true }));
}

/** ("arrival", "2024-03-05") gives `arrival_date` "05" and `arrival_month` "Mar". */
export function dayAndMonth<Prefix extends string>(
  prefix: Prefix,
  date?: string | null,
): DayAndMonth<Prefix> {
  const [, month, day = ''] = date?.split('-') ?? [];
  return {
    [`${prefix}_date`]: day,
    [`${prefix}_month`]: MONTHS[Number(month) - 1] ?? '',
  } as DayAndMonth<Prefix>;
}
