import { inject, Injectable } from '@angular/core';
import type { RatePlanOverride } from '../../../core/records/session-records.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { sameId } from '../../../core/records/values.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { orderTypeKey } from '../../../order/engine/order-types.ts';

const NO_OVERRIDE: RatePlanOverride = {
  dineinrateplan: '',
  takeawayrateplan: '',
  roomservicerateplan: '',
  deliveryrateplan: '',
  nochargerateplan: '',
  rememberForSession: false,
  forAllOrderType: false,
};

/** The rate plan that stands in for the outlet's own while an order is taken. */
@Injectable({ providedIn: 'root' })
export class RateOverride {
  private readonly storage = inject(StorageService);

  /** The plan of the order's business source; without a source, the outlet's own. */
  follow({ guestdata: { businesssourceunkid, ordertype } }: OrderRecord): void {
    if (!businesssourceunkid) return this.resetOverriddenRate();
    const plan = this.storage
      .read('APP_businesssource')
      ?.find((source) => sameId(source.businesssourceunkid, businesssourceunkid))?.menupriceunkid;
    if (!plan) return;
    const plans = this.storage.read('ratePlan') ?? NO_OVERRIDE;
    this.storage.add('ratePlan', { ...plans, [`${orderTypeKey(ordertype)}rateplan`]: plan });
  }

  resetOverriddenRate(): void {
    if (!this.storage.read('ratePlan')?.rememberForSession) this.storage.add('ratePlan', NO_OVERRIDE);
  }
}
