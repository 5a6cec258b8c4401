import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { DatabaseService } from '../../../core/database/database.service.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { sameId } from '../../../core/records/values.ts';
import { AuthService } from '../../../services/session/auth.service.ts';

/** The multimode `op` of users who land on a new take-away order. */
const LANDS_ON_TAKE_AWAY = '2';
/** A queue at the counter is better served by the stored menu than by a longer wait. */
const PATIENCE_MS = 3000;

/** Counter staff hardly leave the order screen, so their menu is fetched anew whenever they enter it. */
@Injectable({ providedIn: 'root' })
export class TakeAwayRefresh {
  private readonly storage = inject(StorageService);
  private readonly auth = inject(AuthService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly databaseService = inject(DatabaseService);
  private readonly common = new Common();

  get isDue(): boolean {
    const multimode = this.common.getMultiMode();
    return sameId(multimode.op, LANDS_ON_TAKE_AWAY) && this.storage.read('multiModeTakeAway') === true;
  }

  /** True once the new menu is stored; false when none came in time, and the stored one stays. */
  async truncateConfigurationForTakeAway(): Promise<boolean> {
    const mode = this.storage.read('takeAwayMode');
    if (!mode || !this.internetService.isInternetConnected()) return false;
    const request = this.auth
      .getFrontData(mode.userunkid, mode.sysdefined, mode.outletunkid, mode.terminalunkid, mode.companyunkid)
      .catch((error: unknown) => void this.databaseService.logIt('ERROR', error, 'ORDERSCREEN'));
    const tooLate = new Promise<undefined>((resolve) => setTimeout(resolve, PATIENCE_MS));
    const front = await Promise.race([request, tooLate]);
    if (front?.status !== 'success' || !sameId(mode.outletunkid, this.common.getOutletID())) return false;
    await this.auth.saveMenu(front);
    return true;
  }
}
