/*
 * Answers what the signed-in user may do, from the codes in the stored `userSetting` record. The
 * private `lists` reads that record at every question and hands its text to `privilegeLists`,
 * which parses it only when it differs from the last one. Most tests go through `hasPrivilege`,
 * where a system-defined user passes without holding the code. On top of these, two methods gather
 * the rights for an order and for one of its lines into plain objects for the callers.
 */
import { ReceiptType } from '../order/engine/order-record.ts';
import { OrderListPrivilege, Privilege } from './privileges.ts';
import type { PrivilegeLists } from './records/session-records.ts';
import { StorageService } from './records/storage.service.ts';
import { type Flag, isNonZero, isOn, type JsonText, parseJson } from './records/values.ts';

/** What the rights on a line depend on. */
export type GuardedLine = Partial<
  Record<'isopenitem' | 'addFlag' | 'hold' | 'holdcourse' | 'devideBy' | 'discountable', Flag>
>;
/**
 * Derived from the method's result, so a right added there appears here by itself.
 */
export type LineRights = ReturnType<UserRights['itemPrivileges']>;

/**
 * A cache with a single entry, enough as long as successive questions concern the same text.
 */
let lastParsed: { text?: JsonText; lists: PrivilegeLists } | undefined;

/** The three lists in a user's `privilege` text. Shared between callers: not to be changed. */
export function privilegeLists(text: JsonText | undefined): PrivilegeLists {
  // The first test is needed too: an undefined text would otherwise equal that of an empty cache.
  if (!lastParsed || lastParsed.text !== text) {
    const { privileges, report, order } = parseJson<Partial<PrivilegeLists>>(text) ?? {};
    lastParsed = {
      text,
      lists: { privileges: codes(privileges), report: codes(report), order: codes(order) },
    };
  }
  return lastParsed.lists;
}

// Anything but a list grants nothing: as a text, "176" would include "76".
const codes = (list: unknown): string[] => (Array.isArray(list) ? list.map(String) : []);

/** The privilege tests of `Common`. They always answer for the user who is signed in now. */
export class UserRights {
  readonly storage = new StorageService();

  isSystemDefined(): boolean {
    return isOn(this.storage.read('userSetting')?.sysdefined);
  }

  /** The codes that the user really holds, system-defined or not. */
  getPrivileges(): string[] {
    // A copy, because the list itself sits in the shared cache and a caller's change would alter
    // everyone's rights.
    return [...this.lists().privileges];
  }

  hasPrivilege(code: string): boolean {
    return this.isSystemDefined() || this.lists().privileges.includes(code);
  }

  hasPermission(code: string): boolean {
    return this.hasPrivilege(code);
  }

  getReportPrivileges(code: string): boolean {
    return this.isSystemDefined() || this.lists().report.includes(code);
  }

  getOrderPrivileges(code: string): boolean {
    // No exception for system-defined users here: `orderPrivilege` uses these codes to hide
    // settled and voided orders, and an exception would hide them from a user who was never given
    // the code.
    return this.lists().order.includes(code);
  }

  /**
   * A snapshot: the object doesn't follow a later change of user or rights, so it must be asked
   * for anew.
   */
  orderPrivilege() {
    const has = (code: Privilege) => this.hasPrivilege(code);
    return {
      canExtraCharge: has(Privilege.extraCharge),
      canDiscount: has(Privilege.orderDiscount),
      canTableTransfer: has(Privilege.transferTable),
      canSplitOrder: has(Privilege.splitOrder),
      canPrintGuestCheck: has(Privilege.printGuestCheck),
      canReprintKOT: has(Privilege.reprintKot),
      canPrintReciept: has(Privilege.printReceipt),
      canNoCharge: has(Privilege.noCharge),
      canFinishOrder: has(Privilege.finishOrder),
      canSettleOrder: has(Privilege.settleOrder),
      canVoidSettlement: has(Privilege.voidSettlement),
      canChangeOwner: has(Privilege.changeOwner),
      canVoidAuditedOrder: has(Privilege.voidEarlierOrder),
      canRecallRunning: has(Privilege.recallRunningOrder),
      canRecallCompleted: has(Privilege.recallSettledOrder),
      canRecallFrozen: has(Privilege.recallFrozenOrder),
      canMergeOrder: has(Privilege.mergeOrders),
      canVoidRunningOrder: has(Privilege.voidRunningOrder),
      canVoidTodayOrder: has(Privilege.voidSettledOrder),
      CanreprintGuestCheckReceipt: has(Privilege.reprintBill),
      canHideSettleOrder: this.getOrderPrivileges(OrderListPrivilege.hideSettledOrders),
      canHideVoideOrder: this.getOrderPrivileges(OrderListPrivilege.hideVoidedOrders),
    };
  }

  /** `orderType` is the name, such as "DINEIN". */
  itemPrivileges(line: GuardedLine, orderType: string, receiptType: Flag) {
    // All the codes are needed: firing an item, for example, takes both `fireItem` and
    // `sendToKitchen`.
    const has = (...needed: Privilege[]) => needed.every((code) => this.hasPrivilege(code));
    const layout = Number(receiptType);
    // The layout by seat and course satisfies this test and the next one, so such an order can
    // offer changes of both.
    const bySeat = layout === ReceiptType.bySeatAndCourse || layout === ReceiptType.bySeat;
    const byCourse = layout === ReceiptType.bySeatAndCourse || layout === ReceiptType.byCourse;
    // Shared by holding an item and holding its course: a line with `addFlag` or `holdcourse` set
    // can do neither.
    const courseMayWait = !isNonZero(line.addFlag) && !isNonZero(line.holdcourse);
    const dineIn = orderType === 'DINEIN';
    return {
      canChangeName: isOn(line.isopenitem),
      canHold: courseMayWait && !isNonZero(line.hold) && has(Privilege.holdItem),
      canFire: isOn(line.hold) && has(Privilege.fireItem, Privilege.sendToKitchen),
      canHoldCourse: byCourse && courseMayWait && has(Privilege.holdCourse, Privilege.holdItem),
      canFireCourse: byCourse && isOn(line.holdcourse) && has(Privilege.fireItem, Privilege.fireCourse),
      canChangeCourse: dineIn && byCourse && has(Privilege.changeCourse),
      canChangeSeat: dineIn && bySeat && has(Privilege.changeSeat),
      canAddModifier: Number(line.devideBy) === 1 && has(Privilege.addModifier),
      canChangeRemark: has(Privilege.changeRemark),
      canDiscount: isNonZero(line.discountable),
      canVoid: has(Privilege.voidItem),
      canEditQty: has(Privilege.editQuantity),
      canExempt: has(Privilege.exemptTax),
    };
  }

  /** Whether the user answers what guests order on their phones: at tables, or with the right to that, in rooms. */
  allowContactless(right: Privilege = Privilege.dineIn): boolean {
    // A terminal without these settings leaves this undefined instead of throwing.
    const other = this.storage.read('selectedTerminal')?.outletconfig?.other;
    return (
      this.hasPrivilege(right) &&
      isNonZero(other?.activateguestorderingmode) &&
      isNonZero(other?.orderconfirmusingterminal)
    );
  }

  /**
   * Either right will do, but `allowContactless` demands both terminal settings in each case.
   */
  hearsGuests(): boolean {
    return this.allowContactless() || this.allowContactless(Privilege.roomService);
  }

  private lists(): PrivilegeLists {
    return privilegeLists(this.storage.read('userSetting')?.privilege);
  }
}
