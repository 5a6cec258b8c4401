/*
 * Draws a bill from a loosely typed order record: the order's fields become the title and heading,
 * its items the lines, and its taxes or overall amounts the totals. printData prepares that
 * content and drawSheet draws it.
 */
import { asFields, asList, asText, parsed } from '../core/values.ts';
import { drawSheet, printData } from './sheet.ts';

/**
 * Names are compared whole and with case, so the spelling here is part of the match.
 */
const TEMPLATES = ['custom_reciept', 'custom_reciept_1'];

export const isBillTemplate = (name: unknown): boolean => TEMPLATES.includes(asText(name));

/** The page for the record that a terminal makes of an order. */
export function drawCustomBill(record: unknown): string {
  const { order_detail, item_detail, tax_detail } = asFields(parsed(record));
  const of = (field: string) => asText(asFields(order_detail)[field]);
  const listed = asList(tax_detail).map(asFields);
  // If there are tax rows, they alone make up the totals, keyed by tax name, and of two rows with
  // one name the last stays. The order's own amounts are used only when there are none.
  const { data, mrt } = printData({
    title: of('outlet'),
    heading: { Receipt: of('display_order_no'), Date: `${of('date')} ${of('time')}`, Guest: of('guestname') },
    lines: asList(item_detail)
      .map(asFields)
      .map((row) => ({
        Item: asText(row['itemname']),
        Quantity: asText(row['quantity_print']),
        Amount: Number(row['amountwithouttax']).toFixed(2),
      })),
    totals: listed.length
      ? Object.fromEntries(listed.map((row) => [asText(row['tax_name']), asText(row['tax_values'])]))
      : {
          Tax: of('totaltax'),
          Discount: of('discountAmount'),
          Total: of('billTotal'),
          Paid: of('totalpaid'),
        },
  }) as { data: object; mrt: object };
  return drawSheet(data, mrt);
}
