import type { ReasonType } from './enumerations.ts';
import type { Reason } from './records/master-data.ts';
import type { Id } from './records/values.ts';

/** The stored reasons of one type as picker rows, by ascending id. */
export function reasonRows(
  reasons: Readonly<Record<Id, Reason>> | undefined,
  type: ReasonType,
): { id: Id; value: string }[] {
  return Object.values(reasons ?? {})
    .filter((reason) => Number(reason.sysreasontypeunkid) === type)
    .map((reason) => ({ id: reason.reasonunkid, value: reason.reason_name }));
}
