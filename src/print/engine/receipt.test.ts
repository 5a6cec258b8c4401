/*
 * Builds small orders with the fixture's helpers, prints them through layouts of one or a few
 * sections and compares the text, so a case covers the path from order lines to printed rows. A
 * few tests call the format helper, the fiscal parser or the custom bill directly. Expected
 * amounts follow from the fixture's defaults: an item costs 10.00 unless a price is given, and tax
 * group 10 adds 10 percent. The last test uses random orders and takes its expected totals from
 * the order's own calculator.
 */
import { num, roundTo, toDecimals } from '../../order/engine/amounts.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type {
  ExtraChargeLine,
  ItemDiscountLine,
  OrderDiscountLine,
  PaymentLine,
} from '../../order/engine/order-record.ts';
import { OrderTotalsCalculator } from '../../order/engine/order-totals.ts';
import {
  buildOrder,
  Random,
  randomPlan,
  randomShop,
  seedOf,
  UNTIMED,
} from '../../order/engine/testing/random-order.fixture.ts';
import { customBillOf } from './custom-bill.ts';
import { fiscalDataOf, toTlv } from './e-invoice.ts';
import { PrintFormatHelper } from './format-helper.ts';
import { DEFAULT_RECEIPT, LINE, row } from './layouts.ts';
import type { PrintedHeader } from './print-records.ts';
import {
  left,
  lineOf,
  modifierOf,
  printedOrder,
  printedText,
  recordsOf,
  render,
} from './printing.fixture.ts';
import type { Cell, Row } from './template.ts';

/**
 * The type doubles as the payment method, so grouping by either field gives the same name.
 */
const paid = (type: string, amount: number, more: Partial<PaymentLine> = {}) =>
  ({ type, paymentmethod: type, amount, void: 0, extracharge: [], ...more }) as PaymentLine;
const surcharge = (total: number, more = {}) => ({ total, void: 0, ...more }) as ExtraChargeLine;
/**
 * The name follows from the id, so two discounts with one id look like the same offer and are
 * merged in the discount list.
 */
const discount = (discountamount: number, discountunkid = '1') =>
  ({
    discountunkid,
    discount_name: `Offer ${discountunkid}`,
    discounttype: 1,
    discountvalue: 10,
    discountamount,
    void: 0,
  }) as ItemDiscountLine;
/**
 * Group 10 is taxed at 10 percent: a price of 1234.5 carries 123.45 of tax.
 */
const taxed = (price: number, more = {}) => lineOf('Pie', 1, { price, taxgroupunkid: '10', ...more });

it('prints the built-in receipt to the character', () => {
  // The short name is printed in brackets before the full one. The modifier isn't charged, so its
  // row shows 0.00.
  const chilli = modifierOf('Chilli', { short_name: 'HOT' });
  const order = printedOrder(
    {
      orderdata: [taxed(1234.5, { modifier: [chilli] }), lineOf('Tea', 3, { devideBy: 2 })],
      paymentdata: [paid('cash', 30)],
    },
    { receiptno: '7', fname: 'Ann' },
  );
  const rule = '-'.repeat(42);
  expect(render({}, order, { ...DEFAULT_RECEIPT, settings: { printStyle: 'TEXT', maxChar: 42 } })).toEqual([
    '                Brindlecove               ',
    'Receipt # : 7               Date : 5 March',
    'Table # : N/A                 Time : 15:00',
    'Guest : Ann                   Waiter : N/A',
    rule,
    'Item                       Qty      Amount',
    rule,
    'Pie                          1    1,357.95',
    '- [ HOT ]Chilli                       0.00',
    'Tea                        3/2       15.00',
    rule,
    '                    Bill Amount : 1,249.50',
    '                        Total Tax : 123.45',
    '                     Total Discount : 0.00',
    '                        Total : $ 1,372.95',
    '                            Paid : $ 30.00',
    '                          Due : $ 1,342.95',
    rule,
    '                 Thank you                ',
    'Prepared By :                             ',
    'Prepared By :                             ',
    '',
  ]);
});

