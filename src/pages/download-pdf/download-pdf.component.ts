/*
 * Prepares a receipt's HTML, shows it in the dialog and offers it as a PDF on request. The raw
 * orderdata is cleaned, given the outlet's logo and styled into orderData, and both the preview
 * and the PDF come from that one string. Until it is ready the download button is disabled.
 */
import {
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  inject,
  type OnInit,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { offerFile } from '../../core/api/downloads.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { withLogo } from '../../platform/printing/page-markup.ts';
import { cleanPage } from '../../print/clean-page.ts';
import { adjustStyle, receiptPdf } from '../../print/receipt-pdf.ts';
import { Failures } from '../../ui/failures.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';

/** Shows a rendered receipt and saves it as a PDF. */
@Component({
  selector: 'download-pdf',
  imports: [DialogHeaderComponent, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  styleUrl: './download-pdf.component.css',
  template: `
    <header [dialogTitle]="ordername" (dismiss)="close()"></header>
    <div class="scroll download-pdf-page" tabindex="0" role="document" [attr.aria-label]="ordername">
      <div #paper id="download-pdf"></div>
    </div>
    <footer>
      <ion-button fill="outline" (click)="close()">{{ 'order.lbl_close' | text }}</ion-button>
      <ion-button [disabled]="!orderData" (click)="convertToPDF()">
        {{ 'common.lbl_download_button' | text }}
      </ion-button>
    </footer>
  `,
})
export class DownloadPdfComponent extends Dialog<never> implements OnInit {
  private readonly databaseService = inject(DatabaseService);
  private readonly failures = new Failures('PRINTING');
  /**
   * A required query throws while it has no result, so show() reads it after its await and not
   * during ngOnInit.
   */
  private readonly paper = viewChild.required<ElementRef<HTMLElement>>('paper');

  /** The receipt's HTML. */
  orderdata = '';
  /** The file's name, without its ending. */
  ordername = '';

  /**
   * The prepared page, unlike orderdata, which is the input and differs only in one capital
   * letter. Empty until show() is done.
   */
  protected orderData = '';

  ngOnInit(): void {
    void this.show();
  }

  protected async convertToPDF(): Promise<void> {
    // Without a file nothing is offered and the dialog stays open for another try.
    const file = await this.failures.attempt(() => receiptPdf(this.orderData));
    if (file) offerFile(file, `${this.ordername}.pdf`);
  }

  /**
   * Meant to run once per dialog: attachShadow throws when the element already has a shadow root.
   */
  private async show(): Promise<void> {
    // A logo that cannot be read is only logged; the receipt is then shown with an empty logo.
    const logo = await this.databaseService
      .getConfiguration<string>('APP_outletLogo')
      .catch(this.failures.log);
    // The order counts: the page is cleaned first, so the logo's markup does not pass through
    // cleanPage, and the styles are adjusted last, on the complete page.
    this.orderData = adjustStyle(withLogo(cleanPage(this.orderdata), logo ?? ''));
    // In a shadow root, so that neither its styles nor ours reach the other.
    this.paper().nativeElement.attachShadow({ mode: 'open' }).innerHTML = this.orderData;
  }
}
