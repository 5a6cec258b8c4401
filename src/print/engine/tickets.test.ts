/*
 * Runs orders through the templates and compares the printed rows, for kitchen, captain's and
 * checker's tickets and for labels. One shared list of changed lines shows what each kind of
 * ticket takes from the same order, and it serves again to find dishes that no ticket told of.
 * Later tables cover marks for voids, modifiers with their own ticket, pages by group and header
 * messages. The last part leaves rendering aside and checks the choice of template, the copies of
 * a job and the report of a missing template.
 */
import type { ModifierLine, OrderItemLine, OrderTypeName } from '../../order/engine/order-record.ts';
import { LINE, row } from './layouts.ts';
import {
  left,
  lineOf,
  modifierOf,
  type Print,
  printedOrder,
  printedText,
  render,
  SAVED,
} from './printing.fixture.ts';
import {
  dishesWithoutTicket,
  initSettings,
  missingTicketTemplate,
  type PrintKind,
  printJobOf,
  templateIdOf,
} from './routing.ts';
import type { Rendering, TemplateSettings } from './template.ts';

const ITEMS = {
  ITEMDETAIL: [left('{qty} {itemname} {item_status} {void_reason}')],
  MODIFIERITEMDETAIL: [left('+ {qty}{itemname} {item_status}')],
};
/**
 * Pages are joined into one string, so an empty result means that no ticket was made.
 */
const ticketOf = (orderdata: OrderItemLine[], print: Print = {}) =>
  printedText(ITEMS, printedOrder({ orderdata }), { type: 'KOT', ...print }).join();

/**
 * The blank symbol for modified items must add nothing: More stays "2 More", without a second
 * space.
 */
const symbols = { newItemSymbol: '*', modifiedItemSymbol: ' ', voidedItemSymbol: 'X' };
/**
 * Each line stands for one reason to print or not. More has 5 in all but only 2 since the last
 * ticket, Same and Old bring no news, Held waits, Beer belongs to another device, and Bag is kept
 * off every ticket by its own flag.
 */
const CHANGES = [
  lineOf('New'),
  lineOf('More', 5, { ...SAVED, difference: 2, captain_deviceunkid: 'K' }),
  lineOf('Gone', 3, { addFlag: -1, void: 1, reason: '9' }),
  lineOf('Same', 4, SAVED),
  lineOf('Old', 1, { ...SAVED, void: 1, reason: '9' }),
  lineOf('Held', 1, { hold: 1, captain_deviceunkid: 'K' }),
  lineOf('Beer', 1, { kotunkid: 'B' }),
  lineOf('Bag', 1, { printon_kot: '0' }),
];

// The captain gets More alone, because Held names the same device but is on hold. The checker
// ignores devices and holds and also lists what is unchanged, where Old counts as voided through
// its reason. With only changes wanted, Same and Old drop out. A reprint marks voids but no longer
// what is new.
it.each<[string, Print, string]>([
  ['the kitchen', {}, '1 New / 2 More / 3 Gone Voided Spilt'],
  ['the bar', { deviceunkid: 'B' }, '1 Beer'],
  ['the captain', { type: 'CAPTAIN' }, '2 More'],
  [
    'a reprint',
    { isReprint: true, settings: { checkerskot: { symbols } } },
    '1 New / 2 More / 3 X Gone Voided Spilt',
  ],
  [
    'the checker',
    { type: 'CHECKERSKOT', settings: { checkerskot: { symbols } } },
    '1 * New / 2 More / 3 X Gone Voided Spilt / 4 Same / 1 X Old Voided Spilt / 1 * Held / 1 * Beer',
  ],
  [
    'a checker of changes',
    { type: 'CHECKERS', settings: { checkerskot: { printOnlyNewModifiedVoidItems: '1' } } },
    '1 New / 2 More / 3 Gone Voided Spilt / 1 Held / 1 Beer',
  ],
])('gives %s its share of the changes', (_, print, printed) => {
  expect(ticketOf(CHANGES, print)).toBe(printed);
});

// Chilli is chosen twice on each of 2 pies, so 4 are printed, while Egg shows no number because
// its quantity is not set to print. A line of 3 split in 2 reads "3/2", unless it is sold by
// weight.
it.each<[string, OrderItemLine, Print, string]>([
  ['nothing new for the checker', lineOf('Pie', 2, SAVED), { type: 'CHECKERS' }, ''],
  [
    'a voided order',
    lineOf('Fish Pie', 2, { ...SAVED, canPrintVoidKOT: true }),
    { isReprint: true },
    '2 Fish Pie Voided',
  ],
  ['a shared line', lineOf('Pie', 3, { devideBy: 2 }), {}, '3/2 Pie'],
  ['a shared line by weight', lineOf('Pie', 3, { devideBy: 2, soldbyweight: '1' }), {}, '3 Pie'],
  [
    'modifiers',
    lineOf('Pie', 2, {
      modifier: [
        modifierOf('Chilli', { short_name: 'HOT', quantity: 2, print_qty_on_kot: '1' }),
        modifierOf('Egg', { void: 1 }),
      ],
    }),
    {},
    '2 Pie / + 4[ HOT ]Chilli / + Egg Voided',
  ],
])('prints %s', (_, line, print, printed) => {
  expect(ticketOf([line], print)).toBe(printed);
});

