/*
 * Builds orders and stored records for print tests and sends them through the real template
 * engine. Lines and modifiers are prepared by the real order model, wrapped into an order, and
 * rendered with a template made from the given sections. Text output can then be reduced to one
 * short string for each page. The helpers share one set of default records, and tests change
 * details by overrides, which are applied last.
 */
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import type { ModifierLine, OrderItemLine, TaxRate } from '../../order/engine/order-record.ts';
import { NOW, orderOf, taxRate, testMaster } from '../../order/engine/testing/master.fixture.ts';
import { layoutText, row } from './layouts.ts';
import type { PrintedHeader, PrintedOrder, PrintedRecords, PrintRecords } from './print-records.ts';
import type { PrintTemplate, Row, Section, SectionName } from './template.ts';
import { PrintTemplateEngine } from './template-engine.ts';

/**
 * Has three decimals where the currency setting has two, so an amount formatted by the wrong one
 * looks different.
 */
const currency = (currencyunkid: string, sign: string, exchangerate2: number) => ({
  ...{ currencyunkid, sign, signplacement: 2, digitsafterdecimal: 3 },
  ...{ exchangerate1: 1, exchangerate2, isbasecurrency: 0 },
});
/**
 * Holds no outlets, so unless a test stores some, the header prints texts such as "Outlet Name".
 */
const STORED: Partial<PrintedRecords> = {
  companySetting: { companyname: 'Brindlecove' },
  currencySetting: { sign: '$', placement: '1', decimalpoint: '2' },
  APP_category: { 1: 'Food', 2: 'Drinks' },
  APP_reason: { 9: { reasonunkid: '9', reason_name: 'Spilt', sysreasontypeunkid: 3 } },
  APP_currency: {
    5: currency('5', 'BD', 4),
    6: currency('6', 'Coupons', 0),
  },
};
const TAXES: Record<string, TaxRate[]> = { 10: [taxRate('1', 10, { tax_name: 'VAT' })] };
const model = new OrderItemModel(testMaster(TAXES));

export function recordsOf(
  stored: Partial<PrintedRecords> = {},
  more: Partial<PrintRecords> = {},
): PrintRecords {
  return {
    // A key given by a test replaces the whole default record and isn't merged with it. Passing
    // undefined brings the default back, so it can't stand for a missing record.
    read: (key) => stored[key] ?? STORED[key],
    // Other order types have no caption here, which leads to "?????" in the header.
    caption: (name) => ({ TAKEAWAY: 'Take away', voidedTicket: 'Voided KOT' })[name as string],
    // 'dateTime' gives the same as 'date', and the month is fixed: the 14th of any month reads "14
    // March".
    format: (moment, part) =>
      part === 'time' ? moment.toTimeString().slice(0, 5) : `${moment.getDate()} March`,
    now: () => new Date(NOW),
    hasInternet: () => true,
    receiptPortal: 'https://portal.test',
    // Lets a test read the content of a code: { qr: 'abc' } becomes "data:abc".
    draw: (code) => `data:${Object.values(code).join()}`,
    ...more,
  };
}

/** A new line that goes to the printer "K". Tax group "10" adds a tenth. */
export function lineOf(name: string, quantity = 1, more: Partial<OrderItemLine> = {}): OrderItemLine {
  const { price = 10, taxgroupunkid } = more;
  const product = {
    productunkid: name,
    product_name: name,
    printon_kot: '1',
    printon_receipt: '1',
    kotunkid: 'K',
  };
  // Price, tax group and quantity pass through the model; the overrides are then laid over its
  // result, and nothing is calculated again after that.
  return { ...model.prepareItem({ ...product, price, taxgroupunkid, quantity }), ...more };
}

export function modifierOf(name: string, more: Partial<ModifierLine> = {}): ModifierLine {
  const source = { productunkid: name, product_name: name, modifieritemtranunkid: name, price: 0 };
  return { ...model.prepareModifierItem(source, 1, 1), printon_kot: '1', printon_receipt: '1', ...more };
}

export const SAVED = { addFlag: 1, difference: 0 } as const;

export function printedOrder(
  parts: Partial<Omit<PrintedOrder, 'guestdata'>>,
  header: Partial<PrintedHeader> = {},
): PrintedOrder {
  const order = orderOf(parts);
  // The given header fields come last, so a test can replace even the time and the order number.
  return { ...order, guestdata: { ...order.guestdata, time: NOW, display_order_no: 'A-102', ...header } };
}

export const left = (value: string, more: Partial<Row> = {}): Row => row([[value, 100, 'left']], {}, more);

export interface Print extends Partial<PrintTemplate> {
  isReprint?: boolean;
  records?: PrintRecords;
}

type Sections = Partial<Record<SectionName, Row[] | Section>>;

export function render(
  sections: Sections,
  order: PrintedOrder,
  { isReprint, records = recordsOf(), ...more }: Print = {},
) {
  // The device is the "K" that lineOf sends its lines to. A test for another printer overrides it.
  const template = { type: 'RECEIPT', deviceunkid: 'K', jsondata: layoutText(sections), ...more };
  return new PrintTemplateEngine(records).generatePrint(template, order, isReprint);
}

/** What a wide text printer prints: the rows of each page, joined by " / ". */
export function printedText(sections: Sections, order: PrintedOrder, print: Print = {}): string[] {
  const output = render(sections, order, {
    ...print,
    settings: { printStyle: 'TEXT', maxChar: 120, ...print.settings },
  });
  // The engine returns either the lines of one page or a list of pages; the first element tells
  // which. An empty result gives no pages.
  const pages = (typeof output[0] === 'string' ? [output] : output) as string[][];
  // Rules of any length become "---" and blank lines are dropped, so expectations don't depend on
  // the paper's width.
  return pages.map((lines) =>
    lines
      .map((line) => line.trim().replace(/^-+$/, '---'))
      .filter(Boolean)
      .join(' / '),
  );
}
