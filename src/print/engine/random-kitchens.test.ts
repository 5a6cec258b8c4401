/*
 * Checks with random printers, templates and orders that a dish which the kitchen must hear of is
 * either printed or reported as missed. Each drawn printer gets its template and renders the whole
 * order; the jobs made from these tickets are then searched for the dish names. The same tickets
 * go to dishesWithoutTicket, whose answer has to complement what was found on paper.
 */
import fc from 'fast-check';
import { isOn } from '../../order/engine/amounts.ts';
import { isNews } from '../../order/engine/kitchen.ts';
import type { OrderItemLine } from '../../order/engine/order-record.ts';
import { seedOf, UNTIMED } from '../../order/engine/testing/random-order.fixture.ts';
import { layoutText } from './layouts.ts';
import { left, lineOf, modifierOf, printedOrder, recordsOf } from './printing.fixture.ts';
import {
  dishesWithoutTicket,
  initSettings,
  type PrintDevice,
  type PrintKind,
  printJobOf,
  type RenderedJob,
  templateIdOf,
} from './routing.ts';
import type { PrintTemplate } from './template.ts';
import { PrintTemplateEngine } from './template-engine.ts';

const KITCHENS = Number(process.env['RANDOM_ORDERS'] ?? 5000);
/**
 * Printers, lines and modifiers draw from the same short list, so they often meet, yet some lines
 * point to a printer that doesn't exist.
 */
const PLACES = ['', 'K', 'B', '7'];

/**
 * A value that is repeated in the arguments is drawn more often, as the 0 in one(0, 0, 0, 1).
 */
const one = fc.constantFrom;
const flag = one('0', '1');

/** What a back office may hold for a kitchen printer, down to templates that are gone. */
const devices = fc.array(
  fc.record(
    {
      devicetype: one('KOTPRINTER', 'CAPTAINPRINTER'),
      deviceunkid: one(...PLACES),
      connectiontype: one('NETWORKPRINTING', 'ETHERNET', 'NATIVEPRINTING', 'ZQPV2', 'BROWSER'),
      isTextPrint: flag,
      totalCharacters: one('32', ''),
      takeawaykottemplate: one('0', '1', '1', 'gone', ''),
      kottemplate: one('0', '1'),
    },
    { requiredKeys: ['devicetype', 'deviceunkid', 'connectiontype'] },
  ),
  { maxLength: 5 },
);

/**
 * Exactly two, because the template ids "0" and "1" are used as indexes into this list.
 */
const templates = fc.array(
  fc.record({
    printingcounter: one('', '1', '2', 'abc'),
    settings: fc.record({
      groupingon: one('', 'CATEGORY', 'SUBCATEGORY', 'SEAT', 'COURSE', 'ITEM'),
      combinePrintOnGrouping: flag,
      strikeoutVoidedItems: flag,
    }),
  }),
  { minLength: 2, maxLength: 2 },
);

const lines = fc.array(
  fc.record({
    kotunkid: one(...PLACES),
    captain_deviceunkid: one(...PLACES),
    printon_kot: flag,
    hold: one(0, 0, 0, 1),
    categoryunkid: one('1', '2', ''),
    devideBy: one(1, 1, 2),
    state: one({}, { addFlag: 1, difference: 1 }, { addFlag: 1, difference: 0 }, { addFlag: -1, void: 1 }),
    extra: one('', ...PLACES),
  }),
  { minLength: 1, maxLength: 6 },
);

function ticketOf(device: PrintDevice, stored: PrintTemplate[], orderdata: OrderItemLine[]): RenderedJob[] {
  const printType: PrintKind = device.devicetype === 'KOTPRINTER' ? 'KOT' : 'CAPTAIN';
  // An empty id must become 'none', since Number('') is 0 and would pick the first template.
  // 'none' and 'gone' both give NaN, which finds no template and so no ticket.
  const template = stored[Number(templateIdOf(device, printType, 'TAKEAWAY') || 'none')];
  if (!template) return [];
  // The number of copies belongs to the job, and the other settings to the page.
  const { printCopy: printcopy, ...settings } = initSettings(template, device);
  const order = printedOrder({ orderdata });
  const page = { ...template, type: printType, settings, deviceunkid: device.deviceunkid };
  const htmlarray = new PrintTemplateEngine(recordsOf()).generatePrint(page, order);
  // A print without pages makes no job, so its dishes can't pass for printed.
  return htmlarray.length ? [{ device, printType, order, htmlarray, printcopy }] : [];
}

it('each dish that the kitchen has to hear of is on a ticket, or somebody is told', UNTIMED, () => {
  // The full stop closes the dish name and is part of the text searched for below. Modifier rows
  // print just "+", so they can't be mistaken for a dish.
  const jsondata = layoutText({ ITEMDETAIL: [left('{itemname}.')], MODIFIERITEMDETAIL: [left('+')] });
  const isHeard = fc.property(devices, templates, lines, (printers, settings, drawn) => {
    // State and extra are helpers of the draw, not fields of a line, so they are taken out before
    // the rest is spread. The position makes each dish name unique.
    const orderdata = drawn.map(({ state, extra, ...line }, at) => {
      const modifier = [modifierOf('Extra', { kotunkid: extra, print_separate_kot: '1' })];
      return lineOf(`Dish ${at}`, 2, { ...line, ...state, modifier });
    });
    const stored = settings.map((template) => ({ ...template, jsondata }));
    const tickets = printers.flatMap((device) => ticketOf(device, stored, orderdata));
    // Looks at the final jobs, not at the rendered tickets, so anything that printJobOf drops
    // counts as unprinted.
    const printed = JSON.stringify(tickets.map((ticket) => printJobOf(ticket, false)?.htmlarray));
    const missed = dishesWithoutTicket(orderdata, tickets);
    for (const line of orderdata) {
      const isDue = isNews(line) && isOn(line.printon_kot);
      const heard = [printed.includes(`${line.product_name}.`), missed.includes(line.product_name)];
      // A due dish must be heard of in exactly one way: 0 means it was lost, 2 that it was printed
      // and reported as well. A dish that isn't due must be neither printed nor reported.
      expect(heard.filter(Boolean).length, line.product_name).toBe(isDue ? 1 : 0);
    }
  });
  // The same seed draws the same kitchens, which allows a failure to be repeated.
  fc.assert(isHeard, { seed: seedOf(process.env['SEED']), numRuns: KITCHENS });
});
