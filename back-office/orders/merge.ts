import { isVoided } from '../../src/order/engine/line-facts.ts';
import type { StoredPart } from '../../src/order/engine/order-record.ts';
import { pick } from '../../src/order/engine/pick.ts';
import { nextId } from '../core/store.ts';

interface Part extends StoredPart {
  updated?: number | string;
  void?: number;
  modified_time?: string;
  productunkid?: string;
}

/** How a copy relates to the stored order. */
export interface Overlay {
  /** Made from an older version: it adds and changes, but what it lacks stays. */
  stale: boolean;
  /** Whether somebody changed "header", or the part with this id, after the copy was made. */
  changedSince(id: string): boolean;
}

export const WHOLE: Overlay = { stale: false, changedSince: () => false };

/**
 * Lays the sent parts over the stored ones, matched by id or else by change code.
 * `build` gets the sent fields on top of the stored, with the id in place.
 * `within` names the lists of a part that are merged in their turn, also when the part itself has lost.
 */
export function mergeParts<P extends Part>(
  stored: readonly P[] = [],
  sent: readonly P[] = [],
  overlay: Overlay,
  build: (part: P, before: P | undefined) => P,
  within: (keyof P)[] = [],
): P[] {
  const unmatched = new Set(sent);
  const take = (matches: (part: P) => boolean) => {
    for (const part of unmatched) if (matches(part) && unmatched.delete(part)) return part;
    return undefined;
  };
  const byId = stored.map((before) =>
    take((part) => String(part.foliodetailunkid) === before.foliodetailunkid),
  );
  const kept = stored.flatMap((before, i) => {
    // Codes made in one millisecond may be equal, so each matches once.
    const part =
      byId[i] ?? take((p) => p.hash_code === before.hash_code && p.productunkid === before.productunkid);
    if (!part) return overlay.stale ? [before] : [];
    if (overlay.changedSince(before.foliodetailunkid ?? '') && !winsConflict(part, before)) {
      return [before.void || !within.length ? before : build({ ...before, ...pick(part, within) }, before)];
    }
    return [build({ ...before, ...part, foliodetailunkid: before.foliodetailunkid, updated: 0 }, before)];
  });
  const added = [...unmatched].map((part) =>
    build({ ...part, foliodetailunkid: nextId(), updated: 0 }, undefined),
  );
  return [...kept, ...added];
}

/** Of two changes to one part the later wins, but nothing comes back from a void. */
function winsConflict(sent: Part, stored: Part): boolean {
  if (stored.void) return false;
  if (isVoided(sent)) return true;
  const changed = Number(sent.updated) !== 0 || !sent.foliodetailunkid;
  return changed && (sent.modified_time ?? '') >= (stored.modified_time ?? '');
}
