import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import type { FrozenItem } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';

/** What the back office knows about the availability of the outlet's items. */
@Injectable({ providedIn: 'root' })
export class ItemLookupService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly common = new Common();

  /** Replaces the stored list of frozen items. Rejects with false, and keeps the list, when none came. */
  async IsFreezeitemAvailable(): Promise<true> {
    const outletunkid = this.common.getOutletID();
    const request: Reply<unknown, { freeze_item?: FrozenItem[] }> = this.API.doPost(
      tunnel('itemlookup/getfreezeitem', { outletunkid }),
    );
    const reply = await request.catch(() => undefined);
    if (reply?.status !== 'success' || outletunkid !== this.common.getOutletID()) throw false;
    this.storage.add('APP_freezeitem', reply.freeze_item ?? []);
    return true;
  }
}
