import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { Common } from '../../core/common.ts';
import { dateTimeText } from '../../core/dates/date-forms.ts';
import type { ShiftData } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { ShellLog } from '../session/shell-log.ts';
import { isShiftOver } from './menu.rules.ts';

/** Knows whether the user's shift has run longer than it may. */
@Injectable({ providedIn: 'root' })
export class ShiftTimeService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly loader = inject(LoaderService);
  private readonly log = inject(ShellLog).log;
  private readonly common = new Common();

  /** A shift whose start can't be found out is not over. */
  async checkShiftend(): Promise<boolean> {
    if (!isOn(this.common.getUserSetting().shiftEnable)) return false;
    if (!this.storage.read('shiftData')?.startdbtime && Common.isInternetAccess()) {
      await this.loader.during(() => this.getShiftData()).catch(this.log);
    }
    return isShiftOver(this.storage.read('shiftData') ?? {}, new Date());
  }

  private async getShiftData(): Promise<void> {
    const user = { userunkid: this.common.getUserID(), companyunkid: this.common.getCompanyunkid() };
    const { shiftdata } = await this.API.doPost<unknown, { shiftdata?: ShiftData }>(
      tunnel('/shiftmanagement/shiftdetails', user),
    );
    if (!shiftdata) return;
    const startdbtime = shiftdata.startdbtime || dateTimeText(new Date());
    this.storage.add('shiftData', { ...this.storage.read('shiftData'), startdbtime });
  }
}
