import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import { orderName } from '../../order/engine/order-name.ts';
import type {
  OrderHeader,
  OrderItemLine,
  OrderRecord,
  PaymentLine,
} from '../../order/engine/order-record.ts';
import { isTakenHere } from '../../order/engine/payment-facts.ts';
import { dayOf } from '../../order/roads/day-close.rules.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';

export type Settling = 'quickPay' | 'settleOrderWithPrint' | 'settleOrderWithNoPrint';

/** An open order that is new or changed. Its identity is `modified.guestdata.guestunkid`. */
export interface UnsavedOrderEntry {
  modified: OrderRecord;
  /** As it was loaded or last saved. */
  original: OrderRecord;
  /** The lines as they were at the last attempt to save them. */
  attempted?: OrderItemLine[];
  attemptedHeader?: OrderHeader;
  /** How its payment was being saved. If that was cut off, the receipt is still to come. */
  settling?: Settling;
  /** Its payments before cash was given back by the save that is under way. */
  beforeCorrection?: PaymentLine[];
  /** The last attempt to save it was answered with a no. */
  refused?: boolean;
  /** It can't be saved any more, because another terminal was first. The kitchen has heard of what had arrived. */
  outdated?: boolean;
  /** In the record store: company, outlet and user of the screen that had it open. */
  owner?: string;
  /** In the record store: the browser tab that has it open. */
  tab?: string;
  /** Who has changed it last, and when, by the outlet's working date. */
  changed?: { by: string; at: string };
}

declare module '../../core/records/stored-records.ts' {
  interface KeptRecords {
    /** The most recently left last; after them, a moment behind, the order on the screen once it has changed. */
    unsavedDirtyOrders: UnsavedOrderEntry[];
    /** Unsaved orders of another user, outlet or order type, which wait for a screen of theirs. */
    setAsideOrders: UnsavedOrderEntry[];
  }
}

/** What the back office doesn't have, or not whole. */
export interface Unstored {
  /** Of the order or the account. */
  name: string;
  /** The money that has been taken for it, and isn't in the books. */
  payments: string[];
}

const common = new Common();

/** The `owner` of what is left unsaved now. */
export const signedInOwner = (): string =>
  [common.getCompanyunkid(), common.getOutletID(), common.getUserID()].join('/');

/** Another tab has it open, as far as this one knows. */
export const isInOtherTab = ({ tab }: UnsavedOrderEntry): boolean => !!tab && tab !== THIS_TAB;

/** Before a page shows them: what a reload, a crash or a closed tab has left becomes this tab's. */
export async function inheritUnsavedOrders(): Promise<void> {
  void claimTab(THIS_TAB);
  const stored = () => common.storage.read('unsavedDirtyOrders') ?? [];
  for (const tab of new Set(stored().flatMap((entry) => (isInOtherTab(entry) && entry.tab) || []))) {
    if (!(await claimTab(tab))) continue;
    const entries = stored().map((entry) => (entry.tab === tab ? { ...entry, tab: THIS_TAB } : entry));
    common.storage.add('unsavedDirtyOrders', entries);
  }
}

/** Copies of what order screens have left unsaved, whoever's it is, without what other tabs have open. */
export const storedUnsavedOrders = (): UnsavedOrderEntry[] => [
  ...(common.storage.get('setAsideOrders') || []),
  ...(common.storage.get('unsavedDirtyOrders') || []).filter((entry) => !isInOtherTab(entry)),
];

/** As a cashier remembers it: "Cash 40.00". */
export const paymentName = ({ paymentmethod, amount }: PaymentLine): string =>
  `${paymentmethod} ${common.toFixDecimal(amount)}`;

/** Taken on the order's screen, and not saved since. */
export const unsavedPayments = ({ paymentdata }: OrderRecord): string[] =>
  paymentdata.filter((line) => isLive(line) && isTakenHere(line)).map(paymentName);

/** What the signed-in user has left unsaved on this terminal, or what anybody has at these outlets: in all its tabs. */
export function leftUnsaved(outlets?: readonly Id[]): Unstored[] {
  const [company, , user] = signedInOwner().split('/');
  const isOwn = ({ owner = '' }: UnsavedOrderEntry) =>
    owner.startsWith(`${company}/`) && owner.endsWith(`/${user}`);
  return everybodysUnsaved()
    .filter((entry) => (outlets ? isLeftAt(outlets, entry) : isOwn(entry)))
    .filter(({ modified }) => modified.orderdata.length > 0)
    .map((entry) => ({
      name: [orderName(entry.modified.guestdata), isOwn(entry) ? '' : changeOf(entry)]
        .filter(Boolean)
        .join(', '),
      payments: unsavedPayments(entry.modified),
    }));
}

function isLeftAt(outlets: readonly Id[], { owner = '' }: UnsavedOrderEntry): boolean {
  const [company, outlet] = owner.split('/');
  return sameId(company, common.getCompanyunkid()) && outlets.some((id) => sameId(id, outlet));
}

/** "Wren Okafor, 28/12/2026 21:40:00"; empty for what an earlier version has left. */
export const changeOf = ({ changed }: UnsavedOrderEntry): string =>
  changed ? `${changed.by}, ${DateTimeUtil.formatedDateTime(changed.at)}` : '';

/** What others have left at these outlets on an earlier working day. They may never come back. */
export const leftByOthers = (outlets: readonly Id[]): UnsavedOrderEntry[] =>
  storedUnsavedOrders().filter(
    (entry) =>
      isLeftAt(outlets, entry) &&
      entry.owner !== signedInOwner() &&
      entry.modified.orderdata.length > 0 &&
      dayOf(entry.changed?.at ?? entry.modified.guestdata.time) <
        dayOf(DateTimeUtil.getWorkingDateTimeString()),
  );

export const deleteUnsaved = (entry: UnsavedOrderEntry): void => replaceUnsaved(entry);

export function replaceUnsaved({ owner, modified }: UnsavedOrderEntry, ...by: UnsavedOrderEntry[]): void {
  const { guestunkid } = modified.guestdata;
  for (const key of ['setAsideOrders', 'unsavedDirtyOrders'] as const) {
    const isIt = (entry: UnsavedOrderEntry) =>
      entry.owner === owner && entry.modified.guestdata.guestunkid === guestunkid;
    const entries = common.storage.read(key) ?? [];
    common.storage.add(
      key,
      entries.flatMap((entry) => (isIt(entry) ? by : entry)),
    );
  }
}

const everybodysUnsaved = (): readonly UnsavedOrderEntry[] => [
  ...(common.storage.read('setAsideOrders') ?? []),
  ...(common.storage.read('unsavedDirtyOrders') ?? []),
];

/** The saved ones among them: `own` is what the signed-in user has left in this tab, `all` also what other tabs have. */
export function unsavedFolios(): Record<'own' | 'all', string[]> {
  const foliosOf = (entries: readonly UnsavedOrderEntry[]) =>
    entries.flatMap(({ modified }) => modified.guestdata.foliounkid || []);
  const all = everybodysUnsaved();
  const isOwn = (entry: UnsavedOrderEntry) => entry.owner === signedInOwner() && !isInOtherTab(entry);
  return { own: foliosOf(all.filter(isOwn)), all: foliosOf(all) };
}

/** The user has left changes to one of these saved orders unsaved here. Once a list has changed it, they can't be saved. */
export const hasUnsavedChanges = (foliounkids: readonly (string | undefined)[]): boolean =>
  storedUnsavedOrders().some(
    ({ owner, modified }) =>
      owner === signedInOwner() && foliounkids.some((id) => id && sameId(id, modified.guestdata.foliounkid)),
  );
