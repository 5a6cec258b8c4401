/*
 * Opens the pole display's port from the terminal's device settings, and asks the desktop shell
 * for the path of the receipt logo. The connection state goes both to the store and to the display
 * service, and an event follows once the display is ready. The logo path comes back as a message
 * from the shell and is saved with the terminal's print settings.
 */
import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { PolePort } from '../../platform/displays/pole-port.ts';
import { PoleDisplayService } from '../../services/peripherals/pole-display.service.ts';
import { TerminalDevices } from '../../services/peripherals/terminal-devices.service.ts';
import { Failures } from '../../ui/failures.ts';

/** What the session arranges with the desktop shell: the pole display and the file of the receipt logo. */
@Injectable({ providedIn: 'root' })
export class DesktopDevices {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly desktopShell = inject(DesktopShell);
  private readonly polePort = inject(PolePort);
  private readonly terminalDevices = inject(TerminalDevices);
  private readonly poleDisplay = inject(PoleDisplayService);
  private readonly failures = new Failures('APP');
  private readonly common = new Common();

  async connectPoleDisplay(): Promise<void> {
    if (!AppPlatform.isDesktop) return;
    // Set before anything can fail, so that a missing device or a port that doesn't open leaves no
    // 'connected' from an earlier run.
    this.setPoleState('disconnected');
    const device = this.terminalDevices.devices.find((row) => row.devicetype === 'POLEDISPLAY');
    if (!device) return;

    // A setting may be text or a number: '9600' and 9600 both give 9600.
    const integer = (setting: string) => parseInt(String(device[setting]));
    const config = {
      baudRate: integer('baudRate'),
      dataBits: integer('dataBit'),
      parity: device['parity'],
      stopBits: integer('stopBit'),
    };
    // A port that can't be opened is reported in the result's type; the state then stays
    // 'disconnected' and no event is published.
    const { type, message } = await this.polePort.open(device['port'], config);
    if (type === 'error') return this.failures.tell('Error', message ?? '');
    this.setPoleState('connected');
    // The display service gets its device before it is told to show text, and listeners hear of
    // the connection only after both.
    this.poleDisplay.setPoleDisplay([device]);
    this.poleDisplay.showDisplayText();
    this.eventListener.publish('pole:connected');
  }

  /** A device that is its own terminal tells the back office where the shell keeps the logo. */
  keepLogoPath(): void {
    if (!this.common.isPeripheralMode()) return;
    const terminal = this.terminalDevices;
    // Listens before the request below goes out, so the reply can't be missed. The other print
    // settings are copied along, so only the path changes.
    this.desktopShell.on<{ logo: string }>('update-logo-path-reply', ({ logo }) => {
      if (!this.storage.read('selectedTerminal')) return;
      terminal
        .savePrintSettings(() => ({ ...terminal.printSettings, logo_path: logo }))
        .catch(this.failures.log);
    });
    // A path that was never set counts as 'new'. With any other value no request is sent, but the
    // listener stays for replies.
    if ((terminal.printSettings.logo_path ?? 'new') === 'new') this.desktopShell.send('update-logo-path');
  }

  /** The service is told too: the first screen may have read the stored state already. */
  private setPoleState(state: 'connected' | 'disconnected'): void {
    this.storage.add('pole-display-connection', state);
    this.poleDisplay.updateStatus(state);
  }
}
