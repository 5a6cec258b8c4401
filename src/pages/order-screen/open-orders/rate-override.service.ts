import { inject, Injectable } from '@angular/core';
import type { OrderTypeKey } from '../../../core/records/session-records.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import type { Id, Numeric } from '../../../core/records/values.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { isOrder } from '../../../order/engine/stored-ids.ts';
import { orderTypeKey } from '../../../order/engine/order-types.ts';
import { planOfSource } from '../../../order/source-prices.ts';
import { NO_RATE_PLAN_OVERRIDE } from '../../../services/session/outlet.rules.ts';
import { isNew } from './open-orders.rules.ts';

type PlanField = `${OrderTypeKey}rateplan`;

/** The order that `ratePlan` holds for. */
interface RatePlanOrder {
  guestunkid: string;
  isNew: boolean;
  field: PlanField;
  source: Id;
  /** The plan that the source brought, and the one kept for the session that it stands in for. */
  sourcePlan?: Id;
  displaced: Numeric;
}

declare module '../../../core/records/stored-records.ts' {
  interface StoredRecords {
    ratePlanOrder: RatePlanOrder;
  }
}

const fieldOf = ({ guestdata }: OrderRecord): PlanField => `${orderTypeKey(guestdata.ordertype)}rateplan`;
const sourceOf = ({ guestdata }: OrderRecord): Id => String(guestdata.businesssourceunkid || '');

/**
 * The rate plan that stands in for the outlet's own while an order is taken: its business source's, or one that the
 * user chose. Either ends when the source changes or the order is left, unless it is kept for the session.
 */
@Injectable({ providedIn: 'root' })
export class RateOverride {
  private readonly storage = inject(StorageService);

  /** The screen's first order. After a reload it is the last one again, or a blank one in place of a blank one. */
  resume(order: OrderRecord, isBlank: boolean): void {
    const last = this.storage.read('ratePlanOrder');
    const isSame = isBlank
      ? last?.isNew && last.field === fieldOf(order)
      : last && isOrder(order.guestdata, last);
    if (isSame) this.follow(order);
    else this.begin(order);
  }

  /** The same order goes on, perhaps with another source. */
  follow(order: OrderRecord): void {
    const last = this.storage.read('ratePlanOrder');
    if (last?.source !== sourceOf(order)) return this.begin(order);
    this.storage.add('ratePlanOrder', {
      ...last,
      guestunkid: order.guestdata.guestunkid,
      isNew: isNew(order),
    });
  }

  /** Another order: it has the plan of its source, else the session's, else the outlet's own. */
  begin(order: OrderRecord): void {
    const plans = this.sessionPlans();
    const [field, source] = [fieldOf(order), sourceOf(order)];
    const sourcePlan = planOfSource(source);
    const { guestunkid } = order.guestdata;
    this.storage.addAll({
      ratePlan: sourcePlan ? { ...plans, [field]: sourcePlan } : plans,
      ratePlanOrder: { guestunkid, isNew: isNew(order), field, source, sourcePlan, displaced: plans[field] },
    });
  }

  private sessionPlans() {
    const plans = this.storage.read('ratePlan');
    if (!plans?.rememberForSession) return NO_RATE_PLAN_OVERRIDE;
    const last = this.storage.read('ratePlanOrder');
    return last && plans[last.field] === last.sourcePlan ? { ...plans, [last.field]: last.displaced } : plans;
  }
}
