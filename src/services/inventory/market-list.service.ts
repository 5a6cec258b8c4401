/*
 * Reads, saves and voids market lists through `InventoryClient`, which checks the network and
 * throws on refusals. Nothing is caught here, so callers handle the failures.
 */
import { inject, Injectable } from '@angular/core';
import type { Id } from '../../core/records/values.ts';
import type { MarketListRecord, MarketListRow } from './engine/market-list.ts';
import { InventoryClient } from './inventory-client.ts';
import { userId } from './setup.ts';

/** Market lists on the back office. Injected as `mlService`. */
@Injectable({ providedIn: 'root' })
export class MarketListService {
  private readonly client = inject(InventoryClient);

  getMarketList(filter: object): Promise<MarketListRow[]> {
    return this.client.ask('inv_marketlist/list', filter);
  }

  getMarketListDetail(id: Id): Promise<MarketListRecord> {
    return this.client.get('inv_marketlist/getRecord', { id });
  }

  /** Also completes a list, by the header's status. Gives the list's id. */
  async saveMarketList(list: MarketListRecord): Promise<Id> {
    const url = 'inv_marketlist/saveMarketlist';
    // The id stands beside `data` in the reply, hence the extra type. This endpoint reports
    // success with a word, where `save` would otherwise expect 200.
    return (await this.client.save<{ marketlistunkid: Id }>(url, list, 'success')).marketlistunkid;
  }

  async voidMarketListDetail(ids: Id[], voidreasonunkid: Id): Promise<void> {
    // One request voids them all: ids 4 and 9 travel as "4,9".
    const request = { marketlistunkid: ids.join(), voidreasonunkid, sessionuserid: userId() };
    await this.client.post('inv_marketlist/void_voucher', request);
  }
}
