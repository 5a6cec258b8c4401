import { inject, Injectable } from '@angular/core';
import { isOn } from '../../core/records/values.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { type GatewayResult, OrderPrinter } from '../../order/ports.ts';
import { FiscalStep } from '../../order/roads/fiscal-step.ts';
import { FollowUps } from '../../order/roads/follow-ups.ts';
import { HotelStep } from '../../order/roads/hotel/hotel-step.ts';
import { SaveRoad } from '../../order/roads/save-road.ts';
import { Failures } from '../../ui/failures.ts';

/** What follows a gateway's verdict, on which the back office has acted already. */
@Injectable({ providedIn: 'root' })
export class AfterVerdict {
  private readonly orderApiService = inject(OrderApiService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly saveRoad = inject(SaveRoad);
  private readonly hotelStep = inject(HotelStep);
  private readonly fiscalStep = inject(FiscalStep);
  private readonly followUps = inject(FollowUps);
  private readonly failures = new Failures('SETTLEMENT');

  async paid({ folioUnkId, settleOrderWithPrint }: GatewayResult): Promise<void> {
    if (!folioUnkId) return;
    const paid = await this.orderApiService.getOrderData(String(folioUnkId));
    this.announce(paid);
    const told = await this.hotelStep.afterGateway(paid).catch(this.failures.log);
    if (told) this.announce(told);
    const order = told ?? paid;
    await this.fiscalStep.afterSave(order);
    if (isOn(settleOrderWithPrint)) this.orderPrinter.printingWrapper('settleOrder', order, true);
  }

  /** The device's copy is renewed, too: it would look unpaid as soon as the network goes. */
  private announce(order: OrderRecord): void {
    this.failures.onlyLog(
      () => this.followUps.announceTables([order]),
      () => this.saveRoad.updateLocalOrder(order, order),
    );
  }

  /** An order screen closes without a question: its order has been saved. */
  leaveOrder(): void {
    const close = document.querySelector<HTMLElement>('.cancelOrderPage');
    close?.classList.add('ignoreConfirmBox');
    close?.click();
  }
}
