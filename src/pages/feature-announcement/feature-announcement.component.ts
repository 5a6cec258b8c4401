/*
 * Presents one announcement with up to four choices. The switches in popup_buttons decide which
 * choices are offered. Declining reports the answer to the server and closes the dialog; following
 * a link opens it and closes the dialog without a report.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { ApiService } from '../../core/api/api.service.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { OutsideHtmlDirective } from '../../ui/directives/outside-html.directive.ts';
import { ExternalLinks } from '../../ui/external-links.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';

/**
 * Each field is optional, so a sparse announcement, even an empty one, still opens.
 */
export interface FeatureAnnouncement {
  tranunkid?: string;
  feature_tag?: string;
  show_popup?: string;
  header_image?: string;
  header_text?: string;
  /** HTML. */
  description?: string;
  content_image?: string;
  /** Four switches joined by "|": skip now, know more, not interested, video. */
  popup_buttons?: string;
  skip_text?: string;
  know_more_text?: string;
  not_intrested_text?: string;
  youtube_text?: string;
  announcement_link?: string;
  youtube_link?: string;
}

/**
 * The codes that decline takes and sends to the server as description.
 */
const Answer = { skipNow: 2, notInterested: 3 } as const;

/** Tells of a new feature after the login. */
@Component({
  selector: 'feature-announcement',
  imports: [DialogHeaderComponent, IonButton, OutsideHtmlDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './feature-announcement.component.html',
  styleUrl: './feature-announcement.component.css',
})
export class FeatureAnnouncementComponent extends Dialog<never> implements OnInit {
  private readonly API = inject(ApiService);
  private readonly databaseService = inject(DatabaseService);
  private readonly externalLinks = inject(ExternalLinks);

  /**
   * Set by the opener before ngOnInit, which reads the switches a single time; a later change
   * would not alter the offers.
   */
  announcement: FeatureAnnouncement = {};

  /**
   * A template sees only members of its class, hence this copy of the constant.
   */
  protected readonly Answer = Answer;
  protected offers = { skipNow: false, knowMore: false, notInterested: false, video: false };

  ngOnInit(): void {
    const switches = this.announcement.popup_buttons?.split('|') ?? [];
    // An empty piece or "0" is off, any other text is on: "1|0||1" offers skip now and video. The
    // order of the names must follow the order in the string. Pieces missing at the end come out
    // undefined and count as off.
    const [skipNow, knowMore, notInterested, video] = switches.map((piece) => !!piece && piece !== '0');
    this.offers = { skipNow, knowMore, notInterested, video };
  }

  /** Nobody waits for the report: when it is lost, the announcement only comes again. */
  protected decline(description: number): void {
    // The server knows the tag under the name operation.
    const { feature_tag: operation, tranunkid } = this.announcement;
    // Not awaited, so a slow network does not hold up closing. The catch keeps a lost report from
    // ending as an unhandled rejection.
    this.API.doPost(
      tunnel('frontservice/updateAnnouncementSaas', { description, operation, tranunkid }),
    ).catch((error: unknown) => this.databaseService.logIt('ERROR', error, 'ANNOUNCEMENT'));
    this.close();
  }

  /**
   * The link is opened before the dialog closes.
   */
  protected follow(link: string | undefined): void {
    this.externalLinks.open(link);
    this.close();
  }
}
