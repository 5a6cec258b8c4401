import type { ChoiceRow } from '../../../core/choice-row.ts';
import type { Flag, Id, Numeric } from '../../../core/records/values.ts';
import type { InventoryFolioType } from '../../../services/inventory/engine/records.ts';
import type { AnyTable, TotalRow } from './grid.ts';

export interface StatusFilter {
  id: string;
  value: string;
}

/** What a register hands to a form as `lastSelectedFilters`, and gets back. */
export interface RegisterFilters {
  YMDDate: string;
  searchText?: string;
  outletunkid?: Id;
  status?: StatusFilter;
  lastSelectedVendorunkid?: Id;
  lastSelectedOutletunkid?: Id;
  /** The document that was just saved: the other filters give way when they hide it. */
  savedId?: Id;
}

export interface RegisterRow {
  id: Id;
  number: string;
  /** Vendor, outlet or type. */
  party?: string;
  time: string;
  amount?: Numeric;
  /** Shown under its name in `statuses`; one that isn't there is not shown. */
  status?: string;
  isvoid: Flag;
  /** Searched, beside all of the above. */
  keywords?: string[];
}

export interface ListQuery<Party extends ChoiceRow = ChoiceRow> {
  outletunkid: Id;
  filterdateYMD: string;
  showvoid: 0 | 1;
  /** Nothing for all. */
  party?: Party;
  tab: string;
}

export type DocumentList = (query: ListQuery) => Promise<RegisterRow[]>;

export interface DocumentDetail {
  number: string;
  /** The lines under the number; empty ones are left out. */
  notes: string[];
  tables: AnyTable[];
  totals?: TotalRow[];
}

/** Where the register stands. */
export interface RegisterPlace {
  lastSelectedFilters: RegisterFilters;
  tab: string;
  /** In the order of their ticking; the last is the one in the pane. */
  ticked: RegisterRow[];
}

export interface RegisterAction<Doc> {
  label: string;
  icon: string;
  /** In the group at the end of the bar, the `main` one tinted. */
  place?: 'end' | 'main';
  /** Always, when left out. */
  offered?(document: Doc, place: RegisterPlace): boolean;
  /** Stays enabled while several are ticked. */
  several?: boolean;
  /** Also has its icon above the list, where a phone ticks its rows. */
  overList?: boolean;
  /** Runs on a copy that has just been read, and only if that is as shown and still offers the action. */
  fresh?: boolean;
  /** Takes this lock before that reading; the form that `run` opens releases it. */
  lock?: InventoryFolioType;
  /** A text as the answer says that the document has changed: it is shown, and the list is read again. */
  run(document: Doc, place: RegisterPlace): Promise<string | void>;
}

export interface PartyFilter<Party> {
  /** The choice that stands for all. */
  all: string;
  load(): Promise<Party[]>;
  /** Told when there is nothing to choose. */
  none?: string;
  /** Where it is kept while a form is open; without this it starts at all again. */
  keptAs?: 'lastSelectedVendorunkid' | 'lastSelectedOutletunkid';
}

/** All that sets the register of one kind of document apart. */
export interface RegisterDefinition<Doc extends object, Party extends ChoiceRow = ChoiceRow> {
  headerfor: string;
  title: string;
  /** In the pane while nothing is ticked. */
  emptyText: string;
  /** The header has no add button on the tab "RECEIVED". */
  tabs?: { id: string; label: string }[];
  party?: PartyFilter<Party>;
  /** The name of each status, in the order of the filter, which has "All" before and "Voided" behind them. */
  statuses: Record<string, string>;
  list(query: ListQuery<Party>): Promise<RegisterRow[]>;
  read(id: Id): Promise<Doc>;
  /** In place of the usual warning, for a voided row that is tapped and for a document that is found voided. */
  voidedText?: { tapped?: string; found?: string };
  /** "VOIDED" for one that is. */
  statusOf(document: Doc): string;
  detail(document: Doc, tab: string): DocumentDetail;
  add(place: RegisterPlace): Promise<void>;
  actions: RegisterAction<Doc>[];
  void: {
    offered(document: Doc, place: RegisterPlace): boolean;
    warnsOfStock: boolean;
    reasonTitle?: string;
    send(ids: Id[], reasonId: Id, shown: Doc): Promise<void>;
  };
}
