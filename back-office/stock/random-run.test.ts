import fc from 'fast-check';
import type { InventoryItem, InventoryUnit } from '../../src/core/records/master-data.ts';
import { testMaster } from '../../src/order/engine/testing/master.fixture.ts';
import { seedOf } from '../../src/order/engine/testing/random-order.fixture.ts';
import * as defaults from '../../src/services/inventory/engine/defaults.ts';
import * as folio from '../../src/services/inventory/engine/folio.ts';
import { createDefaultIndent, newIndentLine } from '../../src/services/inventory/engine/indent.ts';
import { ItemCatalog } from '../../src/services/inventory/engine/item-catalog.ts';
import { createDefaultML, newMarketLine } from '../../src/services/inventory/engine/market-list.ts';
import { getTranDetail } from '../../src/services/inventory/engine/pricing.ts';
import type { StockLevel } from '../../src/services/inventory/engine/records.ts';
import { newVoucherLine } from '../../src/services/inventory/engine/stock-vouchers.ts';
import { addDays, dateText } from '../core/clock.ts';
import { terminalForTests } from '../core/test-terminal.ts';
import { asFields, type Fields } from '../core/values.ts';
import type { ReportData } from '../reports/page.ts';

const terminal = terminalForTests('--history', '0');
let catalog: ItemCatalog;
let items: InventoryItem[];
let outlets: string[];
let vendor: string;
let voidreasonunkid: unknown;

const call = (outletunkid: string, path: string, args: object) => terminal.call(path, args, { outletunkid });
const data = async <Data>(path: string, args: object) => (await call(outlets[0], path, args))['data'] as Data;

interface Body {
  item_detail: object[];
}

interface Kind {
  blank(by: defaults.Author): Body;
  header: string;
  line(item: InventoryItem, by: defaults.Author): object;
  /** The line's field. */
  quantity: 'qty' | 'quantity';
  /** Of the quantities that are written. */
  sign?: -1;
  /** The paths, and their name for the id. */
  paths: [save: string, read: string, voiding: string, id: string];
  toWire?(body: Body, by: defaults.Author): object;
  fromWire?(data: unknown): Body;
  /** The step after which it can't be changed. */
  closing?: string;
  /** What one written unit does to the stock of its own outlet, and of the other. */
  effect(isClosed: boolean): [number, number];
}

const priced = {
  header: 'order_detail',
  quantity: 'qty',
  line({ name, itemmasterunkid: linkmappingunkid }, { now }) {
    const line = defaults.newPurchaseLine({ name, linkmappingunkid, rate: 2, taxgroupunkid: '' }, now);
    getTranDetail(line, testMaster({}), catalog);
    return line;
  },
} satisfies Partial<Kind>;

const folios = (type: 'GRN' | 'GR'): Kind => ({
  ...priced,
  blank: (by) => folio.createDefaultGRN(by, type),
  paths: ['folio/save', 'folio/get', 'folio/void', 'foliounkid'],
  toWire: (body, by) => [folio.toFolio(body as folio.PricedFolio, catalog, 2, by)],
  fromWire: (rows) => folio.toPriced((rows as folio.PurchaseFolio[])[0], type === 'GR'),
  effect: () => [type === 'GR' ? -1 : 1, 0],
});

const vouchers = (blank: Kind['blank'], own: Partial<Kind> = {}): Kind => ({
  blank,
  header: 'voucher_detail',
  quantity: 'quantity',
  line: (item, by) => newVoucherLine(item, catalog, by),
  paths: ['inv_voucher/saveps', 'inv_voucher/getrecord', 'inv_voucher/void_voucher', 'voucherunkid'],
  effect: () => [1, 0],
  ...own,
});

