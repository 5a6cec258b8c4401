/*
 * Gathers what the header needs from the stored session into one plain object. `readHeaderSetup`
 * reads settings, privileges and texts at the time of the call and nothing updates the result
 * afterwards, so a caller needs a new one after a login. On the way, the summary filters are cut
 * down to the active order types.
 */
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import type { OrderTypeKey } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';

/**
 * Apart from All, each name in lower case is looked up in the stored order types: DineIn becomes
 * `dinein`. A name that breaks this pattern would lose its filter.
 */
export type SummaryFilter = 'All' | 'DineIn' | 'TakeAway' | 'RoomService' | 'Delivery' | 'NoCharge';

/** The `op` of a user's multimode setting. */
const LANDS_ON_SUMMARY = 0;
const LANDS_ON_DELIVERIES = 4;

/**
 * Created directly, not injected, so `readHeaderSetup` also works outside an injection context,
 * such as in the header's callback for a login.
 */
const storage = new StorageService();
const common = new Common();

/** What the header shows of the session, worked out once so that its template only reads fields. */
export function readHeaderSetup() {
  const { op, st } = common.getMultiMode();
  const privileges = common.getPrivileges();
  // With nothing stored the object is empty, and of the filters only All remains.
  const orderTypeStatus: Partial<Record<OrderTypeKey, boolean>> = storage.read('activeOrderType') ?? {};
  // The outlet and log-off flags hang on `st` and `op` together. With `st` on, an `op` of 0 sets
  // both, 4 sets only `autoLogOff`, and another value sets neither. With `st` off, the outlet may
  // be changed and `autoLogOff` is false, whatever `op` holds.
  return {
    username: storage.read('snslogin') === true ? 'Help Desk User' : (common.getUserSetting().name ?? ''),
    outletName: common.getFromTerminalConfig('outletname') ?? '',
    hasHub: !!common.getFromTerminalConfig('morvel_ref_id'),
    showOem: !sameId(common.getCompanysetting().nonoem, 0),
    showChangeOutlet: !isOn(st) || sameId(op, LANDS_ON_SUMMARY),
    autoLogOff: isOn(st) && (sameId(op, LANDS_ON_SUMMARY) || sameId(op, LANDS_ON_DELIVERIES)),
    mayTakeOrders: common.hasPrivilege(Privilege.newOrder),
    dineInPrivilege: privileges.includes(Privilege.dineIn),
    takeAwayPrivilege: privileges.includes(Privilege.takeAway),
    canAssignWaiter:
      common.hasPermission(Privilege.assignWaiter) || common.hasPermission(Privilege.unassignWaiter),
    orderTypeStatus,
    floors: storage.read('APP_floor') ?? [],
    orderSummaryActions: summaryFilters().filter(
      ({ action }) => action === 'All' || orderTypeStatus[action.toLowerCase() as OrderTypeKey],
    ),
    labels: labels(),
  };
}

/**
 * `||` rather than `??` lets an empty text give way to the English title too. Filtering keeps the
 * order of this list.
 */
function summaryFilters(): { action: SummaryFilter; icon: string; title: string }[] {
  return [
    { action: 'All', icon: 'albums-outline', title: text('front_common.lbl_allorders') },
    { action: 'DineIn', icon: 'restaurant-outline', title: text('common.lbl_dineinordres') },
    { action: 'TakeAway', icon: 'bag-handle-outline', title: text('common.lbl_takeawayorders') },
    {
      action: 'RoomService',
      icon: 'bed-outline',
      title: text('common.lbl_roomserviceorders') || 'Room Service Orders',
    },
    {
      action: 'Delivery',
      icon: 'bicycle-outline',
      title: text('common.lbl_deliveryorders') || 'Delivery Orders',
    },
    {
      action: 'NoCharge',
      icon: 'gift-outline',
      title: text('common.lbl_nochargeorders') || 'No Charge Orders',
    },
  ];
}

function labels() {
  return {
    menu: text('tooltip.lbl_menu'),
    back: text('front_common.lbl_back'),
    openOrders: text('tooltip.lbl_open_orders'),
    unsaved: text('tooltip.lbl_unsaved'),
    newOrder: text('tooltip.lbl_new_order'),
    tables: text('tooltip.lbl_tables'),
    assignWaiters: text('tooltip.lbl_assign_waiters'),
    runningDineIn: text('tooltip.lbl_running_dinein'),
    runningTakeAway: text('tooltip.lbl_running_takeaway'),
    menuPreview: text('tooltip.lbl_menu_layout'),
    export: text('front_common.lbl_items_export'),
    add: text('tooltip.add'),
    callOrder: text('tooltip.lbl_call_order'),
    deliveryStatus: text('front_common.lbl_deliverystatus'),
    releaseNotes: text('tooltip.lbl_latest_update'),
    unread: text('tooltip.lbl_unread'),
    status: text('front_common.lbl_status'),
    online: text('front_common.lbl_state_online'),
    offline: text('front_common.lbl_state_offline'),
    ownNumbers: text('front_common.lbl_state_own_numbers'),
    waiting: text('front_common.lbl_order_wating_to_sync'),
  };
}
