/*
 * Resets a password in two steps on one page. The first submit looks up the account by user name
 * and code; when it is found, userData is set and the email field appears. The next submit sends
 * that account together with the typed address and asks for the link. Whether userData is filled
 * decides which step a submit means, and the requested flag records that the link was granted.
 */
import { ChangeDetectionStrategy, Component, inject, viewChild } from '@angular/core';
import type { ViewDidEnter } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { isAccepted } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import type { Flag, Id } from '../../core/records/values.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import * as credentials from '../shared/entry/credentials.rules.ts';
import { BackToLoginComponent } from '../shared/entry/back-to-login.component.ts';
import { EntryCardComponent } from '../shared/entry/entry-card.component.ts';
import { EntryFieldComponent } from '../shared/entry/entry-field.component.ts';
import { EntryService } from '../shared/entry/entry.service.ts';

/** The account exists, but no link can be sent; the reply's message says why. */
const NO_LINK_POSSIBLE = 300;

/**
 * What the lookup returns. The ids and the flag go back unchanged with the second request.
 */
interface Account {
  userid: Id;
  companyid: Id;
  flag: Flag;
  /** A hint at the address. */
  email: string;
}

/** Finds the account, has its address completed, and asks for the reset link. */
@Component({
  selector: 'page-forgot-password',
  imports: [BackToLoginComponent, EntryCardComponent, EntryFieldComponent, IonButton, IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './forgot-password.page.html',
})
export class ForgotPasswordPage implements ViewDidEnter {
  private readonly entryService = inject(EntryService);
  private readonly auth = inject(AuthService);
  private readonly zqAlert = inject(AlertService);
  /**
   * The field queries are optional because not all fields are drawn in each step; hence the ?.
   * where they are used.
   */
  private readonly usernameField = viewChild<EntryFieldComponent>('username');
  private readonly codeField = viewChild<EntryFieldComponent>('code');
  private readonly emailField = viewChild<EntryFieldComponent>('email');

  protected readonly rules = credentials;
  protected readonly common = new Common();
  protected readonly form = { username: '', hotelcode: '', email: '' };
  /**
   * Set by a successful lookup and not cleared again here, so later submits stay in the email
   * step.
   */
  protected userData?: Account;
  protected requested = false;

  ionViewDidEnter(): void {
    this.usernameField()?.offerFocus();
  }

  protected submit(): Promise<void> {
    return this.userData ? this.sendEmailLink(this.userData) : this.verifyuser();
  }

  /**
   * Checks the form on the device first, so an incomplete entry costs no request.
   */
  private async verifyuser(): Promise<void> {
    // The code typed as hotelcode is sent under the name companyid.
    const { username, hotelcode: companyid } = this.form;
    const problem = credentials.firstProblem(this.form);
    if (problem) {
      const field = problem.field === 'username' ? this.usernameField() : this.codeField();
      // A problem without a message just moves the focus to its field.
      return problem.message
        ? this.zqAlert.showNotificationWithFocus(problem.message, field)
        : field?.focus();
    }
    const reply = await this.entryService.attempt(() =>
      this.auth.forgotPwd<Account>({ username, companyid }),
    );
    // Without a reply the form stays as it is for another try.
    if (!reply) return;
    if (!isAccepted(reply)) {
      this.zqAlert.showNotificationWithFocus('User not exist.', this.usernameField());
    } else if (Number(reply.statusCode) === NO_LINK_POSSIBLE) {
      // Such a reply counts as accepted, so it has to be told apart here; otherwise the email step
      // would open for an account that can get no link. Number() also takes a code sent as text.
      this.zqAlert.showNotification(reply.message);
    } else {
      this.userData = reply.data;
      // The field has yet to be drawn.
      requestAnimationFrame(() => this.emailField()?.focus());
    }
  }

  /**
   * Takes the companyid from the found account, not the code typed in the form.
   */
  private async sendEmailLink({ userid, companyid, flag }: Account): Promise<void> {
    const { username, email } = this.form;
    // Spaces alone count as empty.
    if (!email.trim()) {
      return this.zqAlert.showNotificationWithFocus('Please enter restaurant Email.', this.emailField());
    }
    const request = { userid, companyid, flag, email, username };
    const reply = await this.entryService.attempt(() => this.auth.forgotPwd(request));
    // A missing reply gives false as well, so an earlier success does not linger after a failed
    // repeat.
    this.requested = reply?.status === 'success';
    // Only a real refusal blames the address; a missing reply is not reported as a mismatch.
    if (reply && !this.requested) {
      this.zqAlert.showNotificationWithFocus('Entered email address is not matching..', this.emailField());
    }
  }
}
