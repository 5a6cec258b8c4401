import { inject, Injectable } from '@angular/core';
import { isOn } from '../../core/records/values.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { type GatewayResult, OrderPrinter } from '../../order/ports.ts';
import { FiscalStep } from '../../order/roads/fiscal-step.ts';
import { FollowUps } from '../../order/roads/follow-ups.ts';
import { SaveRoad } from '../../order/roads/save-road.ts';
import { Failures } from '../../ui/failures.ts';

/** What follows a gateway's verdict, on which the back office has acted already. */
@Injectable({ providedIn: 'root' })
export class AfterVerdict {
  private readonly orderApiService = inject(OrderApiService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly saveRoad = inject(SaveRoad);
  private readonly fiscalStep = inject(FiscalStep);
  private readonly followUps = inject(FollowUps);
  private readonly failures = new Failures('SETTLEMENT');

  /** The device's copy is renewed, too: it would look unpaid as soon as the network goes. */
  async paid({ folioUnkId, settleOrderWithPrint }: GatewayResult): Promise<void> {
    if (!folioUnkId) return;
    const order = await this.orderApiService.getOrderData(String(folioUnkId));
    this.failures.onlyLog(
      () => this.followUps.announceTables([order]),
      () => this.saveRoad.updateLocalOrder(order, order),
    );
    if (!isOn(settleOrderWithPrint)) return;
    this.failures.onlyLog(
      () => this.fiscalStep.afterSave(order, order),
      () => this.orderPrinter.printingWrapper('settleOrder', structuredClone(order), true),
    );
  }

  /** An order screen closes without a question: its order has been saved. */
  leaveOrder(): void {
    const close = document.querySelector<HTMLElement>('.cancelOrderPage');
    close?.classList.add('ignoreConfirmBox');
    close?.click();
  }
}
