/*
 * Takes a user who has just signed in to the terminal choice, starting a shift first if none is
 * running. Whoever opens the page sets login_data, from which ngOnInit() takes the shift data.
 * save() can be repeated after a failure: the fields "running" and "asked" remember how far the
 * last try came. Both a fresh start and a shift found on the server go through goOnWith(), which
 * stores the shift data.
 */
import { ChangeDetectionStrategy, Component, ElementRef, inject, type OnInit } from '@angular/core';
import type { ViewDidEnter } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { isAccepted, messageOf, Refusal } from '../../core/api/refusal.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { FixedDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import type { LoginResult, ShiftData } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { InputRestrictionDirective } from '../../ui/directives/input-restriction.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { offerStart } from '../../ui/modal/dialog-focus.ts';
import { BackToLoginComponent } from '../shared/entry/back-to-login.component.ts';
import { EntryCardComponent } from '../shared/entry/entry-card.component.ts';
import { EntryService } from '../shared/entry/entry.service.ts';
import { LoginFlow } from '../shared/entry/login-flow.service.ts';
import { shiftStartRequest } from './shift-start.rules.ts';

/** For users who work by shift: continues the running one, or starts one with the opening balances. */
@Component({
  selector: 'page-shift-start',
  imports: [
    BackToLoginComponent,
    EntryCardComponent,
    FixedDecimalPipe,
    InputRestrictionDirective,
    IonButton,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './shift-start.page.html',
})
export class ShiftStartPage implements OnInit, ViewDidEnter {
  login_data!: LoginResult;

  private readonly entryService = inject(EntryService);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly loginFlow = inject(LoginFlow);
  private readonly failures = new Failures('LOGIN');
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected userShiftDetail: ShiftData = {};
  /** Also true for a shift started here, so that trying the next step again doesn't start a second one. */
  protected running = false;
  /**
   * Set once a start request is about to go out, and never taken back.
   */
  private asked = false;

  ngOnInit(): void {
    this.entryService.disableMenu();
    this.userShiftDetail = this.login_data.shiftdata ?? {};
    // Login data without shift data has no isNewShift either, so it counts as running and nothing
    // is started.
    this.running = !this.userShiftDetail.isNewShift;
  }

  ionViewDidEnter(): void {
    offerStart(this.element);
  }

  protected async save(): Promise<void> {
    await this.entryService.attempt(async () => {
      // Tested twice on purpose: startMyShift() may set it, and after a refusal it is still false,
      // so the page stays open.
      if (!this.running) await this.startMyShift();
      if (this.running) await this.loginFlow.openTerminalOutlet(this.login_data);
    });
  }

  private async startMyShift(): Promise<void> {
    // The first try skips this lookup. A later one needs it, since the earlier request may have
    // started the shift although its answer never came.
    if (this.asked && (await this.findRunningShift())) return;
    this.asked = true;
    const now = DateTimeUtil.obj2strDateTime(new Date());
    const request = shiftStartRequest(
      this.login_data.userunkid,
      this.userShiftDetail.shiftdetails ?? [],
      now,
    );
    const reply = await this.auth.startUserShift(request);
    if (isAccepted(reply, 'Success')) return this.goOnWith(reply.startdbtime);
    // A refusal may just mean that a shift is running already; only if none is found does the user
    // see the message.
    if (await this.findRunningShift()) return;
    const refusal = new Refusal(messageOf(reply), reply);
    this.failures.report(refusal, { title: 'Shift', fallback: text('shiftmanagement.lbl_not_started') });
  }

  /** One that a manager has started meanwhile, or a request whose answer was lost. */
  private async findRunningShift(): Promise<boolean> {
    const shift = await this.auth.getShift(this.login_data.userunkid, this.login_data.companycode);
    // Without any details the reply counts as no shift, and "running" stays false.
    if (shift?.shiftdetails?.length) this.goOnWith(shift.startdbtime);
    return this.running;
  }

  private goOnWith(startdbtime?: string): void {
    // Usually the same object as in login_data, so the start time also reaches
    // openTerminalOutlet().
    this.userShiftDetail.startdbtime = startdbtime;
    this.storage.add('shiftData', this.userShiftDetail);
    this.running = true;
  }
}
