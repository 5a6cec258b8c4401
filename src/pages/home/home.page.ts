import { ChangeDetectionStrategy, Component, DestroyRef, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import type { MenuEntry } from '../../shell/menu/menu-entries.ts';
import { MenuNavigationService } from '../../shell/menu/menu-navigation.service.ts';
import { UserMenuService } from '../../shell/menu/user-menu.service.ts';
import { ClickDebounceDirective } from '../../ui/directives/click-debounce.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';

/** Where a user stands between two jobs, or whose first page this build lacks: what can be started, and the way out. */
@Component({
  selector: 'page-home',
  imports: [
    ClickDebounceDirective,
    FooterComponent,
    HeaderComponent,
    IonButton,
    IonContent,
    IconDirective,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './home.page.html',
})
export class HomePage {
  private readonly eventListener = inject(EventBus);
  private readonly userMenuService = inject(UserMenuService);
  private readonly menuNavigationService = inject(MenuNavigationService);

  /** The title of the user's first page, when this build lacks it. */
  missingPage = '';

  protected readonly username = new Common().getUserSetting().name;
  protected entries = this.startable();

  constructor() {
    // The page outlives an outlet change when the first order's guest form is cancelled.
    this.eventListener.subscribe(
      'user:loggedin',
      () => (this.entries = this.startable()),
      inject(DestroyRef),
    );
  }

  protected async open(chosen: MenuEntry): Promise<void> {
    const entry = await this.userMenuService.admit(chosen);
    if (entry) await this.menuNavigationService.openPage(entry);
  }

  protected logOut(): void {
    this.eventListener.publish('user:loggedout');
  }

  /** Dialogs are for looking something up, and stay in the side menu. */
  private startable(): MenuEntry[] {
    return this.userMenuService.usableEntries().filter(({ opens }) => opens !== 'modal');
  }
}
