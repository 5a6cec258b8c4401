import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn } from '../../core/records/values.ts';
import { type OrderRecord, ReceiptType } from '../engine/order-record.ts';
import { BASE_PRICES, RatePlanResolver } from '../engine/rate-plan-resolver.ts';
import { storedMaster } from '../stored-master.ts';
import type { ProductTile } from './item-records.ts';

/** What a product or modifier gets where `pricesNothing` holds. */
export const FREE_OF_CHARGE = {
  price: '0.0000',
  display_price: '0.0000',
  isopenprice: '0',
  taxgroupunkid: null,
};

/** The order on the screen, and what follows from its type and table. */
@Injectable({ providedIn: 'root' })
export class CurrentOrder {
  private readonly storage = inject(StorageService);
  private readonly common = new Common();
  private readonly ratePlans = new RatePlanResolver(storedMaster);
  private record?: OrderRecord;

  /** The screen's own record, not a copy. */
  get order(): OrderRecord {
    if (!this.record) throw new Error('The item service has no order yet: call setOrder first.');
    return this.record;
  }

  set order(order: OrderRecord) {
    this.record = order;
  }

  get orderType(): number {
    return Number(this.order.guestdata.type);
  }

  /** Only dine-in orders are grouped by seat or course. */
  get receiptType(): number {
    if (this.orderType !== OrderTypeCode.DineIn) return ReceiptType.plain;
    return Number(this.storage.read('receiptType')?.DineinReceipt ?? ReceiptType.plain);
  }

  /** Asked anew each time: a happy hour begins and ends while the screen is open. */
  get ratePlan(): Id {
    return this.ratePlans.getRatePlan(this.orderType, this.order.guestdata.tableunkid ?? '');
  }

  /** A no-charge order of an outlet that puts such items at zero, while no rate plan prices them. */
  get pricesNothing(): boolean {
    return (
      this.orderType === OrderTypeCode.NoCharge &&
      isOn(this.common.getOutletConfig('nocharge')?.isitempricezero) &&
      this.ratePlan === BASE_PRICES
    );
  }

  hides(product: Pick<ProductTile, 'inorder_type'>): boolean {
    return !!product.inorder_type && product.inorder_type.includes(this.order.guestdata.ordertype);
  }
}