const KINDS: Record<string, Kind> = {
  order: {
    ...priced,
    blank: defaults.createDefaultPo,
    paths: [
      'inv_purchaseorder/savepo',
      'inv_purchaseorder/getpodetail',
      'inv_purchaseorder/voidPO',
      'purchaseorderunkid',
    ],
    closing: 'APPROVED',
    effect: () => [0, 0],
  },
  receipt: folios('GRN'),
  return: folios('GR'),
  indent: {
    blank: createDefaultIndent,
    header: 'indent_detail',
    quantity: 'quantity',
    line: (item, { now }) => newIndentLine(item, catalog, now),
    paths: ['inv_indent/saveIndent', 'inv_indent/getrecord', 'inv_indent/void_indent', 'indentunkid'],
    closing: 'APPROVED',
    effect: () => [0, 0],
  },
  transfer: vouchers(defaults.createDefaultStockT, {
    closing: 'RECEIVED',
    effect: (isClosed) => [-1, +isClosed],
  }),
  count: vouchers(defaults.createDefaultPhysicalStock, {
    closing: 'PROCESSED',
    effect: (isClosed) => [+isClosed, 0],
  }),
  adjustment: vouchers(defaults.createDefaultStockAdjustment, { sign: -1, effect: () => [-1, 0] }),
  production: vouchers(defaults.createDefaultManufacture),
  marketList: {
    blank: createDefaultML,
    header: 'marketlist_detail',
    quantity: 'qty',
    line: (item, { now }) => newMarketLine(item, catalog, now),
    paths: [
      'inv_marketlist/saveMarketlist',
      'inv_marketlist/getRecord',
      'inv_marketlist/void_voucher',
      'marketlistunkid',
    ],
    effect: () => [0, 0],
  },
};

/** What the run itself remembers of a document. Quantities are in base units. */
interface Written {
  kind: Kind;
  id: unknown;
  by: defaults.Author;
  ends: string[];
  lines: { item: string; factor: number; quantity: number }[];
  state: 'open' | 'closed' | 'voided';
}

const amount = fc.integer({ min: 1, max: 400 }).map((count) => count / 10);
const draft = fc.record({
  outlet: fc.nat(1),
  daysBack: fc.nat(3),
  lines: fc.array(fc.record({ item: fc.nat(3), unit: fc.nat(), amount }), { minLength: 1, maxLength: 3 }),
});
const step = fc.record({
  action: fc.constantFrom('change', 'drop', 'close', 'close', 'void'),
  pick: fc.nat(),
  amount,
});
type Drawn<Arbitrary> = Arbitrary extends fc.Arbitrary<infer Value> ? Value : never;

const send = ({ kind, by }: Pick<Written, 'kind' | 'by'>, body: Body) =>
  call(by.origin.outletunkid, kind.paths[0], kind.toWire?.(body, by) ?? body);

async function write(kind: Kind, { outlet, daysBack, lines: drawn }: Drawn<typeof draft>): Promise<Written> {
  const ends = [outlets[outlet], outlets[1 - outlet]];
  const [filterdate, voucher_time] = [dateText(addDays(-daysBack)), '12:00:00'];
  const by = {
    origin: { outletunkid: ends[0], terminalunkid: '', userunkid: '' },
    now: `${filterdate} ${voucher_time}`,
  };
  const body = kind.blank(by);
  const own = { filterdate, voucher_time, vendor, vendor_invoice_no: 'A1', to_outletunkid: ends[1] };
  Object.assign(asFields(asFields(body)[kind.header]), own);
  const lines = drawn.map(({ item: at, unit, amount }) => {
    const item = items[at];
    const units = catalog.unitsOf(item.itemmasterunkid);
    const { unitunkid, c_factor: factor } = units[unit % units.length];
    body.item_detail.push({ ...kind.line(item, by), unitunkid, [kind.quantity]: amount * (kind.sign ?? 1) });
    return { item: item.itemmasterunkid, factor, quantity: amount * factor };
  });
  const reply = await send({ kind, by }, body);
  expect(reply).toMatchObject({ statusCode: 200 });
  return { kind, id: reply['voucherId'] ?? reply[kind.paths[3]], by, ends, lines, state: 'open' };
}

/** Also tried on closed and voided documents, which must refuse all but a void. */
async function take({ action, pick, amount }: Drawn<typeof step>, written: Written): Promise<void> {
  const { kind, id, lines, state } = written;
  const [, read, voiding, idName] = kind.paths;
  if (action === 'void') {
    expect(await call(written.ends[0], voiding, { [idName]: id, voidreasonunkid })).toMatchObject({
      statusCode: 200,
    });
    written.state = 'voided';
    return;
  }
  const stored = await data<Body>(read, { id, [idName]: id });
  const body = kind.fromWire?.(stored) ?? stored;
  const at = pick % lines.length;
  const line = asFields(body.item_detail[at]);
  // The first line always stays.
  const isDropped = !lines[at].quantity || (action === 'drop' && at > 0);
  const closes = action === 'close' && kind.closing;
  if (closes) asFields(asFields(body)[kind.header])['status'] = closes;
  else if (isDropped) line['isvoid'] = 1;
  else line[kind.quantity] = amount * (kind.sign ?? 1);

  expect((await send(written, body))['statusCode'] === 200).toBe(state === 'open');
  if (state !== 'open') return;
  if (closes) written.state = 'closed';
  else lines[at].quantity = isDropped ? 0 : amount * lines[at].factor;
}

