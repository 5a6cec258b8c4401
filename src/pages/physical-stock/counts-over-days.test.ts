import fc from 'fast-check';
import { terminalForTests } from '../../../back-office/core/test-terminal.ts';
import type { Fields } from '../../../back-office/core/values.ts';
import { dateText, timeText } from '../../core/dates/date-forms.ts';
import type { InventoryItem, InventoryUnit } from '../../core/records/master-data.ts';
import { sameId, type Id } from '../../core/records/values.ts';
import { createDefaultPhysicalStock } from '../../services/inventory/engine/defaults.ts';
import { ItemCatalog } from '../../services/inventory/engine/item-catalog.ts';
import {
  atEnd,
  type BookTime,
  type Change,
  type Stock,
} from '../../services/inventory/engine/late-papers.ts';
import type { StockLevel } from '../../services/inventory/engine/records.ts';
import {
  computeCount,
  isOfOpeningStock,
  newVoucherLine,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { seedOf } from '../../order/engine/testing/random-order.fixture.ts';
import { findTime, readBooks } from '../new-ps-form/count-time.ts';
import { bringUpToDate, readNews, type CountKeeper, type News } from './outdated-count.ts';
import type { Count } from './physical-stock.rules.ts';

const NAMES = ['Rice', 'Flour'];
const FULL = 1_000_000;
const LAST_DAY = '2100-01-01';

/** When a count was made: as it is typed, or on paper at the start or the end of the day that it is for. */
type Moment = 'now' | 'start' | 'end';

/** On the books, under a day; a count of opening stock stands at its start. */
interface Entry {
  /** When the goods moved, or the count was processed. */
  step: number;
  day: string;
  quantity: number;
  isOpening?: boolean;
  /** When it was booked; a paper that nobody has brought yet hasn't been. */
  booked?: number;
}

/** One item, as it lies there and as the books should have it. */
interface Shelf {
  id: Id;
  quantity: number;
  booked: number;
  /** What lay there before each step. */
  history: number[];
  /** Goods that came or went with a note, which may come later than they. */
  moves: Entry[];
  /** Differences that were counted. */
  found: (Entry & { count: Id })[];
  /** When each processed count was made that nobody has voided. */
  counted: Map<Id, number>;
}

interface Written {
  id: Id;
  day: string;
  isOpening: boolean;
  /** When each item was counted, and how much. */
  lines: Record<string, { step: number; quantity: number }>;
}

const terminal = terminalForTests('--history', '0');
let outletunkid: string;
let catalog: ItemCatalog;
let shelves: Record<string, Shelf>;
let counts: Written[];
let processed: Id[];
let step: number;
let now: Date;
let workingDay: string;
/** The first step of each working day. */
let starts: Record<string, number>;

const data = async <Data>(path: string, args: object) =>
  (await terminal.call(path, args, { outletunkid }))['data'] as Data;
const save = (count: Count) => terminal.call('inv_voucher/saveps', count, { outletunkid });
const record = (id: Id) => data<Count>('inv_voucher/getrecord', { id });

async function read({ filterdate, stockID }: BookTime, ids: Id[]): Promise<Stock> {
  const rows = await data<StockLevel[]>('inv_voucher/get_stock', {
    reference_date: filterdate,
    itemmasterunkid: ids.join(),
    stockID,
    outletunkid,
  });
  return new Map(rows.map((row) => [String(row.itemmasterunkid), Number(row.stock_on_hand)]));
}

const latestDay = () => dateText(new Date(now.getTime() + 24 * 3600_000));
const workingTime = () => `${workingDay} ${timeText(now)}`;

async function begin(): Promise<void> {
  now = new Date(2030, 0, 1, 9);
  workingDay = dateText(now);
  await terminal.demo('table/document', { where: { type: '5' }, set: { type: 'none' } });
  shelves = {};
  for (const { name, itemmasterunkid: id } of catalog.active.filter((item) => NAMES.includes(item.name))) {
    await terminal.demo('table/stock_move', { where: { item: id }, set: { item: 'none' } });
    await book(id, '2020-01-01', FULL);
    shelves[name] = {
      id,
      quantity: FULL,
      booked: FULL,
      history: [FULL],
      moves: [],
      found: [],
      counted: new Map(),
    };
  }
  counts = [];
  processed = [];
  step = 0;
  starts = { [workingDay]: 0 };
}

const book = (item: Id, day: string, quantity: number) =>
  terminal.demo('table/stock_move', { add: { document: '1', outlet: outletunkid, item, day, quantity } });

/** As the back office does it: today is closed towards tomorrow, and an earlier day towards today. */
function closeDay(): void {
  const today = dateText(now);
  if (workingDay > today) return;
  const next = new Date(now);
  if (workingDay === today) next.setDate(next.getDate() + 1);
  workingDay = dateText(next);
  starts[workingDay] = step;
}

async function bookNote(shelf: Shelf, note: Entry): Promise<void> {
  await book(shelf.id, note.day, note.quantity);
  note.booked = step;
  shelf.booked += note.quantity;
}

/** Goods of an outlet that is a day ahead bear its date. */
async function move(name: string, quantity: number, paper: 'own day' | 'ahead' | 'late'): Promise<void> {
  const shelf = shelves[name];
  const day = paper === 'ahead' ? [workingDay, dateText(now)].sort()[1] : workingDay;
  const note = { step, day, quantity };
  shelf.moves.push(note);
  shelf.quantity += quantity;
  if (paper !== 'late') await bookNote(shelf, note);
}

/** Under the day on which the goods moved. */
async function bringPapers(name: string): Promise<void> {
  for (const note of shelves[name].moves) if (note.booked === undefined) await bookNote(shelves[name], note);
}

/** On the books of a day's start or end. */
const isIn = (one: Entry, day: string, isOpening: boolean) =>
  one.day < day || (one.day === day && (!isOpening || !!one.isOpening));

const entriesOf = (names: string[]) =>
  names
    .flatMap((name) => [...shelves[name].moves, ...shelves[name].found])
    .filter((one) => one.booked !== undefined);

/** Whether it was counted, at the step `at`, before anything came that those books don't have yet. */
const isBefore = (names: string[], at: number, day: string, isOpening: boolean) =>
  entriesOf(names).every((one) => one.step >= at || isIn(one, day, isOpening));

/** Whether those books hold just what was booked then. */
const isBeside = (names: string[], at: number, day: string, isOpening: boolean) =>
  entriesOf(names).every((one) => one.step < at === isIn(one, day, isOpening));

/** On the form, whose user answers as it was. */
async function writeCount(names: string[], moment: Moment, recalled?: Written): Promise<void> {
  const by = { origin: { outletunkid, terminalunkid: '', userunkid: '' }, now: workingTime() };
  const count: Count = recalled ? await record(recalled.id) : createDefaultPhysicalStock(by);
  const { voucher_detail: header, item_detail: all } = count;
  const day = header.filterdate;
  const end = Object.keys(starts)
    .sort()
    .find((other) => other > day);
  let at = step;
  if (moment === 'start' && isOfOpeningStock(header) && isBeside(names, starts[day], day, true))
    at = starts[day];
  if (moment === 'end' && end && isBeside(names, starts[end], day, false)) at = starts[end];

  const written: Written = { id: '', day, isOpening: true, lines: { ...recalled?.lines } };
  const ids = names.map((name) => shelves[name].id);
  const clock = { now, workingTime: by.now, latestDay: latestDay() };
  const { booked, fieldsOf } = await readBooks(header, ids, read, clock);
  const lines = names.map((name) => {
    const { id, history } = shelves[name];
    const stored = all.find((one) => sameId(one.itemmasterunkid, id));
    const line = stored ?? { ...newVoucherLine(catalog.item(id)!, catalog, by), physicalstock: 1 };
    if (!stored) all.push(line);
    const physicalstock = history[at];
    written.lines[name] = { step: at, quantity: physicalstock };
    return Object.assign(line, { physicalstock, ...fieldsOf(id) });
  });
  const found = await findTime(
    { time: header, lines, booked, workingDay },
    {
      read,
      askWhetherBefore: (time) =>
        Promise.resolve(isBefore(names, at, time.filterdate, isOfOpeningStock(time))),
    },
  );
  for (const line of lines) computeCount(Object.assign(line, found!.fieldsOf(line)));
  header.stockID = found!.time.stockID;
  written.isOpening = isOfOpeningStock(header);
  written.id = (await save(count))['voucherId'] as Id;
  counts = [...counts.filter((one) => one !== recalled), written];
}

const lastCount = (name: string) => Math.max(-1, ...shelves[name].counted.values());

/** One answer for all of them; nothing where they differ. */
const agreed = (answers: boolean[]) =>
  Promise.resolve(new Set(answers).size > 1 ? undefined : (answers[0] ?? true));

/** What the books hold once it is processed: what was counted, and what has moved since. */
function stockAfter({ lines }: Written, name: string): number {
  const { step: at, quantity } = lines[name];
  const { moves, booked } = shelves[name];
  if (at < lastCount(name)) return booked;
  const since = moves.filter((one) => one.step >= at && one.booked !== undefined);
  return since.reduce((sum, one) => sum + one.quantity, quantity);
}

/** In the register, whose user answers as it was, and steps back where no answer fits all items. */
function keeperOf(written: Written): CountKeeper {
  const { lines } = written;
  const areBeside = (changes: Change[], moment: 'then' | 'now') =>
    changes.every(({ line: { name }, [moment]: stock }) => {
      const difference = lines[name].quantity - stock;
      return shelves[name].booked + difference === stockAfter(written, name);
    });
  return {
    // The register is wrong where a count was typed a day late and that day's papers came later still: he steps back.
    acceptsCorrection: (changes) => Promise.resolve(areBeside(changes, 'now')),
    isRight: (clashes) => agreed(clashes.map(({ line: { name } }) => lines[name].step >= lastCount(name))),
    wasBefore: (changes) =>
      Promise.resolve(areBeside(changes, 'then') || (areBeside(changes, 'now') ? false : undefined)),
  };
}

async function newsOf(count: Count): Promise<News> {
  const reader = {
    list: async (filterdateYMD: string, showvoid: 0 | 1) => {
      const rows = await data<Fields[]>('inv_voucher/list', {
        filterdateYMD,
        showvoid,
        foliotypeunkid: 5,
        outletunkid,
      });
      return rows.map((row) => ({
        id: row['voucherunkid'] as Id,
        status: row['status'] as string,
        isvoid: showvoid,
      }));
    },
    record,
    stock: read,
  };
  return readNews(count, reader, { now, workingDay, latestDay: latestDay() });
}

async function processCount(written: Written): Promise<void> {
  const count = await record(written.id);
  if (!(await bringUpToDate(await newsOf(count), keeperOf(written)))) return;

  const stamp = { modified_datetime: workingTime(), processing_date: dateText(now) };
  Object.assign(count.voucher_detail, { status: 'PROCESSED', ...stamp });
  await save(count);
  counts = counts.filter((one) => one !== written);
  processed.push(written.id);
  const { day, isOpening } = written;
  for (const [name, { step: at }] of Object.entries(written.lines)) {
    const shelf = shelves[name];
    if (at < lastCount(name)) continue;
    const booked = stockAfter(written, name);
    shelf.found.push({
      count: written.id,
      step,
      booked: step,
      day,
      isOpening,
      quantity: booked - shelf.booked,
    });
    shelf.booked = booked;
    shelf.counted.set(written.id, at);
    // What it found missing is booked: nobody brings the paper any more.
    shelf.moves = shelf.moves.filter((one) => one.booked !== undefined || one.step >= at);
  }
}

async function voidCount(voucherunkid: Id): Promise<void> {
  const [{ reasonunkid: voidreasonunkid }] = await terminal.demo('table/reason');
  await terminal.call('inv_voucher/void_voucher', { voucherunkid, voidreasonunkid }, { outletunkid });
  processed = processed.filter((id) => id !== voucherunkid);
  for (const shelf of Object.values(shelves)) {
    shelf.counted.delete(voucherunkid);
    for (const { count, quantity, ...entry } of shelf.found) {
      if (count !== voucherunkid) continue;
      // No goods move: it was never so.
      shelf.moves.push({ ...entry, step: -1, quantity: -quantity, booked: step });
      shelf.booked -= quantity;
    }
  }
}

const item = fc.constantFrom(...NAMES);
const names = fc.subarray(NAMES, { minLength: 1 });
const moment = fc.constantFrom<Moment[]>('now', 'now', 'start', 'end');
const paper = fc.constantFrom('own day' as const, 'ahead' as const, 'late' as const);
const pick = fc.nat();
const does = <Name extends string>(name: Name) => fc.constant(name);
const action = fc.oneof(
  fc.record({ does: does('wait'), hours: fc.integer({ min: 1, max: 9 }) }),
  fc.record({ does: does('close the day') }),
  fc.record({ does: does('move'), item, quantity: fc.integer({ min: -9, max: 9 }), paper }),
  fc.record({ does: does('bring papers'), item }),
  fc.record({ does: does('lose'), item, quantity: fc.integer({ min: 1, max: 3 }) }),
  fc.record({ does: does('count'), names, moment }),
  fc.record({ does: does('count again'), names, moment, pick }),
  fc.record({ does: does('process'), pick }),
  fc.record({ does: does('void'), pick }),
);
type Action = typeof action extends fc.Arbitrary<infer Value> ? Value : never;

/** Where nobody can tell which count came first, equal sums decide: here none are equal by chance. */
const distinct = (quantity: number) => quantity * 1000 + Math.sign(quantity) * step;

async function act(one: Action): Promise<void> {
  if (one.does === 'wait') now.setHours(now.getHours() + one.hours);
  else if (one.does === 'close the day') closeDay();
  else if (one.does === 'move') await move(one.item, distinct(one.quantity), one.paper);
  else if (one.does === 'bring papers') await bringPapers(one.item);
  else if (one.does === 'lose') shelves[one.item].quantity -= distinct(one.quantity);
  else if (one.does === 'count') await writeCount(one.names, one.moment);
  else if (one.does === 'void') {
    if (processed.length) await voidCount(processed[one.pick % processed.length]);
  } else if (!counts.length) return;
  else if (one.does === 'count again')
    await writeCount(one.names, one.moment, counts[one.pick % counts.length]);
  else await processCount(counts[one.pick % counts.length]);
}

async function take(one: Action): Promise<void> {
  step++;
  now.setMinutes(now.getMinutes() + 1);
  for (const shelf of Object.values(shelves)) shelf.history[step] = shelf.quantity;
  await act(one);
  const all = Object.values(shelves);
  const booked = await read(
    atEnd(LAST_DAY),
    all.map((shelf) => shelf.id),
  );
  expect([...booked.values()]).toEqual(all.map((shelf) => shelf.booked));
}

beforeEach(async () => {
  await terminal.login('admin');
  [{ outletunkid }] = await terminal.demo<{ outletunkid: string }[]>('table/outlet?outlettype=BOTH');
  const stock = await data<{ items: InventoryItem[]; units: InventoryUnit[] }>(
    'inv_item/getInventoryData',
    {},
  );
  catalog = new ItemCatalog(stock.items, stock.units);
});

it('reckons with a count of weeks ago that was processed after this one was written', async () => {
  await begin();
  for (const hours of [1, 24 * 25]) {
    await take({ does: 'wait', hours });
    await take({ does: 'close the day' });
    await take({ does: 'lose', item: 'Rice', quantity: 1 });
    await take({ does: 'count', names: ['Rice'], moment: 'now' });
  }
  for (let process = 0; process < 2; process++) await take({ does: 'process', pick: 0 });
  expect(counts).toHaveLength(0);
  expect(shelves['Rice'].booked).toBe(shelves['Rice'].quantity);
});

/** Of a hundred: missing in the evening, issued after that, and booked the next morning. */
it.each([
  ['a forgotten note that explains most of it', [31, 0, 30], [-30]],
  ['the same, when more was issued in the evening', [31, 2, 30], [-32]],
  ["an ordinary morning's goods", [4, 0, 6], []],
  ['a small note that explains all of it', [4, 0, 4], [-4]],
])('asks about %s: %j', async (_, hundredths, asked) => {
  const [missing, evening, morning] = hundredths.map((share) => (share * FULL) / 100);
  await begin();
  shelves['Rice'].quantity -= missing;
  shelves['Rice'].history[step] = shelves['Rice'].quantity;
  await writeCount(['Rice'], 'now');
  if (evening) await move('Rice', -evening, 'own day');
  now.setHours(now.getHours() + 24);
  closeDay();
  await move('Rice', -morning, 'own day');
  const changes: number[] = [];
  await bringUpToDate(await newsOf(await record(counts[0].id)), {
    acceptsCorrection: () => Promise.resolve(true),
    isRight: () => Promise.resolve(true),
    wasBefore: (all) => {
      changes.push(...all.map((one) => ((one.now - one.then) * 100) / FULL));
      return Promise.resolve(true);
    },
  });
  expect(changes).toEqual(asked);
});

it('books what lay there at the last count, and what has moved since', async () => {
  const actions = fc.array(action, { minLength: 20, maxLength: 60, size: 'max' });
  const holds = fc.asyncProperty(actions, async (drawn) => {
    await begin();
    for (const one of drawn) await take(one);
    // One more count says how it is, whatever was left open.
    await take({ does: 'count', names: NAMES, moment: 'now' });
    await take({ does: 'process', pick: counts.length - 1 });
    for (const shelf of Object.values(shelves)) expect(shelf.booked).toBe(shelf.quantity);
  });
  const seed = seedOf(process.env['SEED']);
  await fc.assert(holds, { numRuns: 20, seed, endOnFailure: !process.env['SHRINK'] });
});
