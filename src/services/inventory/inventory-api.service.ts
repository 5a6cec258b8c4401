import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted, isFailure, Refusal } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { ReasonType } from '../../core/enumerations.ts';
import type { Reason } from '../../core/records/master-data.ts';
import { isOn, type Id, type Numeric } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { ReasonPicker } from '../../ui/pickers/reason-picker.service.ts';
import type { BookTime, Stock } from './engine/late-papers.ts';
import {
  type InventoryFolioType,
  type LastPurchaseInfo,
  type StockLevel,
  type StockVoucher,
  type Vendor,
  type VendorPrice,
  type VoucherLine,
  type VoucherRow,
} from './engine/records.ts';
import type { IngredientRate } from './engine/stock-vouchers.ts';
import { numberOf } from './engine/values.ts';
import { InventoryClient } from './inventory-client.ts';
import { latestDay, outletId, userId, workingDay } from './setup.ts';

export const NEVER_BOUGHT: Readonly<LastPurchaseInfo> = {
  lastpurchaserate: 0,
  lastpurchasedate: '',
  lastpurchaseunit: '',
  voucherno: '',
};

const CLOSING_STOCK = 2;
const LOCKED =
  'This transaction is in used. You cannot perform any operation on it.<br><br> <b>Do you want to unlock it?</b>';

export interface NamedRow {
  id: Id;
  name: string;
}

/**
 * What the kinds of inventory document share on the back office: vendors, rates, stock, locks, voids, and the
 * stock vouchers. Operations answer with the data and fail as `InventoryClient` says. Injected as `invApi`.
 */
@Injectable({ providedIn: 'root' })
export class InventoryApiService {
  private readonly api = inject(ApiService);
  private readonly client = inject(InventoryClient);
  private readonly zqAlert = inject(AlertService);
  private readonly reasonPicker = inject(ReasonPicker);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  /** The next lock is taken after it, for it may be the same one. */
  private releasing?: Promise<void>;

  async getVendorList(): Promise<Vendor[]> {
    this.client.requireNetwork();
    return accepted(await this.api.doPostArray<Vendor[]>({ url: 'combolist/vendor' })).data;
  }

  getVendorCatalogData(vendorunkid: Id): Promise<VendorPrice[]> {
    return this.client.ask('combolist/vendoritems', { vendorunkid }, 'success');
  }

  /** Never fails: what can't be read is told, and counts as never bought. */
  async getLastPurchaseDetail(itemId: Id): Promise<LastPurchaseInfo> {
    const query = `id=${encodeURIComponent(itemId)}&outletunkid=${outletId()}`;
    try {
      const url = `inv_voucher/getlastpurchasedetails?${query}`;
      const row = (await this.client.ask<LastPurchaseInfo[] | null>(url, {}))?.[0];
      if (!row) return NEVER_BOUGHT;
      const { lastpurchaserate, lastpurchasedate, lastpurchaseunit, voucherno } = row;
      return { lastpurchaserate: numberOf(lastpurchaserate), lastpurchasedate, lastpurchaseunit, voucherno };
    } catch (failure) {
      this.failures.log(failure);
      if (failure)
        this.failures.tell(text('common.lbl29'), text('purchaseorder.lbl_errorfetchinglastpurchaserate'));
      return NEVER_BOUGHT;
    }
  }

  getLastPurchaseDetailMultiItem(itemIds: Id[]): Promise<(LastPurchaseInfo & { itemmasterunkid: Id })[]> {
    return this.client.ask('inv_voucher/getlastpurchasedetails', {
      id: itemIds.join(),
      outletunkid: outletId(),
    });
  }

  getIngridientitemrate(itemmasterunkid: Id, rate_id: Numeric, trandate: string): Promise<IngredientRate> {
    const request = { itemmasterunkid, rate_id, outletunkid: outletId(), trandate };
    return this.client.ask('inv_voucher/getingridientrate', request);
  }

  /** `stockID` 1 is the stock at the start of the day, 2 at its end. */
  getStockDetail(
    reference_date: string,
    itemIds: Id[],
    outletunkid = outletId(),
    stockID: Numeric = CLOSING_STOCK,
  ): Promise<StockLevel[]> {
    const request = { reference_date, outletunkid, itemmasterunkid: itemIds.join(), stockID };
    return this.client.ask('inv_voucher/get_stock', request);
  }

  /** By item, in base units: 0 of one that the answer lacks. */
  async getStockAt({ filterdate, stockID }: BookTime, itemIds: Id[]): Promise<Stock> {
    const levels = (await this.getStockDetail(filterdate, itemIds, outletId(), stockID)) ?? [];
    const stock = new Map(levels.map((row) => [String(row.itemmasterunkid), numberOf(row.stock_on_hand)]));
    return new Map(itemIds.map((id) => [String(id), stock.get(String(id)) ?? 0]));
  }

  /** All that is booked by now. On this outlet's own day, goods would be missing that another has sent on a later one. */
  getStockNow(itemIds: Id[], outletunkid?: Id): Promise<StockLevel[]> {
    return this.getStockDetail(latestDay(), itemIds, outletunkid);
  }

