import { ChangeDetectionStrategy, Component, inject, Input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { EntryService } from './entry.service.ts';

@Component({
  selector: 'back-to-login',
  imports: [IonButton],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <ion-button expand="block" [fill]="fill" (click)="entryService.backToLogin()">Back To Login</ion-button>
  `,
})
export class BackToLoginComponent {
  /** "solid" where it is the only thing left to do. */
  @Input() fill: 'clear' | 'solid' = 'clear';

  protected readonly entryService = inject(EntryService);
}
