import { ChangeDetectionStrategy, Component, inject, Input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import type { LoginResult } from '../../core/records/session-records.ts';
import type { RecoveryEmail } from '../../services/session/session-requests.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { EntryFieldComponent } from '../shared/entry/entry-field.component.ts';

/** Asks a user without a recovery address for one. */
@Component({
  selector: 'recovery-email',
  imports: [EntryFieldComponent, IonButton, IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <form novalidate (submit)="$event.preventDefault(); saveEmail()">
      <div class="facts">
        <p>
          <app-icon name="person-outline" aria-hidden="true" />
          {{ login.name }}
        </p>
        <p>
          <app-icon name="business-outline" aria-hidden="true" />
          {{ login.companyname }} - {{ login.companycode }}
        </p>
      </div>
      <p>We'll use this email to help reset your password</p>
      <entry-field label="Recovery email" type="email" [(value)]="email" [invalid]="!emailValid()" />
      <ion-button type="submit" expand="block">Save</ion-button>
      <ion-button expand="block" fill="outline" (click)="remindMeLater()">Remind me later</ion-button>
      <ion-button expand="block" fill="clear" (click)="notInterested()">Not Interested</ion-button>
    </form>
  `,
})
export class RecoveryEmailComponent {
  @Input({ required: true }) login!: LoginResult;
  readonly answered = output<RecoveryEmail>();

  protected email = '';

  private readonly zqAlert = inject(AlertService);
  private readonly common = new Common();

  protected emailValid(): boolean {
    return this.common.validateEmail(this.email);
  }

  protected saveEmail(): void {
    if (this.emailValid()) this.answer({ username: this.login.name, email: this.email, isSaveEmail: '1' });
    else this.zqAlert.showNotification("Please enter your email i'd.");
  }

  protected remindMeLater(): void {
    this.answer({ email: this.login.email, isSaveEmail: '0' });
  }

  protected notInterested(): void {
    this.answer({ email: this.login.email, isSaveEmail: '1' });
  }

  private answer(choice: Omit<RecoveryEmail, 'userunkid' | 'companyunkid'>): void {
    this.answered.emit({ userunkid: this.login.userunkid, companyunkid: this.login.companycode, ...choice });
  }
}
