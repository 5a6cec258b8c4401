/*
 * Lists, reads, saves and voids goods receipts and returns through `InventoryClient`, which sends
 * the requests. Reading and saving turn certain failures into a `Refusal`; the other methods let
 * them through as they come.
 */
import { inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { RequestError } from '../../core/api/server-reply.ts';
import type { Id } from '../../core/records/values.ts';
import type { GrnListRow, PurchaseFolio } from './engine/folio.ts';
import { InventoryClient } from './inventory-client.ts';
import { outletId } from './setup.ts';

export interface SavedFolio {
  foliounkid: Id;
  /** The first is its number. */
  order_ids?: string[];
}

/** By which support tells where a request failed. */
const FAILURE_CODES = { GRN: ' ZQ_N_GRN_01', GR: ' - ZQ_N_GR_01' };

/** Goods receipts and returns on the back office. Injected as `grnService`. */
@Injectable({ providedIn: 'root' })
export class GrnService {
  private readonly client = inject(InventoryClient);

  getGrnList(filter: object): Promise<GrnListRow[]> {
    return this.client.ask('folio/list_grn', filter);
  }

  async getGrnDetail(foliounkid: Id): Promise<PurchaseFolio> {
    // The answer is a list even for one id; null or an empty list ends in a refusal, so callers
    // never get undefined.
    const folio = (await this.client.get<PurchaseFolio[] | null>('folio/get', { foliounkid }))?.[0];
    if (!folio) throw new Refusal('');
    return folio;
  }

  async saveGrnDetail(folio: PurchaseFolio): Promise<SavedFolio> {
    const { order_type } = folio.order;
    try {
      return await this.client.save<SavedFolio>('folio/save', [folio], 'success');
    } catch (failure) {
      // Only a failed request gets the code of its order type; other failures pass unchanged.
      if (!(failure instanceof RequestError)) throw failure;
      throw new Refusal(failure.message + FAILURE_CODES[order_type], failure);
    }
  }

  async voidGrnDetail(ids: Id[], voidreasonunkid: Id): Promise<void> {
    // Several ids go as one comma-separated text in a single request.
    await this.client.post('folio/void', {
      foliounkid: ids.join(),
      voidreasonunkid,
      outletunkid: outletId(),
    });
  }
}
