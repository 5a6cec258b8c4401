/*
 * Leads through the close of one outlet's day in four steps. loadData fills a fresh
 * DayCloseProgress with users, running orders and past orders, and that object alone decides how
 * far nextStep may go; on reaching the last step the summary is loaded, and finishHandler closes
 * the day with it. Requests for the lists and the summary go through read, which gives undefined
 * when offline or after a failure, so a missing list keeps the steps shut. A refused close starts
 * the loading over.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { Common } from '../../core/common.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { escapeHtml } from '../../core/html.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { AppDatePipe } from '../../core/pipes/date.pipes.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { GuestNotificationService } from '../../order/api/guest-notification.service.ts';
import { dayOf } from '../../order/roads/day-close.rules.ts';
import type { DayCloseSummary, RunningOrders } from '../../services/day-close/day-close-records.ts';
import { DayCloseService } from '../../services/day-close/day-close.service.ts';
import { SocketService } from '../../services/sockets/socket.service.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { UnsentWork } from '../../shell/session/unsent-work.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { TakesMoneyDirective } from '../../ui/directives/takes-money.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { DateFieldComponent } from '../../ui/fields/date-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { SignedInUsersComponent } from '../shared/day-close/signed-in-users.component.ts';
import { StillSignedInComponent } from '../shared/day-close/still-signed-in.component.ts';
import { DayCloseProgress, DayCloseStep } from './day-close-progress.ts';
import { OrderStepComponent } from './order-step.component.ts';

const STEPS = [
  { step: DayCloseStep.loginUsers, name: 'Signed-in Users', unit: 'user(s)' },
  { step: DayCloseStep.pastSyncedOrders, name: 'Past Synced Orders', unit: 'orders(s)' },
  { step: DayCloseStep.runningOrders, name: 'Running Orders', unit: 'orders(s)' },
  { step: DayCloseStep.finalizeDayclose, name: 'Summary', unit: '' },
] as const;

const COUNTS = [
  { field: 'dinein', caption: 'navigation.lbl21' },
  { field: 'takeaway', caption: 'outlet.lbl18' },
  { field: 'roomservice', caption: 'navigation.lbl23' },
  { field: 'delivery', caption: 'navigation.lblDelivery' },
  { field: 'total', caption: 'front_common.lbl_totalorders' },
  { field: 'void', caption: 'common.lbl_totalvoids' },
] as const;

/** Closes one outlet's day: who is still signed in, past orders, running orders, then the next date. */
@Component({
  selector: 'page-dayclose-orders-listing',
  imports: [
    AppDatePipe,
    DateFieldComponent,
    HeaderComponent,
    IconDirective,
    IonButton,
    IonContent,
    NotLoadedComponent,
    OrderStepComponent,
    SignedInUsersComponent,
    StillSignedInComponent,
    TakesMoneyDirective,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './day-close-steps.page.html',
  styleUrls: ['../shared/day-close/day-close.css', './day-close-steps.page.css'],
})
export class DayCloseStepsPage implements OnInit {
  /**
   * Has to be set before ngOnInit, as the notice and the lists are asked for by this id.
   */
  outletunkid: Id = '';
  outletName = '';

  private readonly daycloseservice = inject(DayCloseService);
  private readonly unsentWork = inject(UnsentWork);
  private readonly socketService = inject(SocketService);
  private readonly guestNotificationService = inject(GuestNotificationService);
  private readonly nav = inject(NavigatorService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('DAYCLOSE');
  private readonly common = new Common();

  protected readonly Step = DayCloseStep;
  protected readonly steps = STEPS;
  protected readonly counts = COUNTS;
  /** Nobody else may still be signed in. */
  protected readonly restricted = this.common.getCompanysetting().restrictDayClose === 'YES';
  /**
   * Replaced as a whole by each loadData, so code that waits for a reload has to take it from the
   * page again afterwards.
   */
  protected progress = new DayCloseProgress();
  /** Tells what is still on its way from what couldn't be loaded. */
  protected loading = false;
  /**
   * What came along with the running orders; it is missing again when their last reading failed.
   */
  protected dates?: Omit<RunningOrders, 'orders'>;
  protected dayclosesummary?: DayCloseSummary;
  /**
   * The date handed to closeDay as the next one. It is set from the summary each time that is
   * loaded.
   */
  protected dtpDate = '';

  ngOnInit(): void {
    this.notifyForDayclose();
    void this.loadData();
  }

  protected notifyForDayclose(): void {
    this.socketService.notifyForDayclose(this.outletunkid);
  }

  /** From the first step again. It ends at the first list that fails. */
  protected async loadData(): Promise<void> {
    const progress = (this.progress = new DayCloseProgress());
    await this.loader.during(async () => {
      // Comes before the lists are read, so that work still waiting on this device is sent first.
      // Offline it is left out, and the reads below then give nothing.
      if (this.internetService.online) await this.unsentWork.send('dayClose', [this.outletunkid]);
      const outlets = await this.read(() => this.daycloseservice.getLoggedinUsers([this.outletunkid]));
      // Keeps a failure apart from an answer: no reply stays undefined and ends the loading,
      // whereas a reply without an outlet becomes an empty list, meaning that nobody is signed in.
      progress.users = outlets && (outlets[0]?.users ?? []);
      if (progress.users) await this.getOrderList();
      // An empty list counts as loaded here, since an empty array is truthy; only a missing one
      // stops the chain.
      if (progress.running) await this.getPastOrderList();
      // Past orders come last, so having them means that all three lists are there. With nobody
      // signed in and both order lists empty, this goes from step 1 straight to the summary; with
      // users it stays at 1 until somebody chooses to go on.
      if (progress.past && !progress.users?.length) await this.nextStep();
    });
  }

  protected async getPastOrderList(): Promise<void> {
    this.progress.past = await this.read(() => this.daycloseservice.getSyncOrderList(this.outletunkid));
  }

  /** With the last of them gone, the summary follows by itself. */
  protected async reloadRunning(): Promise<void> {
    // If this reading fails, the list is missing and nextStep stays where it is, just as it does
    // while orders remain.
    await this.getOrderList();
    await this.nextStep();
  }

  protected async nextStep(): Promise<void> {
    const { progress } = this;
    // Only the first step needs this check, because DayCloseProgress itself lets Next pass over
    // users who are still signed in.
    if (this.restricted && progress.step === DayCloseStep.loginUsers && progress.users?.length)
      return this.failures.tell(text('order.lbl_cannotcontinue'), text('front_common.lbl_users_loggedin'));
    // May move several steps, or none, so the step has to be looked at afterwards and can't be
    // counted on.
    progress.next();
    if (progress.step === DayCloseStep.finalizeDayclose) await this.showDayCloseSummary();
  }

  protected async finishHandler(summary: DayCloseSummary): Promise<void> {
    // The dates are compared as text, which holds only while both have the same form with the year
    // first. Any answer but a yes ends the close.
    if (this.dtpDate > dateText(new Date()) && !(await this.confirmFutureDate())) return;
    if (!this.internetService.checkOnline()) return;
    // Asked after the checks above, right before the close. The callback lets it load the steps
    // anew.
    if (!(await this.unsentWork.mayCloseDay([this.outletunkid], () => this.readAgain()))) return;
    // The working date is the one from the summary handed in, not one read afresh.
    const seen = {
      outletunkid: this.outletunkid,
      outlet_name: this.outletName,
      workingdate: summary.currentdate,
    };
    const outcome = await this.daycloseservice.closeDay([seen], this.dtpDate);
    // A refusal brings the lists back up to date; any other outcome but 'closed' leaves the page
    // as it is.
    if (outcome === 'refused') await this.readAgain();
    if (outcome !== 'closed') return;
    // Not waited for, so that sending the notice doesn't hold up leaving the page.
    this.failures.onlyLog(() => this.guestNotificationService.sendNotification([summary], 'ONDAYCLOSE'));
    // Closing the day of the outlet this session works in ends with a logout; for another outlet
    // the user goes back to the list.
    if (sameId(this.outletunkid, this.common.getOutletID())) this.daycloseservice.logOutSoon();
    else await this.gotoDayCloseScreen();
  }

  protected gotoDayCloseScreen(): Promise<void> {
    return this.nav.setRoot('DayClosePage');
  }

  /** As far as what holds the close back. The users who are still signed in have been passed before. */
  private async readAgain(): Promise<void> {
    // This puts a new object into this.progress, so it is read only after the wait.
    await this.loadData();
    const { progress } = this;
    // With all lists loaded, step 1 can only mean that users are still signed in, as loadData goes
    // on by itself otherwise. A restricted company is still stopped by nextStep.
    if (progress.past && progress.step === DayCloseStep.loginUsers) await this.nextStep();
  }

  private async getOrderList(): Promise<void> {
    // One reply feeds both the order list and the dates, so a failure clears both, and the missing
    // list keeps Next shut.
    const reply = await this.read(() => this.daycloseservice.getOrderList(this.outletunkid));
    this.progress.running = reply?.orders;
    this.dates = reply;
  }

  private async showDayCloseSummary(): Promise<void> {
    // Cleared first, so that an earlier summary isn't on show, or used for closing, while the new
    // one is loading or after it has failed.
    this.dayclosesummary = undefined;
    this.dayclosesummary = await this.read(() => this.daycloseservice.showDayCloseSummary(this.outletunkid));
    this.dtpDate = dayOf(this.dayclosesummary?.serverdate);
  }

  /**
   * Callers can't tell being offline from a failed request: both give undefined. The flag covers a
   * single request and is taken back whether that succeeds or not.
   */
  private async read<T>(request: () => Promise<T>): Promise<T | undefined> {
    if (!this.internetService.checkOnline()) return undefined;
    this.loading = true;
    return this.failures.attempt(request).finally(() => (this.loading = false));
  }

  private confirmFutureDate(): Promise<boolean | undefined> {
    const caption = `${text('common.lbl14')} ${text('front_common.lbl_workingdate')}:`;
    // The message is HTML, so the formatted date is escaped before it goes in.
    const date = escapeHtml(this.common.formatDate.date(this.dtpDate));
    return unlessDismissed(
      this.zqAlert.askConfirmation({
        title: text('front_common.lbl_confirm'),
        message: `<p><b>${caption}</b></p><p class="data-value void">${date}</p><p>${text('front_common.lbl_futuredatewarning')}</p>`,
        primaryButton: text('front_common.lbl_continue'),
      }),
    );
  }
}
