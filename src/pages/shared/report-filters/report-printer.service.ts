import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../../core/records/storage.service.ts';
import { PeripheralService } from '../../../services/peripherals/peripheral.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';

/** Asked before a report is run for printing, so that none is computed in vain. */
@Injectable({ providedIn: 'root' })
export class ReportPrinterService {
  private readonly storage = inject(StorageService);
  private readonly peripheralService = inject(PeripheralService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('REPORT');

  /** Shows the message when the terminal has neither a report printer nor a print server. */
  async canPrint(title: string, message: string): Promise<boolean> {
    const status = await unlessDismissed(
      this.loader.during(() => this.peripheralService.checkCloudPrintStatus()),
    );
    // Undecided. The printing itself finds its place, or says why it can't.
    if (status === undefined) return true;
    if (status !== false) return status === true;
    const devices = this.storage.read('APP_terminalMapping') ?? [];
    return (
      devices.some(({ devicetype }) => devicetype === 'MINIREPORT') || this.failures.refusal(title, message)
    );
  }
}
