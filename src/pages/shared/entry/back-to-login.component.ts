import { ChangeDetectionStrategy, Component, inject, Input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { AuthService } from '../../../services/session/auth.service.ts';
import { StartUpService } from '../../../shell/session/start-up.service.ts';
import { EntryService } from './entry.service.ts';

@Component({
  selector: 'back-to-login',
  imports: [IonButton],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <ion-button expand="block" [fill]="fill" (click)="leave()">Back To Login</ion-button>
  `,
})
export class BackToLoginComponent {
  /** "solid" where it is the only thing left to do. */
  @Input() fill: 'clear' | 'solid' = 'clear';
  /** The page came by a link, perhaps beside a running session, which then goes on. */
  @Input() fromLink = false;

  private readonly entryService = inject(EntryService);
  private readonly auth = inject(AuthService);
  private readonly startUpService = inject(StartUpService);

  protected leave(): Promise<void> {
    const goesOn = this.fromLink && this.auth.checkForSession();
    return goesOn ? this.startUpService.redirectUser() : this.entryService.backToLogin();
  }
}
