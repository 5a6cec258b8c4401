import { inject } from '@angular/core';
import { sameId, type Id } from '../../core/records/values.ts';
import { Failures } from '../../ui/failures.ts';
import type { VendorPrice } from './engine/records.ts';
import { InventoryApiService } from './inventory-api.service.ts';

/** What vendors ask for their items. Each list is read once; made where `inject` works. */
export class VendorPrices {
  private readonly invApi = inject(InventoryApiService);
  private readonly failures = new Failures('INVENTORY');
  private readonly lists = new Map<Id, Promise<VendorPrice[] | undefined>>();

  /** Nothing where the list can't be read, too: the next source then prices the line. */
  async find(vendor: Id, itemId: Id): Promise<VendorPrice | undefined> {
    const list = this.lists.get(vendor) ?? this.invApi.getVendorCatalogData(vendor).catch(this.failures.log);
    this.lists.set(vendor, list);
    const prices = await list;
    if (!prices) this.lists.delete(vendor);
    return prices?.find((row) => sameId(row.id, itemId));
  }
}
