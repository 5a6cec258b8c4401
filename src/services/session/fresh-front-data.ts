import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import type { FrontData } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { AuthService } from './auth.service.ts';
import { Failures } from '../../ui/failures.ts';

/** Asks again for the menu and master data that the login brought. */
@Injectable({ providedIn: 'root' })
export class FreshFrontData {
  private readonly storage = inject(StorageService);
  private readonly auth = inject(AuthService);
  private readonly failures = new Failures('ORDERSCREEN');
  private readonly common = new Common();

  /** Undefined when the request failed or was refused, or when the outlet has been left meanwhile. */
  async fetch(): Promise<FrontData | undefined> {
    const mode = this.storage.read('takeAwayMode');
    if (!mode) return undefined;
    const front = await this.auth
      .getFrontData(mode.userunkid, mode.sysdefined, mode.outletunkid, mode.terminalunkid, mode.companyunkid)
      .catch(this.failures.log);
    const counts = front?.status === 'success' && sameId(mode.outletunkid, this.common.getOutletID());
    if (!counts) return undefined;
    // The user may have chosen another layout since the login.
    return { ...front, MenuItemLayout: this.storage.read('MenuItemLayout') ?? front.MenuItemLayout };
  }
}
