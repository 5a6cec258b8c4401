import { DefaultOrderColumns } from '../../core/records/default-order-columns.ts';
import type { MenuConfig } from '../../core/records/menu-records.ts';
import type { FrontData } from '../../core/records/session-records.ts';
import type { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, sameId } from '../../core/records/values.ts';

/** Undefined when the outlet has no menu. */
export function menuOf({ menuconfig }: FrontData): MenuConfig | undefined {
  return Array.isArray(menuconfig) ? undefined : (menuconfig ?? undefined);
}

/** Stores the master data that are small enough for the record store. Nothing of the last outlet stays. */
export function storeMasterData(storage: StorageService, front: FrontData): void {
  const user = storage.read('userSetting');
  const ownRow = front.userlist?.findLast((row) => sameId(row.userno, user?.userunkid));
  if (user && ownRow) storage.add('userSetting', { ...user, waiterunkid: ownRow.waiterunkid ?? '' });

  storage.addAll({
    APP_course: byId(front.course, 'courseunkid'),
    APP_discount: byId(front.discount, 'discountunkid'),
    APP_modifiers: byId(front.modifiers, 'modifiergroupunkid'),
    APP_paymenttype: byId(front.paymenttype, 'paymenttypeunkid'),
    APP_currency: byId(front.currency, 'currencyunkid'),
    APP_reason: byId(front.reason, 'reasonunkid'),
    APP_taxgroupdetail: byId(front.taxgroupdetail, 'taxgroupunkid'),
    APP_user: Object.fromEntries(front.userlist?.map((row) => [row.userno, row.name]) ?? []),
    APP_freezeitem: front.freeze_item,
    APP_waiter: front.waiter,
    APP_terminalMapping: front.terminalMapping,
    APP_productsmodifier: front.productsmodifier,
    APP_printingtemplates: front.printingtemplates,
    APP_pdfprintingtemplates: front.pdfprintingtemplates,
    APP_notificationtype: front.notificationtype,
    APP_floor: front.floor,
    APP_extracharge: front.extracharge,
    APP_cityleger: front.cityleger,
    APP_NoChargeAccounts: front.no_charge_accounts,
    APP_HappyHours: front.happyhours,
    APP_businesssource: front.businesssource,
    APP_category: front.category,
    APP_subcategory: front.subcategory,
    APP_stockitem: front.stockitem,
    base_currency: front.currency?.findLast((row) => isOn(row.isbasecurrency))?.currencyunkid,
    isMenuActive: menuOf(front) !== undefined,
    MenuItemLayout: front.MenuItemLayout,
    notificationList: front.notificationDetails,
    checkContactLessActive: front.checkContactLessActive,
    customColumn: front.customcol ?? DefaultOrderColumns,
    SupportRecorderData: front.logrocket,
  });
}

function byId<K extends string, Row extends Record<K, Id>>(rows: Row[] | undefined, key: K): Record<Id, Row> {
  return Object.fromEntries(rows?.map((row) => [row[key], row]) ?? []);
}
