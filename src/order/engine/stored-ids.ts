import { isOn, sameId } from './amounts.ts';
import { isVoided } from './line-facts.ts';
import type {
  ChangeMarker,
  Flag,
  OrderHeader,
  OrderItemLine,
  OrderRecord,
  PaymentLine,
  SoldLine,
  StoredPart,
  TaxLine,
  VoidKind,
} from './order-record.ts';
import { pick } from './pick.ts';

interface Part extends StoredPart {
  productunkid?: string;
  void?: VoidKind;
  updated?: ChangeMarker | '';
}

/** By id or, until both have one, by the mark with which the device made it. */
export const isSamePart = (a: Part, b: Part): boolean =>
  a.foliodetailunkid && b.foliodetailunkid
    ? a.foliodetailunkid === b.foliodetailunkid
    : a.hash_code === b.hash_code && a.productunkid === b.productunkid;

/**
 * Who an order is, as notes and memories keep it; each order is one. Until it has an id, its dishes' marks tell: its client
 * key is a second of the clock, of which two devices can make the same, and its number may not be given yet.
 */
export interface OrderIdentity {
  guestdata: Pick<OrderHeader, (typeof NAMED_BY)[number]>;
  orderdata: Pick<OrderItemLine, (typeof MARKED_BY)[number]>[];
}

const NAMED_BY = ['foliounkid', 'guestunkid', 'display_order_no', 'time', 'earlierDays'] as const;
const MARKED_BY = ['foliodetailunkid', 'hash_code', 'productunkid'] as const;

export const identityOf = ({ guestdata, orderdata }: OrderIdentity): OrderIdentity => ({
  guestdata: pick(guestdata, NAMED_BY),
  orderdata: orderdata.map((line) => pick(line, MARKED_BY)),
});

/**
 * What an order may be filed under, the surest first. The first is for new entries; earlier ones were made before it had
 * its id or, by an earlier build, under its client key.
 */
export const namesOf = ({ guestdata, orderdata }: OrderIdentity): [string, ...string[]] => {
  const marks = orderdata.map(({ hash_code }) => hash_code);
  const { foliounkid, guestunkid } = guestdata;
  return [foliounkid, ...marks, guestunkid].filter(Boolean).map(String) as [string, ...string[]];
};

/** The order, sent without an answer, was given a number here, and its `copy` shows that it had one by then. */
export const isRenumbered = ({ guestdata }: OrderIdentity, copy: OrderIdentity): boolean =>
  !guestdata.foliounkid &&
  !!guestdata.display_order_no &&
  guestdata.display_order_no !== copy.guestdata.display_order_no;

/** What a list, an event or a choice says of who an order is. */
export interface OrderMark {
  guestunkid: Flag;
  foliounkid?: Flag | null;
  /** Never saved. */
  isNew?: boolean;
}

export const markOf = (header: OrderHeader): OrderMark => ({ ...header, isNew: isOn(header.isNewOrder) });

/**
 * A client key is a second of the clock. While an order is unsent, the back office may give its key to another one of
 * this device, or have it from another terminal: that order has an id.
 */
export function isOrder(header: OrderHeader, { guestunkid, foliounkid, isNew }: OrderMark): boolean {
  if (header.foliounkid && foliounkid) return sameId(header.foliounkid, foliounkid);
  const isUnsent = isOn(header.isNewOrder) && !header.sendForSync;
  if ((foliounkid && isUnsent) || (header.foliounkid && isNew)) return false;
  return sameId(header.guestunkid, guestunkid);
}

/** Neither a client key nor a number tells alone: see `OrderIdentity`. A save without an answer gets a number here, too. */
export function isSameOrder(order: OrderIdentity, other: OrderIdentity): boolean {
  const [a, b] = [order.guestdata, other.guestdata];
  if (a.foliounkid && b.foliounkid) return a.foliounkid === b.foliounkid;
  const hasSameNumber = !!a.display_order_no && a.display_order_no === b.display_order_no;
  if (hasSameNumber && a.guestunkid === b.guestunkid) return true;
  return order.orderdata.some((line) => other.orderdata.some((theirs) => isSamePart(line, theirs)));
}

/**
 * Gives the order, in place, the ids under which the back office keeps it and its parts in `stored`.
 * What is sent without an id is new there, so without them a second sending would book it twice.
 * `sentBefore`: the lines of an earlier sending, which `stored` shows to have arrived.
 */
