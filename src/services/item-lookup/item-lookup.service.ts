import { inject, Injectable } from '@angular/core';
import { concatMap, filter, share } from 'rxjs';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted, isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { FrozenItem, MenuStock } from '../../core/records/master-data.ts';
import type { MenuConfig } from '../../core/records/menu-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, type Numeric, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { SocketService } from '../sockets/socket.service.ts';
import { type FreezeNotice, frozenAfter } from './freeze.rules.ts';
import type {
  AskedItem,
  HubMenu,
  MenuStockChange,
  PortalStockChange,
  PortalStockEntry,
} from './portal-stock.ts';

export const FreezeAction = { FREEZE: 'FREEZE', RELEASE: 'UNFREEZE' } as const;
export type FreezeAction = (typeof FreezeAction)[keyof typeof FreezeAction];

type FrozenReply = Reply<unknown, { freeze_item?: FrozenItem[] }>;
type HubReply<Result> = Reply<unknown, { resultValue?: Result }>;

/**
 * The availability of the outlet's items, at the back office and on the marketplaces. It keeps the stored lists of
 * frozen items and of menu stock, shows nothing, and rejects with a `Refusal` or a `RequestError`.
 */
@Injectable({ providedIn: 'root' })
export class ItemLookupService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly common = new Common();
  /** The lists of frozen items are numbered, so that one that comes late replaces no newer one. */
  private frozenReads = 0;
  private storedRead = 0;

  private readonly notices = inject(SocketService).isEventOccured();

  /** Another terminal has sold or counted items, and the stored list says so by now. */
  readonly soldElsewhere = this.notices.pipe(filter(({ event }) => event === 'itemMenustock'));

  /** Another terminal has frozen or released items, and the stored list says so by now. Works while somebody listens. */
  readonly frozenElsewhere = this.notices.pipe(
    filter(({ event }) => event === 'itemFreezeUnfreeze'),
    concatMap(({ data }) => this.takeNotice(data as FreezeNotice)),
    share(),
  );

  /**
   * Replaces the stored list of frozen items. Rejects with false, and keeps the list, when none came. Each opened
   * order asks, so offline none is sent: its failure would be told over an order that is quite all right.
   */
  async IsFreezeitemAvailable(): Promise<true> {
    if (!this.internetService.online) throw false;
    const outletunkid = this.common.getOutletID();
    const read = ++this.frozenReads;
    const request: FrozenReply = this.API.doPost(tunnel('itemlookup/getfreezeitem', { outletunkid }));
    const reply = await request.catch(() => undefined);
    if (reply?.status !== 'success' || outletunkid !== this.common.getOutletID()) throw false;
    if (read > this.storedRead) this.storeFrozen(reply.freeze_item, read);
    return true;
  }

  /** `menutran`: menu entries, joined by commas. A product is frozen in every menu that has it. */
  freezeItems(menutran: string, reason: string): FrozenReply {
    return this.updateItemStatus(menutran, reason, FreezeAction.FREEZE);
  }

  releaseItem(menutran: string): FrozenReply {
    return this.updateItemStatus(menutran, '', FreezeAction.RELEASE);
  }

  async updateItemStatus(menutran: string, reason: string, action: FreezeAction): FrozenReply {
    const request = { menutran, action, reason, outletunkid: this.common.getOutletID() };
    const reply: Awaited<FrozenReply> = await this.post('itemlookup/freeze', request);
    this.storeFrozen(reply.freeze_item, ++this.frozenReads);
    return reply;
  }

  FetchAllSelectedMenu(outletunkid: Id, menuunkid: Numeric): Reply<MenuConfig | undefined> {
    return this.post('itemlookup/menuitem', { menuunkid, outletunkid });
  }

  /**
   * One product's quantity, or with `productid` -1 those of the validated rows in `stockdata`. What has been sold in
   * between counts, so it goes out once; the user may enter it again.
   */
  async updateItemStock(
    outletunkid: Id,
    productid: Numeric,
    stockvalue: Numeric,
    stockdata?: object[],
  ): Reply {
    const request = {
      outletunkid,
      productid,
      stockvalue,
      stockdata: stockdata ? JSON.stringify(stockdata) : null,
    };
    const reply = await this.post<unknown, { stockitem?: MenuStock[] }>(
      'itemlookup/itemstockupdate',
      request,
    ).catch((failure: unknown) => {
      throw isUnanswered(failure) ? new Refusal(text('itemlookup.lbl_stock_unanswered'), failure) : failure;
    });
    this.storage.add('APP_stockitem', reply.stockitem ?? []);
    return reply;
  }

  getMenuDropDownList(authcode: string): HubReply<HubMenu[]> {
    return this.askHub('getmenudropdownlist', { authcode });
  }

  FetchAllStockItem(
    productsID: AskedItem[],
    portal: string,
    authcode: string,
    categoryID: Id,
    subcategoryID: Id,
  ): HubReply<PortalStockEntry[]> {
    return this.askHub('fetchallstockitem', { productsID, portal, authcode, categoryID, subcategoryID });
  }

  EditStockOfItems(Menu: MenuStockChange, portal: string, authcode: string): HubReply<{ error?: string }> {
    return this.askHub('editstockitem', { Menu, portal, authcode });
  }

  /** The `error` "warning" is the hub's refusal, which `message` explains. */
  globalStockUpdate(item_detail: PortalStockChange[], authcode: string): HubReply<{ error?: string }> {
    return this.askHub('globalstockupdate', { item_detail, authcode });
  }

  /** A release names bare numbers, which products and item groups share: the back office's list comes first. */
  private async takeNotice(notice: FreezeNotice): Promise<void> {
    const outlet = this.common.getOutletID();
    if (!sameId(notice.outletunkid, outlet)) return;
    if (await this.IsFreezeitemAvailable().catch(() => false)) return;
    const frozen = frozenAfter(this.storage.read('APP_freezeitem') ?? [], notice, outlet);
    if (frozen) this.storage.add('APP_freezeitem', frozen);
  }

  private storeFrozen(list: FrozenItem[] | undefined, read: number): void {
    this.storedRead = read;
    this.storage.add('APP_freezeitem', list ?? []);
  }

  private async post<Data, Extra>(path: string, request: object): Reply<Data, Extra> {
    return accepted(await this.API.doPost<Data, Extra>(tunnel(path, request)));
  }

  /** The stock operations take their fields flat, unlike the hub's others. */
  private async askHub<Result>(operation: string, request: object): HubReply<Result> {
    return accepted(await this.API.morvel2<unknown, { resultValue?: Result }>(tunnel(operation, request)));
  }
}
