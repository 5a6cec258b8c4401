import { Common } from '../core/common.ts';
import { DateTimeUtil } from '../core/dates/date-time-util.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { AppPlatform } from '../platform/app-platform.ts';
import { UsageAnalytics } from '../platform/usage-analytics.ts';
import { sameId } from './engine/amounts.ts';
import type { DeviceMaster } from './engine/order-master.ts';
import { orderTypeKey } from './engine/order-types.ts';

const storage = new StorageService();
const common = new Common();

let clock: { second: number; terminal: unknown; text: string } | undefined;

/** Written out once a second, and again when the terminal record, which holds the working date, changes. */
function workingTime(): string {
  const second = Math.floor(Date.now() / 1000);
  const terminal = storage.read('selectedTerminal');
  if (clock?.second !== second || clock.terminal !== terminal) {
    clock = { second, terminal, text: DateTimeUtil.getWorkingDateTimeString() };
  }
  return clock.text;
}

/** The record store as the engine's classes see it: `new OrderItemModel(storedMaster)`. Always current. */
export const storedMaster: Required<DeviceMaster> = {
  taxGroup: (id) => storage.read('APP_taxgroupdetail')?.[id],
  extraCharge: (id) => storage.read('APP_extracharge')?.find((row) => sameId(row.extrachargeunkid, id)),
  discounts: () => Object.values(storage.read('APP_discount') ?? {}),
  currency: (id) => storage.read('APP_currency')?.[id],
  modifierRules: (productId) => Object.values(storage.read('APP_productsmodifier')?.[productId] ?? {}),
  automaticCharges: (orderType) => common.getOutletConfig(orderTypeKey(orderType))?.extrachargeunkid,
  now: workingTime,
  isLate: () => DateTimeUtil.getOutletTime().isLate,
  hashCode: () => common.getHashCode(),
  newClientKey: () => Common.getNewGuestUnkId(),
  noteNewOrder: (orderType) => new UsageAnalytics().trackEvent('neworder', 'ordertype', orderType),

  storeCounter(next) {
    const device = storage.read('appSetting');
    if (!device) return;
    storage.add('appSetting', { ...device, next_counter: next });
    storage.add('orderNumberUpdated', 1);
  },

  get digits() {
    return common.getCurDigitsAfterDecimal();
  },
  get roundOff() {
    return String(storage.read('companySetting')?.roundOffType ?? '');
  },
  get userId() {
    return common.getUserID() ?? '';
  },
  get waiterId() {
    return storage.read('userSetting')?.waiterunkid ?? '';
  },
  get platform() {
    return AppPlatform.PLATFORM;
  },
  get centralNumbering() {
    return Common.manageCentralizeOrder();
  },
  get terminal() {
    return storage.read('selectedTerminal');
  },
  get device() {
    return storage.read('appSetting');
  },
  get seasons() {
    return storage.read('APP_HappyHours') ?? {};
  },
  get floors() {
    return storage.read('APP_floor') ?? [];
  },
  get ratePlanOverride() {
    return storage.read('ratePlan');
  },
};
