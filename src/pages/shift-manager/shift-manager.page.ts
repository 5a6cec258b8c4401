/*
 * Lists the users without a shift or those with a running one, and starts or ends shifts for one
 * row or for all ticked rows. PagedList holds the rows that readRows() builds, and the ticks live
 * on those row objects, so every reload drops them. Starting opens a dialog whose store function
 * sends the request. Ending first reads the running shifts again through stillEndable(), then has
 * the money counted, sends the closing and notifies the users over the socket. Most of these paths
 * finish with loadShiftList(), which shows the state after the change.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { accepted } from '../../core/api/refusal.ts';
import { SureSending } from '../../core/api/sure-sending.ts';
import { Common } from '../../core/common.ts';
import { dateTimeText } from '../../core/dates/date-forms.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { PropertyFilterPipe } from '../../core/pipes/list.pipes.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import {
  type ShiftListKind,
  ShiftManagementService,
} from '../../services/shifts/shift-management.service.ts';
import type { MultiShiftClosingRow, MultiShiftEndRequest } from '../../services/shifts/shift-records.ts';
import { type OpeningAmount, startRequest } from '../../services/shifts/shift.rules.ts';
import { SocketService } from '../../services/sockets/socket.service.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { PagedList } from '../../ui/lists/paged-list.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { NOT_CLOSED, ShiftEnding } from '../shared/shifts/shift-ending.service.ts';
import { MultiShiftCloseComponent } from './multi-shift-close.component.ts';
import {
  getSelectedUsers,
  multiEndRequest,
  rowsToCount,
  selectable,
  type Selection,
  selectionAfter,
  stillRunning,
  type UserRow,
  userRows,
} from './shift-manager.rules.ts';
import { ShiftOpeningComponent } from './shift-opening.component.ts';

const NOT_STARTED = {
  title: 'Error',
  fallback: 'Some error occured while starting new shift for this user.',
};
const NOTICE_MS = 5000;
const NONE_SELECTED: Selection = { selectedAll: false, showActions: false };
const LISTS = [
  { kind: 'NOTRUNNING', caption: 'shiftmanagement.lbl_without_shift' },
  { kind: 'RUNNING', caption: 'shiftmanagement.lbl_running_shifts' },
] as const;

/** Everybody's shifts: starts them, ends those of users who are signed out, and prints them. */
@Component({
  selector: 'page-shift-manager',
  imports: [
    CurrencyDecimalPipe,
    FooterComponent,
    FormCheckComponent,
    HeaderComponent,
    IonButton,
    IonContent,
    ListStateComponent,
    SearchFieldComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './shift-manager.page.html',
  styleUrl: '../shared/tick-list.css',
})
export class ShiftManagerPage implements OnInit {
  protected readonly shiftService = inject(ShiftManagementService);
  private readonly shiftEnding = inject(ShiftEnding);
  private readonly auth = inject(AuthService);
  private readonly socketService = inject(SocketService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly loader = inject(LoaderService);
  private readonly propFilter = inject(PropertyFilterPipe);
  private readonly failures = new Failures('SHIFTMANAGER');

  protected readonly lists = LISTS;
  protected readonly viewShiftBal = this.shiftService.viewShiftBal;
  /**
   * With an endless page size the list holds all rows at once. Selecting all and
   * getSelectedUsers() rely on that, as they look only at the loaded rows.
   */
  protected readonly list = new PagedList<UserRow, { shiftStatus: ShiftListKind }>({
    filter: { shiftStatus: 'NOTRUNNING' },
    pageSize: Infinity,
    onFailure: this.failures.log,
    read: async ({ shiftStatus }) => ({ rows: await this.readRows(shiftStatus) }),
  });
  protected searchText = '';
  protected selection = NONE_SELECTED;

  protected get isRunning(): boolean {
    return this.list.filter.shiftStatus === 'RUNNING';
  }

  /** The search hides rows, but takes none out of the selection. */
  protected get shown(): UserRow[] {
    // Spreading false adds no property, so the list without shifts is searched by name alone.
    // Status, start time and shift number join in for running shifts, and the balances only if
    // this user may see them.
    const name = this.searchText;
    const ofShift = this.isRunning && { status: name, startedtime: name, shiftno: name };
    const balances = ofShift && this.viewShiftBal && { opening_bal: name, exp_closing_bal: name };
    return this.propFilter.transform(this.list.rows, { name, ...ofShift, ...balances });
  }

  protected get selected(): UserRow[] {
    return getSelectedUsers(this.list.rows);
  }

  ngOnInit(): void {
    this.loadShiftList();
  }

  /**
   * Without an argument the current list is read again. The selection is reset first, because the
   * new rows come without ticks and the head box would otherwise still show the old state.
   */
  protected loadShiftList(shiftStatus = this.list.filter.shiftStatus): void {
    this.selection = NONE_SELECTED;
    void this.list.load({ shiftStatus });
  }

  /** Without a row, all of them. */
  protected select(selected: boolean, row?: UserRow): void {
    const { rows, filter } = this.list;
    // The box in the head skips users who are signed in, while a single row is ticked just as it
    // was given.
    for (const ticked of row ? [row] : selectable(rows)) ticked.selected = selected;
    this.selection = selectionAfter(row ? 'row' : 'all', rows, filter.shiftStatus);
  }

  /** Without a row, for the selected users. */
  protected async startUserShift(row?: UserRow): Promise<void> {
    const data = {
      title: 'Start Shift',
      currencylist: Object.values(this.storage.read('APP_currency') ?? {}),
    };
    // One id for a row, a list of ids for the selection. The check below flattens both into a
    // list: '7' becomes ['7'], and ['7', '8'] stays as it is.
    const users = row?.userid ?? this.selected.map(({ userid }) => userid);
    const store = async (amounts: OpeningAmount[]) => {
      const request = startRequest(users, new Common().getUserID() ?? '', amounts, dateTimeText(new Date()));
      const sending = new SureSending(
        async () => {
          // Only the start for one user has its reply checked here; the one for several counts as
          // done once the call resolves.
          if (row) accepted(await this.auth.startUserShift(request), 'Success');
          else await this.shiftService.startMultipleShift(request);
          return true;
        },
        () => this.areRunning([users].flat()),
      );
      // A failed attempt yields nothing, which becomes false here, so the dialog isn't told that
      // the shifts were started.
      return !!(await this.failures.attempt(() => sending.send(request), NOT_STARTED));
    };
    const opening = this.modalCtrl.openFittedModal(ShiftOpeningComponent, { data, store });
    const started = await unlessDismissed(opening);
    // A dismissed start for several users leaves the list alone, because a reload would drop all
    // the ticks.
    if (started || row) this.loadShiftList();
  }

  protected async openUserShiftClosing({ userid }: UserRow): Promise<void> {
    // The fresh row is used from here on, since the expected closing balance may have changed
    // after the list was read.
    const [row] = await this.stillEndable([userid]);
    if (!row) return;
    const summary = await this.shiftEnding.close(row, row.exp_closing_bal);
    if (summary) {
      // Told before the summary opens, as the next line waits until that dialog is closed.
      this.tellUsers([row]);
      await this.shiftEnding.showSummary(summary, false);
    }
    this.loadShiftList();
  }

  protected async endSelectedShifts(): Promise<void> {
    const users = await this.stillEndable(this.selected.map(({ userid }) => userid));
    if (!users.length) return;
    // Not a constant: store() below narrows it when shifts were ended elsewhere, and the function
    // given to sending() reads the current value on each try.
    let ids = users.map(({ shiftunkid }) => shiftunkid);
    const reply = await this.failures.attempt(
      () => this.shiftService.getMultipleUserShiftDetails(ids),
      NOT_CLOSED,
    );
    // A failed read and a reply without any of the wanted shifts both give an empty list, and then
    // no dialog opens.
    const shiftdata = rowsToCount(reply ?? [], users);
    if (!shiftdata.length) return this.loadShiftList();
    const send = this.shiftEnding.sending(
      () => ids,
      (request: MultiShiftEndRequest) => this.shiftService.FinishShift(request).then(() => true),
      () => true,
    );
    const store = async (rows: MultiShiftClosingRow[]) => {
      // Built anew for each try, so a second one carries the remaining ids and its own closing
      // time.
      const request = multiEndRequest(ids, rows, dateTimeText(new Date()));
      if (await this.failures.attempt(() => send(request), NOT_CLOSED)) return true;
      // One that was ended elsewhere would hold all the others back.
      // Under the loader: until this has ended, the dialog takes no second tap.
      const running = await this.loader.during(() => this.readRows('RUNNING')).catch(this.failures.log);
      const left = running && stillRunning(rows, running);
      // If no row dropped out, the failure had another cause, and the dialog keeps all its rows.
      // With three rows of which one was ended elsewhere, two are left, and these can be sent with
      // the next tap.
      if (!left || left.length === rows.length) return false;
      ids = left.map(({ shiftunkid }) => shiftunkid);
      // Changed in place, because the dialog holds this same array; a new one would leave the
      // ended shifts on its screen. The remaining rows keep what was typed.
      rows.splice(0, rows.length, ...left);
      this.zqAlert.showNotification(text('shiftmanagement.lbl_ended_elsewhere'), NOTICE_MS);
      // True only if every shift was ended elsewhere, as nothing is left to count then. Otherwise
      // the count stays open for another try.
      return !left.length;
    };
    if (await unlessDismissed(this.modalCtrl.openFittedModal(MultiShiftCloseComponent, { shiftdata, store })))
      this.tellUsers(users);
    this.loadShiftList();
  }

  protected notifyUser({ userid }: UserRow): void {
    this.socketService.notifyForShiftEnd(userid);
    this.zqAlert.showNotification(text('shiftmanagement.lbl_asked_to_log_out'));
  }

  /**
   * These users' rows as they are now, and none if somebody's shift can't be ended any more: the user may have come
   * back since the list was read, and taken money.
   */
  private async stillEndable(ids: Id[]): Promise<UserRow[]> {
    // Both callers take an empty result as the sign to stop.
    if (!this.internetService.checkOnline()) return [];
    const rows = await this.failures.attempt(() => this.readRows('RUNNING'), NOT_CLOSED);
    if (!rows) return [];
    const found = selectable(rows).filter(({ userid }) => ids.some((id) => sameId(id, userid)));
    // All or nothing: if three users were asked for and one has signed in again, two are found,
    // and none of the three is ended. The list is read again, so the selection has to be made
    // anew.
    if (found.length === ids.length) return found;
    this.failures.tell(text('shiftmanagement.lbl_endshift'), text('shiftmanagement.lbl_users_changed'));
    this.loadShiftList();
    return [];
  }

  private async readRows(kind: ShiftListKind): Promise<UserRow[]> {
    // Requested before the shifts are read but not awaited; userlist is looked at only after the
    // shifts have arrived, so an answer that came in meanwhile counts.
    this.socketService.getUsers();
    const rows = await this.shiftService.getListOfShifts(kind);
    return userRows(rows, kind, this.socketService.userlist);
  }

  /** Who has signed in during the count goes on selling otherwise. */
  private tellUsers(users: UserRow[]): void {
    for (const { userid } of users) this.socketService.notifyForShiftEnd(userid);
  }

  /** For a start without an answer. */
  private async areRunning(ids: Id[]): Promise<boolean> {
    // One missing user makes the whole start count as not done: with two of three running the
    // result is false.
    const running = await this.shiftService.getActiveShiftUsers();
    return ids.every((id) => running.some(({ userid }) => sameId(userid, id)));
  }
}
