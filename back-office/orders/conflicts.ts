/*
 * Settles and reports what happens when copies of one order from several terminals meet in a save.
 * The order's `hash_code` serves as its version: `noteLineFields` logs overwritten values together
 * with the version they were overwritten in, and `mergeLineFields` uses that log when an older
 * copy arrives. The merging functions return what was lost as texts for their caller.
 * `auditOutcome` compares the order before and after the save and records late changes and
 * overpayments.
 */
import { num, roundTo } from '../../src/order/engine/amounts.ts';
import { isLive } from '../../src/order/engine/line-facts.ts';
import type {
  OrderItemLine,
  OrderRecord,
  StoredPart,
  Voidable,
} from '../../src/order/engine/order-record.ts';
import { audit } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { currencyDigits } from './master.ts';
import type { Overlay } from './merge.ts';
import { isSameLine } from './quantities.ts';
import type { Folio } from './tables.ts';

/** What two terminals can change on one line without getting in each other's way. */
const LINE_FIELDS = ['remark', 'product_name', 'pax', 'courseunkid', 'hold', 'holdcourse'] as const;
const HEADER_FIELDS = ['fname', 'mobile', 'address', 'remarks', 'tableunkid', 'waiterunkid', 'pax'] as const;

/**
 * Makes null, undefined and an empty text equal, and also 2 and `2`, so a mere difference of type
 * does not count as a change.
 */
const shown = (value: string | number | null | undefined) => String(value ?? '');

/** Notes what this save overwrites on stored lines, for copies that were made before it. */
export function noteLineFields(folio: Folio, stored: Folio, device: string | undefined): void {
  for (const before of stored.orderdata) {
    // A line that is missing from the new folio gets no notes.
    const now = folio.orderdata.find((line) => line.foliodetailunkid === before.foliodetailunkid);
    for (const field of LINE_FIELDS.filter((name) => now && shown(now[name]) !== shown(before[name]))) {
      // `was` is the value before this save, and `upon` the version that held it.
      const [line, was, upon] = [before.foliodetailunkid, shown(before[field]), stored.guestdata.hash_code];
      (folio.fieldChanges ??= []).push({ line, field, was, device, upon });
    }
  }
}

/** After a merge each field of a line holds the change of whoever made one. Gives what was lost all the same. */
export function mergeLineFields(folio: Folio, stored: Folio, sent: OrderRecord, device?: string): string[] {
  // A change noted upon version 5 is unseen by a copy of version 5, but known to one of version 6.
  // The device's own changes are left out, since it knows them.
  const unseen = (stored.fieldChanges ?? []).filter(
    (change) => change.upon >= sent.guestdata.hash_code && change.device !== device,
  );
  const losses: string[] = [];
  for (const before of stored.orderdata) {
    const line = folio.orderdata.find((other) => other.foliodetailunkid === before.foliodetailunkid);
    const own = sent.orderdata.find((other) => isSameLine(other, before));
    // A stored line that the sender did not mark as updated holds no change of theirs.
    if (!line || !own || (own.foliodetailunkid && !num(own.updated))) continue;
    if (!isLive(line)) {
      losses.push(...lossToVoid(own, before));
      continue;
    }
    for (const field of LINE_FIELDS.filter((name) => shown(own[name]) !== shown(before[name]))) {
      // The log is in order of time, so this finds the oldest unseen change, whose `was` is the
      // value the sender started from. Say it was `A` and is now `B`. A sent `A` is only the old
      // value, so `B` is put back. A sent `C` means that both sides changed it: the line keeps
      // what it has and the other value is reported. Without such a note, `C` is simply taken.
      const theirs = unseen.find((change) => change.line === line.foliodetailunkid && change.field === field);
      if (!theirs) Object.assign(line, { [field]: own[field] });
      else if (theirs.was === shown(own[field])) Object.assign(line, { [field]: before[field] });
      else
        losses.push(
          `${line.product_name}: ${field} "${shown((line[field] === own[field] ? before : own)[field])}"`,
        );
    }
    // Exemptions are not merged here, so a side that differs from the resulting line is reported.
    const lostExemption = [own, before].some((side) => exemptions(side) !== exemptions(line));
    if (lostExemption) losses.push(`${line.product_name}: a change of tax exemptions`);
  }
  return losses;
}

