import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { dateTimeText } from '../../core/dates/date-forms.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { isShiftOver } from './menu.rules.ts';

/** Knows whether the user's shift has run longer than it may. */
@Injectable({ providedIn: 'root' })
export class ShiftTimeService {
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly loader = inject(LoaderService);
  private readonly log = new Failures('APP').log;
  private readonly common = new Common();

  /** A shift whose start can't be found out is not over, nor is any while the back office can't end it. */
  async checkShiftend(): Promise<boolean> {
    if (!isOn(this.common.getUserSetting().shiftEnable) || !Common.isInternetAccess()) return false;
    if (!this.storage.read('shiftData')?.startdbtime) {
      await this.loader.during(() => this.getShiftData()).catch(this.log);
    }
    return isShiftOver(this.storage.read('shiftData') ?? {}, new Date());
  }

  private async getShiftData(): Promise<void> {
    const shiftdata = await this.auth.getShift(this.common.getUserID() ?? '', this.common.getCompanyunkid());
    if (!shiftdata) return;
    const startdbtime = shiftdata.startdbtime || dateTimeText(new Date());
    this.storage.add('shiftData', { ...this.storage.read('shiftData'), startdbtime });
  }
}
