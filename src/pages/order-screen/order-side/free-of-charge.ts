import { Common } from '../../../core/common.ts';
import { isOn } from '../../../core/records/values.ts';
import type { OrderHeader } from '../../../order/engine/order-record.ts';

const common = new Common();

/** A no-charge order in an outlet that prices those at nothing: it has neither rate plan nor tax. */
export function isFreeOfCharge({ ordertype }: OrderHeader): boolean {
  return ordertype === 'NOCHARGE' && isOn(common.getOutletConfig('nocharge')?.isitempricezero);
}
