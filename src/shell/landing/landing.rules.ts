import { OrderTypeCode } from '../../core/enumerations.ts';
import { Privilege } from '../../core/privileges.ts';
import type { ActiveOrderTypes, MultiMode, OrderTypeKey } from '../../core/records/session-records.ts';
import { isOn } from '../../core/records/values.ts';
import type { PageName } from '../pages.ts';

export type Landing =
  | { kind: 'page'; page: PageName }
  | { kind: 'newOrder'; orderType: number }
  /** The user may not open the page called `title`, but may work elsewhere. */
  | { kind: 'denied'; title: string }
  /** The user has no place here and is logged out. */
  | { kind: 'refused' | 'inventoryRefused' };

export interface LandingFacts {
  /** The module that the web back office handed the user over to. */
  redirect?: string;
  outletType?: string;
  multimode?: Partial<MultiMode>;
  /** The codes really held: being system-defined counts for nothing here. */
  privileges: readonly string[];
  activeTypes?: Partial<ActiveOrderTypes>;
}

interface Destination {
  title: string;
  privilege: Privilege;
  page: PageName;
  needs?: OrderTypeKey;
  orderType?: number;
}

const ORDER_SUMMARY: Destination = {
  title: 'Order Summary',
  privilege: Privilege.orderSummary,
  page: 'OrderSummaryPage',
};
const REPORTS: Destination = { title: 'Reports', privilege: Privilege.reports, page: 'ReportPage' };

/** By the `op` of the user's multimode setting. */
const DESTINATIONS: Partial<Record<number, Destination>> = {
  0: ORDER_SUMMARY,
  1: { title: 'Dine-In', privilege: Privilege.dineIn, page: 'DineInPage', needs: 'dinein' },
  2: {
    title: 'Take Away',
    privilege: Privilege.takeAway,
    page: 'OrderscreenPage',
    needs: 'takeaway',
    orderType: OrderTypeCode.TakeAway,
  },
  3: {
    title: 'Room Service',
    privilege: Privilege.roomService,
    page: 'RoomServicePage',
    needs: 'roomservice',
  },
  4: {
    title: 'Delivery',
    privilege: Privilege.deliveryManager,
    page: 'DeliveryManagerPage',
    needs: 'delivery',
  },
  5: {
    title: 'No charge',
    privilege: Privilege.noCharge,
    page: 'OrderscreenPage',
    needs: 'nocharge',
    orderType: OrderTypeCode.NoCharge,
  },
};

/** The first that the user may open is the landing. */
const INVENTORY_PAGES: [Privilege, PageName][] = [
  [Privilege.purchaseOrder, 'PurchaseOrderPage'],
  [Privilege.physicalStock, 'PhysicalStockPage'],
  [Privilege.goodsReceipt, 'GoodReceiptNotePage'],
  [Privilege.stockAdjustment, 'StockAdjustmentPage'],
  [Privilege.manufacturing, 'ManufacturingPage'],
  [Privilege.stockTransfer, 'StockTransferPage'],
  [Privilege.indent, 'IndentPage'],
  [Privilege.marketList, 'MarketListPage'],
  [Privilege.goodsReturn, 'GoodsReturnPage'],
];

export function chooseLanding(facts: LandingFacts): Landing {
  if (facts.redirect === 'REPORT') return mayOpen(REPORTS, facts) ? reach(REPORTS) : { kind: 'refused' };
  if (facts.redirect === 'INVENTORY' || facts.outletType === 'STORE') return inventoryLanding(facts);

  const chosen = DESTINATIONS[parseInt(String(facts.multimode?.op))];
  if (isOn(facts.multimode?.st)) {
    return chosen && mayOpen(chosen, facts) ? reach(chosen) : { kind: 'refused' };
  }
  const destination = chosen ?? ORDER_SUMMARY;
  return mayOpen(destination, facts) ? reach(destination) : { kind: 'denied', title: destination.title };
}

/** Signed in onto an order, and out after it, such a user never gets to the side menu. */
export const isHeldToOrders = ({ op, st }: Partial<MultiMode>): boolean =>
  isOn(st) && !!DESTINATIONS[Number(op)]?.orderType;

function inventoryLanding({ privileges }: LandingFacts): Landing {
  if (!privileges.includes(Privilege.inventory)) return { kind: 'inventoryRefused' };
  const page = INVENTORY_PAGES.find(([code]) => privileges.includes(code))?.[1];
  return page ? { kind: 'page', page } : { kind: 'denied', title: 'Inventory' };
}

function mayOpen({ privilege, needs }: Destination, facts: LandingFacts): boolean {
  return facts.privileges.includes(privilege) && (!needs || facts.activeTypes?.[needs] === true);
}

function reach({ page, orderType }: Destination): Landing {
  return orderType ? { kind: 'newOrder', orderType } : { kind: 'page', page };
}
