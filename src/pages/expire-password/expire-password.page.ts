/*
 * Replaces an expired password and sends the user back to the login. The form hands the chosen
 * password to savePassword, which posts it with the user's id and name and sorts the reply into
 * three outcomes: changed, same as the old one, or failed. Only the first leaves the page; after
 * the others the user can enter another password.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isAccepted } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Numeric } from '../../core/records/values.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { BackToLoginComponent } from '../shared/entry/back-to-login.component.ts';
import { EntryCardComponent } from '../shared/entry/entry-card.component.ts';
import { EntryService, PERHAPS_CHANGED } from '../shared/entry/entry.service.ts';
import { NewPasswordFormComponent } from '../shared/entry/new-password-form.component.ts';

/** Has the password changed before the login goes on. The token of that login names the user. */
@Component({
  selector: 'expire-password',
  imports: [BackToLoginComponent, EntryCardComponent, NewPasswordFormComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <entry-card>
      <h1>Password Expired</h1>
      <p>
        Your password has expired and must be changed. It is best practice to use a new password every time.
      </p>
      <new-password-form action="Password Change" [username]="username" (chosen)="savePassword($event)">
        <back-to-login />
      </new-password-form>
    </entry-card>
  `,
})
export class ExpirePasswordPage {
  /**
   * This and userunkid are filled from outside and are sent with the request, so they must be set
   * before the form is submitted.
   */
  username = '';
  userunkid: Numeric = -1;

  private readonly entryService = inject(EntryService);
  private readonly API = inject(ApiService);
  private readonly zqAlert = inject(AlertService);

  protected async savePassword(new_password: string): Promise<void> {
    const { userunkid, username } = this;
    const request = tunnel('user/expiredpasswordChange', { new_password, userunkid, username });
    // Wrapped in a function so that entryService.attempt starts the request itself.
    const change = () => this.API.doPost<unknown, { msg?: string }>(request);
    const reply = await this.entryService.attempt(change, PERHAPS_CHANGED);
    // No reply to judge, so no further notice is given here.
    if (!reply) return;
    if (isAccepted(reply)) {
      // Awaited first, so the notice comes after the return to the login has finished.
      await this.entryService.backToLogin();
      return this.zqAlert.showNotification('Your password has been changed. Please sign in with it.');
    }
    // Both the status and the message must match; any other refusal gets the general text.
    const sameAsOld = reply.status === 'warning' && reply.msg === 'PASSWORD_SAME_AS_OLD';
    this.zqAlert.showNotification(
      sameAsOld ? 'New password can not be same as old password.' : 'Something want wrong, Please try again.',
    );
  }
}
