/*
 * Shows how to install one application: numbered steps when the card brings them, otherwise a QR
 * code of the address with a caption. The button in the footer opens the same address in both
 * cases. The code is drawn once, when the dialog starts.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import encodeQR from 'qr';
import { TextPipe } from '../../core/texts/text.ts';
import { ExternalLinks } from '../../ui/external-links.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import type { Download } from './download-cards.ts';

/** How to get one application. */
@Component({
  selector: 'page-download-model',
  imports: [DialogHeaderComponent, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  template: `
    <header [dialogTitle]="datamodel.download_for" (dismiss)="close()"></header>
    <div class="scroll stack">
      @if (datamodel.download_des; as steps) {
        <ol class="download_content_list">
          @for (step of steps; track $index) {
            <li>{{ step }}</li>
          }
        </ol>
      } @else {
        @if (qrCodeURL) {
          <img alt="qrcode" width="200" height="200" [src]="qrCodeURL" />
        }
        <p>{{ datamodel.qr_des }}</p>
      }
    </div>
    <footer>
      <ion-button (click)="externalLinks.open(datamodel.download_link)">
        {{ 'common.lbl_download_button' | text }}
      </ion-button>
    </footer>
  `,
  styles: `
    .download_content_list {
      margin: 0;
      padding-inline-start: var(--s5);
      line-height: 2;
    }

    :is(img, p) {
      display: block;
      margin-inline: auto;
      text-align: center;
    }
  `,
})
export class DownloadModelPage extends Dialog<never> implements OnInit {
  protected readonly externalLinks = inject(ExternalLinks);

  /**
   * Must be set by whoever opens the dialog before ngOnInit runs, as both the template and the QR
   * code read it.
   */
  datamodel!: Download;

  /**
   * Stays empty when encoding fails; the template then leaves the image out and keeps the caption
   * and the button.
   */
  protected qrCodeURL = '';

  ngOnInit(): void {
    // Nothing is entered here, so a tap beside the dialog may close it.
    if (this.modal) this.modal.backdropDismiss = true;
    // Runs for cards with steps too, though only the other branch of the template shows the image.
    // encodeQR throws when the address does not fit, and that must not stop the dialog.
    try {
      // High error correction keeps the code readable when a part is covered, at the price of less
      // room for the address.
      this.qrCodeURL = encodeQR(this.datamodel.download_link, 'data-url', {
        ecc: 'high',
        border: 1,
        scale: 8,
      });
    } catch (error) {
      console.warn('The address is too long for a QR code', error);
    }
  }
}
