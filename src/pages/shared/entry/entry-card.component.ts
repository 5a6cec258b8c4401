import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

/** The white card on the dark ground, in which every page before the session stands. */
@Component({
  selector: 'entry-card',
  imports: [IonContent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <ion-content class="login">
      <div class="page">
        <main class="card"><ng-content /></main>
      </div>
    </ion-content>
  `,
})
export class EntryCardComponent {}