// Centring puts the odd space on the left, and cutting takes the odd character from the right:
// three too many in "abcdefg" lose "a" and "fg". With a width of 4.5, long text is cut to 4
// characters but short text is padded to 5. The alignment may be in capitals.
it.each<[string, number, string, string]>([
  ['abc', 10, 'center', '    abc   '],
  ['abcdefg', 4, 'CENTER', 'bcde'],
  ['abcdefg', 4.5, 'right', 'abcd'],
  ['ab', 4.5, 'left', 'ab   '],
  ['abcdefg', 4, '', 'abcdefg'],
  ['abc', 0, 'left', ''],
])('fits "%s" to %d, %s', (text, width, align, fitted) => {
  expect(new PrintFormatHelper(recordsOf()).paddingString(text, width, align)).toBe(fitted);
});

// The same font size of 6 comes out as 18px, 6px or 10.5px, depending on the connection, the paper
// and the company setting, so a change to one scale shows up here without touching the other rows.
it.each([
  ['BLUETOOTH', '3', '', 'padding-top: -1;padding-bottom: -1;font-family:Tahoma;font-size:18px;'],
  ['NETWORKPRINTING', '', '', 'padding-top: -2;padding-bottom: -2;font-family:Tahoma;font-size:6px;'],
  ['ZQPV2', '3', 'FX', 'padding-top: -2;padding-bottom: -2;font-family:Tahoma;font-size:10.5px;'],
])('styles a cell for %s', (connection, inch, zqpPrintThrough, style) => {
  const helper = new PrintFormatHelper(recordsOf({ companySetting: { zqpPrintThrough } }));
  expect(helper.get_td_style({ font: 'Tahoma', fontSize: '6' }, '2', connection, inch)).toBe(style);
});

// The order is 1,234.50 plus 123.45 tax, with 30.00 paid. A decimal comma leaves the thousands
// comma alone, hence "1,234,50". A tag with nothing to fill it, like {tax1}, stays as written. The
// tax is charged at 10 percent, so asking for the rate 5 gives 0.00. SuppressBlank drops a whole
// cell whose amount is zero, its words included. The formula gives 0 - 30 + 123.45 = 93.45.
it.each<[string, Partial<Cell>, string, string?]>([
  ['{billamount} {billamount} {tax1}', {}, '1,234.50 1,234.50 {tax1}'],
  ['{billamount} {taxvaluebyname}', { taxid: '1' }, '1,234,50 123,45', ','],
  ['{totalpaid}, {moneytendered}, {changedue}', {}, '$ 30,00, $ 2,000,50, $ 1,970,50', ','],
  ['{taxvaluebyrate}', { taxid: '1', taxrate: 5 }, '0.00'],
  ['{totalpaid}', { exchangecurrency: '5' }, '7.500 BD'],
  ['In coupons {totalpaid}', { exchangecurrency: '6', SuppressBlank: true }, ''],
  ['{totalpaid}', { hidesign: true, exchangeamtwithlang: 'Arabic' }, '٣٠.٠٠'],
  ['{formula}', { formula: '{totaltip} - {totalpaid} * {due} + {tax2}' }, '93.45'],
  ['Tip {totaltip}{basecurrencysign}', { SuppressBlank: true }, ''],
  ['Tip {totaltip}', {}, 'Tip 0.00'],
])('fills %s with %o', (value, cell, printed, decimalSymbol = '.') => {
  // The parts between the bars are read by place: the second is the money tendered and the third
  // the change.
  const cash = { paymentremarks: '0|$ 2000.50|$ 1970.50' };
  const order = printedOrder({ orderdata: [taxed(1234.5)], paymentdata: [paid('Bank', 30, cash)] });
  // The list "3,1" finds the order's tax, whose id is 1, so {tax2} has a value. "11" matches no
  // tax of the order.
  const records = recordsOf({
    companySetting: { decimalSymbol },
    taxSetting: { taxReport1: '11', taxReport2: '3,1' },
  });
  expect(printedText({ DETAILFOOTER: [row([[value, 100, 'left', cell]])] }, order, { records })).toEqual([
    printed,
  ]);
});

