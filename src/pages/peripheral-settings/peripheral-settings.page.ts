/*
 * Shows the peripheral settings as a list of entries beside one open panel: the common settings,
 * the cloud print settings or one kind of device. Devices are kept in TerminalDevices and the
 * cloud print state in CloudPrintSettings; the page reads them at each drawing and keeps no copy.
 * Opening another panel first asks the navigator whether the present one may be left. Deleting the
 * last device of a kind moves the page on to a kind that still has some.
 */
import { ChangeDetectionStrategy, Component, inject, ViewEncapsulation } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import type { PeripheralDevice } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { PeripheralService, type VirtualDevice } from '../../services/peripherals/peripheral.service.ts';
import { type KindEntry, kindsOn } from '../../services/peripherals/printer-catalog.ts';
import { TerminalDevices } from '../../services/peripherals/terminal-devices.service.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { PeripheralDeviceModal } from '../device-editor/peripheral-device.modal.ts';
import { CloudPrintSettings } from './cloud-print-settings.service.ts';
import { type DeviceCard, deviceCards } from './device-card.rules.ts';
import { PrintSwitchesComponent } from './print-switches.component.ts';

/**
 * Neither this entry nor the next has a type, which is what tells them from the device kinds.
 */
const COMMON = { name: 'Common Settings', image: 'options-outline' };
const CLOUD = { name: 'Cloud Print Settings', image: 'cloud-outline' };

/** This terminal's printers, drawers and displays, when it prints, and who prints for whom. */
@Component({
  selector: 'page-peripheral-settings',
  imports: [
    FooterComponent,
    FormCheckComponent,
    HeaderComponent,
    IconDirective,
    IonButton,
    IonContent,
    PrintSwitchesComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  providers: [CloudPrintSettings],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  templateUrl: './peripheral-settings.page.html',
  styleUrl: './peripheral-settings.page.css',
})
export class PeripheralSettingsPage {
  private readonly storage = inject(StorageService);
  private readonly modalCtrl = inject(ModalService);
  private readonly zqAlert = inject(AlertService);
  private readonly nav = inject(NavigatorService);
  private readonly terminalDevices = inject(TerminalDevices);
  private readonly failures = new Failures('PERIPHERAL');
  /**
   * Provided by this component, so it is created along with the page and not shared with another
   * one.
   */
  protected readonly cloudPrint = inject(CloudPrintSettings);

  protected readonly platform = AppPlatform;
  protected readonly COMMON = COMMON;
  protected readonly CLOUD = CLOUD;
  private readonly printers = kindsOn(AppPlatform.PLATFORM);
  /**
   * Empty until the request answers; until then cards show a blank virtual device.
   */
  private virtualDeviceList: VirtualDevice[] = [];
  /**
   * Compared by identity, so the template must pass these same objects and not copies. CLOUD fits
   * this type because it has the same shape as COMMON.
   */
  protected panel: typeof COMMON | KindEntry = COMMON;
  /** A phone shows either the entries or the panel. */
  protected panelInFront = false;
  /** Only kinds that have devices are listed. */
  protected showList = false;

  constructor() {
    // Not awaited: the page is drawn at once, with what is known so far.
    void this.terminalDevices.fetchPrintSettings();
    // A failure is only logged, and the names stay blank.
    inject(PeripheralService)
      .virtualDeviceList()
      .then((list) => (this.virtualDeviceList = list), this.failures.log);
  }

  /**
   * No device kinds are listed while this terminal prints through another one.
   */
  protected get kinds(): KindEntry[] {
    if (this.cloudPrint.printViaCloudServer) return [];
    return this.printers.filter((kind) => !this.showList || this.countOf(kind));
  }

  protected get openKind(): KindEntry | undefined {
    // Undefined for the common and cloud panels, which aren't device kinds.
    return 'type' in this.panel ? this.panel : undefined;
  }

  protected countOf(kind: KindEntry): number {
    return this.terminalDevices.devices.filter(({ devicetype }) => devicetype === kind.type).length;
  }

  protected cardsOf(kind: KindEntry): DeviceCard[] {
    // Read again for each set of cards, so a template stored in the meantime appears by its
    // current name.
    const templates = this.storage.read('APP_printingtemplates') as
      Record<string, { template_name?: string }> | undefined;
    return deviceCards(this.terminalDevices.devices, kind, {
      template: (id) => templates?.[id]?.template_name,
      virtualDevice: (id) => this.virtualDeviceList.find((row) => sameId(row.deviceunkid, id))?.device_name,
    });
  }

  protected async show(panel: typeof this.panel): Promise<void> {
    // The open panel may be shown again without a question, which on a phone just brings it to the
    // front. A refusal leaves both fields as they were.
    if (panel !== this.panel && !(await this.nav.mayLeave())) return;
    this.panel = panel;
    this.panelInFront = true;
  }

  /**
   * Without a stored device the editor starts a new one. Its result isn't needed here, since the
   * cards are read from TerminalDevices.
   */
  protected async addEditPeripherals(kind: KindEntry, stored?: PeripheralDevice): Promise<void> {
    await unlessDismissed(
      this.modalCtrl.openFittedModal(PeripheralDeviceModal, { kind, stored }, 'PeripheralDeviceModal'),
    );
  }

  protected async deletePeripherals(kind: KindEntry, device: PeripheralDevice): Promise<void> {
    const question = this.zqAlert.confirm('Are you sure you want to delete?', 'Delete', { danger: true });
    // Dismissing the question counts as a no.
    if (!(await unlessDismissed(question))) return;
    await this.failures.attempt(async () => {
      // Given the device alone, with no replacement, this removes it. It is awaited so that the
      // notice and the count below follow a removal that succeeded.
      await this.terminalDevices.change(device);
      this.zqAlert.showNotification('Successfully deleted!!');
      // After the only kitchen printer goes, the first kind in the list that still has devices
      // opens; with none left, the panel stays. It is set directly, so the question about leaving
      // isn't asked.
      if (!this.countOf(kind)) this.panel = this.printers.find((other) => this.countOf(other)) ?? kind;
    });
  }
}