export function takeStoredIds(
  order: OrderRecord,
  stored: OrderRecord,
  sentBefore?: OrderItemLine[],
): OrderRecord {
  const { foliounkid, display_order_no, hash_code } = stored.guestdata;
  if (!foliounkid) return order;
  const header = order.guestdata;
  const hasGoneUp = partsOf(order).some(
    (part) => !part.foliodetailunkid && partsOf(stored).some((theirs) => isSamePart(part, theirs)),
  );
  // Its own save doesn't put it behind. Anybody else's does, so that the back office can refuse or merge.
  if ((sentBefore || hasGoneUp) && knowsAllOf(order, stored, sentBefore)) header.hash_code = hash_code;
  if (!header.foliounkid)
    Object.assign(header, { foliounkid, display_order_no, updated: header.updated || 1 });
  // The answer to its save had no number, and nobody could read it.
  header.display_order_no ||= display_order_no;
  takeIds(order.orderdata, stored.orderdata, (line, theirs) => {
    takeIdsWithin(line, theirs);
    takeIds(line.modifier, theirs.modifier, takeIdsWithin);
  });
  takeIds(order.extrachargedata, stored.extrachargedata, takeTaxIds);
  takeVoids(order, stored);
  takeIds(order.paymentdata, stored.paymentdata, (payment, theirs) =>
    takeIds(payment.extracharge, theirs.extracharge),
  );
  takeIds(order.discountdata, stored.discountdata);
  takeIds(order.tipdata, stored.tipdata);
  takeIds(order.roundoff, stored.roundoff, undefined, () => true);
  return order;
}

/** Where a payment has gone up, the voids before it have, too. One that others had made already stands as theirs. */
function takeVoids({ paymentdata }: OrderRecord, stored: OrderRecord): void {
  const storedAs = (line: PaymentLine) =>
    stored.paymentdata.find((theirs) => theirs.foliodetailunkid && isSamePart(line, theirs));
  if (!paymentdata.some((line) => !line.foliodetailunkid && storedAs(line))) return;
  for (const line of paymentdata.filter(({ foliodetailunkid }) => foliodetailunkid)) {
    const theirs = storedAs(line);
    if (isVoided(line) && theirs && isVoided(theirs)) line.voiduserunkid = theirs.voiduserunkid;
  }
}

export function partsOf(order: OrderRecord): Part[] {
  const sold = order.orderdata.flatMap((line): SoldLine[] => [line, ...line.modifier]);
  const { paymentdata, discountdata, extrachargedata, tipdata } = order;
  return [
    sold,
    sold.flatMap((line) => line.discount),
    paymentdata,
    discountdata,
    extrachargedata,
    tipdata,
  ].flat();
}

/** Nothing, an empty text and 0 are the same. */
export const agree = <T>(a: T, b: T, fields: readonly (keyof T)[]): boolean =>
  fields.every((field) => (a[field] || '') === (b[field] || ''));

export const hasSameGuest = (header: OrderHeader, stored: OrderHeader): boolean =>
  agree(header, stored, ['fname', 'remarks', 'tableunkid', 'waiterunkid', 'pax', 'isvoid']);

function knowsAllOf(order: OrderRecord, stored: OrderRecord, sentBefore: OrderItemLine[] = []): boolean {
  const knowsPart = (theirs: Part) =>
    partsOf(order).some((own) => isSamePart(own, theirs) && (isVoided(own) || !isVoided(theirs)));
  const quantitiesSent = ({ hash_code, quantity, oldquantity }: OrderItemLine) =>
    order.pushed?.quantities?.[hash_code] ?? [quantity, oldquantity];
  const knowsLine = (theirs: OrderItemLine) =>
    [...order.orderdata, ...sentBefore].some(
      (own) =>
        isSamePart(own, theirs) &&
        quantitiesSent(own).includes(theirs.quantity) &&
        agree(own, theirs, ['remark', 'pax', 'courseunkid', 'hold']),
    );
  const headers = [order.guestdata, ...(order.pushed?.headers ?? [])];
  const knowsGuest = headers.some((header) => hasSameGuest(header, stored.guestdata));
  return knowsGuest && partsOf(stored).every(knowsPart) && stored.orderdata.every(knowsLine);
}

function takeIdsWithin(line: SoldLine, theirs: SoldLine): void {
  takeTaxIds(line, theirs);
  takeIds(line.discount, theirs.discount);
}

/** A recalculation renews the change codes of taxes. */
function takeTaxIds({ tax }: { tax: TaxLine[] }, theirs: { tax: TaxLine[] }): void {
  takeIds(tax, theirs.tax, undefined, (a, b) => a.taxunkid === b.taxunkid);
}

function takeIds<P extends Part>(
  parts: P[] = [],
  stored: P[] = [],
  within?: (part: P, theirs: P) => void,
  isSame: (part: P, theirs: P) => boolean = isSamePart,
): void {
  const unmatched = [...stored];
  // Those with an id choose first: codes made in one millisecond may be equal.
  const withId = parts.filter((part) => part.foliodetailunkid);
  for (const part of new Set([...withId, ...parts])) {
    const index = unmatched.findIndex((theirs) => isSame(part, theirs));
    if (index < 0) continue;
    const [theirs] = unmatched.splice(index, 1);
    if (!part.foliodetailunkid && theirs.foliodetailunkid) {
      part.foliodetailunkid = theirs.foliodetailunkid;
      part.foliounkid = theirs.foliounkid;
      // Changes are marked only on parts that have an id, so any of these may hold one.
      part.updated ||= isVoided(part) ? -1 : 1;
    }
    within?.(part, theirs);
  }
}
