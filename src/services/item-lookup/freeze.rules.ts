import type { FrozenItem } from '../../core/records/master-data.ts';
import { type Id, sameId } from '../../core/records/values.ts';

/** What another terminal says when it has frozen or released items. */
export interface FreezeNotice {
  outletunkid?: Id;
  status?: string;
  FreezeUnFreezeItemsList?: FrozenItem[];
  /** The released ids, joined by ",". */
  unkid?: string;
}

/** The outlet's frozen items after the notice; undefined when it changes nothing. */
export function frozenAfter(
  frozen: readonly FrozenItem[],
  notice: FreezeNotice,
  outlet: Id,
): FrozenItem[] | undefined {
  if (!sameId(notice.outletunkid, outlet)) return undefined;
  if (notice.status === 'FREEZE') return [...frozen, ...(notice.FreezeUnFreezeItemsList ?? [])];
  if (notice.status !== 'UNFREEZE') return undefined;
  const released = String(notice.unkid).split(',');
  const left = frozen.filter(({ unkid }) => !released.includes(String(unkid)));
  return left.length < frozen.length ? left : undefined;
}