  /** The items that an outlet carries. */
  getOutletItemDetail(outletid: Id): Promise<{ itemmasterunkid: Id }[]> {
    return this.client.get('inv_indent/get_outlet_items', { outletid });
  }

  getStorageAreaList(): Promise<NamedRow[]> {
    return this.client.ask('combolist/inventoryitemlocation', { outletunkid: outletId() }, 'success');
  }

  getCategoryList(): Promise<NamedRow[]> {
    return this.client.ask('combolist/inventoryitemcategory', {}, 'success');
  }

  /** Downloads the count sheet; false when no item fits. */
  async exportInvItemForPhysicalCount(
    storageareaids: string,
    categoryids: string,
    itemType: string,
    columns: Record<string, boolean>,
  ): Promise<boolean> {
    const rows = await this.client.ask<unknown>('inv_voucher/physicalstocktaking', {
      date: workingDay(),
      outletunkid: outletId(),
      storageareaids,
      categoryids,
      itemType,
      additionalColumns: JSON.stringify(columns),
    });
    if (!Array.isArray(rows)) throw new Refusal('');
    if (rows.length) this.api.export(rows, 'PhysicalStockCount');
    return rows.length > 0;
  }

  /** Resolves once this terminal holds the document's lock; rejects with nothing when the user leaves it to another. */
  async checkIsTranLock(id: Id, foliotypeunkid: InventoryFolioType): Promise<void> {
    await this.releasing;
    const test = () => this.client.ask<Numeric>('tranlock/checkislock', { id, foliotypeunkid });
    if (isOn(await this.loader.during(test))) {
      const title = text('front_common.lbl_warning');
      if (!(await this.zqAlert.askConfirmation({ title, message: LOCKED, primaryButton: 'Unlock' })))
        throw null;
      await this.loader.during(() => this.updateNetLock(id, foliotypeunkid, 0));
    }
    await this.loader.during(() => this.updateNetLock(id, foliotypeunkid, 1));
  }

  /** Never fails: a lock that stays behind can be undone with "Unlock". */
  async updateNetLock(id: Id, foliotypeunkid: InventoryFolioType, islock: 0 | 1): Promise<void> {
    await this.api
      .doPostLasting(tunnel('tranlock/updatelock', { id, foliotypeunkid, islock }))
      .catch(this.failures.log);
  }

  /**
   * Leaves a lock alone that another terminal has taken over. A page that is unloading gets no answer any more, and
   * releases unasked. Never fails.
   */
  releaseLock(id: Id, foliotypeunkid: InventoryFolioType, isUnloading = false): Promise<void> {
    const release = async () => {
      const question = tunnel('tranlock/checkislock', { id, foliotypeunkid });
      if (!isUnloading && isOn(accepted(await this.api.doPost<Numeric>(question), 200).data)) return;
      await this.updateNetLock(id, foliotypeunkid, 0);
    };
    return (this.releasing = release().catch(this.failures.log));
  }

  /** Asks whether to void so many, and why: the reason's id. Rejects with nothing when the user steps back. */
  async askVoidReason(title = text('order.lbl22'), count = 1): Promise<Id> {
    this.client.requireNetwork();
    const chosen = count > 1 ? `<br><b>${count} ${text('front_common.lbl_record_selected')}</b>` : '';
    if (!(await this.zqAlert.confirm(text('common.lbl2') + chosen, undefined, { danger: true }))) throw null;
    const reasons = await this.loader
      .during(() => this.client.ask<Reason[]>('reason/getreasonlist', { id: ReasonType.VoidStockDocument }))
      .catch((failure: unknown) => {
        if (!isFailure(failure)) throw failure;
        const isRefused = failure instanceof Refusal;
        throw new Refusal(
          isRefused ? 'It seems like you have not configured void reason!' : 'Something went wrong!',
        );
      });
    const data = reasons.map(({ reasonunkid, reason_name }) => ({ id: reasonunkid, value: reason_name }));
    return (await this.reasonPicker.pick(ReasonType.VoidStockDocument, { title, data })).id;
  }

  async voidVoucher(ids: Id[], voidreasonunkid: Id, foliotypeunkid: Numeric = 0): Promise<void> {
    await this.client.post('inv_voucher/void_voucher', {
      voucherunkid: ids.join(),
      voidreasonunkid,
      outletunkid: outletId(),
      voiduserunkid: userId(),
      foliotypeunkid,
    });
  }

  getInvVoucherList(filter: object): Promise<VoucherRow[]> {
    return this.client.ask('inv_voucher/list', filter);
  }

  async getVoucherRecord<Line extends VoucherLine>(id: Id): Promise<StockVoucher<Line>> {
    const voucher = await this.client.get<StockVoucher<Line>>('inv_voucher/getrecord', { id });
    const header = voucher.voucher_detail;
    header.filterdate = header.voucher_date ?? header.filterdate;
    return voucher;
  }

  /** The one save of all four kinds of voucher. */
  savePhysicalStock(voucher: StockVoucher): Reply<unknown, { voucherId: Id }> {
    return this.client.save('inv_voucher/saveps', voucher, 'success');
  }
}
