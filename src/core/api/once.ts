import type { RequestBody } from './request-body.ts';

/**
 * What must not be done twice goes out once. After a lost answer, whoever sent it asks what has become of it
 * (`SureSending`), or says that nobody knows. The other requests are repeated until one is answered.
 * Inner paths; for services that have operations, the service, or the service and the operation.
 */
const ONCE = new Set([
  'order/save',
  'order/saveall',
  'order/save_splite_merge_transfer',
  'order/void',
  'order/voidonlinepgorder',
  'contactless/getpgTranid',
  'contactless/updatestatus',
  'contactless/sendfcmnotification',
  'morvel/exec_2 status_update',
  'morvel/exec_2 additional_driver',
  'loyalty_service redeem_coupon',
  'loyalty_service redeem_points',
  'pms/pms_request',
  'pms/commonposing',
  'cashiering/addpayment',
  'cashiering/voidAll',
  'shiftmanagement/startShift',
  'shiftmanagement/startMultipleShift',
  'shiftmanagement/insertshiftdetail',
  'shiftmanagement/voidShiftTransaction',
  'shiftmanagement/endShift',
  'dayclose/updateSystemDate',
  'dayclose/updateRollbackDayclose',
  'inv_purchaseorder/savepo',
  'inv_purchaseorder/save_ml_po',
  'inv_purchaseorder/completePO',
  'inv_purchaseorder/voidPO',
  'folio/save',
  'folio/void',
  'inv_indent/saveIndent',
  'inv_indent/void_indent',
  'inv_voucher/saveps',
  'inv_voucher/void_voucher',
  'inv_marketlist/saveMarketlist',
  'inv_marketlist/void_voucher',
  'itemlookup/itemstockupdate',
  'customerlookup/add',
  'reason/add',
  'terminalapp/add',
  'report/save',
  'authentication/resetpassword',
  'user/passwordChange',
  'user/expiredpasswordChange',
  'servicecontroller/sendNotification',
  'servicecontroller/sendmail',
  'servicecontroller/sendtermscopy',
  'servicecontroller/sendportaldata',
  'servicecontroller/docancelirn',
]);

export function goesOutOnce(path: string, { url, operation }: RequestBody): boolean {
  const inner = typeof url === 'string' ? url.replace(/^\/|\?.*/g, '') : '';
  return [path, inner, `${path} ${inner || String(operation)}`].some((name) => ONCE.has(name));
}
