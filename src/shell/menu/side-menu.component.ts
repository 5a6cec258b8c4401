/*
 * Wraps the app menu in an Ionic overlay drawer and passes each chosen entry on to the navigation
 * service. The menu id `appMenu` ties the template to the constructor, which switches the drawer
 * on by that id after a login. When the drawer has closed, the menu's search is set back to an
 * empty text.
 */
import { ChangeDetectionStrategy, Component, DestroyRef, inject } from '@angular/core';
import { IonMenu } from '@ionic/angular/ion-menu';
import { MenuController } from '@ionic/angular/menu-controller';
import { EventBus } from '../../core/event-bus.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { AppMenuComponent } from './app-menu.component.ts';
import { MenuNavigationService } from './menu-navigation.service.ts';

/** The drawer around the menu. It is made when a header first offers it; the login pages switch it off. */
@Component({
  selector: 'side-menu',
  imports: [AppMenuComponent, IonMenu, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <ion-menu
      menuId="appMenu"
      contentId="pages"
      type="overlay"
      [attr.aria-label]="'tooltip.lbl_menu' | text"
      (ionDidClose)="menu.search('')"
    >
      <app-menu #menu (menuChange)="menuNavigationService.openPage($event)" />
    </ion-menu>
  `,
})
export class SideMenuComponent {
  protected readonly menuNavigationService = inject(MenuNavigationService);
  private readonly menuCtrl = inject(MenuController);

  constructor() {
    // Both `inject` calls need the injection context that Angular gives a constructor, so they
    // can't move into the callback, which runs later.
    inject(EventBus).subscribe(
      'user:loggedin',
      () => this.menuCtrl.enable(true, 'appMenu'),
      inject(DestroyRef),
    );
  }
}
