/*
 * Loads the outlets, marks on each row what may be done with it, and starts closing or rolling
 * back its day. Reading first sends unsent work and then derives the flags that the ticks and the
 * rollback depend on. Both a rollback and a bulk close check the connection and ask the server
 * before they act. Afterwards the list is read again where the rows may be out of date, unless the
 * user's own outlet was moved back, which leads to a logout instead.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { SureSending } from '../../core/api/sure-sending.ts';
import { Common } from '../../core/common.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { escapeHtml } from '../../core/html.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { AppDatePipe } from '../../core/pipes/date.pipes.ts';
import { Privilege } from '../../core/privileges.ts';
import { sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import type { DayCloseOutletRow } from '../../services/day-close/day-close-records.ts';
import { DayCloseService } from '../../services/day-close/day-close.service.ts';
import { SocketService } from '../../services/sockets/socket.service.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { UnsentWork } from '../../shell/session/unsent-work.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { PagedList } from '../../ui/lists/paged-list.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';

interface OutletRow extends DayCloseOutletRow {
  /**
   * Needs the privilege and a working date later than today; set in `getOutletList`.
   */
  allowrollbackdayclose: boolean;
  /** Nothing holds its close back, so that it can be closed together with others. */
  eligible: boolean;
  selected?: boolean;
}

