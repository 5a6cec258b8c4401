import { inject, Injectable } from '@angular/core';
import { isFailure, Refusal } from '../../core/api/refusal.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { text } from '../../core/texts/text.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { purchaseOrdersOf, type MarketListRecord } from '../../services/inventory/engine/market-list.ts';
import type { VendorOrder } from '../../services/inventory/engine/records.ts';
import { isLive, numberOf } from '../../services/inventory/engine/values.ts';
import { wentUnanswered } from '../../services/inventory/inventory-client.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { MarketListService } from '../../services/inventory/market-list.service.ts';
import { PurchaseOrderService } from '../../services/inventory/purchase-order.service.ts';
import { author, workingDay } from '../../services/inventory/setup.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';

const NOTHING_ORDERED = [
  'purchaseorder.lbl_orders_not_created',
  'purchaseorder.lbl_list_not_reopened',
] as const;

/** Turns a market list into one purchase order for each vendor. */
@Injectable({ providedIn: 'root' })
export class MarketPurchase {
  private readonly mlService = inject(MarketListService);
  private readonly poService = inject(PurchaseOrderService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');

  /** Whether the lines can be ordered or copied. Those on a deactivated unit are moved off it, in place. */
  async isUsable({ item_detail: lines }: MarketListRecord): Promise<boolean> {
    if (!this.invItems.checkInactiveLines('ML', lines)) return false;
    return this.invItems.checkInactiveUnit(lines, (line) => line.itemmasterunkid);
  }

  /**
   * The list is completed first, so that of two terminals only one gets as far as the orders. Answers as an
   * action of the register does.
   */
  async purchase(list: MarketListRecord): Promise<string | void> {
    if (!(await this.isUsable(list))) return;
    const lines = list.item_detail.filter(isLive);
    if (lines.some((line) => !line.vendor)) {
      return this.failures.tell('Warning', 'Please configure vendors in all items');
    }
    const [question, title] = [text('front_common.lbl_allowzerorate'), text('front_common.lbl_confirmorder')];
    const isPriced = lines.every((line) => numberOf(line.rate) > 0);
    if (!isPriced && !(await this.zqAlert.confirm(question, title))) return;
    return this.loader.during(async () => {
      const catalog = await this.invItems.getInventoryData();
      const orders = purchaseOrdersOf(list.item_detail, catalog, storedMaster, author());
      try {
        await this.complete(list);
      } catch (failure) {
        if (!isFailure(failure)) throw failure;
        if (wentUnanswered(failure))
          return this.failed(failure, NOTHING_ORDERED.map((key) => text(key)).join(' '));
        const code = failure instanceof Refusal ? 'ZQ_ML_01' : 'ZQ_ML_02';
        return this.failed(failure, `${failure.message} ${code}`);
      }
      return this.send(orders).then(
        () => text('purchaseorder.lbl_purchaseordersuccesssave'),
        (failure: unknown) => this.takeBack(list, failure),
      );
    });
  }

  /** Without an answer the list tells whether it was completed by this very attempt. */
  private async complete(list: MarketListRecord): Promise<void> {
    const marketlist_datetime = DateTimeUtil.getWorkingDateTimeString();
    try {
      await this.saveAs(list, { status: 'COMPLETED', marketlist_datetime });
    } catch (failure) {
      if (!wentUnanswered(failure)) throw failure;
      const read = this.mlService.getMarketListDetail(list.marketlist_detail.marketlistunkid);
      const stored = (await read.catch(this.failures.log))?.marketlist_detail;
      if (stored?.status !== 'COMPLETED' || stored.marketlist_datetime !== marketlist_datetime) throw failure;
    }
  }

  /** Without an answer the day's orders tell whether these arrived: taken back, the list would be ordered again. */
  private async send(orders: VendorOrder[]): Promise<void> {
    const day = workingDay();
    const before = await this.poService.getPoList(day).catch(this.failures.log);
    try {
      await this.poService.saveMarketListPo(orders);
    } catch (failure) {
      if (!before || !wentUnanswered(failure)) throw failure;
      const known = new Set(before.map((row) => row.purchaseorderunkid));
      for (const { vendor: id, vendorname: name } of orders.map((order) => order.order_detail)) {
        const rows = await this.poService.getPoList(day, 0, { id, name }).catch(this.failures.log);
        if (!rows?.some((row) => !known.has(row.purchaseorderunkid))) throw failure;
      }
    }
  }

  private async takeBack(list: MarketListRecord, failure: unknown): Promise<string> {
    const reason = failure instanceof Refusal && !wentUnanswered(failure) ? failure.message : '';
    const sentences = [reason || text('purchaseorder.lbl_orders_not_created')];
    await this.saveAs(list, { status: 'PENDING' }).catch((next: unknown) => {
      this.failures.log(next);
      sentences.push(text('purchaseorder.lbl_list_not_reopened'));
    });
    return this.failed(failure, sentences.join(' '));
  }

  private saveAs(
    list: MarketListRecord,
    fields: Partial<MarketListRecord['marketlist_detail']>,
  ): Promise<unknown> {
    const marketlist_detail = { ...list.marketlist_detail, ...fields, updated: 1 };
    return this.mlService.saveMarketList({ ...list, marketlist_detail });
  }

  /** The register is read again, for only the back office knows what the list has become. */
  private failed(failure: unknown, message: string): '' {
    this.failures.log(failure);
    this.failures.tell(text('front_common.lbl_warning'), message);
    return '';
  }
}
