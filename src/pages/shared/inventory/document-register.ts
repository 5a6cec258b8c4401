/*
 * Keeps the filters, the rows, the ticks and the open document of a register in step, and runs
 * actions on them. Everything starts from `load`, which empties the pane, asks the kind for rows
 * by the present filters and fills the list; `start` does this first. Ticking a row leads through
 * showTicked to a read of the document, which becomes `current`, and `run` acts on that and on the
 * ticked rows. Replies can arrive late, so a load checks its number and a document read checks its
 * id before either changes what is shown.
 */
import { inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { ChoiceRow } from '../../../core/choice-row.ts';
import { NetworkState, NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { sameId, type Id } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import { InventoryClient, wentUnanswered } from '../../../services/inventory/inventory-client.ts';
import { footnote } from '../../../services/inventory/messages.ts';
import { latestDay, outletId, workingDay } from '../../../services/inventory/setup.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { contentOf } from './document-content.ts';
import type {
  DocumentDetail,
  RegisterAction,
  RegisterDefinition,
  RegisterFilters,
  RegisterPlace,
  RegisterRow,
} from './register-definition.ts';
import { RegisterList, statusChoices, type StatusChoice } from './register-list.ts';

const VOIDED = 'VOIDED';

/** What a register holds and does, for any kind of document. Made where `inject` works. */
export class DocumentRegister<Doc extends object, Party extends ChoiceRow = ChoiceRow> {
  readonly kind: RegisterDefinition<Doc, Party>;
  readonly list = new RegisterList();
  readonly statuses: StatusChoice[];
  readonly latestDay = latestDay();
  readonly voidAction: RegisterAction<Doc>;
  day = workingDay();
  searchText = '';
  status: StatusChoice;
  tab: string;
  parties: Party[] = [];
  party?: Party;
  /** The document in the pane. */
  current?: { id: Id; document: Doc; detail: DocumentDetail };
  /** "Select all" opens none of its documents. */
  isPaneEmpty = false;
  /** The last reading of the list failed. It is read again once the back office can be reached. */
  isBehind = false;
  /**
   * True from the outset, so that a register counts as unread before its first load.
   */
  isLoading = true;

  private readonly invApi = inject(InventoryApiService);
  private readonly client = inject(InventoryClient);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  /**
   * The party of the earlier filters, kept as an id until there are parties to find it among.
   */
  private keptPartyId?: Id;
  /**
   * Tells a party list that was loaded and is empty from one that failed. Once true, the parties
   * are not loaded again.
   */
  private hasParties = false;
  /**
   * Held from the start of `run` to its end, so a second tap cannot send the same action twice.
   */
  private isActing = false;
  /**
   * The number of the latest load. A reply that belongs to a lower number is dropped.
   */
  private lastLoad = 0;

  constructor(kind: RegisterDefinition<Doc, Party>) {
    this.kind = kind;
    this.statuses = statusChoices(kind.statuses);
    this.status = this.statuses[0];
    this.tab = kind.tabs?.[0].id ?? '';
    // `several` allows more than one ticked row, and `fresh` makes carryOut read the open document
    // again first. All ticked rows are voided, not just the one in the pane.
    this.voidAction = {
      label: text('order.lbl48'),
      icon: 'trash-outline',
      several: true,
      overList: true,
      fresh: true,
      offered: (document, place) => kind.void.offered(document, place),
      run: (document, { ticked }) => this.voidAll(ticked, document),
    };
    // takeUntilDestroyed has no argument here, so it needs the injection context, and it ends the
    // subscription along with that. Coming online reloads only a list whose last reading failed.
    inject(NetworkStatusService)
      .onNetworkChange()
      .pipe(takeUntilDestroyed())
      .subscribe((state) => state === NetworkState.Online && this.isBehind && void this.load());
  }

  /** An empty list says nothing yet. */
  get isUnread(): boolean {
    return this.isLoading || this.isBehind;
  }

  get showsVoided(): boolean {
    return this.status.keeps === VOIDED;
  }

  /**
   * Built anew at each reading. The party goes under the key that the kind names, as '0' when none
   * is chosen; a kind without such a key gets no party entry. `start` can take day, status and
   * party up again from these filters.
   */
  get place(): RegisterPlace {
    const { keptAs } = this.kind.party ?? {};
    const lastSelectedFilters = {
      YMDDate: this.day,
      searchText: this.searchText,
      outletunkid: outletId(),
      status: { id: this.status.id, value: this.status.value },
      ...(keptAs && { [keptAs]: String(this.party?.id ?? '0') }),
    };
    return { lastSelectedFilters, tab: this.tab, ticked: this.list.ticked };
  }

  /** Those that the document in the pane offers, Void first. */
  get actions(): RegisterAction<Doc>[] {
    const { current, place } = this;
    if (!current) return [];
    // An action without an `offered` check counts as offered.
    return [this.voidAction, ...this.kind.actions].filter(
      (action) => action.offered?.(current.document, place) ?? true,
    );
  }

  /**
   * Takes up earlier filters only if they carry a day; a status that no longer exists leaves the
   * present one. The party must wait as an id, because the parties are loaded within `load`.
   */
  async start(filters?: RegisterFilters, tab?: string): Promise<void> {
    this.tab = tab ?? this.tab;
    if (filters?.YMDDate) {
      this.day = filters.YMDDate;
      this.status = this.statuses.find(({ id }) => sameId(id, filters.status?.id)) ?? this.status;
      this.keptPartyId = this.kind.party?.keptAs && filters[this.kind.party.keptAs];
    }
    await this.load();
    // A document just saved may be hidden by the restored party or status. If the list was read
    // and lacks it, both filters are dropped and the same day is read again. An unread list proves
    // nothing, so then the filters stay.
    if (!filters?.savedId || this.isUnread || this.list.has(filters.savedId)) return;
    this.party = undefined;
    [this.status] = this.statuses;
    await this.load();
  }

  /** A register that was opened offline tries again at the next change. */
  async loadParties(): Promise<void> {
    if (this.hasParties || !this.kind.party) return;
    this.client.requireNetwork();
    // A failure is only logged, so the documents still load, without a party filter. As hasParties
    // stays false, the next load tries again.
    const parties = await this.kind.party.load().catch(this.failures.log);
    this.parties = parties ?? [];
    this.party = this.parties.find(({ id }) => sameId(id, this.keptPartyId));
    this.hasParties = !!parties;
  }

  /** Reads the list. When that fails the old rows stay, none of them ticked. */
  async load(): Promise<void> {
    // Two quick filter changes may start loads 4 and 5. If 4 answers last, its number no longer
    // matches and its rows are ignored.
    const turn = ++this.lastLoad;
    this.isBehind = false;
    this.isLoading = true;
    this.list.ticked = [];
    this.search('');
    this.current = undefined;
    const rows = await this.failures.attempt(async () => {
      await this.loadParties();
      // Read after loadParties, because that may just have restored the party.
      const { day: filterdateYMD, party, tab } = this;
      return this.kind.list({
        outletunkid: outletId(),
        filterdateYMD,
        showvoid: this.showsVoided ? 1 : 0,
        party,
        tab,
      });
    });
    // The later load is still running and will clear isLoading itself.
    if (turn !== this.lastLoad) return;
    this.isLoading = false;
    // A failed attempt gives no rows, whereas an empty day gives an empty array, which is truthy
    // and counts as read.
    this.isBehind = !rows;
    if (!rows) return;
    this.list.fill(rows, this.status);
    // It may have been typed meanwhile.
    this.list.search(this.searchText);
  }

  search(searchText: string): void {
    this.searchText = searchText;
    this.list.search(searchText);
  }

  /** The old rows go at once: the tab decides what may be done with them. */
  showTab(tab: string): Promise<void> {
    // Compared before the tab is set, so showing the same tab again keeps its rows during the
    // load.
    if (tab !== this.tab) this.list.fill([], this.status);
    this.tab = tab;
    return this.load();
  }

  /** A tap on a row chooses it alone; its box adds it or takes it away. */
  async select(row: RegisterRow, alone: boolean): Promise<void> {
    // A voided row is never ticked, and the pane stays as it was.
    if (!isLive(row)) return this.warn(this.voidedText('tapped'));
    this.isPaneEmpty = false;
    if (alone) this.list.ticked = [row];
    else this.list.toggle(row);
    await this.showTicked();
  }

  /**
   * The last ticked document is read even when the pane is to look empty, since actions need
   * `current`. With nothing open, ticking five rows sets isPaneEmpty; with a document open before,
   * or with a single row, it stays false.
   */
  async selectAll(isTicked: boolean): Promise<void> {
    const hadNone = !this.current || this.isPaneEmpty;
    this.list.tickAll(isTicked);
    if (this.list.currentId !== this.current?.id) await this.showTicked();
    this.isPaneEmpty = hadNone && this.list.ticked.length > 1;
  }

  /**
   * One ticked row suits every action, several rows only one marked `several`, and no row none.
   */
  isEnabled(action: RegisterAction<Doc>): boolean {
    return this.list.ticked.length === 1 || (!!action.several && this.list.ticked.length > 1);
  }

  async run(action: RegisterAction<Doc>): Promise<void> {
    if (this.isActing || !this.current) return;
    const { id, document } = this.current;
    // `load` gives the list a new array of ticks, so this one still names the rows that were acted
    // on.
    const acted = this.list.ticked;
    this.isActing = true;
    try {
      const notice = await this.carryOut(action, id, document);
      // Any string means that something was done and the list must be read again, an empty one
      // without a notice. An action that returns nothing leaves the page alone.
      if (typeof notice !== 'string') return;
      if (notice) this.zqAlert.showNotification(notice);
      await this.load();
      // Nobody knows what has become of them.
      if (this.isBehind) this.list.remove(acted);
    } catch (failure) {
      // Without an answer it may have been taken all the same.
      if (wentUnanswered(failure) && (await this.hasNewStatus(id, document))) return await this.load();
      this.failures.report(failure);
      // `outdated` rejects with null once it has shown the present state, so a second reload is
      // left out.
      if (failure) await this.showAgain(id);
    } finally {
      this.isActing = false;
    }
  }

  /**
   * Runs an action on the document as it stands now. Without a lock or `fresh`, the one on screen
   * is good enough. The lock is taken before the read, so that what is read is what was locked.
   * After a failure the lock is given back, but after success it stays held.
   */
  private async carryOut(action: RegisterAction<Doc>, id: Id, shown: Doc): Promise<string | void> {
    const { lock } = action;
    if (!lock && !action.fresh) return action.run(shown, this.place);
    if (lock) await this.invApi.checkIsTranLock(id, lock);
    try {
      const document = await this.loader.during(() => this.kind.read(id));
      const isVoided = this.kind.statusOf(document) === VOIDED;
      // A form shows the new figures itself.
      const isNews = !lock && contentOf(document) !== contentOf(shown);
      // Only an explicit false refuses; an action without the check passes.
      if (isVoided || isNews || action.offered?.(document, this.place) === false)
        throw await this.outdated(id, isVoided);
      // The `await` keeps a rejection inside this block. Returned without it, a failing action
      // would skip the release of the lock.
      return await action.run(document, this.place);
    } catch (failure) {
      if (lock) void this.invApi.releaseLock(id, lock);
      throw failure;
    }
  }

  /**
   * Compares statuses only: from PENDING to VOIDED counts as done, a changed amount does not. A
   * failed read counts as no change, and the first failure is then reported.
   */
  private async hasNewStatus(id: Id, shown: Doc): Promise<boolean> {
    const document = await this.loader.during(() => this.kind.read(id)).catch(this.failures.log);
    return !!document && this.kind.statusOf(document) !== this.kind.statusOf(shown);
  }

  /** The pane never shows another document than the last ticked, for its buttons act on what it shows. */
  private async showTicked(): Promise<void> {
    const id = this.list.currentId;
    const document = id === undefined ? undefined : await this.failures.attempt(() => this.kind.read(id));
    // The ticks may have changed during the read. The call for the newer tick fills the pane, so
    // this one leaves it alone.
    if (id !== this.list.currentId) return;
    if (id === undefined || !document) this.current = undefined;
    else if (this.kind.statusOf(document) === VOIDED) await this.outdated(id, true);
    else this.current = { id, document, detail: this.kind.detail(document, this.tab) };
  }

  /** Says so, shows what there is now, and gives the value to reject with. */
  private async outdated(id: Id, isVoided: boolean): Promise<null> {
    this.warn(isVoided ? this.voidedText('found') : text('inventoryitem.lbl_changed_elsewhere'));
    await (isVoided ? this.load() : this.showAgain(id));
    return null;
  }

  /** Reads the list again, and with it the document that was in the pane. */
  private async showAgain(id: Id): Promise<void> {
    await this.load();
    // The row may be gone from the filtered list, and then the pane stays empty. Rows left over
    // from a failed reading are not opened either.
    const row = this.list.shown.find((one) => sameId(one.id, id));
    if (row && isLive(row) && !this.isBehind) await this.select(row, true);
  }

  /**
   * The stock warning and the question for a reason both come before sending, so a rejection in
   * either leaves the documents untouched. The empty string it returns makes `run` reload without
   * a notice.
   */
  private async voidAll(rows: RegisterRow[], shown: Doc): Promise<string> {
    const { void: road } = this.kind;
    this.client.requireNetwork();
    if (road.warnsOfStock) {
      const warning = footnote(text('common.lbl_inventorystock_void'));
      await this.zqAlert.showAlertMessage(text('front_common.lbl_warning'), warning);
    }
    const ids = rows.map((row) => row.id);
    const reason = await this.invApi.askVoidReason(road.reasonTitle, ids.length);
    await this.loader.during(() => road.send(ids, reason, shown));
    return '';
  }

  private voidedText(when: 'tapped' | 'found'): string {
    return this.kind.voidedText?.[when] ?? text('purchaseorder.lbl_vouchervoid');
  }

  private warn(message: string): void {
    this.failures.tell(text('front_common.lbl_warning'), message);
  }
}
