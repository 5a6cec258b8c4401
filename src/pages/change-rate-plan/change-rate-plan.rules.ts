import type { OrderTypeKey, RatePlanOverride } from '../../core/records/session-records.ts';
import { NO_RATE_PLAN_OVERRIDE } from '../../services/session/outlet.rules.ts';

export interface RatePlanChoice {
  /** The plan put in place of the outlet's own; undefined when there is none. */
  rate?: string;
  rememberForSession: boolean;
  forAllOrderType: boolean;
}

/** The record to store. It replaces the stored one whole, with what other order types had in it. */
export function overrideOf(orderType: OrderTypeKey, choice: RatePlanChoice): RatePlanOverride {
  const { rate, rememberForSession } = choice;
  if (rate === undefined) return NO_RATE_PLAN_OVERRIDE;
  const forAllOrderType = rememberForSession && choice.forAllOrderType;
  const others = forAllOrderType ? rate : '';
  return {
    dineinrateplan: others,
    takeawayrateplan: others,
    roomservicerateplan: others,
    deliveryrateplan: others,
    nochargerateplan: others,
    [`${orderType}rateplan`]: rate,
    rememberForSession,
    forAllOrderType,
  };
}
