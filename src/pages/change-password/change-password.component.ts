import { ChangeDetectionStrategy, Component, inject, viewChildren } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { isUnanswered } from '../../core/api/refusal.ts';
import { RequestError } from '../../core/api/server-reply.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { hasPasswordLength, PASSWORD } from '../shared/entry/credentials.rules.ts';
import { EntryFieldComponent } from '../shared/entry/entry-field.component.ts';

/** Lets the signed-in user replace the password. It always closes without a result. */
@Component({
  selector: 'change-password',
  imports: [DialogHeaderComponent, EntryFieldComponent, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './change-password.component.html',
})
export class ChangePasswordComponent extends Dialog<never> {
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly fields = viewChildren(EntryFieldComponent);

  protected readonly limits = PASSWORD;
  protected readonly form = { oldPassword: '', newPassword: '', confirmPassword: '' };
  /** An attempt got no answer: should the old password be refused now, that has replaced it. */
  private isPerhapsChanged = false;

  protected async save(): Promise<void> {
    const { oldPassword, newPassword, confirmPassword } = this.form;
    const typed = [oldPassword, newPassword, confirmPassword];
    if (typed.includes('')) return this.fields()[typed.indexOf('')].focus();
    if (!typed.every(hasPasswordLength))
      return this.zqAlert.showNotification(text('common.lbl_passwordlength'));
    if (newPassword !== confirmPassword) return this.warn('common.lbl_password_not_match');
    if (newPassword === oldPassword) return this.warn('common.lbl_old_new_password_same');
    try {
      await this.change(oldPassword, newPassword);
    } catch (error) {
      if (!(error instanceof RequestError)) throw error;
      this.isPerhapsChanged ||= isUnanswered(error);
      this.tellRefused();
      this.databaseService.logIt('ERROR', error, 'CHANGEPASSWORD');
    }
  }

  private async change(oldpass: string, newpass: string): Promise<void> {
    const { msg, encPass } = await this.loader.during(() => this.auth.updatePassword({ oldpass, newpass }));
    if (msg !== 'Success') return this.tellRefused(msg);
    this.storage.addAll({ encPass });
    this.close();
    this.zqAlert.showNotification(text('front_common.lbl_editpasswordsuccess'));
  }

  private tellRefused(reason?: string): void {
    // A notice would be gone before it is read.
    if (this.isPerhapsChanged) return this.warn('common.lbl_password_perhaps_changed');
    this.zqAlert.showNotification(reason || text('front_common.lbl_opsomethingwrong'));
  }

  private warn(message: TextKey): void {
    void this.zqAlert.showAlertMessage(text('front_common.lbl_warning'), text(message));
  }
}
