import { inject, Injectable } from '@angular/core';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { text } from '../../core/texts/text.ts';
import { BluetoothSerial } from '../../platform/printing/bluetooth-serial.ts';
import { DesktopPrinters } from '../../platform/printing/desktop-printers.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';

/** `id` is an installed printer's name, or a paired one's address. */
export interface PrinterChoice extends ChoiceRow {
  id: string;
  name: string;
}

export const installedChoice = (name: string): PrinterChoice => ({ id: name, name, value: name });

export function pairedChoice({ id, name }: { id: string; name?: string }): PrinterChoice {
  return { id, name: name || id, value: name && name !== id ? `${name} - ${id}` : id };
}

/** Finds the printers that this device can reach. It tells the user when there are none, and never fails. */
@Injectable({ providedIn: 'root' })
export class PrinterDiscovery {
  private readonly desktopPrinters = inject(DesktopPrinters);
  private readonly bluetoothSerial = inject(BluetoothSerial);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('PERIPHERAL');

  /** The `stored` printer stays a choice when it isn't found. */
  async discover(source: 'installed' | 'paired', stored?: PrinterChoice): Promise<PrinterChoice[]> {
    const found = await this.search(source).catch(this.failures.log);
    if (!found) this.zqAlert.showNotification('Something went wrong!');
    else if (!found.length) this.failures.tell(text('terminal.lbl15'), text('terminal.lbl_no_device'));

    const choices = found ?? [];
    if (!stored?.id || choices.some(({ id }) => id === stored.id)) return choices;
    return [...choices, { ...stored, value: `${stored.value} (Currently Not Available)` }];
  }

  private async search(source: 'installed' | 'paired'): Promise<PrinterChoice[]> {
    if (source === 'paired') return (await this.bluetoothSerial.list()).map(pairedChoice);
    return (await this.desktopPrinters.list()).map(({ name }) => installedChoice(name));
  }
}
