import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { isSameOrder } from '../engine/stored-ids.ts';

/** What this device's order screens have yet to save. */
export const unsavedOrders = (storage: StorageService): OrderRecord[] =>
  (['unsavedDirtyOrders', 'setAsideOrders'] as const)
    .flatMap((key) => storage.read(key) ?? [])
    .map(({ modified }) => modified);

/** Those that nobody has open: whatever is stored into another makes its user's changes come too late. */
@Injectable({ providedIn: 'root' })
export class FreeOrders {
  private readonly orderApiService = inject(OrderApiService);
  private readonly storage = inject(StorageService);

  async has(order: OrderRecord): Promise<boolean> {
    const foliounkid = String(order.guestdata.foliounkid);
    if (this.storage.read('lockedOrders')?.some((lock) => lock.startsWith(`${foliounkid} `))) return false;
    // A new one has no lock: its first save may have arrived, though its page has died.
    if (unsavedOrders(this.storage).some((unsaved) => isSameOrder(unsaved, order))) return false;
    return (await this.orderApiService.checkIsGuestLock(foliounkid)).data?.islock !== 'true';
  }
}