/** The outlets with their working dates: closes one step by step or several at once, or moves a date back. */
@Component({
  selector: 'page-dayclose',
  imports: [
    AppDatePipe,
    FooterComponent,
    FormCheckComponent,
    HeaderComponent,
    IonButton,
    IonContent,
    ListStateComponent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './day-close.page.html',
  styleUrl: '../shared/tick-list.css',
})
export class DayClosePage implements OnInit {
  private readonly daycloseservice = inject(DayCloseService);
  private readonly unsentWork = inject(UnsentWork);
  private readonly socketService = inject(SocketService);
  private readonly nav = inject(NavigatorService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('DAYCLOSE');
  private readonly common = new Common();

  private readonly seesAllOutlets = this.common.hasPrivilege(Privilege.dayCloseAllOutlets);
  /**
   * The outlets come as one unlimited page, and `keep` then drops those of others for a user
   * without the privilege for all outlets.
   */
  protected readonly list = new PagedList<OutletRow>({
    filter: {},
    pageSize: Infinity,
    onFailure: this.failures.log,
    read: async () => ({ rows: await this.getOutletList() }),
    keep: (row) => this.seesAllOutlets || this.isOwn(row),
  });

  protected get hasSeveral(): boolean {
    return this.seesAllOutlets && this.list.rows.length > 1;
  }

  /**
   * Looks at eligible rows alone, so a list with three outlets of which one is held back counts as
   * fully selected once the other two are ticked. With no eligible row it is false.
   */
  protected get selectedAll(): boolean {
    const eligible = this.list.rows.filter((row) => row.eligible);
    return eligible.length > 0 && eligible.every(({ selected }) => selected);
  }

  ngOnInit(): void {
    void this.list.load();
  }

  protected selectAllOutletRecords(selected: boolean): void {
    // A row that isn't eligible is set to false even when everything is being selected, which
    // keeps it out of `bulkDayClose`.
    for (const row of this.list.rows) row.selected = selected && row.eligible;
  }

  protected auditHandler({ outletunkid, outlet_name }: OutletRow): Promise<void> {
    return this.nav.setRoot('DayCloseStepsPage', { outletunkid, outletName: outlet_name });
  }

  /**
   * Asks once in general, then counts the outlet's orders, and asks a second time with a warning
   * if there are some. Nothing has been changed up to the call of `finishRollback`, so each early
   * return leaves the outlet as it was.
   */
  protected async initRollback(row: OutletRow): Promise<void> {
    if (!this.internetService.checkOnline() || !(await this.confirm(text('common.lbl_confirmrollback'))))
      return;
    const orders = await this.failures.attempt(() => this.daycloseservice.CountOutletOrder(row.outletunkid));
    // Undefined has to be told apart from 0: without a count the rollback stops, whereas 0 orders
    // let it go on without the second question.
    if (orders === undefined) return;
    // The message contains markup, so the date is escaped before it is put in.
    const warning = `${text('common.lbl_dayclose_rollbackmsg1')} <b>${escapeHtml(row.workingdate)}</b>. <br>${text('common.lbl_dayclose_rollbackmsg2')}`;
    if (!orders || (await this.confirm(warning))) await this.finishRollback(row);
  }

  /**
   * Goes one of three ways after asking who is signed in at the chosen outlets. If there are
   * users, the separate page takes over with the rows. If the reply is an empty list, the unsent
   * work is checked and the days are closed here. If there is no reply, nothing is closed.
   */
  protected async bulkDayClose(): Promise<void> {
    const outletData = this.list.rows.filter(({ selected }) => selected);
    if (!outletData.length)
      return this.failures.tell(text('front_common.lbl_warning'), text('front_common.lbl_select_one_outlet'));
    if (!this.internetService.checkOnline()) return;
    const ids = outletData.map(({ outletunkid }) => outletunkid);
    const signedIn = await this.failures.attempt(() => this.daycloseservice.getLoggedinUsers(ids));
    if (signedIn?.length) await this.nav.setRoot('BulkDayClosePage', { outletData });
    else if (signedIn && (await this.unsentWork.mayCloseDay(ids, () => this.list.refresh()))) {
      // Of the outcomes, 'refused' is the one after which this page reads its rows again.
      if ((await this.daycloseservice.bulkDayClose(outletData)) === 'refused') await this.list.refresh();
    }
  }

  private async getOutletList(): Promise<OutletRow[]> {
    // Rejecting makes the read fail instead of passing an empty list off as the reply.
    if (!this.internetService.checkOnline()) return Promise.reject(false);
    // Awaited before the outlets are requested, because the counts in the reply decide whether a
    // row is eligible.
    await this.unsentWork.send('dayClose');
    const mayRollBack = this.common.hasPrivilege(Privilege.rollBackDayClose);
    // The dates are compared as text by their first ten characters: if today is '2026-03-04', a
    // working date of '2026-03-05' can be rolled back and '2026-03-04' can't. An outlet is
    // eligible with the status 'YES' and both counts at zero; `Number` also takes counts that
    // arrive as text, such as '0'.
    return (await this.daycloseservice.getOutletList()).map((row) => ({
      ...row,
      allowrollbackdayclose: mayRollBack && String(row.workingdate).slice(0, 10) > dateText(new Date()),
      eligible: row.status === 'YES' && !Number(row.count) && !Number(row.syncOrderCount),
    }));
  }

  /**
   * Notifies through the socket before the request is sent. `row` must keep its old working date
   * until the sending is over, as `isBack` compares against it. A successful rollback of the
   * user's own outlet ends in a logout; another outlet, or a failure, ends in a refresh.
   */
  private async finishRollback(row: OutletRow): Promise<void> {
    this.socketService.notifyForDayclose(row.outletunkid);
    const sending = new SureSending(
      () => this.daycloseservice.rollbackDayClose(row.outletunkid, row.outlet_name),
      () => this.isBack(row),
    );
    const done = await this.failures.attempt(() => sending.send(row));
    if (done) this.zqAlert.showSuccessMessage(text('common.lbl_success'), text('common.lbl_success_msg'));
    if (done && this.isOwn(row)) this.daycloseservice.logOutSoon();
    else await this.list.refresh();
  }

  /** Whether the outlet's date is earlier than the row says. */
  private async isBack(row: OutletRow): Promise<boolean> {
    // Asks the service directly, not the page's `getOutletList`, so that this check neither sends
    // unsent work nor touches the list on screen.
    const outlets = await this.daycloseservice.getOutletList();
    return outlets.some(
      (now) => sameId(now.outletunkid, row.outletunkid) && now.workingdate < row.workingdate,
    );
  }

  /**
   * A dismissed dialog gives undefined, which the callers treat like a no.
   */
  private confirm(message: string): Promise<boolean | undefined> {
    const buttons = { primaryButton: text('common.lbl_continue'), cancelButton: text('common.lbl31') };
    return unlessDismissed(
      this.zqAlert.askConfirmation({ title: text('front_common.lbl_confirm'), message, ...buttons }),
    );
  }

  private isOwn({ outletunkid }: OutletRow): boolean {
    return sameId(outletunkid, this.common.getOutletID());
  }
}
