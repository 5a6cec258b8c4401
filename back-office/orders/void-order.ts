/*
 * Voids whole orders on request. One function finds the privilege that the user lacks, another
 * refuses unknown or already voided orders and then marks them one by one. The marking goes
 * through changeFolio, which derives state, stock and cash from it.
 */
import { Privilege } from '../../src/core/privileges.ts';
import { VoidKind } from '../../src/order/engine/order-record.ts';
import { stockOf } from '../catalog/look-ups.ts';
import { reasons } from '../catalog/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { hasRight } from '../core/login.ts';
import { refuse, type Call } from '../core/paths.ts';
import { freeLock, ORDER_LOCK } from './locks.ts';
import { userName } from './master.ts';
import { changeFolio } from './store-folio.ts';
import { foliosOf, type Folio, type VoidData } from './tables.ts';

/** The first code that the void needs and the user lacks. The first order's date decides for all. */
export function voidRights(call: Call): string | undefined {
  // Ids without a stored order drop out, so a call that names no known order lacks no right.
  const orders = foliosOf(call.text('foliounkid'));
  const needed = orders.map((folio) => {
    if (orders[0].day !== call.day) return Privilege.voidEarlierOrder;
    return folio.state === 'settled' ? Privilege.voidSettledOrder : Privilege.voidRunningOrder;
  });
  return needed.find((code) => !hasRight(call.user, code));
}

/** The lines stay as they were, so that void tickets and reports can say what was voided. */
export function voidOrder(stored: Folio, voided: VoidData): Folio {
  freeLock(ORDER_LOCK, stored.foliounkid);
  // The change is made on a clone; stored keeps the earlier state, against which stock and cash
  // are worked out.
  return changeFolio(stored, (folio) => {
    folio.voided = voided;
    const isvoid = voided.kind === 'wastage' ? VoidKind.wastageOrder : VoidKind.voidOrder;
    Object.assign(folio.guestdata, { isvoid, reasonunkid: voided.reasonunkid });
  });
}

export function voidOrders(call: Call): object {
  const orders = foliosOf(call.text('foliounkid'));
  if (!orders.length) refuse('The back office does not know this order.');
  // Checked before the first void, so that one voided order among several leaves the others as
  // they are.
  const gone = orders.find((folio) => folio.voided);
  if (gone) refuse(`Order ${gone.guestdata.display_order_no} has already been voided.`);

  // The user may be somebody who approved the void, but teller is who is signed in, and refunds
  // leave that person's drawer.
  const voided: VoidData = {
    kind: Number(call.text('voidType')) === VoidKind.wastageOrder ? 'wastage' : 'voided',
    user: call.text('voidedby') || call.user.userunkid,
    teller: call.user.userunkid,
    time: dateTimeText(),
    reasonunkid: call.text('reasonunkid'),
  };
  for (const folio of orders) voidOrder(folio, voided);
  // Read after the loop, so the stock already includes what the voids gave back.
  return {
    stockitem: stockOf(orders[0].outlet),
    notification_data: orders.map(({ foliounkid, guestdata }) => ({
      foliounkid,
      username: userName(voided.user),
      orderno: guestdata.display_order_no,
      reason: reasons.get(voided.reasonunkid)?.reason_name ?? '',
      orderdate: guestdata.time,
    })),
    contactless: orders.flatMap(({ guestdata: { contactless } }) =>
      contactless?.device_UUID ? [contactless] : [],
    ),
  };
}
