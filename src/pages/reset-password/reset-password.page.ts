/*
 * Takes a new password from someone who has followed a reset link, and moves between three states:
 * the form, an expired link and done. `data` has to be set before `ngOnInit`, which checks the
 * link with the server while the form is already shown. Saving sends the same `data` again with
 * the new password.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { BackToLoginComponent } from '../shared/entry/back-to-login.component.ts';
import { EntryCardComponent } from '../shared/entry/entry-card.component.ts';
import { EntryService, PERHAPS_CHANGED } from '../shared/entry/entry.service.ts';
import { NewPasswordFormComponent } from '../shared/entry/new-password-form.component.ts';

/** Where the link of the reset e-mail leads. */
@Component({
  selector: 'page-reset-password',
  imports: [BackToLoginComponent, EntryCardComponent, IconDirective, NewPasswordFormComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './reset-password.page.html',
})
export class ResetPasswordPage implements OnInit {
  /** The link's secret; it goes back as it came. */
  data = '';

  private readonly entryService = inject(EntryService);
  private readonly auth = inject(AuthService);
  private readonly zqAlert = inject(AlertService);

  /**
   * Starts with the form, so a valid link shows no change when its check succeeds.
   */
  protected state: 'ResetForm' | 'LinkExpired' | 'ResetDone' = 'ResetForm';

  ngOnInit(): void {
    this.entryService.disableMenu();
    // Without link data there is nothing to ask the server, so the link counts as expired at once.
    if (this.data) void this.checkLink();
    else this.state = 'LinkExpired';
  }

  protected async savePassword(new_password: string): Promise<void> {
    const request = { new_password, url_data: this.data };
    const reply = await this.entryService.attempt(() => this.auth.resetPassword(request), PERHAPS_CHANGED);
    // Without a reply the state stays as it is; a reply other than 'success' shows a notification
    // and leaves the form open for another try.
    if (reply?.status === 'success') this.state = 'ResetDone';
    else if (reply) this.zqAlert.showNotification('Password Allredy Exist');
  }

  private async checkLink(): Promise<void> {
    // A request that fails gives undefined and is treated below like a refused link.
    const reply = await this.auth.linkStatus({ urlData: this.data }).catch(() => undefined);
    // A late answer may speak of the link that has just been used up here.
    if (reply?.status !== 'success' && this.state === 'ResetForm') this.state = 'LinkExpired';
  }
}