/**
 * Read by place: the second part prints as the room number, and the third as the guest when the
 * order's own name is only spaces.
 */
const ROOM = 'MF1|204|GUEST A|a|d|DLX|BAR|R77';
// A guest name is inserted as plain data: a tag or "$&" inside it is printed and not expanded, and
// line breaks become spaces. The one-time code is the last four digits of the mobile number. The
// COPY row is missing at the first print and appears at the second. A voided order gets one more
// row after the template's own.
it.each<[string, Partial<PrintedHeader>, string, Partial<Row>?]>([
  ['{outletname}, {ordertype}, {order_status}, {orderno}', {}, 'Outlet Name, Take away, New Order, A-102*'],
  ['{guestname}, {roomno}', { fname: '   ', roominfo: ROOM }, 'GUEST A, 204'],
  ['{guestname}, {roomno}', { fname: '', roominfo: ROOM }, ', 204'],
  [
    '{guestname}',
    { fname: 'GUEST', mobile: '76543210', morvel_ref_id: '1', business_name: 'Zomato' },
    'GUESTOTP: 3210',
  ],
  ['{online_order_id}', { online_platform_ref_id: '12345678' }, '12345678'],
  ['{guestname}', { fname: '{orderno} $& |NEW_LINE|\n!' }, '{orderno} $&   !'],
  ['Note {guestremark} {tablename}', {}, '', { SuppressBlank: true }],
  ['COPY', { receipt_print_counter: 1 }, '', { duplicatePrintSetting: true }],
  ['COPY', { receipt_print_counter: 2 }, 'COPY', { duplicatePrintSetting: true, regularPrint: '1' }],
  ['{voidReason}', { voidBy: '7', reasonunkid: '9' }, 'Spilt / Voided Receipt'],
])('heads a receipt with %s for %o', (value, header, printed, more = {}) => {
  const records = recordsOf({}, { hasInternet: () => false });
  expect(printedText({ HEADER: [left(value, more)] }, printedOrder({}, header), { records }).join()).toBe(
    printed,
  );
});

// Five Pies at 10.00 owe all 50 when both payments are void. External postings and the city ledger
// settle an order without counting as paid. Standing surcharges of 1 and 2 raise the total to 3,
// and the voided 4 doesn't count. Tendered money and change come from the last payment alone, so
// the order of the payments matters.
it.each<[string, Parameters<typeof printedOrder>[0], string]>([
  [
    'a refused card',
    {
      orderdata: [lineOf('Pie', 5)],
      paymentdata: [paid('Bank', 20, { void: 6 }), paid('Cash', 5, { void: 3 })],
    },
    '50 0 0 50 0 0',
  ],
  [
    'an outside hotel and the ledger',
    { orderdata: [lineOf('Pie', 10)], paymentdata: [paid('ExternalPosting', 20), paid('CITYLEDGER', 30)] },
    '100 0 50 50 0 0',
  ],
  [
    'surcharges',
    {
      paymentdata: [
        paid('Bank', 3, { extracharge: [surcharge(1), surcharge(2), surcharge(4, { void: 1 })] }),
      ],
    },
    '3 3 3 0 0 0',
  ],
  [
    'a held line',
    { orderdata: [taxed(100), taxed(50, { hold: 1, discount: [discount(5)] })] },
    '110 0 0 110 0 0',
  ],
  [
    'a held line on a part-paid order',
    { orderdata: [taxed(100), taxed(50, { hold: 1 })], paymentdata: [paid('Cash', 55)] },
    '165 55 55 110 0 0',
  ],
  [
    'a void modifier',
    {
      orderdata: [lineOf('Pie', 1, { modifier: [modifierOf('Egg', { void: 1, discount: [discount(1)] })] })],
    },
    '10 0 0 10 0 0',
  ],
  [
    'change given last',
    {
      paymentdata: [
        paid('x', 0, { paymentremarks: 'nocharge' }),
        paid('x', 0, { paymentremarks: '0|$ 50.00|$ 8.00' }),
      ],
    },
    '0 0 0 0 50 8',
  ],
  [
    'change given first',
    {
      paymentdata: [
        paid('x', 0, { paymentremarks: '0|$ 50.00|$ 8.00' }),
        paid('x', 0, { paymentremarks: 'nocharge' }),
      ],
    },
    '0 0 0 0 0 0',
  ],
])('sums a bill with %s: total, paid, settled, due, tendered, change', (_, parts, printed) => {
  const totals = left('{finalbillamount} {totalpaid} {totalsettle} {due} {moneytendered} {changedue}');
  // Signs and even cents are stripped to keep the table short. An amount with odd cents would keep
  // its decimals and fail the comparison.
  expect(printedText({ DETAILFOOTER: [totals] }, printedOrder(parts))[0].replace(/\$ |\.00/g, '')).toBe(
    printed,
  );
});

