/*
 * Loads the release notes when the dialog opens and lists each with its date, title link, HTML
 * description and, if it has one, its category. While no note is listed, two fields choose what
 * stands there: `loaderFetching` shows the spinner, and after that an undefined `releasedata`
 * offers a retry, while an empty array says that nothing is new. Once an array has come, the
 * notification is deleted, and the header's badge follows only if that succeeds.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit, ViewEncapsulation } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { parseJson } from '../../core/records/values.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { OutsideHtmlDirective } from '../../ui/directives/outside-html.directive.ts';
import { ExternalLinks } from '../../ui/external-links.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { NoticeBadges, RELEASE_NOTES } from '../header/notice-badges.ts';

/**
 * The reply is cast to this shape without a check of its fields.
 */
interface ReleaseNote {
  title: string;
  /** HTML. */
  prod_desc: string;
  link: string;
  category?: string;
  pubdate: string;
}

const ALL_OUTLETS = '0';

/** What is new in the application. Having seen it takes the dot off the header's button. */
@Component({
  selector: 'release-notes',
  imports: [DialogHeaderComponent, IonSpinner, NotLoadedComponent, OutsideHtmlDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  host: { class: 'dialog' },
  template: `
    <header [dialogTitle]="'front_common.lbl_whats_new' | text" (dismiss)="close()"></header>
    <div class="scroll">
      @for (note of releasedata; track $index) {
        <article>
          <small>
            @if (note.category) {
              <span class="tag go">{{ note.category }}</span>
            }
            {{ note.pubdate }}
          </small>
          <button type="button" class="link" (click)="externalLinks.open(note.link)">{{ note.title }}</button>
          <div [outsideHtml]="note.prod_desc"></div>
        </article>
      } @empty {
        @if (loaderFetching) {
          <div class="note"><ion-spinner [attr.aria-label]="'front_common.lbl_loading' | text" /></div>
        } @else if (releasedata) {
          <p class="note">{{ 'front_common.lbl_nothing_new' | text }}</p>
        } @else {
          <not-loaded (retry)="load()" />
        }
      }
    </div>
  `,
  styleUrl: './release-notes.component.css',
})
export class ReleaseNotesComponent extends Dialog<never> implements OnInit {
  private readonly auth = inject(AuthService);
  private readonly databaseService = inject(DatabaseService);
  private readonly badges = inject(NoticeBadges);
  protected readonly externalLinks = inject(ExternalLinks);

  protected loaderFetching = true;
  /** Undefined while there is no answer. */
  protected releasedata?: ReleaseNote[];

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    // Set again for a retry, when the first attempt has left it false. The spinner then takes the
    // place of the retry button, so a second click can't start another load.
    this.loaderFetching = true;
    const request = {
      userunkid: new Common().getUserID() ?? '',
      releasestatus: 'false',
      operation: 'Release',
    };
    // A failed request is logged and gives undefined, which the array test below turns away.
    const reply = await this.auth.releaseNotification(request).catch(this.log);
    // The answer may be JSON text or an already parsed value.
    const notes = typeof reply === 'string' ? parseJson(reply) : reply;
    this.loaderFetching = false;
    // Anything but an array counts as no answer, so `releasedata` keeps its value and the
    // notification isn't deleted.
    if (!Array.isArray(notes)) return;
    this.releasedata = notes as ReleaseNote[];
    // Also runs for an empty array. If the deletion fails, the notes stay listed and the badge
    // isn't marked as read.
    if (await this.auth.userNotificationDelete(RELEASE_NOTES, ALL_OUTLETS).catch(this.log)) {
      this.badges.markReleaseNotesRead();
    }
  }

  /**
   * An arrow function in a field keeps `this` when it is handed to `catch` by name. `void` makes
   * the result undefined whatever `logIt` returns.
   */
  private readonly log = (error: unknown): undefined =>
    void this.databaseService.logIt('ERROR', error, 'HEADER');
}