// These templates have no column for the status, so the name itself has to tell of the void. Egg
// is not voided by itself but goes with its Soup. In the third case the symbol of an item goes on
// the main name, which this template does not print, so Suppe falls back to VOID; a modifier has
// the symbol on both names.
it.each<[string, string, TemplateSettings, string]>([
  ['in plain rows', '{itemname}', {}, '2 Burger / + VOID Nuts / 1 VOID Soup / + VOID Egg'],
  ['with symbols', '{itemname}', { checkerskot: { symbols } }, '2 * Burger / + X Nuts / 1 X Soup / + X Egg'],
  [
    "in the kitchen's language, where symbols mark the other name",
    '{alternatename}',
    { checkerskot: { symbols } },
    '2 Hamburger / + X Nuss / 1 VOID Suppe / + X Ei',
  ],
])('tells what is voided from what is ordered, %s', (_, name, settings, printed) => {
  const inGerman = (alternate_name: string) => ({ alternate_name, alternate_name_print: alternate_name });
  const orderdata = [
    lineOf('Burger', 2, {
      ...inGerman('Hamburger'),
      modifier: [modifierOf('Nuts', { ...inGerman('Nuss'), void: 1 })],
    }),
    lineOf('Soup', 1, { ...inGerman('Suppe'), addFlag: -1, modifier: [modifierOf('Egg', inGerman('Ei'))] }),
  ];
  const sections = { ITEMDETAIL: [left(`{qty} ${name}`)], MODIFIERITEMDETAIL: [left(`+ ${name}`)] };
  const order = printedOrder({ orderdata });
  expect(printedText(sections, order, { type: 'KOT', settings })).toEqual([printed]);
  const [page] = render(sections, order, {
    type: 'KOT',
    settings: { ...settings, strikeoutVoidedItems: '1' },
  }) as string[];
  // Nuts, Soup and Egg are struck through, and Burger is not.
  expect(page.match(/line-through/g)).toHaveLength(3);
});

// The row for voided items repeats the name in bold but adds no new word. Bold type alone does not
// count as telling, so the word VOID has to appear.
it('marks a void whose own rows say no word of it', () => {
  const bold = row([['{itemname}', 80, 'left']], { fontWeight: 'bold' }, { displayOnlyForVoidedItems: true });
  const order = printedOrder({ orderdata: [lineOf('Soup', 1, { addFlag: -1 })] });
  const [page] = render({ ITEMDETAIL: [left('{qty} {itemname}'), bold] }, order, { type: 'KOT' }) as string[];
  expect(page).toContain('VOID Soup');
});

const GONE = { void: 1, updated: -1 } as const;
// Units are the modifier's count times the pizzas on this ticket, plus its change times the pizzas
// already told. For the raised one that is 3 x 1 + (3 - 1) x 2 = 7. Olives voided before their
// pizza have a void time of their own and are not announced again, while those without one go with
// the pizza.
it.each<[string, number, Partial<OrderItemLine>, Partial<ModifierLine>, string]>([
  ['chosen twice on two new pizzas', 2, {}, { quantity: 2 }, '4 Olives'],
  ['unchanged', 2, SAVED, { quantity: 2, oldquantity: 2 }, ''],
  ['on one more pizza', 3, { ...SAVED, difference: 1 }, { quantity: 2, oldquantity: 2 }, '2 Olives'],
  [
    'raised, with one more pizza',
    3,
    { ...SAVED, difference: 1 },
    { quantity: 3, oldquantity: 1 },
    '7 Olives',
  ],
  ['added to shared pizzas', 3, { ...SAVED, devideBy: 2 }, { quantity: 1 }, '3/2 Olives'],
  ['voided now', 2, SAVED, { ...GONE, quantity: 2, printed: 1, voidtime: 'now' }, '4 Olives Voided'],
  ['voided earlier', 2, { ...GONE, addFlag: -1 }, { ...GONE, voidtime: 'then' }, ''],
  ['voided with their pizzas', 2, { ...GONE, addFlag: -1 }, GONE, '2 Olives Voided'],
  ['on a held pizza', 1, { hold: 1 }, {}, ''],
])('counts olives with a ticket of their own: %s', (_, quantity, line, olives, printed) => {
  // The ticket is for a device that is not the pizza's, so the olives are listed by themselves;
  // without the flag for a separate ticket they would not appear.
  const modifier = [modifierOf('Olives', { kotunkid: 'B', print_separate_kot: '1', ...olives })];
  expect(ticketOf([lineOf('Pizza', quantity, { ...line, modifier })], { deviceunkid: 'B' })).toBe(printed);
});

