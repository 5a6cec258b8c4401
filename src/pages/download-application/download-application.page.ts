/*
 * Loads the download addresses once the page opens, turns them into groups of cards by device, and
 * opens a dialog for the card that is chosen. The field device carries the state of the load:
 * undefined while it runs, then the groups, or an empty list when it failed or nothing is on
 * offer.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { ApiService } from '../../core/api/api.service.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { type AppLinks, type DeviceGroup, deviceGroups, type Download } from './download-cards.ts';
import { DownloadModelPage } from './download-model.page.ts';

/** The applications that belong with this one, by kind of device. */
@Component({
  selector: 'page-download-application',
  imports: [HeaderComponent, IonContent, IconDirective, IonSpinner, NotLoadedComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './download-application.page.html',
  styleUrl: './download-application.page.css',
})
export class DownloadApplicationPage implements OnInit {
  private readonly API = inject(ApiService);
  private readonly databaseService = inject(DatabaseService);
  private readonly modalCtrl = inject(ModalService);

  /** Undefined while the addresses load. */
  protected device?: DeviceGroup[];

  ngOnInit(): void {
    void this.load();
  }

  /**
   * Errors end in the catch below, so ngOnInit need not wait for the promise. Calling it again
   * starts over from the loading state.
   */
  protected async load(): Promise<void> {
    this.device = undefined;
    try {
      // A reply without data counts as no addresses, which gives no groups instead of an error.
      this.device = deviceGroups((await this.API.doGetLink<AppLinks | undefined>()).data ?? {});
    } catch (error) {
      this.databaseService.logIt('ERROR', error, 'DOWNLOAD');
      // An empty list ends the loading state; left undefined, the page would seem to load for
      // ever.
      this.device = [];
    }
  }

  /**
   * The card is handed over as datamodel, the property DownloadModelPage reads.
   */
  protected openLink(datamodel: Download): void {
    void unlessDismissed(this.modalCtrl.openDownloadAppModel(DownloadModelPage, { datamodel }));
  }
}
