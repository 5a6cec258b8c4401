/*
 * Holds the dialog's state in a single form object, built from the device kind and the stored
 * device, and saves it as a device of this terminal. The getters work out fields, values and
 * problems from that object at each read, so a change to it needs no further syncing. Choosing
 * another method only switches `printer_type`, which keeps what was typed into the others, and
 * starts a new search for printers. `save` checks the form, has the rules build the record and
 * closes only once the terminal has accepted it. A test print takes the same values but skips the
 * check.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit, ViewEncapsulation } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { later } from '../../core/later.ts';
import type { PeripheralDevice } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { settings } from '../../platform/settings.ts';
import { settingOf, templateUses } from '../../services/peripherals/device-templates.ts';
import {
  PeripheralService,
  type PrintTemplateOption,
} from '../../services/peripherals/peripheral.service.ts';
import {
  FIXED_METHODS,
  hasVirtualDevice,
  type KindEntry,
  type MethodEntry,
  PrinterCatalog,
} from '../../services/peripherals/printer-catalog.ts';
import { TerminalDevices } from '../../services/peripherals/terminal-devices.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { ClickDebounceDirective } from '../../ui/directives/click-debounce.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { FormFieldComponent } from '../../ui/fields/form-field.component.ts';
import { FormSelectComponent } from '../../ui/fields/form-select.component.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { CopyListsComponent } from './copy-lists.component.ts';
import { CUSTOM_CODE, deviceOf, formOf, methodsOf, problemsOf, shownFields } from './device-form.rules.ts';
import type { MethodField, MethodValues } from './method-forms.ts';
import { MethodLists, type OptionLists } from './method-lists.ts';
import { installedChoice, pairedChoice, type PrinterChoice, PrinterDiscovery } from './printer-discovery.ts';
import { TemplateChoicesComponent } from './template-choices.component.ts';
import { testPrintSample } from './test-print-sample.ts';

const asChoice = ({ id, name }: { id: string; name: string }) => ({ id, value: name });

/** Adds one device to the terminal, or edits one. */
@Component({
  selector: 'peripheral-modal',
  imports: [
    ClickDebounceDirective,
    CopyListsComponent,
    DialogHeaderComponent,
    FormCheckComponent,
    FormFieldComponent,
    FormSelectComponent,
    IonButton,
    TemplateChoicesComponent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  host: { class: 'dialog typed-in device-editor' },
  templateUrl: './peripheral-device.modal.html',
  styleUrl: './peripheral-device.modal.css',
})
export class PeripheralDeviceModal extends Dialog<{ action: 'SAVE' | 'CANCEL' }> implements OnInit {
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly peripheralService = inject(PeripheralService);
  private readonly terminalDevices = inject(TerminalDevices);
  private readonly discovery = inject(PrinterDiscovery);
  private readonly methodLists = inject(MethodLists);
  /**
   * Imported dynamically, so `printReceipt` has to await the service before it can print.
   */
  private readonly printService = later(
    async () => (await import('../../print/print.service.ts')).PrintService,
  );
  private readonly failures = new Failures('PERIPHERAL');

  /**
   * Must be set by whoever opens the dialog before initialisation, since `ngOnInit` reads both
   * this and `stored`.
   */
  kind!: KindEntry;
  /** The device as it is in the terminal's list; none for a new one. */
  stored?: PeripheralDevice;

  protected readonly CUSTOM_CODE = CUSTOM_CODE;
  protected readonly cashdrawerTypes = PrinterCatalog.cashDrawerList.map(asChoice);
  /**
   * A blank form, so that the getters have something to read before `ngOnInit` puts the real one
   * in place.
   */
  protected printerDevices = formOf('');
  protected methodChoices: ReturnType<typeof asChoice>[] = [];
  protected virtualDeviceList: (ChoiceRow & { id: string })[] = [];
  protected printingTemplates: PrintTemplateOption[] = [];
  protected printers: PrinterChoice[] = [];
  protected lists: OptionLists = {};
  /**
   * Problems stay hidden until saving or a test print has been tried; choosing another method
   * hides them again.
   */
  protected submitted = false;
  /**
   * True while a save is running and still true after it succeeds, so a second click cannot store
   * the device twice.
   */
  protected multiClick = false;
  /**
   * What `selectedConn` searches; for a kind with a fixed method it holds that one, not the
   * methods offered.
   */
  private methods: Pick<MethodEntry, 'id' | 'type'>[] = [];

  ngOnInit(): void {
    const { stored } = this;
    const offered = methodsOf(this.kind, AppPlatform.PLATFORM, stored);
    const fixed = FIXED_METHODS[this.kind.type];
    // A new device takes the first method offered, a stored one the method of its connection type.
    // If none matches, the form opens without a method and cannot be saved until one is chosen.
    const method = fixed ?? offered.find(({ type }) => !stored || type === stored['connectiontype']);
    this.methods = fixed ? [fixed] : offered;
    this.methodChoices = offered.map(asChoice);
    this.printerDevices = formOf(method?.id ?? '', stored);
    // Needs the form from the step before, as it reads the method and the stored printer name.
    // Neither this nor `loadChoices` is awaited, so the dialog can be used while they run.
    void this.discover();
    this.loadChoices().catch((failure: unknown) => this.failures.report(failure));
  }

  protected get fields(): MethodField[] {
    return shownFields(this.printerDevices);
  }

  protected get copyFields(): MethodField[] {
    return this.fields.filter(({ input }) => input === 'copies');
  }

  /**
   * The live record of the chosen method, so writing to it changes the form. While no method is
   * chosen there is no entry, and the result is undefined.
   */
  protected get values(): MethodValues {
    return this.printerDevices.methods[this.printerDevices.printer_type];
  }

  protected get problems(): Partial<Record<string, string>> {
    const found = this.submitted ? problemsOf(this.kind.type, this.printerDevices) : {};
    return Object.fromEntries(
      Object.entries(found).map(([name, caption]) => [name, caption && text(caption)]),
    );
  }

  protected get hasVirtualDevice(): boolean {
    return hasVirtualDevice(this.kind.type);
  }

  protected get hasTemplates(): boolean {
    return templateUses(this.kind.type).length > 0;
  }

  protected get canTestPrint(): boolean {
    return this.kind.type !== 'CASHDRAWER' && !FIXED_METHODS[this.kind.type];
  }

  protected textOf(name: string): string {
    return settingOf(this.values, name);
  }

  protected onChangesPrinterType(formId: string): void {
    this.submitted = false;
    this.printerDevices.printer_type = formId;
    void this.discover();
  }

  /**
   * Address and name are set together so that they stay those of one printer.
   */
  protected onBluetoothSelect({ id, name }: PrinterChoice): void {
    Object.assign(this.values, { deviceaddress: id, devicename: name });
  }

  protected async save(): Promise<void> {
    // Has to come before `problems` is read: until this is set the getter reports none, and an
    // incomplete form would be saved.
    this.submitted = true;
    if (this.multiClick || Object.keys(this.problems).length) return;
    this.multiClick = true;
    const withTemplates = await this.failures.attempt(
      () => this.terminalDevices.change(this.stored, this.device()),
      { title: 'Error' },
    );
    // Undefined means that the change failed: the guard is lifted and the dialog stays open with
    // its values for another try. Any other result closes it, and a falsy one adds the warning
    // about templates.
    this.multiClick = withTemplates !== undefined;
    if (!this.multiClick) return;
    this.close({ action: 'SAVE' });
    if (!withTemplates) this.failures.tell('Warning', text('terminal.lbl_sign_in_for_templates'));
  }

  /** Through what the form holds, valid or not. */
  protected async printReceipt(): Promise<void> {
    // Marks the problems but does not stop for them; only a missing method or Bluetooth address
    // prevents the print.
    this.submitted = true;
    const { printer_type } = this.printerDevices;
    if (!printer_type) return;
    if (printer_type === 'bluetooth_printer' && !this.textOf('deviceaddress'))
      return this.zqAlert.showNotification(text('terminal.lbl_enter_bleadd'));
    // Printed as a receipt printer whatever the kind being edited, with the values as they stand
    // in the form.
    const device = { devicetype: 'RECEIPTPRINTER', connectiontype: this.selectedConn, ...this.values };
    (await this.printService()).testPrint(testPrintSample(this.storage.read('base_currency') ?? ''), device);
  }

  private get selectedConn(): string {
    return this.methods.find(({ id }) => id === this.printerDevices.printer_type)?.type ?? '';
  }

  private device(): PeripheralDevice {
    const deviceip = settings.defaultDeviceHost ?? 'localhost';
    const fixed = { devicetype: this.kind.type, connectiontype: this.selectedConn, deviceip };
    return deviceOf(this.printerDevices, fixed, this.stored);
  }

  private async discover(): Promise<void> {
    // Remembered because the user may choose another method while the search is still running.
    const formId = this.printerDevices.printer_type;
    const source = this.fields.find(({ name }) => name === 'devicename')?.input;
    this.printers = [];
    // Not awaited, so slow lists do not hold up the printer search. The answer is merged under its
    // own keys, so a late one for an earlier method leaves the current method's lists alone.
    this.methodLists.of(formId).then(
      (lists) => Object.assign(this.lists, lists),
      (failure: unknown) => this.failures.report(failure),
    );
    // Other methods have no printer to look for and keep the list that was just emptied.
    if (source !== 'installed' && source !== 'paired') return;
    const name = this.textOf('devicename');
    const chosen =
      source === 'paired' ? pairedChoice({ id: this.textOf('deviceaddress'), name }) : installedChoice(name);
    // Offers the printer already chosen at once, so the selection has its option before the search
    // ends.
    if (chosen.id) this.printers = [chosen];
    const found = await this.discovery.discover(source, chosen);
    // A result that arrives after a change of method is dropped, or it would replace the printers
    // of the new one.
    if (formId === this.printerDevices.printer_type) this.printers = found;
  }

  private async loadChoices(): Promise<void> {
    // A list that the kind does not use is not requested; an empty one takes its place. If either
    // request fails, neither list is set and `ngOnInit` reports the failure.
    const [templates, virtualDevices] = await Promise.all([
      this.hasTemplates ? this.peripheralService.getPrintingTemplete() : [],
      this.hasVirtualDevice ? this.peripheralService.virtualDeviceList() : [],
    ]);
    this.printingTemplates = templates;
    // Keeps the virtual devices of this kind only, with ids as text because the form holds
    // `deviceunkid` as text.
    this.virtualDeviceList = virtualDevices
      .filter(({ device_type }) => device_type === this.kind.type)
      .map(({ deviceunkid, device_name }) => ({ id: String(deviceunkid), value: device_name }));
  }
}
