import { Common } from '../../core/common.ts';
import type { OrderTypeKey } from '../../core/records/outlet-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isNonZero, isOn, sameId } from '../../core/records/values.ts';

const storage = new StorageService();
const common = new Common();

/**
 * Whether the questions about the guest wait until he pays. The one about the business source can't where a source
 * has prices of its own: they hold only for what is ordered after the answer.
 */
export function guestFormWaits(orderType: OrderTypeKey): boolean {
  const settings = common.getOutletConfig(orderType);
  const mayWait =
    (orderType === 'dinein' || orderType === 'takeaway') && isOn(settings?.guestinfoonsettlement);
  if (!mayWait || !isOn(settings?.businesssource)) return mayWait;
  const sources = storage.read('APP_businesssource') ?? [];
  return !sources.some(({ isactive, menupriceunkid }) => !sameId(isactive, '0') && isNonZero(menupriceunkid));
}
