/*
 * Offers three help links and, outside the web, a dialog about the app. The links are requested
 * once, when the menu is made, and the promise is kept in a field. A click closes the menu and
 * then waits for that promise, so a click that comes before the answer still opens its link, and a
 * later one needs no new request.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { ExternalLinks } from '../../ui/external-links.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { loadPage } from '../pages.ts';

/**
 * Each key is optional, because the reply may lack a link. The keys also limit what the template
 * can pass to `openUrl`.
 */
type HelpCenterLinks = Partial<Record<'chat_support' | 'explorefaqs' | 'videotutorials', string>>;

/** The menu of the footer's help button. */
@Component({
  selector: 'user-help',
  imports: [IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'popover-menu' },
  template: `
    <button type="button" class="item" (click)="openUrl('chat_support')">
      <app-icon name="chatbubbles-outline" aria-hidden="true" />
      {{ 'front_common.lbl_chat_support' | text }}
    </button>
    <button type="button" class="item" (click)="openUrl('explorefaqs')">
      <app-icon name="help-circle-outline" aria-hidden="true" />
      {{ 'front_common.lbl_explore_faqs' | text }}
    </button>
    <button type="button" class="item" (click)="openUrl('videotutorials')">
      <app-icon name="videocam-outline" aria-hidden="true" />
      {{ 'front_common.lbl_video_tutorials' | text }}
    </button>
    @if (isAppInfo) {
      <button type="button" class="item" (click)="openAppInfo()">
        <app-icon name="information-circle-outline" aria-hidden="true" />
        {{ 'front_common.lbl_appinfo' | text }}
      </button>
    }
  `,
})
export class UserHelpComponent extends Dialog<never> {
  private readonly databaseService = inject(DatabaseService);
  private readonly externalLinks = inject(ExternalLinks);
  private readonly modalCtrl = inject(ModalService);
  /**
   * The `catch` belongs to the kept promise, so a failure is handled even if nobody clicks a link.
   * It is logged and becomes undefined, which spares `openUrl` a `try` of its own.
   */
  private readonly links = inject(ApiService)
    .doGetHelpCenter<HelpCenterLinks | undefined>()
    .catch((error: unknown) => void this.databaseService.logIt('ERROR', error, 'HELP'));

  protected readonly isAppInfo = !AppPlatform.isWeb;

  protected async openUrl(kind: keyof HelpCenterLinks): Promise<void> {
    this.close();
    // After a failed request there is no reply, and a reply may come without `data` or without
    // this link. In each case undefined is passed to `open`.
    this.externalLinks.open((await this.links)?.data?.[kind]);
  }

  protected openAppInfo(): void {
    this.close();
    void unlessDismissed(this.modalCtrl.openDefaultModal(loadPage('AppInfoPage'), {}, 'app-info'));
  }
}
