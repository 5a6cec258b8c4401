import { ChangeDetectionStrategy, Component, inject, type OnDestroy } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import type { PrintSwitches } from '../../core/records/session-records.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { localPathOf } from '../../platform/native-bridges.ts';
import { TerminalDevices } from '../../services/peripherals/terminal-devices.service.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { CloudPrintSettings } from './cloud-print-settings.service.ts';

type Switch = keyof PrintSwitches;

const ORDER_TYPES = [
  ['dinein', 'terminal.lbl_dinein'],
  ['takeaway', 'terminal.lbl_takeaway'],
  ['delivery', 'terminal.lbl_delivery'],
  ['roomservice', 'terminal.lbl_roomservice'],
  ['nocharge', 'terminal.lbl_nocharge'],
] as const satisfies [string, TextKey][];

const MOMENTS = [
  ['printonsave', 'terminal.lbl_printonsave'],
  ['printguestcheck', 'terminal.lbl_printonnotsettle'],
  ['printonsettle', 'terminal.lbl_printonsetttle'],
  ['printonvoid', 'terminal.lbl_printonvoid'],
] as const satisfies [string, TextKey][];

const ROWS = MOMENTS.map(([moment, caption]) => ({
  caption,
  switches: ORDER_TYPES.map(([type, caption]) => ({ name: `${moment}_${type}` as const, caption })).filter(
    ({ name }) => name !== 'printguestcheck_nocharge',
  ),
}));

/** The panel "Common Settings": when this terminal prints, and with which logo. Changes last until it is left. */
@Component({
  selector: 'print-switches',
  imports: [FormCheckComponent, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './print-switches.component.html',
})
export class PrintSwitchesComponent implements OnDestroy {
  private readonly terminalDevices = inject(TerminalDevices);
  private readonly zqAlert = inject(AlertService);
  private readonly nav = inject(NavigatorService);
  private readonly failures = new Failures('PERIPHERAL');
  protected readonly cloudPrint = inject(CloudPrintSettings);

  protected readonly platform = AppPlatform;
  protected readonly orderTypes = ORDER_TYPES;
  protected readonly rows = ROWS;
  /** What the user has changed; all else follows the stored settings, which may arrive later. */
  protected changed: Partial<Record<Switch, boolean>> = {};
  protected chosenLogo?: string;

  private readonly work = { isUnderWay: () => this.isUnsaved(), giveUp: () => this.confirmLoss() };

  constructor() {
    this.nav.work = this.work;
  }

  ngOnDestroy(): void {
    if (this.nav.work === this.work) this.nav.work = undefined;
  }

  protected get selectedImagePath(): string {
    return this.chosenLogo ?? this.storedLogo;
  }

  protected isOn(name: Switch): boolean {
    return this.changed[name] ?? this.isStoredOn(name);
  }

  protected onFileSelected(chooser: HTMLInputElement): void {
    const file = chooser.files?.[0];
    if (file) this.chosenLogo = localPathOf(file);
    chooser.value = '';
  }

  protected async save(): Promise<void> {
    const switches = ROWS.flatMap((row) => row.switches);
    await this.failures.attempt(async () => {
      await this.terminalDevices.savePrintSettings(() => ({
        logo_path: this.selectedImagePath,
        ...Object.fromEntries(switches.map(({ name }) => [name, this.isOn(name)])),
      }));
      this.zqAlert.showNotification('Successfully Saved!!');
    });
  }

  private get storedLogo(): string {
    return this.terminalDevices.printSettings.logo_path ?? '';
  }

  private isStoredOn(name: Switch): boolean {
    const value = this.terminalDevices.printSettings[name] ?? true;
    return !!value && value !== '0';
  }

  private isUnsaved(): boolean {
    const names = Object.keys(this.changed) as Switch[];
    return (
      this.selectedImagePath !== this.storedLogo ||
      names.some((name) => this.isOn(name) !== this.isStoredOn(name))
    );
  }

  private async confirmLoss(): Promise<boolean> {
    const question = text('front_common.lbl_closewindowwithoutsavedchanges');
    return !!(await unlessDismissed(this.zqAlert.confirm(question, 'Common Settings')));
  }
}
