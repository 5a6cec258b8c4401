import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import type { OrderRecord } from '../engine/order-record.ts';

/** Those that nobody has open: whatever is stored into another makes its user's changes come too late. */
@Injectable({ providedIn: 'root' })
export class FreeOrders {
  private readonly orderApiService = inject(OrderApiService);
  private readonly storage = inject(StorageService);

  async has({ guestdata }: OrderRecord): Promise<boolean> {
    const foliounkid = String(guestdata.foliounkid);
    if (this.storage.read('lockedOrders')?.some((lock) => lock.startsWith(`${foliounkid} `))) return false;
    return (await this.orderApiService.checkIsGuestLock(foliounkid)).data?.islock !== 'true';
  }
}