// Food comes before Drinks because its key is 1 and Tea's is 2, whatever the order of the lines.
// Card has no category: its page is called N/A, but the category in the group header stays blank.
// Combined groups share one page under the first name, whereas pages by item stay apart even when
// combining is on. The serial number starts again in each group.
it.each<[TemplateSettings, string[]]>([
  [{}, ['All / Qty / 1 Tea / 2 Card / no Pie']],
  [
    { groupingon: 'CATEGORY' },
    ['Food / [Food] / Qty / no Pie', 'Drinks / [Drinks] / Qty / 1 Tea', 'N/A / [] / Qty / 1 Card'],
  ],
  [
    { groupingon: 'CATEGORY', combinePrintOnGrouping: '1' },
    ['Food / [Food] / Qty / no Pie / [Drinks] / Qty / 1 Tea / [] / Qty / 1 Card'],
  ],
  [
    { groupingon: 'ITEM', combinePrintOnGrouping: '1' },
    ['Tea / Qty / 1 Tea', 'Card / Qty / 1 Card', 'Pie / Qty / no Pie'],
  ],
])('makes pages by %o', (settings, pages) => {
  const orderdata = [
    lineOf('Tea', 1, { categoryunkid: '2' }),
    lineOf('Card'),
    lineOf('Pie', 1, { categoryunkid: '1', addFlag: -1 }),
  ];
  // The heading with this condition shows on the Drinks page too, where nothing is voided, since
  // one voided item on the ticket is enough for the headings of all pages.
  const ifVoided = { displayOnlyForVoidedItems: true };
  const sections = {
    HEADER: [left('{group_header}', { setAsHeader: 1 })],
    GROUPHEADER: [left('[{categoryName}]')],
    ITEMDETAIL: [
      left('Qty', { setAsHeader: 1, ...ifVoided }),
      left('{srno} {itemname}'),
      left('no {itemname}', ifVoided),
    ],
  };
  expect(printedText(sections, printedOrder({ orderdata }), { type: 'KOT', settings })).toEqual(pages);
});

// Messages go between the last header row and the rule below it, the transfer before the void. The
// checker's ticket leaves out the void message, though its item still says Voided.
it('puts messages above the closing rule, strikes voids through and escapes group names', () => {
  const header = { voidBy: '7', transferMessage: 'From 4 to 5' };
  const order = printedOrder(
    { orderdata: [lineOf('<b>', 1, { addFlag: -1, captain_deviceunkid: 'K' })] },
    header,
  );
  const sections = {
    ...ITEMS,
    HEADER: [left('{order_status}'), LINE],
    FOOTER: [left('COPY', { duplicatePrintSetting: false })],
  };
  expect(printedText(sections, order, { type: 'CAPTAIN', isReprint: true })).toEqual([
    'Re-print Captain / From 4 to 5 / Voided KOT / --- / 1 <b> Voided',
  ]);
  expect(printedText(sections, order, { type: 'CHECKERS' })).toEqual([
    'New Order / From 4 to 5 / --- / 1 <b> Voided',
  ]);
  // Grouping by item brings the dish name into the page header, a second way for markup in a name
  // to reach the page.
  const settings = { groupingon: 'ITEM', strikeoutVoidedItems: '1' };
  const [page] = render({ ...ITEMS, HEADER: [left('{group_header}')] }, order, { type: 'KOT', settings });
  expect(page).toContain('line-through');
  expect(page).not.toContain('<b>');
});

// Tea has 5 units but only 2 new ones, so it gets two labels, counted 1/2 and 2/2 within the line
// and 1/3 and 2/3 within the order. Fish is sold as 1.5 and stays one label.
it('makes a label for each new unit that is not held, and one for a weight', () => {
  const modifier = [modifierOf('Chilli', { short_name: 'HOT' }), modifierOf('Egg', { quantity: 2 })];
  const lines = [
    lineOf('Tea', 5, { ...SAVED, difference: 2, modifier }),
    lineOf('Same', 1, SAVED),
    lineOf('Later', 1, { hold: 1 }),
    lineOf('Fish', 1.5),
  ];
  const order = printedOrder({ orderdata: lines.map((line) => ({ ...line, label_deviceunkid: 'K' })) });
  const label = left(
    '{totalOrderItemPrintCount} {qty} {itemname} {noOfPrintCounter} {modifierItemsList};{modifierItemsName}',
  );
  expect(printedText({ ITEMDETAIL: [label] }, order, { type: 'LABEL' })).toEqual([
    '1/3 1 Tea 1/2 1 [ HOT ] Chilli,2 Egg;[ HOT ] Chilli, 2X Egg',
    '2/3 1 Tea 2/2 1 [ HOT ] Chilli,2 Egg;[ HOT ] Chilli, 2X Egg',
    '3/3 1.5 Fish 1.5/1.5 ;',
  ]);
});