it('prints no change as an amount, also after a quick payment', () => {
  // The change is a bare 0 here, without the sign that the other remarks have, and must still
  // print as an amount.
  const paymentdata = [paid('Cash', 5, { paymentremarks: '0|$ 5.00|0' })];
  expect(printedText({ DETAILFOOTER: [left('{changedue}')] }, printedOrder({ paymentdata }))).toEqual([
    '$ 0.00',
  ]);
});

// Seat 3 comes first on a dine-in bill, so Ribs is 1 and Soup is 3: the hidden row keeps number 2
// and its 10.00 in the subtotal of 40.00. The modifier heading prints although the only modifier
// is hidden. Both "Offer 1" lines merge into one of 2.00, and the discount numbers run 1, 3, 4.
it('lists groups, discounts, taxes and payments', () => {
  const orderdata = [
    taxed(10, { product_name: 'Gin', pax: 1, categoryunkid: '2', discount: [discount(1)] }),
    lineOf('Card', 1, { pax: 1, discount: [discount(1), discount(2, '2')] }),
    taxed(20, { product_name: 'Soup', pax: 1, categoryunkid: '1' }),
    lineOf('Hidden', 1, { pax: 2, categoryunkid: '1', printon_receipt: '0' }),
    lineOf('Ribs', 1, {
      pax: 3,
      categoryunkid: '1',
      modifier: [modifierOf('Salt', { printon_receipt: '0' })],
    }),
  ];
  const discountdata = [
    {
      discountunkid: '3',
      discount_name: 'Guest',
      discount_type: 2,
      value: 5,
      discountamount: '5',
      void: 0,
    } as OrderDiscountLine,
  ];
  // Two cash payments in different currencies stay separate rows. An exchange amount of 0 means
  // that the payment's own amount is printed.
  const paymentdata = [
    paid('Cash', 20, { exchangeamount: 0 }),
    paid('Cash', 50, { exchangeamount: 12.5, currencyunkid: '5' }),
  ];
  // There are no extra charges in this order, so the heading row of that section must not print
  // either.
  const sections = {
    GROUPHEADER: [left('[{categoryName}]')],
    ITEMDETAIL: [left('Item', { setAsHeader: 1 }), left('{srno} {itemname} {tax_detail}')],
    MODIFIERITEMDETAIL: [left('with', { setAsHeader: true }), left('{itemname}')],
    GROUPFOOTER: [left('= {group_subtotal} - {group_totaldicount}')],
    DISCOUNTDETAIL: [left('{srno} {discountname} {discounrate} {discountamount}')],
    TAXDETAIL: {
      bifarcationtype: 'taxbyrate',
      rows: [left('{taxname} {taxrate} {taxamount} of {taxableAmount}')],
    },
    EXTRACHARGE: [{ ...LINE, setAsHeader: 1 }, left('{extrachargename}')],
    PAYMENTDETAIL: [left('{paymenttypename} {paymentamount} {paymentamtwithcurrency}')],
  };
  const order = printedOrder({ orderdata, discountdata, paymentdata }, { ordertype: 'DINEIN' });
  expect(printedText(sections, order, { groupitemby: '1' })[0].split(' / ')).toEqual([
    ...['[Food]', '1 Ribs', 'with', '3 Soup VAT 10.00% - AMT. 2.00', '= 40.00 - 0.00'],
    ...['[Drinks]', '1 Gin VAT 10.00% - AMT. 1.00', '= 10.00 - 1.00', '[N/A]', '1 Card', '= 10.00 - 3.00'],
    ...['1 Offer 1 10.00% 2.00', '3 Offer 2 10.00% 2.00', '4 Guest 5.00 5.00'],
    ...['VAT 10.00% 3.00 of 30.00', 'Cash 20.00 20.00', 'Cash 50.00 12.500 BD'],
  ]);
});

