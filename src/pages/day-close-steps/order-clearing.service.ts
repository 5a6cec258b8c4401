import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { sameId } from '../../core/records/values.ts';
import { orderTypeName } from '../../order/engine/order-types.ts';
import { dayOf } from '../../order/roads/day-close.rules.ts';
import { TenderChecks } from '../../order/roads/tender-checks.ts';
import type { DayCloseOrderRow } from '../../services/day-close/day-close-records.ts';
import { OrderActions } from '../../services/order-actions/order-actions.service.ts';
import { BulkSettling } from '../shared/bulk-settling.service.ts';

/** Clears the orders that hold a day close back. True when their list has to be read again. */
@Injectable({ providedIn: 'root' })
export class OrderClearing {
  private readonly orderActions = inject(OrderActions);
  private readonly internetService = inject(NetworkStatusService);
  private readonly bulkSettling = inject(BulkSettling);
  private readonly tenderChecks = inject(TenderChecks);
  private readonly common = new Common();

  async settleOrders(rows: DayCloseOrderRow[]): Promise<boolean> {
    const [first] = rows;
    const bulkOrders = rows.map(({ foliounkid, guestunkid, outletunkid, due, order_type }) => {
      return { foliounkid, guestunkid, outletunkid, due, ordertype: orderTypeName(order_type) ?? '' };
    });
    // The bulk settlement refuses a partly paid order, and a card that needs a gateway. The whole one works with this
    // outlet's settings.
    const type = orderTypeName(first.order_type);
    const needsWhole = Number(first.payment) || (type && !this.tenderChecks.offerFor(type).takesMereLines);
    if (rows.length === 1 && needsWhole && sameId(first.outletunkid, this.common.getOutletID()))
      return this.orderActions.settle(first);

    // Another terminal may have taken money since the list was read.
    return (await this.bulkSettling.settle(bulkOrders)) ?? this.internetService.online;
  }

  voidOrders(rows: DayCloseOrderRow[]): Promise<boolean> {
    const orders = rows.map(({ foliounkid, due, foliodatetime }) => ({
      foliounkid,
      isSettled: Number(due) <= 0,
      orderDate: dayOf(foliodatetime),
    }));
    return this.orderActions.voidOrders(orders, { notice: 'Successfully voided the order!' });
  }
}
