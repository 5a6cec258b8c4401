/** What only the order screen asks of other features. They are absent until `app.providers.ts` names them. */
import { Injectable, type ViewContainerRef } from '@angular/core';
import type { FloorTable } from '../../core/records/master-data.ts';
import type { OrderRecord, OrderTypeName } from '../../order/engine/order-record.ts';

@Injectable({
  providedIn: 'root',
  useFactory: (): LoyaltyService => ({
    intLoyaltySetting: () => false,
    redeemRewards: () => Promise.resolve(false),
  }),
})
export abstract class LoyaltyService {
  /** Loads the outlet's setting; true when rewards can be had on orders of that type. */
  abstract intLoyaltySetting(orderType: OrderTypeName): boolean;
  /** Checks the setting and opens the rewards dialog; true when a reward was put on the order. */
  abstract redeemRewards(order: OrderRecord): Promise<boolean>;
}

@Injectable({
  providedIn: 'root',
  useFactory: (): DineInService => ({
    available: false,
    showFloor: () => undefined,
    openNewOrder: () => Promise.reject(),
  }),
})
export abstract class DineInService {
  abstract readonly available: boolean;
  /** Draws the tables, without their running orders, into `host`. */
  abstract showFloor(host: ViewContainerRef, onClickTable: (table: FloorTable) => void): void;
  /** Rejects without a value when the guest form is cancelled. */
  abstract openNewOrder(table: FloorTable): Promise<{ orderInfo: OrderRecord }>;
}
