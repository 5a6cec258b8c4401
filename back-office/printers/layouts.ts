// The demo's print templates, as a designer would have made them.
import { type CellPlan, layoutText, LINE, row } from '../../src/print/engine/layouts.ts';
import type { CellStyle, Row } from '../../src/print/engine/template.ts';

/**
 * The size is turned into text because the style holds it as a string: size(7) gives fontSize '7',
 * with the weight 'normal' unless the caller names another.
 */
const size = (fontSize: number, fontWeight = 'normal'): CellStyle => ({
  font: 'Arial, sans-serif',
  fontSize: String(fontSize),
  fontWeight,
});
/**
 * Names and styles are paired by position, so both lists must keep the same order. BODY and STRONG
 * share size 7 and differ only in weight, so bold words sit among plain ones without changing the
 * height of the letters.
 */
const [SMALL, BODY, STRONG, LARGE, HUGE] = [
  size(6),
  size(7),
  size(7, 'bold'),
  size(9, 'bold'),
  size(13, 'bold'),
];
/**
 * Used at two levels: as the fourth entry of a cell plan it concerns that cell, and as the extra
 * fields of a row it concerns the whole row.
 */
const IF_ANY = { SuppressBlank: true };
const IF_VOIDED = { displayOnlyForVoidedItems: true };

/**
 * Widths are shares of the line and add up to 100. The wider left side is for captions, the right
 * one for amounts.
 */
const sides = (left: string, right: string, style = BODY, more: Partial<Row> = {}) =>
  row(
    [
      [left, 60, 'left'],
      [right, 40, 'right'],
    ],
    style,
    more,
  );
/**
 * Both cells carry IF_ANY in any case. A caller that wants the row itself marked too has to pass
 * it again as `more`, as the table and guest rows of the bill do.
 */
const halves = (left: string, right: string, style = BODY, more: Partial<Row> = {}) =>
  row(
    [
      [left, 50, 'left', IF_ANY],
      [right, 50, 'right', IF_ANY],
    ],
    style,
    more,
  );
const note = (text: string, style = BODY) => row([[text, 100, 'left']], style, IF_ANY);
/**
 * An empty count still takes up its 14, so remarks, modifiers and void reasons start exactly below
 * the item's name.
 */
const counted = (count: string, name: string, style: CellStyle, more: Partial<Row> = {}) =>
  row(
    [
      [count, 14, 'left'],
      [name, 86, 'left'],
    ],
    style,
    more,
  );
/**
 * The amount comes as a whole cell plan, because a modifier's amount needs IF_ANY and an item's
 * does not. Its width has to be 25 to fill the line: 11 + 64 + 25 = 100.
 */
const billed = (count: string, name: string, amount: CellPlan, style = BODY) =>
  row([[count, 11, 'left'], [name, 64, 'left'], amount], style);

const WHERE = [halves('Table {tablename}', 'Room {roomno}', LARGE, IF_ANY), note('{guestname}', STRONG)];

/**
 * The four tickets differ in their title alone, so a change here reaches the kitchen, bar, captain
 * and checker together. A void has rows of its own, marked with IF_VOIDED, which repeat the item
 * and add the reason.
 */
const ticket = (title: string) =>
  layoutText({
    HEADER: [
      row(title, STRONG),
      row('{orderno}', HUGE),
      halves('{ordertype}', '{order_status}', STRONG),
      ...WHERE,
      halves('{waitername}', '{time}'),
      LINE,
    ],
    GROUPHEADER: [note('{course_name}', STRONG)],
    ITEMDETAIL: [
      counted('{qty}', '{itemname}', LARGE),
      counted('', '! {preparationremark}', { ...STRONG, fontStyle: 'italic' }, IF_ANY),
      counted('{qty}', '{itemname}', LARGE, IF_VOIDED),
      counted('', 'VOID {void_reason}', STRONG, IF_VOIDED),
    ],
    MODIFIERITEMDETAIL: [
      counted('', '+ {itemname} {qty}', size(8)),
      counted('', 'VOID {itemname}', size(8), IF_VOIDED),
    ],
    FOOTER: [LINE, note('Note: {guestremark}', STRONG), sides('{printedby}', '{printed_time}', SMALL)],
  });

