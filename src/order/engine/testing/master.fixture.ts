/*
 * Builds the tax rows, discounts, charges, device settings and blank orders that engine tests
 * start from. Each builder fills in ordinary values and lets the caller's last argument replace
 * whole fields. `testMaster` plays the device with a fixed clock and counted codes, so a repeated
 * run sees the same times and codes. One header, made from such a master at load, is the start of
 * the orders that `orderOf` returns.
 */
import type { ChosenDiscount } from '../discount-calculator.ts';
import type { DeviceMaster } from '../order-master.ts';
import { OrderParams } from '../order-params.ts';
import { type Amount, blankOrder, type ChargeRate, type OrderRecord, type TaxRate } from '../order-record.ts';

/** A Tuesday. */
export const NOW = '2024-03-05 15:00:00';

export function taxRate(id: string, rate: Amount, more: Partial<TaxRate> = {}): TaxRate {
  return {
    taxunkid: id,
    taxgroupdetailunkid: `d${id}`,
    tax_name: id,
    tax_rate: String(rate),
    tax_type: '0',
    apply_after_discount: '1',
    apply_after_tax: '',
    can_exempt: '1',
    ...more,
  };
}

/** An ordinary percentage, unless `more` says otherwise. */
export function discountOf(value: Amount, more: Partial<ChosenDiscount> = {}): ChosenDiscount {
  return {
    discountunkid: '1',
    discount_name: 'Offer',
    discount_type: '1',
    ispromodiscount: '0',
    value,
    ...more,
  };
}

/** A percentage of the running total, unless `more` says otherwise. */
export function chargeOf(percent: Amount, more: Partial<ChargeRate> = {}): ChargeRate {
  const charge = { extrachargeunkid: '1', chargename: 'Service', extrachargetype: '1', applyon: '1' };
  return { ...charge, extrachargepercent: percent, ...more };
}

export function testMaster(
  groups: Record<string, TaxRate[]> = {},
  more: Partial<DeviceMaster> = {},
): DeviceMaster {
  // One counter serves `hashCode` and `newClientKey`, so the two never draw the same count from
  // one master, while a new master starts over.
  let code = 1_709_650_800_000_000;
  return {
    // The group's own rows are handed out, not copies, so writing to them would change the group
    // for later calls.
    taxGroup: (id) => (groups[id] ? { taxlist: groups[id] } : undefined),
    extraCharge: () => undefined,
    digits: 2,
    roundOff: '',
    userId: '7',
    now: () => NOW,
    hashCode: () => ++code,
    platform: 'electron',
    waiterId: '',
    centralNumbering: '0',
    terminal: { outletunkid: '2', terminalunkid: '3' },
    device: undefined,
    seasons: {},
    floors: [],
    ratePlanOverride: undefined,
    storeCounter: () => undefined,
    // Keeps the last 10 digits: a first count of 1709650800000001 gives "0800000001".
    newClientKey: () => String(++code).slice(-10),
    noteNewOrder: () => undefined,
    ...more,
  };
}

const header = new OrderParams(testMaster()).initOrderParams(2);

export function orderOf(parts: Partial<OrderRecord> = {}): OrderRecord {
  // The header is shared by the whole module, so each order gets a copy of it.
  return { ...blankOrder({ ...header }), ...parts };
}
