import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { Id } from '../../core/records/values.ts';
import { settings } from '../../platform/settings.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { OutsideHtmlDirective } from '../../ui/directives/outside-html.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { Dialog } from '../../ui/modal/dialog.ts';

const NOTICE_MS = 3000;

/** Asks a company's first user to accept the terms. It comes before the language pack, so it is in English. */
@Component({
  selector: 'terms-and-condition',
  imports: [IonButton, IonCheckbox, IconDirective, IonSpinner, OutsideHtmlDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './terms-and-condition.component.html',
  styleUrl: './terms-and-condition.component.css',
})
export class TermsAndConditionComponent extends Dialog<true> implements OnInit {
  private readonly API = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);

  username = '';
  companyname = '';
  companyunkid: Id = '';
  userunkid: Id = '';

  /** Undefined while they load, empty when they didn't come. */
  protected terms?: string;
  protected acceptTerms = false;
  protected sendMeCopy = false;

  ngOnInit(): void {
    void this.fetchContent();
  }

  protected async fetchContent(): Promise<void> {
    this.terms = undefined;
    const url = settings.termsLink;
    const page = url && (await this.API.makeXHRRequest({ method: 'GET', url }).catch(this.log));
    this.terms = new DOMParser().parseFromString(page ?? '', 'text/html').body.innerHTML;
  }

  protected async continue(): Promise<void> {
    const email = this.sendMeCopy ? await this.askEmail() : '';
    if (email !== undefined) await this.updateTNC(email);
  }

  private askEmail(): Promise<string | undefined> {
    const accepts = (typed: string) => {
      if (new Common().validateEmail(typed)) return true;
      const fault = typed ? 'Please enter valid email.' : 'Please enter your email.';
      return this.zqAlert.showNotification(fault, NOTICE_MS);
    };
    const input = { name: 'email', type: 'email', placeholder: 'Enter your email' } as const;
    return this.zqAlert.askText({ title: 'Email', ...input, button: 'Continue', accepts });
  }

  /** Any answer counts: if the back office didn't take it, the next login asks again. */
  private async updateTNC(email: string): Promise<void> {
    if (!this.internetService.checkOnline()) return;
    const { username, companyname, companyunkid, userunkid, sendMeCopy: sendcopy } = this;
    this.auth
      .sendTermsAndConditionMail({ username, companyname, companyunkid, userunkid, email, sendcopy })
      .catch(this.log);
    try {
      await this.loader.during(() => this.auth.updateTermsAndCondition(companyunkid, userunkid));
      this.close(true);
    } catch (error) {
      this.log(error);
      void this.zqAlert.showAlertMessage('Error', 'Something went wrong!');
    }
  }

  private readonly log = (error: unknown): undefined =>
    void this.databaseService.logIt('ERROR', error, 'TERMS');
}
