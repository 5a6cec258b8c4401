import { inject, Injectable } from '@angular/core';
import { ApiService } from '../api/api.service.ts';
import { accepted } from '../api/refusal.ts';
import { Common } from '../common.ts';
import { NetworkStatusService } from '../network/network-status.service.ts';
import { isOn } from '../records/values.ts';
import { dateText } from './date-forms.ts';

/** The outlet's working date as the back office has it now; the stored one is that of the login. */
@Injectable({ providedIn: 'root' })
export class WorkingDateService {
  private readonly API = inject(ApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly common = new Common();

  /** Whether orders are dated on the working date, and not on the device's. */
  get isInForce(): boolean {
    const general = this.common.getOutletConfig('general');
    return isOn(general?.activatedayclose) && isOn(general?.workingtrandate);
  }

  /** The device's own business date while offline or not in force. Shows nothing: a refusal is thrown. */
  async fetchWorkingDate(): Promise<{ currentDate?: string }> {
    if (!this.isInForce || !this.internetService.online)
      return { currentDate: dateText(this.common.formatDate.getWorkingdate()) };
    return this.askOffice();
  }

  /** Asks also where orders are dated on the device's. */
  async askOffice(): Promise<{ currentDate?: string }> {
    const request = {
      url: 'dayclose/getCurrentWorkingDate',
      data: { outletunkid: this.common.getOutletID() },
    };
    const ask = (signal: AbortSignal) => this.API.doGet<unknown, { currentDate?: string }>(request, signal);
    return accepted(await this.internetService.whileReachable(ask), 'Success');
  }
}
