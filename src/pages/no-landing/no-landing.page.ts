/*
 * Gives a user without a page two ways on: open the app's menu or log out. A title in missingPage
 * is passed to the header and selects the heading about a missing page; when it is empty, the
 * other heading shows.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton, IonContent, IonIcon, MenuController } from '@ionic/angular';
import { EventBus } from '../../core/event-bus.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';

/** Where a user stands whose first page this build lacks, or who has left the order screen with nowhere to go. */
@Component({
  selector: 'page-no-landing',
  imports: [FooterComponent, HeaderComponent, IonButton, IonContent, IonIcon, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <header headerfor="NOLANDING" [pagetitle]="missingPage"></header>
    <ion-content [scrollY]="false">
      <div class="page">
        <div class="note">
          <ion-icon name="compass-outline" aria-hidden="true" />
          <h2>{{ (missingPage ? 'navigation.lbl_page_missing' : 'navigation.lbl_no_page') | text }}</h2>
          <p>{{ 'navigation.lbl_choose_from_menu' | text }}</p>
          <ion-button (click)="menuCtrl.open('appMenu')">{{ 'navigation.lbl_open_menu' | text }}</ion-button>
          <ion-button fill="clear" (click)="logOut()">{{ 'shiftmanagement.lbl_logout' | text }}</ion-button>
        </div>
      </div>
    </ion-content>
    <footer></footer>
  `,
})
export class NoLandingPage {
  /**
   * The template opens the menu through this controller, so it can't be private.
   */
  protected readonly menuCtrl = inject(MenuController);
  private readonly eventListener = inject(EventBus);

  /** The title of the page that isn't there. */
  missingPage = '';

  /**
   * Only announces the wish to log out on the event bus; the work is left to whoever listens
   * there.
   */
  protected logOut(): void {
    this.eventListener.publish('user:loggedout');
  }
}
