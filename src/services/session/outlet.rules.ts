import { ownMode } from '../../core/device/peripheral-mode.ts';
import type * as Outlet from '../../core/records/outlet-records.ts';
import { type Flag, isOn } from '../../core/records/values.ts';
import { ReceiptType } from '../../order/engine/order-record.ts';

export const NO_RATE_PLAN_OVERRIDE: Outlet.RatePlanOverride = {
  dineinrateplan: '',
  takeawayrateplan: '',
  roomservicerateplan: '',
  deliveryrateplan: '',
  nochargerateplan: '',
  rememberForSession: false,
  forAllOrderType: false,
};

/** By the switches for seats and for courses. */
const DINE_IN_LAYOUTS: Partial<Record<string, number>> = {
  '1 0': ReceiptType.bySeat,
  '0 0': ReceiptType.plain,
  '0 1': ReceiptType.byCourse,
};

export function enabledOutlets(outlets: Outlet.OutletRow[]): Outlet.OutletRow[] {
  return outlets.filter((outlet) => !isOn(outlet.isdisabled));
}

/** Where each outlet decides on peripheral mode, it has only the terminals made for its mode. */
export function terminalsOfMode(
  terminals: Outlet.TerminalRow[],
  outlet: Outlet.OutletRow | undefined,
  outletWise: Flag | undefined,
): Outlet.TerminalRow[] {
  const mode = ownMode(outlet, outletWise);
  return mode ? terminals.filter((terminal) => String(terminal.isNew) === mode) : terminals;
}

export function buildTerminalConfig(
  outlet: Outlet.OutletRow,
  terminal: Outlet.TerminalRow,
): Outlet.TerminalConfig {
  return {
    terminalunkid: terminal.terminalunkid,
    outletunkid: outlet.outletunkid,
    outlettype: outlet.outlettype,
    menuunkid: outlet.menuunkid,
    outletname: outlet.outlet_name,
    manageordno: outlet.manageordno,
    morvel_ref_id: outlet.morvel_ref_id,
    outletconfig: outlet.outletconfiglist,
    rateplanconfig: outlet.rateplanconfig,
    terminal_name: terminal.terminal_name,
    regno1: terminal.regno1,
    regno2: terminal.regno2,
    regno3: terminal.regno3,
    centralizedorderno: outlet.centralizedorderno,
    cloudserver_terminalunkid: outlet.cloudserver_terminalunkid,
    outlet_peripheral_enable: outlet.outlet_peripheral_enable,
    menuiteminventoryisactive: outlet.menuiteminventoryisactive,
  };
}

export function activeOrderTypes(config: Outlet.OutletConfig | undefined): Outlet.ActiveOrderTypes {
  const active = (block?: Outlet.OrderTypeConfig) => !!block && isOn(block.isactivated ?? 1);
  return {
    dinein: active(config?.dinein),
    takeaway: active(config?.takeaway),
    roomservice: active(config?.roomservice),
    nocharge: active(config?.nocharge),
    delivery: active(config?.delivery),
  };
}

export function receiptTypes(config: Outlet.OutletConfig | undefined): Outlet.ReceiptTypes {
  const switches = `${Number(config?.dinein?.paxlist)} ${Number(config?.dinein?.courselist)}`;
  return {
    DineinReceipt: DINE_IN_LAYOUTS[switches] ?? ReceiptType.bySeatAndCourse,
    TakeawayReceipt: ReceiptType.plain,
    RoomserviceReceipt: ReceiptType.plain,
  };
}