function sumOf(documents: Written[], outlet: string, item: string, day: string): number {
  return documents
    .filter(({ state, by, ends }) => {
      // What another outlet has sent comes when it is received.
      const cameOn = outlet === ends[0] ? by.now.slice(0, 10) : dateText();
      return state !== 'voided' && cameOn <= day;
    })
    .flatMap(({ kind, state, ends, lines }) =>
      lines.map((line) =>
        line.item === item ? line.quantity * kind.effect(state === 'closed')[ends.indexOf(outlet)] : 0,
      ),
    )
    .reduce((sum, quantity) => sum + quantity, 0);
}

async function onHand(outletunkid: string, reference_date: string): Promise<number[]> {
  const itemmasterunkid = items.map((item) => item.itemmasterunkid).join();
  const levels = await data<StockLevel[]>('inv_voucher/get_stock', {
    outletunkid,
    reference_date,
    itemmasterunkid,
  });
  return levels.map((level) => Number(level.stock_on_hand));
}

/** A report's column, summed for each item. */
async function reported(name: string, caption: string, filters: Fields): Promise<number[]> {
  const reply = await terminal.call<{ report_data: ReportData }>(`report/${name}`, filters);
  const [{ columns, lines }] = reply.report_data.tables;
  const at = columns.findIndex((column) => column.caption === caption);
  return items.map((item) =>
    lines
      .filter(({ cells }) => cells.includes(item.name))
      .reduce((sum, { cells }) => sum + Number(cells[at]), 0),
  );
}

async function prepare(): Promise<void> {
  await terminal.demo('reset', {});
  await terminal.login('admin');
  const all = await terminal.demo<{ outletunkid: string; outlettype: string }[]>('table/outlet');
  outlets = all.filter((row) => ['STORE', 'BOTH'].includes(row.outlettype)).map((row) => row.outletunkid);
  const stock = await data<{ items: InventoryItem[]; units: InventoryUnit[] }>(
    'inv_item/getInventoryData',
    {},
  );
  catalog = new ItemCatalog(stock.items, stock.units);
  items = stock.items.filter(({ name }) => /^(Table wine|Lager|Flour|Tomato sauce)/.test(name));
  [{ supplier: vendor }] = await terminal.demo<{ supplier: string }[]>('table/document?type=8');
  [{ reasonunkid: voidreasonunkid }] = await data<Fields[]>('reason/getreasonlist', { id: 6 });
}

it('holds, after any run of all nine kinds, the stock that the live documents add up to', () => {
  const kinds = Object.values(KINDS);
  const drafts = fc.array(draft, { minLength: kinds.length, maxLength: 3 * kinds.length, size: 'max' });
  const steps = fc.array(step, { maxLength: 60, size: 'max' });
  const holds = fc.asyncProperty(drafts, steps, async (drawn, taken) => {
    await prepare();
    const views = outlets.flatMap((outlet) =>
      [0, 2].map((back) => [outlet, dateText(addDays(-back))] as const),
    );
    const seeded = await Promise.all(views.map((view) => onHand(...view)));
    const documents: Written[] = [];
    for (const [at, one] of drawn.entries()) documents.push(await write(kinds[at % kinds.length], one));
    for (const one of taken) await take(one, documents[one.pick % documents.length]);

    for (const [at, [outletunkid, day]] of views.entries()) {
      const stock = items.map(
        ({ itemmasterunkid: id }, n) =>
          expect.closeTo(seeded[at][n] + sumOf(documents, outletunkid, id, day), 2) as number,
      );
      const since = (startDate: string) => ({ outletunkid, startDate, endDate: day });
      expect({
        onHand: await onHand(outletunkid, day),
        report: await reported('stockonhand', 'In stock', since(day)),
        valuation: await reported('stockvaluation', 'In stock', since(dateText(addDays(-2)))),
        movements: await reported('stockmovements', 'Quantity', since('2000-01-01')),
      }).toEqual({ onHand: stock, report: stock, valuation: stock, movements: stock });
    }
  });
  return fc.assert(holds, { numRuns: 6, seed: seedOf(process.env['SEED']), endOnFailure: true });
});
