/*
 * Builds the header of a new order and gives out order numbers from the device's counter.
 * `initOrderParams` leaves the number empty; `getTimingAndNumberForNewOrder` supplies it at the
 * first save, together with a fresh key, change code and time. The counter lives with the master,
 * which is told the next value through `storeCounter`, so each number made here is used up at
 * once.
 */
import { isOn, num } from './amounts.ts';
import type { DeviceMaster } from './order-master.ts';
import type { Flag, OrderHeader, OrderTypeName } from './order-record.ts';
import { orderTypeName } from './order-types.ts';
import { RatePlanResolver } from './rate-plan-resolver.ts';

/**
 * `initOrderParams` fills these fields too; the values drawn at the first save are meant to
 * replace them.
 */
export type FirstSaveFields = Pick<
  OrderHeader,
  'guestunkid' | 'hash_code' | 'display_order_no' | 'time' | 'orderSource' | 'manageordno'
>;

const DELIVERY_MINUTES = 30;

/** Opens and numbers orders on this device. */
export class OrderParams {
  private readonly master: DeviceMaster;

  constructor(master: DeviceMaster) {
    this.master = master;
  }

  getOrderType(orderType: Flag): OrderTypeName | undefined {
    return orderTypeName(orderType);
  }

  initOrderParams(orderType: Flag): OrderHeader {
    const ordertype = orderTypeName(orderType);
    // Thrown before `noteNewOrder`, so an unknown type never reaches the usage statistics.
    if (!ordertype) throw new RangeError(`There is no order type ${orderType}.`);
    const { master } = this;
    const { terminal } = master;
    const delivery = ordertype === 'DELIVERY';
    master.noteNewOrder(ordertype);
    return {
      guestunkid: master.newClientKey(),
      fname: '',
      email: '',
      phone: '',
      remarks: '',
      notificationtypeunkid: null,
      notification_icon: '',
      servername: '',
      servercode: '',
      tableunkid: null,
      waiterunkid: delivery ? '' : master.waiterId,
      table_name: '',
      manageordno: master.centralNumbering,
      address: '',
      zipcode: '',
      city: '',
      gstin_number: '',
      mobile: '',
      businesssourceunkid: '',
      ref_no: '',
      ordertype,
      time: master.now(),
      updated: 0,
      isvoid: 0,
      issplited: false,
      lock: false,
      outletunkid: terminal?.outletunkid ?? '',
      userunkid: master.userId,
      terminalunkid: terminal?.terminalunkid ?? '',
      type: num(orderType),
      seasonmasterunkid: new RatePlanResolver(master).getSessionID() || null,
      contractunkid: '',
      display_order_no: '',
      pax: 1,
      updated_at: '',
      roominfo: '',
      linkpaymentmasterid: '',
      masterfolio: '',
      linkmasterunkid: '',
      isNewOrder: 1,
      room_no: '',
      nochargeaccount: '',
      regno1: terminal?.regno1 ?? '',
      regno2: terminal?.regno2 ?? '',
      regno3: terminal?.regno3 ?? '',
      receipt_print_counter: 0,
      guestcheck_print_counter: 0,
      expected_delivery_time: delivery ? DELIVERY_MINUTES : 0,
      orderSource: master.platform,
      hash_code: master.hashCode(),
      modified_datetime: '',
      generateReceiptNo: 0,
      sync_attempt: 0,
    };
  }

  /** Takes the next number from the device's counter; empty where the back office numbers the order. */
  getNextKotNumber(): string {
    const { platform, centralNumbering } = this.master;
    // An empty result leaves the counter where it was.
    return platform === 'web' || isOn(centralNumbering) ? '' : this.ownNumber();
  }

  /** For an order that the back office could not be asked to number. */
  ownNumber(): string {
    // Checks neither the platform nor central numbering, so a direct call takes a number even
    // where `getNextKotNumber` would return none.
    const { master } = this;
    const { device } = master;
    // The counter may be text: "17" becomes 17. A missing one becomes NaN and ends in an empty
    // number.
    const counter = Math.trunc(Number(device?.next_counter ?? NaN));
    // A device that was never registered has no counter.
    if (!device || Number.isNaN(counter)) return '';

    // The outlet prefix needs both the switch and a text; otherwise its dash is left out too.
    const outlet =
      isOn(device.useoutletprefix) && device.app_order_prefix ? `${device.app_order_prefix}-` : '';
    // Stores the number after the one being given: with a counter of 5, 6 is stored and the order
    // gets 5.
    master.storeCounter(counter + 1);
    // With outlet prefix "A", device prefix "{YYYY}/{MM}" and counter 5, January 2024 gives
    // "A-2024/1-5".
    return `${outlet}${fillDateTokens(device.device_prefix ?? '', master.now())}-${counter}`;
  }

  /** What a new order gets at its first save; moves the counter. */
  getTimingAndNumberForNewOrder(): FirstSaveFields {
    // Call it once for each order, as a second call would draw another key and another number.
    return {
      guestunkid: this.master.newClientKey(),
      hash_code: this.master.hashCode(),
      display_order_no: this.getNextKotNumber(),
      time: this.master.now(),
      orderSource: this.master.platform,
      manageordno: this.master.centralNumbering,
    };
  }
}

function fillDateTokens(pattern: string, now: string): string {
  // The tokens come from the working date, not the device's clock. The day part is ignored.
  const [year, month] = now.split('-');
  // Each token is filled in once, at its first occurrence. {MMM} is the short month name in the
  // device's language, and {MM} has no leading zero.
  return pattern
    .replace('{YYYY}', year)
    .replace('{YY}', year.slice(-2))
    .replace('{MMM}', () => new Date(+year, +month - 1, 15).toLocaleString(undefined, { month: 'short' }))
    .replace('{MM}', String(+month));
}
