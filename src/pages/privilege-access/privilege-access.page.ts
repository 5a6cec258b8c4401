import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent, IonHeader, IonIcon, IonMenuButton } from '@ionic/angular';
import { TextPipe } from '../../core/texts/text.ts';

/** Stands in for a landing page that the user may not open, or that the outlet doesn't offer. */
@Component({
  selector: 'page-privilegeaccess',
  imports: [IonContent, IonHeader, IonIcon, IonMenuButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <ion-header class="headbar">
      <ion-menu-button />
      <h1>Privilege Access</h1>
    </ion-header>
    <ion-content [scrollY]="false">
      <div class="page">
        <div class="note" role="alert">
          <ion-icon name="alert-circle-outline" aria-hidden="true" />
          <h2>{{ 'common.lbl_accessDenied' | text }}</h2>
          <p>
            {{ 'common.lbl_noPrivilegeMsgStart' | text }}
            <b>{{ privilegeMsg }}</b>
            {{ 'common.lbl_noPrivilegeMsgEnd' | text }}
          </p>
        </div>
      </div>
    </ion-content>
  `,
})
export class PrivilegeAccessPage {
  /** The name of the refused page. */
  privilegeMsg = '';
}
