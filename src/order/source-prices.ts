import { Common } from '../core/common.ts';
import { Privilege } from '../core/privileges.ts';
import { type Id, sameId } from '../core/records/values.ts';
import { isLive } from './engine/line-facts.ts';
import type { OrderRecord } from './engine/order-record.ts';

const common = new Common();

/** The rate plan that a business source brings. */
export function planOfSource(source?: Id | null): Id | undefined {
  const rows = common.storage.read('APP_businesssource');
  return rows?.find((row) => sameId(row.businesssourceunkid, source))?.menupriceunkid || undefined;
}

/**
 * Whether the user may not give the order another source. Its dishes keep the prices of the one that they came under,
 * and the other one would be given these as well.
 */
export function keepsSource({ guestdata, orderdata }: OrderRecord): boolean {
  if (common.hasPrivilege(Privilege.changeRatePlan)) return false;
  const plan = planOfSource(guestdata.businesssourceunkid);
  return !!plan && orderdata.some((line) => isLive(line) && sameId(line.menupriceunkid, plan));
}

/** Whether these dishes would come under another source there, which hides why they were sold at these prices. */
export const hidesSource = (dishes: OrderRecord, target: OrderRecord): boolean =>
  !sameId(dishes.guestdata.businesssourceunkid, target.guestdata.businesssourceunkid) && keepsSource(dishes);
