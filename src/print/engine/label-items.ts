/*
 * Turns order lines into the labels of one device, in two steps. The first picks the lines and
 * yields an entry for each label; the second turns one entry into the tags that a template fills
 * in. The caller numbers the labels of the whole run and passes number and count beside the entry.
 * Both steps use the same test for whole quantities, so a line split into single labels also
 * prints 1 as its {qty}.
 */
import type { Id } from '../../core/records/values.ts';
import { num, round4, sameId } from '../../order/engine/amounts.ts';
import { isHeld, newsOf } from '../../order/engine/kitchen.ts';
import { divisorOf, isLive } from '../../order/engine/line-facts.ts';
import type { OrderItemLine } from '../../order/engine/order-record.ts';
import { courseName, type PrintRecords } from './print-records.ts';
import { type TagMap, textTags } from './template.ts';
import { printQty2String } from './ticket-items.ts';

/** One label: the `unit`th of `totalQty` new units of a line. */
export interface LabelPrintItem {
  line: OrderItemLine;
  /**
   * Starts at 1. For a quantity that isn't whole it equals totalQty, so the counter then reads
   * like "0.5/0.5".
   */
  unit: number;
  totalQty: number;
}

/**
 * With a divisor of 2, a quantity of 4 gives 2 and is whole, while 3 gives 1.5 and isn't.
 */
const isWhole = (line: OrderItemLine) => Number.isInteger(num(line.quantity) / divisorOf(line));

/** One label for each new unit; a weighed or shared line gets one in all. A held line gets its labels when it is fired. */
export function getItemsForLabelPrint(lines: readonly OrderItemLine[], deviceId: Id = ''): LabelPrintItem[] {
  return lines
    .filter((line) => sameId(line.label_deviceunkid, deviceId) && isLive(line) && !isHeld(line))
    .flatMap((line) => {
      // A line without news counts as 0 units and so yields no label.
      const totalQty = round4((newsOf(line)?.units ?? 0) / divisorOf(line));
      if (totalQty <= 0) return [];
      if (!isWhole(line)) return [{ line, unit: totalQty, totalQty }];
      // The new units need not be whole although the quantity is, so their number is rounded up to
      // a count of labels.
      return Array.from({ length: Math.ceil(totalQty) }, (_, index) => ({ line, unit: index + 1, totalQty }));
    });
}

/** The tags of the `number`th of `count` labels. */
export function getLabelItemTag(
  records: PrintRecords,
  { line, unit, totalQty }: LabelPrintItem,
  number: number,
  count: number,
): TagMap {
  const modifiers = line.modifier.filter(isLive).map((modifier) => ({
    ...modifier,
    prefix: modifier.short_name ? `[ ${modifier.short_name} ] ` : '',
  }));
  // A modifier of quantity 2 with short name "XC" and name "Cheese" reads "2X [ XC ] Cheese"; for
  // quantity 1 the "2X " is left out.
  const listOf = (name: 'product_name' | 'alternate_name') =>
    modifiers
      .map((one) => `${one.quantity > 1 ? `${one.quantity}X ` : ''}${one.prefix}${one[name] ?? ''}`)
      .join(', ');
  return {
    ...textTags({
      srno: number,
      itemname: line.product_name,
      alternatename: line.alternate_name_print,
      preparationremark: line.remark,
      seat_no: line.pax,
      course_name: courseName(records, line.courseunkid),
      item_status: '',
      void_reason: '',
      noOfPrintCounter: `${unit}/${totalQty}`,
      totalOrderItemPrintCount: `${number}/${count}`,
      printNumber: number,
      totalNumberOfPrint: count,
      modifierItemsName: listOf('product_name'),
      modifierItemsAlternateName: listOf('alternate_name'),
    }),
    '{qty}': [isWhole(line) ? 1 : printQty2String(line.quantity, line.devideBy, line.soldbyweight), 'NUM'],
    '{totalQuantity}': [totalQty, 'NUM'],
    '{modifierItemsList}': [
      modifiers.map((one) => ({ itemname: `${one.quantity} ${one.prefix}${one.product_name}` })),
      'ARR',
    ],
  };
}