// The accented name has five characters as typed but four in print. Counting the typed ones would
// push the quantity out of its place, as each half of the 12 columns is 6 wide.
it('writes text without a logo, and keeps its columns under accents of any form', () => {
  const cells = row([
    ['{itemname}', 50, 'left'],
    ['{qty}', 50, 'right'],
  ]);
  const sections = { HEADER: [left('{logo}'), left('{logo} Bar')], ITEMDETAIL: [cells] };
  const order = printedOrder({ orderdata: [lineOf('Cafe\u0301'), lineOf('Tea')] });
  expect(render(sections, order, { settings: { printStyle: 'TEXT', maxChar: 12 } })).toEqual([
    '       Bar  ',
    'Caf\u00e9       1',
    'Tea        1',
    '',
  ]);
});

// The bold part is the last four characters of the raw value, "1<2>", and turns into entities
// after it is cut out. Escaping first would make the cut fall inside an entity.
it("keeps the template's markup in HTML, and makes text of everybody else's", () => {
  const header = { fname: "<i>O'Neil", online_platform_ref_id: '<a>1<2>', business_name: 'Swiggy' };
  const order = printedOrder({ orderdata: [lineOf('<img src=x>')] }, header);
  const page = render(
    {
      HEADER: [left('<u>{guestname}</u> {online_order_id}')],
      ITEMDETAIL: [left('{itemname}')],
      FOOTER: [left('{swiggy_order_info}')],
    },
    order,
  );
  expect(page).toContain('<u>&lt;i&gt;O&#39;Neil</u> &lt;a&gt;<b>1&lt;2&gt;</b>');
  expect(page).toContain('&lt;img src=x&gt;');
  expect(page).toContain('&lt;i&gt;O&#39;<b>Neil</b>');
});

it.each([
  ['1', 'of the order', ' of the order'],
  ['1', '', 'of the terminal '],
  ['2', '', ' '],
])('prints at outlet 1, for one of outlet %s with "%s", the numbers "%s"', (outletunkid, regno2, numbers) => {
  const order = printedOrder({}, { outletunkid, regno1: '', regno2 });
  const records = recordsOf({ selectedTerminal: { outletunkid: '1', regno1: 'of the terminal' } });
  const settings = { printStyle: 'TEXT', maxChar: 30 } as const;
  const [line] = render({ HEADER: [left('{regno1} {regno2}')] }, order, { records, settings });
  // A text row is filled up to maxChar, so the expected numbers need the same 30 columns.
  expect(line).toBe(numbers.padEnd(30));
});

