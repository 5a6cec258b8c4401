import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { sameId } from '../../core/records/values.ts';
import { orderTypeName } from '../../order/engine/order-types.ts';
import { dayOf } from '../../order/roads/day-close.rules.ts';
import type { DayCloseOrderRow } from '../../services/day-close/day-close-records.ts';
import { OrderActions } from '../../services/order-actions/order-actions.service.ts';
import { BulkSettling } from '../shared/bulk-settling.service.ts';

/** Clears the orders that hold a day close back. True when their list has to be read again. */
@Injectable({ providedIn: 'root' })
export class OrderClearing {
  private readonly orderActions = inject(OrderActions);
  private readonly internetService = inject(NetworkStatusService);
  private readonly bulkSettling = inject(BulkSettling);
  private readonly common = new Common();

  async settleOrders(rows: DayCloseOrderRow[]): Promise<boolean> {
    const [first] = rows;
    // The whole settlement takes every tender, but works with this outlet's settings.
    if (rows.length === 1 && sameId(first.outletunkid, this.common.getOutletID()))
      return (await this.orderActions.settle(first)) || this.mayBeOutdated;

    const bulkOrders = rows.map(({ foliounkid, guestunkid, outletunkid, due, order_type }) => {
      return { foliounkid, guestunkid, outletunkid, due, ordertype: orderTypeName(order_type) ?? '' };
    });
    return (await this.bulkSettling.settle(bulkOrders)) ?? this.mayBeOutdated;
  }

  async voidOrders(rows: DayCloseOrderRow[]): Promise<boolean> {
    const orders = rows.map(({ foliounkid, due, foliodatetime }) => ({
      foliounkid,
      isSettled: Number(due) <= 0,
      due,
      orderDate: dayOf(foliodatetime),
    }));
    const notice = 'Successfully voided the order!';
    return (await this.orderActions.voidOrders(orders, { notice })) || this.mayBeOutdated;
  }

  /** Another terminal may have taken money since the list was read. */
  private get mayBeOutdated(): boolean {
    return this.internetService.online;
  }
}
