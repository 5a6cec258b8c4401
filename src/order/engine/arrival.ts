// Whether the back office's `copy` of an order shows that something has arrived. Who asks, and what follows: see the
// table in `../roads/README.md`.
import { isOn } from './amounts.ts';
import { isNews } from './kitchen.ts';
import { isLive, isVoided } from './line-facts.ts';
import { OrderDataFilter } from './order-data-filter.ts';
import type { OrderItemLine, OrderRecord, PaymentLine, TipLine } from './order-record.ts';
import { pick } from './pick.ts';
import { agree, hasSameGuest, isSamePart, partsOf } from './stored-ids.ts';

/** "perhaps": all is as it was sent, but somebody else may have made the very same change. */
export type Arrival = 'yes' | 'perhaps' | 'no';

const stateOf = (line: OrderItemLine) =>
  [line.quantity, isVoided(line), isOn(line.hold), isOn(line.holdcourse)].join();
const hasSameWords = (own: OrderItemLine, theirs: OrderItemLine) =>
  agree(own, theirs, ['remark', 'pax', 'courseunkid']);

/** A save is stored whole or not at all. Others may have gone on with the order since. */
export function arrivalOf(sent: OrderRecord, copy: OrderRecord | undefined): Arrival {
  if (!copy) return 'no';
  const stored = partsOf(copy);
  const changes = partsOf(sent).filter(({ foliodetailunkid, updated }) => !foliodetailunkid || updated);
  const isThere = (own: (typeof changes)[number]) =>
    stored.some((theirs) => isSamePart(own, theirs) && isVoided(own) === isVoided(theirs));
  const isLineThere = (own: OrderItemLine) =>
    copy.orderdata.some(
      (theirs) =>
        isSamePart(own, theirs) &&
        hasSameWords(own, theirs) &&
        (stateOf(own) === stateOf(theirs) || (!own.foliodetailunkid && wasNeverOther(own, sent))),
    );
  const lines = sent.orderdata.filter((line) => changes.includes(line));
  const { foliounkid, updated, modified_datetime } = sent.guestdata;
  if (!changes.every(isThere) || !lines.every(isLineThere) || holdsWhatIsGone(copy, sent)) return 'no';
  if (foliounkid && updated === 1 && !hasSameGuest(sent.guestdata, copy.guestdata)) return 'no';
  // Only what is new bears a mark of its own.
  const isSigned = changes.some((part) => !part.foliodetailunkid);
  return isSigned || copy.guestdata.modified_datetime === modified_datetime ? 'yes' : 'perhaps';
}

/**
 * Whether the copy has something that is not in what was sent: an earlier version has come, from which it has been taken
 * since, such as a payment. Only dishes may be added by others.
 */
function holdsWhatIsGone(copy: OrderRecord, sent: OrderRecord): boolean {
  const own = partsOf(sent);
  const isOwn = (theirs: (typeof own)[number]) => own.some((part) => isSamePart(part, theirs));
  const isAddedByOthers = (line: OrderItemLine) => !isOwn(line) && !sent.pushed?.quantities?.[line.hash_code];
  const orderdata = copy.orderdata.filter((line) => !isAddedByOthers(line));
  return partsOf({ ...copy, orderdata }).some((theirs) => !isVoided(theirs) && !isOwn(theirs));
}

/** With another quantity there, others have changed the line since, and not an earlier version of it has come. */
const wasNeverOther = ({ hash_code, quantity }: OrderItemLine, { pushed }: OrderRecord): boolean =>
  (pushed?.quantities?.[hash_code] ?? []).every((sent) => sent === quantity);

/** Those of the lines that have arrived; of several versions of one, that which has. */
export function linesHeldBy(copy: OrderRecord, lines: OrderItemLine[]): OrderItemLine[] {
  return copy.orderdata.flatMap((theirs) => {
    const versions = lines.filter((own) => isSamePart(own, theirs));
    // Of a new dish, others may have changed the quantity since, and told the kitchen only of what they did.
    const isBefore = (own: OrderItemLine) => own.addFlag === 0 && isLive(own) && isLive(theirs);
    return (
      versions.find((own) => stateOf(own) === stateOf(theirs)) ??
      versions.find((own) => isBefore(own) && own.quantity <= theirs.quantity) ??
      versions.find(isBefore) ??
      []
    );
  });
}

type Lines = Pick<OrderRecord, 'orderdata'>;

/** Nobody has changed a dish since, neither here nor there. */
export const hasSameLines = (order: Lines, copy: Lines): boolean =>
  order.orderdata.length === copy.orderdata.length &&
  order.orderdata.every((own) =>
    copy.orderdata.some(
      (theirs) => isSamePart(own, theirs) && hasSameWords(own, theirs) && stateOf(own) === stateOf(theirs),
    ),
  );

/** They speak of a save or a print, and not of what is ordered. */
const MARKS = new Set([
  ...['hash_code', 'updated', 'updated_at', 'modified_datetime', 'sync_attempt', 'generateReceiptNo'],
  ...['guestcheck_print_counter', 'receipt_print_counter', 'menuitemstockisactive', 'trandata'],
]);

/** But for new payments and tips, the copy has all of it, to the letter: storing it undoes nobody's change. */
export function bringsOnlyMoney(order: OrderRecord, copy: OrderRecord): boolean {
  const knownOf = (parts: (PaymentLine | TipLine)[]) =>
    parts
      .filter((part) => part.foliodetailunkid)
      .map((part) => pick(part, ['foliodetailunkid', 'amount', 'void']));
  const textOf = (record: OrderRecord) => {
    const content = {
      ...OrderDataFilter.filterOrderData(record),
      isvoid: record.guestdata.isvoid,
      paymentdata: knownOf(record.paymentdata),
      tipdata: knownOf(record.tipdata),
      roundoff: record.roundoff.map(({ amount }) => amount),
    };
    return JSON.stringify(content, (field, value: unknown) =>
      MARKS.has(field) ? undefined : value || undefined,
    );
  };
  return textOf(order) === textOf(copy);
}

/** Old dishes of which there are more than was sent: others have added to it, or else added them all themselves. */
export function linesPerhapsHeldBy(copy: OrderRecord, lines: OrderItemLine[]): OrderItemLine[] {
  const sure = linesHeldBy(copy, lines);
  const unsure = lines.filter(
    (own) => own.addFlag === 1 && isLive(own) && !sure.some((one) => isSamePart(own, one)),
  );
  return copy.orderdata.flatMap(
    (theirs) =>
      unsure.find((own) => isSamePart(own, theirs) && isLive(theirs) && own.quantity < theirs.quantity) ?? [],
  );
}

/** Whether the kitchen has to hear of something that has arrived, or may have. */
export const holdsNews = (copy: OrderRecord, lines: OrderItemLine[]): boolean =>
  [...linesHeldBy(copy, lines), ...linesPerhapsHeldBy(copy, lines)].some(isNews);