describe('routing', () => {
  // A delivery receipt falls back to the takeaway template, but a delivery label does not. A
  // captain's ticket uses the general kitchen template for NOCHARGE, not the dine-in one, and a
  // numeric id comes back as a string.
  it.each<[PrintKind, OrderTypeName, object, string]>([
    ['RECEIPT', 'DELIVERY', { takeawayreceipttemplate: '4' }, '4'],
    ['RECEIPT', 'DELIVERY', { takeawayreceipttemplate: '4', deliveryreceipttemplate: '' }, ''],
    ['LABEL', 'DELIVERY', { takeawaylabeltemplate: '4' }, ''],
    ['CAPTAIN', 'NOCHARGE', { kottemplate: 12, dineinkottemplate: '3' }, '12'],
    ['CHECKERS', 'DINEIN', { kottemplate: '12', dineincheckertemplate: '5' }, '5'],
  ])('finds the %s template for %s in %o', (kind, orderType, fields, id) => {
    expect(templateIdOf({ devicetype: '', ...fields }, kind, orderType)).toBe(id);
  });

  // BROWSER gets at least one copy, with its number filled in. ZQPV2 repeats each page in place, a
  // a b b, and a count of 0 makes no job. ETHERNET repeats the whole ticket, a b and again a b. A
  // counter that is no number gives one copy.
  it.each<[string, string, Rendering, Rendering | undefined]>([
    ['3', 'BROWSER', 'copy {noOfCopies}', ['copy 1', 'copy 2', 'copy 3']],
    ['0', 'BROWSER', 'copy {noOfCopies}', ['copy 1']],
    ['2', 'ZQPV2', ['a', 'b'], ['a', 'a', 'b', 'b']],
    ['0', 'ZQPV2', ['a'], undefined],
    ['', 'ZQPV2', ['a'], ['a']],
    [
      '2',
      'ETHERNET',
      ['a', 'b'],
      [
        ['a', 'b'],
        ['a', 'b'],
      ],
    ],
    ['abc', 'ETHERNET', [['a'], ['b']], [['a'], ['b']]],
  ])('makes "%s" copies for %s of %j', (printingcounter, connectiontype, htmlarray, pages) => {
    const device = { devicetype: 'KOTPRINTER', connectiontype };
    const { printCopy } = initSettings({ jsondata: '', printingcounter }, device);
    const job = printJobOf(
      { device, htmlarray, printcopy: printCopy, printType: 'KOT', order: printedOrder({}) },
      false,
    );
    expect(job?.htmlarray.map(({ htmldata }) => htmldata)).toEqual(pages);
  });

  // Only lines with something to tell are reported, so Same, Old, Held and Bag are in none of the
  // lists. More is missing from the last one because the captain's ticket has it.
  it.each<[string, PrintKind, string[]]>([
    ['K', 'KOT', ['Beer']],
    ['B', 'KOT', ['New', 'More', 'Gone']],
    ['K', 'CAPTAIN', ['New', 'Gone', 'Beer']],
  ])('with nothing but a ticket for %s as %s, nobody hears of %j', (deviceunkid, printType, dishes) => {
    const ticket = { device: { devicetype: 'KOTPRINTER', deviceunkid }, printType };
    expect(dishesWithoutTicket(CHANGES, [ticket])).toEqual(dishes);
  });

  // On a first print, fewer templates than devices means a kitchen template is missing, even if
  // the captain's ticket was printed. On a reprint a printed captain's ticket is enough, and the
  // captain's template is the one reported when that printer is on and nothing was printed.
  it.each<[boolean, boolean, number, number, PrintKind[], string | undefined]>([
    [false, true, 0, 0, [], undefined],
    [false, true, 1, 1, [], undefined],
    [false, true, 1, 0, [], 'KOT'],
    [false, true, 2, 1, ['CAPTAIN'], 'KOT'],
    [true, false, 0, 0, [], 'KOT'],
    [true, true, 0, 0, [], 'CAPTAIN'],
    [true, true, 1, 0, ['CAPTAIN'], undefined],
  ])(
    'reprint %s, captain %s, %d devices, %d templates, printed %j: misses %s',
    (isReprint, printOnCaptainPrinter, devices, kotTemplates, printed, missing) => {
      expect(
        missingTicketTemplate({ isReprint, printOnCaptainPrinter }, { devices, kotTemplates, printed }),
      ).toBe(missing);
    },
  );
});
