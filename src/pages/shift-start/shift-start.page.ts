import { ChangeDetectionStrategy, Component, ElementRef, inject, type OnInit } from '@angular/core';
import type { ViewDidEnter } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { FixedDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import type { LoginResult, ShiftData } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { InputRestrictionDirective } from '../../ui/directives/input-restriction.directive.ts';
import { focusStart } from '../../ui/modal/dialog-focus.ts';
import { BackToLoginComponent } from '../login/back-to-login.component.ts';
import { EntryCardComponent } from '../login/entry-card.component.ts';
import { EntryService } from '../login/entry.service.ts';
import { LoginFlow } from '../login/login-flow.service.ts';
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
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected userShiftDetail: ShiftData = {};
  /** Also true for a shift started here, so that trying the next step again doesn't start a second one. */
  protected running = false;

  ngOnInit(): void {
    this.entryService.disableMenu();
    this.userShiftDetail = this.login_data.shiftdata ?? {};
    this.running = !this.userShiftDetail.isNewShift;
  }

  ionViewDidEnter(): void {
    focusStart(this.element);
  }

  protected async save(): Promise<void> {
    await this.entryService.attempt(async () => {
      if (!this.running) await this.startMyShift();
      if (this.running) await this.loginFlow.openTerminalOutlet(this.login_data);
    });
  }

  private async startMyShift(): Promise<void> {
    const now = DateTimeUtil.obj2strDateTime(new Date());
    const request = shiftStartRequest(
      this.login_data.userunkid,
      this.userShiftDetail.shiftdetails ?? [],
      now,
    );
    const reply = await this.auth.startUserShift(request);
    this.userShiftDetail.startdbtime = reply.startdbtime;
    this.storage.add('shiftData', this.userShiftDetail);
    this.running = reply.status === 'Success';
  }
}
