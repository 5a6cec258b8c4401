import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { sameId } from '../../../core/records/values.ts';
import { AuthService } from '../../../services/session/auth.service.ts';
import { FreshFrontData } from '../../../services/session/fresh-front-data.ts';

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
  private readonly freshFrontData = inject(FreshFrontData);
  private readonly common = new Common();

  get isDue(): boolean {
    const multimode = this.common.getMultiMode();
    return sameId(multimode.op, LANDS_ON_TAKE_AWAY) && this.storage.read('multiModeTakeAway') === true;
  }

  /** True once the new menu is stored, with the taxes and choices that go with it; false when none came in time, and the stored one stays. */
  async truncateConfigurationForTakeAway(): Promise<boolean> {
    if (!this.internetService.isInternetConnected()) return false;
    const tooLate = new Promise<undefined>((resolve) => setTimeout(resolve, PATIENCE_MS));
    const front = await Promise.race([this.freshFrontData.fetch(), tooLate]);
    if (!front) return false;
    await this.auth.saveFrontdata(front);
    return true;
  }
}
