/*
 * Renders a document for its preview and sends it by mail with a message that can be edited.
 * Opening the dialog starts the rendering, which fills the preview, the first message and the data
 * that sending needs. Sending first checks the addresses, then uses that data or renders again if
 * there is none yet. Errors on either way go through the same Failures object, and the dialog
 * closes after a mail that went out.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { DomSanitizer, type SafeHtml } from '@angular/platform-browser';
import { IonButton } from '@ionic/angular/ion-button';
import { text, TextPipe, type TextKey } from '../../../core/texts/text.ts';
import {
  DocumentMailService,
  type MailData,
  type MailedDocument,
  type MailInfo,
} from '../../../services/inventory/document-mail.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { FormFieldComponent } from '../../../ui/fields/form-field.component.ts';
import { DialogHeaderComponent } from '../../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../../ui/modal/dialog.ts';
import { RichTextComponent } from './rich-text.component.ts';

const ADDRESS = /\S@\S+\.\S/;
/**
 * Goes into the preview alone. The !important overrules widths set in the document's own markup,
 * so that tables fit the frame.
 */
const PREVIEW_STYLE = '<style>table { width: 100% !important } td { white-space: normal !important }</style>';

const validateEmail = (list: string) => !list || list.split(',').every((address) => ADDRESS.test(address));

/** Writes the mail that carries a purchase order or an indent. It stays open until the mail has gone out. */
@Component({
  selector: 'email',
  imports: [DialogHeaderComponent, FormFieldComponent, IonButton, RichTextComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  template: `
    <header [dialogTitle]="'email.lbl1' | text" (dismiss)="close()"></header>
    <div class="scroll" [class.away]="showsPreview">
      <div class="form">
        <form-field
          [label]="'notificationsettings.lbl_from' | text"
          [value]="mailInfo.fromEmail"
          [disabled]="true"
        />
        <form-field keyboard="email" [label]="'common_report.lbl_to' | text" [(value)]="mailInfo.toEmail" />
        <form-field keyboard="email" [label]="'front_common.lbl_cc' | text" [(value)]="mailInfo.ccEmail" />
        <form-field [wide]="true" [label]="'template.lbl7' | text" [(value)]="mailInfo.subject" />
      </div>
      <rich-text [label]="'email.lbl_message' | text" [html]="startingBody" (edited)="editedBody = $event" />
    </div>
    @if (showsPreview) {
      <iframe sandbox="" [title]="'email.lbl_attachmentpreview' | text" [srcdoc]="attachmentPreview"></iframe>
    }
    <footer>
      <ion-button fill="outline" (click)="showsPreview = !showsPreview">
        {{ (showsPreview ? 'template.lbl11' : 'email.lbl_attachmentpreview') | text }}
      </ion-button>
      <ion-button class="end" (click)="finish()">{{ 'front_common.lbl_send' | text }}</ion-button>
    </footer>
  `,
  styles: `
    .scroll {
      display: grid;
      grid-template: auto 1fr / minmax(0, 1fr);
      gap: var(--s2);
    }
    .away {
      display: none;
    }
    .form {
      padding-inline: 0;
    }
    iframe {
      flex: 1;
      border: 0;
    }
  `,
})
export class DocumentEmailComponent extends Dialog<never> implements OnInit {
  /**
   * Must be set before ngOnInit, which renders it.
   */
  document!: MailedDocument;
  /**
   * The form fields write straight into this object.
   */
  mailInfo!: MailInfo;

  protected showsPreview = false;
  protected attachmentPreview: SafeHtml = '';
  protected startingBody = '';
  /**
   * Undefined until the first edit. An emptied message is '' and still counts as edited, so it is
   * sent empty.
   */
  protected editedBody?: string;

  private readonly mail = inject(DocumentMailService);
  private readonly zqAlert = inject(AlertService);
  private readonly sanitizer = inject(DomSanitizer);
  private readonly failures = new Failures('INVENTORY');
  private data?: MailData;

  ngOnInit(): void {
    // Not awaited: the fields can be used while the preview is still on its way.
    void this.failures.attempt(() => this.render());
  }

  protected async finish(): Promise<void> {
    const problem = this.problem();
    if (problem) return this.failures.tell(text('front_common.lbl_warning'), text(problem));
    await this.failures.attempt(async () => {
      // The data is missing when the first rendering failed or hasn't ended. If it fails here too,
      // nothing is sent.
      const data = this.data ?? (await this.render());
      const messagebody = this.editedBody ?? this.startingBody;
      // The message and emailFor come after the spread, so they win over fields of the same name
      // in mailInfo.
      await this.mail.sendMail(data, { ...this.mailInfo, messagebody, emailFor: this.document.emailFor });
      this.zqAlert.showNotification(text('email.lbl_emailsentsuccess'));
      this.close();
    });
  }

  private problem(): TextKey | undefined {
    const { toEmail, ccEmail } = this.mailInfo;
    if (!toEmail) return 'email.lbl_entertoaddress';
    return validateEmail(toEmail) && validateEmail(ccEmail) ? undefined : 'email.lbl_invalidmail';
  }

  private async render(): Promise<MailData> {
    const { html, data } = await this.mail.generateHTML(this.document);
    // The frame's empty sandbox lets nothing in it run.
    this.attachmentPreview = this.sanitizer.bypassSecurityTrustHtml(html + PREVIEW_STYLE);
    // A rendering that ends late must not replace what the user has already typed.
    if (this.editedBody === undefined) this.startingBody = data.senderinfo?.messagebody ?? '';
    return (this.data = data);
  }
}