// The header supplies the seller, and the totals the amounts, for a code that prints only in the
// footer. Both earlier sections therefore need a row, even if it is just an "x".
it('gathers the e-invoice code from header and totals, and prints no row for a code that is off', () => {
  const codes = ['{eInvoiceQRCode}', '{fiscal_QRCode}', '{fiscal_RefNo}'].map((tag) =>
    left(tag, { SuppressBlank: true }),
  );
  const sections = { HEADER: [left('x')], DETAILFOOTER: [left('x')], FOOTER: codes };
  const order = printedOrder({ orderdata: [taxed(1000)] }, { regno1: 'قطرب' });
  // With the e-invoice off, all three rows are suppressed and the footer section disappears with
  // them.
  expect(render(sections, order)).not.toContain('footer_section');

  const page = render(sections, order, {
    records: recordsOf({ companySetting: { eInvoiceEnabled: '1' } }),
  }) as string;
  const time = new Date(order.guestdata.time).toISOString();
  // Each field is a number byte, a length byte and the value. The length counts UTF-8 bytes, not
  // letters, so the four Arabic letters have \x08. The amounts are 1,000.00 with 10 percent tax,
  // and the tax itself.
  expect(Buffer.from(/src="data:([^"]*)/.exec(page)![1], 'base64').toString()).toBe(
    `\x01\x0bOutlet Name\x02\x08قطرب\x03\x18${time}\x04\x081,100.00\x05\x06100.00`,
  );
  // The length has a single byte, so a value can't go over 255. These 400 bytes are cut to 254 and
  // not 255, which would split a two-byte letter.
  expect(toTlv(1, 'ق'.repeat(200))).toHaveLength(2 + 254);
});

// The JSON may follow a prefix inside a message, or the reply may already be a list. A receipt
// number becomes an address under the given portal, and the 64-character reference is printed in
// four groups of 16. Text that can't be parsed gives two undefined values and no error.
it.each([
  [JSON.stringify({ Message: 'TevinTims_Fiscal{"Existing":{"QRCode":"q","ControlCode":"c"}}' }), 'q', 'c'],
  [
    JSON.stringify({ Message: 'VFMS_Fiscal{"receiptNumber":"77"}' }),
    'https://portal.test/receipt-form/77',
    undefined,
  ],
  [
    [{ govt_response: { SignedQRCode: 'q', Irn: 'abcd'.repeat(16) } }],
    'q',
    Array(4).fill('abcd'.repeat(4)).join(' '),
  ],
  ['not JSON', undefined, undefined],
])('reads the fiscal reply %j', (reply, fiscalQRString, fiscalRefNo) => {
  expect(fiscalDataOf(reply, 'https://portal.test')).toEqual({ fiscalQRString, fiscalRefNo });
});

// The rate is the base price of 90 with the promotion of 10 added back, so 100. Taxed before
// discounts, only the promotion comes off and leaves 90. Taxed after them, the second discount of
// 10 comes off too and leaves 80.
it.each([
  ['0', '90.00 / 90.00'],
  ['1', '80.00 / 80.00'],
])(
  'takes a promotion off the taxed amount once; tax after discounts: %s',
  (apply_after_discount, printed) => {
    const line = taxed(90, { baseprice: 90 });
    Object.assign(line.tax[0], { apply_after_discount });
    // The discounts are set on the finished line, so its base price stays at 90, the price with
    // the promotion already taken off.
    line.discount = [
      { ...discount(10), ispromodiscount: 1 },
      discount(apply_after_discount === '1' ? 10 : 0),
    ];
    const sections = {
      ITEMDETAIL: [left('{singleItemTaxableAmount}')],
      DETAILFOOTER: [left('{totaltaxableamount}')],
    };
    expect(printedText(sections, printedOrder({ orderdata: [line] }))).toEqual([printed]);
  },
);

