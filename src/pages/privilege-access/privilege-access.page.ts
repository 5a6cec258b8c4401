import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TextPipe } from '../../core/texts/text.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';

/** Stands in for a landing page that the user may not open, or that the outlet doesn't offer. */
@Component({
  selector: 'page-privilegeaccess',
  imports: [HeaderComponent, IonContent, IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <header headerfor="PRIVILEGEACCESS" pagetitle="Privilege Access"></header>
    <ion-content [scrollY]="false">
      <div class="page">
        <div class="note" role="alert">
          <app-icon name="alert-circle-outline" aria-hidden="true" />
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
