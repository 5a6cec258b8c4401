import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { isOn } from '../../core/records/values.ts';
import { isLive } from '../engine/line-facts.ts';
import { OrderItemModel } from '../engine/order-item-model.ts';
import { type ItemDiscountLine, type OrderDiscountLine, VoidKind } from '../engine/order-record.ts';
import { storedMaster } from '../stored-master.ts';
import { checkDiscountExist, type TargetLine, isModifier } from './discount.rules.ts';

const common = new Common();
const itemModel = new OrderItemModel(storedMaster);

/** An entry that was never saved leaves its list; a saved one stays, marked, so that the back office learns of it. */
export function voidDiscount<Entry extends ItemDiscountLine | OrderDiscountLine>(
  entries: Entry[],
  entry: Entry,
): void {
  const live =
    entries.includes(entry) && isLive(entry) ? entry : checkDiscountExist(entries, entry.discountunkid);
  if (!live) return;
  if (isOn(live.isNew)) {
    entries.splice(entries.indexOf(live), 1);
    return;
  }
  const stamp = { voiduserunkid: common.getUserID(), voidtime: DateTimeUtil.getWorkingDateTimeString() };
  Object.assign(live, stamp, { void: VoidKind.voidItem, updated: -1 });
}

/** Prices the line anew after its discounts have changed, and marks it as changed. */
export function recalculate({ line, productQty, divisor }: TargetLine): void {
  itemModel.processItemDiscount(line, isModifier(line), productQty, divisor);
  itemModel.updateItemFlag(line);
}

/** Whichever discount had exempted them. */
export function chargeTaxesAgain({ line, productQty, divisor }: TargetLine): void {
  for (const tax of line.tax.filter(({ isexempt }) => isOn(isexempt))) {
    itemModel.exemptItemTax(tax.taxgroupdetailunkid, 0, line, isModifier(line), productQty, divisor);
  }
}