const exemptions = ({ tax }: OrderItemLine) => tax.map(({ isexempt }) => num(isexempt)).join();

function lossToVoid(own: OrderItemLine, before: OrderItemLine): string[] {
  // Nothing is lost if both sides voided the line with the same quantity. A loss is a line that is
  // still live at the sender, or one voided there with another quantity than the live stored line
  // has.
  const changedLive = isLive(own) || (isLive(before) && before.quantity !== own.quantity);
  return changedLive ? [`${before.product_name}: a change to a line that was voided`] : [];
}

/** A discount that both sides gave counts once. Gives those that were dropped with another value. */
export function dropSecondDiscounts(folio: Folio): string[] {
  const losses: string[] = [];
  const once = <D extends StoredPart & Voidable & { discountunkid: string; discount_name: string }>(
    discounts: D[],
    valueOf: (discount: D) => number,
  ) =>
    discounts.filter((discount) => {
      // The first live discount with the same id stays, and voided ones stay as they are. Two of
      // 10 become one without a report; 10 followed by 15 keeps 10 and reports 15.
      const first = discounts.find(
        (other) => isLive(other) && other.discountunkid === discount.discountunkid,
      );
      if (!first || first === discount || !isLive(discount)) return true;
      if (valueOf(first) !== valueOf(discount))
        losses.push(`${discount.discount_name}: ${valueOf(discount)}`);
      return false;
    });
  folio.discountdata = once(folio.discountdata, ({ value }) => num(value));
  // Each line and each modifier is treated by itself, so the same discount on two lines stays on
  // both.
  for (const sold of folio.orderdata.flatMap((line) => [line, ...line.modifier]))
    sold.discount = once(sold.discount, ({ discountvalue }) => num(discountvalue));
  return losses;
}

/** The header is taken whole from one side. */
export function headerLosses(folio: Folio, stored: Folio, sent: OrderRecord, overlay: Overlay): string[] {
  // Something can be lost only if the sender changed the header and it also changed on the other
  // side. With pax 2 stored, 4 sent and 4 in the folio, the result is `pax "2"`; empty values are
  // not reported.
  if (num(sent.guestdata.updated) !== 1 || !overlay.changedSince('header')) return [];
  return HEADER_FIELDS.flatMap((field) =>
    [stored, sent]
      .map(({ guestdata }) => shown(guestdata[field]))
      .filter((value) => value && value !== shown(folio.guestdata[field]))
      .map((value) => `${field} "${value}"`),
  );
}

/** What a manager should look into after this save. `unasked`: no user could be told no. */
export function auditOutcome(folio: Folio, before: Folio | undefined, user: string, unasked: boolean): void {
  const number = folio.guestdata.display_order_no;
  // A negative balance means overpaid: -5 gives 5, while 3 gives 0. Rounding to the currency's
  // digits keeps tiny remainders from counting.
  const overpaid = (order?: Folio) => Math.max(-roundTo(order?.sums.baldue ?? 0, currencyDigits()), 0);
  // A void goes before the settled case, so a save adds at most one late change. For a settled
  // order, an equal hash code means that nothing changed.
  if (before?.voided) {
    auditOrder(folio, user, 'Late Change', `Changes made offline reached order ${number} after its void.`);
  } else if (
    unasked &&
    before?.state === 'settled' &&
    before.guestdata.hash_code !== folio.guestdata.hash_code
  ) {
    auditOrder(folio, user, 'Late Change', `Changes reached order ${number} after it was settled.`);
  }
  // Only growth counts: an order overpaid by 5 before and after adds no entry, but one that goes
  // from 5 to 8 does.
  if (folio.sums.totalPaid && overpaid(folio) > overpaid(before)) {
    auditOrder(folio, user, 'Overpayment', `Order ${number} is overpaid by ${overpaid(folio)}.`);
  }
}

export function auditOrder(
  { outlet, foliounkid }: Folio,
  user: string,
  operation: string,
  description: string,
): void {
  audit.add({ operation, description, time: dateTimeText(), user, outlet, foliounkid });
}
