import { ChangeDetectionStrategy, Component, DestroyRef, inject, output } from '@angular/core';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { EventBus } from '../../core/event-bus.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { ClickDebounceDirective } from '../../ui/directives/click-debounce.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { NavigatorService } from '../navigator.service.ts';
import type { MenuEntry } from './menu-entries.ts';
import { type MenuSection, searchMenu } from './menu.rules.ts';
import { UserMenuService } from './user-menu.service.ts';

/** The pages and actions that the user may open on this terminal. */
@Component({
  selector: 'app-menu',
  imports: [ClickDebounceDirective, IconDirective, IonSearchbar, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'side-menu' },
  templateUrl: './app-menu.component.html',
})
export class AppMenuComponent {
  readonly menuChange = output<MenuEntry>();

  protected readonly nav = inject(NavigatorService);
  private readonly userMenuService = inject(UserMenuService);

  protected userNavigation: MenuSection[] = [];
  protected found: MenuSection[] = [];
  protected searchtext = '';

  constructor() {
    this.prepareUserMenu();
    inject(EventBus).subscribe('user:loggedin', () => this.prepareUserMenu(), inject(DestroyRef));
  }

  search(searchtext: string): void {
    this.searchtext = searchtext;
    this.found = searchMenu(this.userNavigation, searchtext);
  }

  protected async openPage(chosen: MenuEntry): Promise<void> {
    const entry = await this.userMenuService.admit(chosen);
    if (!entry) return;
    this.menuChange.emit(entry);
    this.search('');
  }

  private prepareUserMenu(): void {
    this.userNavigation = this.userMenuService.sections();
    this.search('');
  }
}
