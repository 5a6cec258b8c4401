import { inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { isOn } from '../../core/records/values.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { type GatewayResult, OrderPrinter } from '../../order/ports.ts';
import { FiscalStep } from '../../order/roads/fiscal-step.ts';
import { FollowUps } from '../../order/roads/follow-ups.ts';
import { SaveRoad } from '../../order/roads/save-road.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { Failures } from '../../ui/failures.ts';

const UNLOCK_AFTER_MS = 2000;

/** What follows a gateway's verdict, on which the back office has acted already. */
@Injectable({ providedIn: 'root' })
export class AfterVerdict {
  private readonly eventListener = inject(EventBus);
  private readonly syncService = inject(OrderSyncService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly saveRoad = inject(SaveRoad);
  private readonly fiscalStep = inject(FiscalStep);
  private readonly followUps = inject(FollowUps);
  private readonly failures = new Failures('SETTLEMENT');

  /** Either way the device's copy is renewed: it would look unpaid as soon as the network goes. */
  async paid({ folioUnkId, settleOrderWithPrint }: GatewayResult): Promise<void> {
    this.followUps.publishDineInRefereshList();
    if (!folioUnkId || !isOn(settleOrderWithPrint)) {
      if (!AppPlatform.isWeb) this.syncService.startSyncProcess('autoSync');
      return;
    }
    const order = await this.orderApiService.getOrderData(String(folioUnkId));
    this.failures.onlyLog(
      () => this.saveRoad.updateLocalOrder(order, order),
      () => this.fiscalStep.afterSave(order),
      () => this.orderPrinter.printingWrapper('settleOrder', structuredClone(order), true),
    );
  }

  /** Lists load afresh, and an order screen closes without a question: its order has been saved. */
  leaveOrder(foliounkid: GatewayResult['folioUnkId']): void {
    if (foliounkid) {
      setTimeout(() => this.orderApiService.updateNetlock(String(foliounkid), '0'), UNLOCK_AFTER_MS);
    }
    this.eventListener.publish('app:InternetStatus', { action: 'networkStatus', data: 'online' });
    const close = document.querySelector<HTMLElement>('.cancelOrderPage');
    close?.classList.add('ignoreConfirmBox');
    close?.click();
  }
}