/**
 * Receipts and the guest check share this body, and an empty `logo` simply adds no rows at the
 * top. The line above the taxes is a copy of LINE with setAsHeader added, because LINE itself is
 * used in other places that must not get that field.
 */
const bill = (title: string, lastWords: Row[], logo: Row[]) =>
  layoutText({
    HEADER: [
      ...logo,
      row('{outletname}', LARGE),
      row('{outletaddress}', SMALL, IF_ANY),
      row('{regno1}', SMALL, IF_ANY),
      LINE,
      row(title, STRONG),
      row('COPY', STRONG, { duplicatePrintSetting: true, regularPrint: '1' }),
      halves('Order {orderno}', '{ordertype}'),
      halves('{date}', '{time}'),
      halves('Table {tablename}', '{waitername}', BODY, IF_ANY),
      halves('{guestname}', 'Room {roomno}', BODY, IF_ANY),
      halves('{guestaddress}', '{mobileno}', BODY, IF_ANY),
      LINE,
    ],
    ITEMDETAIL: [billed('{qty}', '{itemname}', ['{amountwithouttax}', 25, 'right'])],
    MODIFIERITEMDETAIL: [billed('', '+ {itemname}', ['{amountwithouttax}', 25, 'right', IF_ANY], SMALL)],
    DISCOUNTDETAIL: [sides('{discountname}', '-{discountamount}')],
    TAXDETAIL: [{ ...LINE, setAsHeader: true }, sides('{taxname} {taxrate}', '{taxamount}')],
    DETAILFOOTER: [
      // In one sum: the fee for paying by card is no row of the extra charges.
      sides('Extra charges', '{totalextracharge}', BODY, IF_ANY),
      sides('Tip', '{totaltip}', BODY, IF_ANY),
      sides('Rounding', '{roundoff}', BODY, IF_ANY),
      LINE,
      sides('Total', '{finalbillamount}', size(10, 'bold')),
      sides('Tendered', '{moneytendered}', SMALL, IF_ANY),
      sides('Change', '{changedue}', SMALL, IF_ANY),
    ],
    PAYMENTDETAIL: {
      bifarcationtype: 'paymentbymethod',
      rows: [sides('{paymentmethodname}', '{paymentamount}')],
    },
    FOOTER: [
      LINE,
      row([['{eInvoiceQRCode}', 55, 'center']], BODY, IF_ANY),
      row([['{fiscal_QRCode}', 55, 'center']], BODY, IF_ANY),
      row('{fiscal_RefNo}', SMALL, IF_ANY),
      row([['{swiggy_barcode}', 90, 'center']], BODY, IF_ANY),
      ...lastWords,
      row('{printedby}, {printed_datetime}', SMALL),
    ],
  });

/**
 * Empty cells of 22 on both sides keep the logo in the middle: 22 + 56 + 22 = 100.
 */
const LOGO = [
  row([
    ['', 22, 'left'],
    ['{logo}', 56, 'center'],
    ['', 22, 'left'],
  ]),
];
const THANKS = [row('Thank you, and see you soon', STRONG)];

/**
 * The seed picks a layout by these keys, so renaming one also means changing the seed data that
 * names it. The label has no rows for modifiers and gets them as one list within the item's own
 * rows.
 */
export const LAYOUTS = {
  kitchen: ticket('KITCHEN'),
  bar: ticket('BAR'),
  captain: ticket('CAPTAIN'),
  checker: ticket('PASS'),
  receipt: bill('Receipt {receiptno}', THANKS, LOGO),
  plainReceipt: bill('Receipt {receiptno}', THANKS, []),
  guestCheck: bill('Guest check', [row('This is not a receipt', STRONG)], LOGO),
  label: layoutText({
    HEADER: [halves('{orderno}', '{guestname}', STRONG)],
    ITEMDETAIL: [
      sides('{itemname}', '{totalOrderItemPrintCount}', LARGE),
      note('{modifierItemsList}'),
      note('{preparationremark}'),
    ],
  }),
};