// Pie and Tea make 110.00, and with 10.00 tax and the service charge of 2.50 the bill comes to
// 122.50. The voided charge of 4 has the same short code and must not be added.
it('makes the custom bill with a list of taxes, or with totals', () => {
  const modifier = [modifierOf('Egg'), modifierOf('Salt', { printon_receipt: '0' })];
  const service = surcharge(2.5, { shortcode: 'SC2.5', rate: 2.5, tax: [] });
  const parts = {
    orderdata: [taxed(100, { modifier }), lineOf('Tea', 1, { pax: 2, printon_receipt: '0' })],
    extrachargedata: [surcharge(4, { shortcode: 'SC2.5', void: 1, tax: [] }), service],
  };
  const billFor = (name?: string) =>
    customBillOf(recordsOf(), printedOrder(parts, { ordertype: 'DINEIN' }), name, { date: '', time: '' });
  // Arrays have to match in length here, so this also proves that Salt is left out. Tea comes
  // first because it has the higher seat.
  expect(billFor()).toMatchObject({
    order_detail: { billAmount: '110.00', totaltax: '10.00', billTotal: '122.50', waiter: 'N/A' },
    item_detail: [{ itemname: 'Tea', amountwithouttax: '10.00' }, { itemname: 'Pie' }, { itemname: 'Egg' }],
  });
  expect(
    billFor('custom_reciept_1')
      .tax_detail?.slice(0, 4)
      .map((line) => Object.values(line).join(' ')),
  ).toEqual([...['Service Charge@2.5% 2.50', 'Bill Amount 110.00', 'VAT@10.0% 10.00', 'Total Tax: 10.00']]);
});

// The calculator that orders themselves use serves as the reference, so printing can't drift away
// from what is really charged.
it("prints the order's own total and balance for random orders, less what is held unpaid", UNTIMED, () => {
  // A seed in the SEED variable lets a failing run be repeated with the same orders.
  const random = new Random(seedOf(process.env['SEED']));
  const totals = ['{finalbillamount}', '{due}'].map((tag) => row([[tag, 100, 'left', { hidesign: true }]]));
  for (let shop = 0; shop < 60; shop++) {
    const { master, catalog } = randomShop(random);
    // The line totals are rounded to four places one by one, so the fourth can't be compared.
    if (master.digits > 3) continue;
    const records = recordsOf({
      currencySetting: { sign: '$', placement: 1, decimalpoint: master.digits },
    });
    for (let count = 0; count < 50; count++) {
      const order = buildOrder(randomPlan(random, catalog), master);
      // Amounts are rounded to the shop's digits so that the balance can be compared as printed.
      // The three types differ in whether they count as paid, but each of them lowers what is due.
      for (const payment of order.paymentdata)
        Object.assign(payment, {
          type: random.of(['Cash', 'CITYLEDGER', 'ExternalPosting']),
          amount: roundTo(payment.amount, master.digits),
        });
      // This has to run before a line is held below, as the reference is the full order with
      // nothing held back.
      const { finalTotal, baldue } = new OrderTotalsCalculator(master).calculateOrderAmount(order);
      const held = order.orderdata.filter(isLive).find(() => random.oneIn(8));
      if (held) held.holdcourse = 1;
      // What the bill leaves out: the held line with its modifiers, divided by its split. With any
      // live payment it is zero, because the bill then includes held lines again.
      const waiting =
        held && !order.paymentdata.some(isLive)
          ? held.modifier.reduce((sum, one) => sum + one.totalmodprice, held.totalprice) / held.devideBy
          : 0;
      const [total, due] = printedText({ DETAILFOOTER: totals }, order, { records })[0]
        .replaceAll(',', '')
        .split(' / ');
      // The total and the held part are rounded separately, so their sum may be off by about half
      // of the last digit. With two digits the limit is 0.007. Only orders without a waiting line
      // are compared exactly, and only there is the balance checked too.
      if (waiting)
        expect(Math.abs(num(total) + waiting - finalTotal)).toBeLessThan(0.7 / 10 ** master.digits);
      else
        expect([total, due]).toEqual([finalTotal, baldue].map((amount) => toDecimals(amount, master.digits)));
    }
  }
});
