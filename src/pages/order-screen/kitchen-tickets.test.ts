import { deepStrictEqual } from 'node:assert';
import { holdCourse, isChanged, isHeld, noteWords } from '../../order/engine/kitchen.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import {
  type OrderItemLine,
  type OrderRecord,
  ReceiptType,
  VoidKind,
} from '../../order/engine/order-record.ts';
import { orderOf, testMaster } from '../../order/engine/testing/master.fixture.ts';
import { Random, seedOf, UNTIMED } from '../../order/engine/testing/random-order.fixture.ts';
import { LineState, nextItemOrderId } from '../../order/items/line.rules.ts';
import { PendingVoids } from '../../order/items/pending-voids.ts';
import { markedAsSaved } from '../../order/roads/save.rules.ts';
import { getItemsForLabelPrint } from '../../print/engine/label-items.ts';
import { recordsOf } from '../../print/engine/printing.fixture.ts';
import { getItemsForKot } from '../../print/engine/ticket-items.ts';
import { holdOrFire, qualifies } from './order-side/bulk/bulk.rules.ts';
import { dropVoidedLine, keepPendingVoid } from './order-side/lines/line-result.rules.ts';

const master = testMaster();
const model = new OrderItemModel(master);
const pendingVoids = new PendingVoids(master);
const VOIDED = { void: VoidKind.voidItem, reason: '9' };

/** A waiter's changes to one order, and all that its printers have got. */
class Table {
  order: OrderRecord = orderOf();
  readonly tickets: string[] = [];
  /** By dish: what the tickets add up to, the same without the voids, and the labels. */
  readonly kitchen: Record<string, number> = {};
  readonly units: Record<string, number> = {};
  readonly labels: Record<string, number> = {};

  get lines(): OrderItemLine[] {
    return this.order.orderdata;
  }

  add(dish: string): void {
    const product = { productunkid: dish, product_name: dish, printon_kot: '1', kotunkid: 'K', price: 10 };
    const course = { courseunkid: dish < 'C' ? '1' : '2', label_deviceunkid: 'L' };
    const line = model.prepareItem({ ...product, ...course, quantity: 1 });
    const equal = this.lines[model.getIndexOfItem(ReceiptType.plain, this.lines, line)] as
      typeof line | undefined;
    if (equal) this.raise(equal);
    else this.lines.push({ ...line, itemorderid: nextItemOrderId(this.lines) });
  }

  raise(line: OrderItemLine): void {
    const pending = this.pendingOf(line);
    if (pending) keepPendingVoid(this.lines, pending, pendingVoids.resize(pending, line, -1) ?? {});
    model.addQuantity(line, 1);
  }

  lower(line: OrderItemLine): void {
    if (line.quantity === 1) return this.void(line);
    if (line.addFlag === LineState.saved && line.quantity <= line.oldquantity) {
      const pending = this.pendingOf(line);
      const part = pending ? pendingVoids.resize(pending, line, 1) : pendingVoids.create(line, 1, VOIDED);
      keepPendingVoid(this.lines, pending, part ?? {});
    }
    model.removeQuantity(line, 1);
  }

  void(line: OrderItemLine): void {
    const pending = this.pendingOf(line);
    if (line.addFlag === LineState.saved && (pending || line.quantity > line.oldquantity))
      model.addQuantity(line, line.oldquantity - line.quantity);
    Object.assign(line, VOIDED);
    model.updateItemFlag(line);
    keepPendingVoid(this.lines, pending, {});
    dropVoidedLine(this.order, line);
  }

  save(online: boolean): void {
    const ticket = getItemsForKot(recordsOf(), this.lines, 'K', 'KOT');
    this.tickets.push(
      ticket.map(({ quantity, itemname, state }) => `${quantity} ${itemname} ${state}`).join(', '),
    );
    for (const { itemname, state, quantity } of ticket) {
      count(this.kitchen, itemname, state === 'voided' ? -quantity : quantity);
      if (state !== 'voided') count(this.units, itemname, quantity);
    }
    for (const { line } of getItemsForLabelPrint(this.lines, 'L')) count(this.labels, line.product_name, 1);
    this.order = markedAsSaved(this.order);
    if (online) for (const line of this.lines) line.foliodetailunkid ??= String(master.hashCode());
    noteWords(this.lines);
  }

  private pendingOf(line: OrderItemLine): OrderItemLine | undefined {
    return pendingVoids.find(ReceiptType.plain, this.lines, line);
  }
}

function count(sums: Record<string, number>, dish: string, units: number): void {
  sums[dish] = (sums[dish] ?? 0) + units;
  if (!sums[dish]) delete sums[dish];
}

type Step = (table: Table, line: OrderItemLine, random: Random) => void;

/** Each changes a line or its course, or saves. */
const STEPS: Record<string, Step> = {
  add: (table, _, random) => table.add(random.of(['A', 'B', 'C'])),
  raise: (table, line) => table.raise(line),
  lower: (table, line) => table.lower(line),
  void: (table, line) => table.void(line),
  remark: (_, line, random) => void (line.remark = random.of(['', 'No onion', 'Nut allergy'])),
  hold: (_, line) => void (qualifies(line, 1) && holdOrFire([line], 1)),
  fire: (_, line) => void (qualifies(line, 0) && holdOrFire([line], 0)),
  'hold course': (table, line) => void holdCourse(table.lines, line.courseunkid, 1, true),
  'fire course': (table, line) => void holdCourse(table.lines, line.courseunkid, 0, true),
  'save online': (table) => table.save(true),
  'save offline': (table) => table.save(false),
};

const EVENINGS = Number(process.env['RANDOM_ORDERS'] ?? 5000);

it(`${EVENINGS} random evenings: the kitchen's tickets and the labels add up to the order`, UNTIMED, () => {
  const random = new Random(seedOf(process.env['SEED']));
  for (let evening = 0; evening < EVENINGS; evening++) {
    const table = new Table();
    const done = Array.from({ length: random.int(2, 15) }, () => random.of(Object.keys(STEPS)));
    for (const step of done) {
      const line = random.of(table.lines.filter(isLive)) as OrderItemLine | undefined;
      if (line || step === 'add') STEPS[step](table, line!, random);
    }
    table.save(true);
    const ordered: Record<string, number> = {};
    for (const line of table.lines.filter((one) => isLive(one) && !isHeld(one)))
      count(ordered, line.product_name, line.quantity);
    const story = `${done.join(', ')}: ${table.tickets.join(' / ')}`;
    deepStrictEqual([table.kitchen, table.labels], [ordered, table.units], story);
  }
});

it.each<[string, string, string?]>([
  ['A3 hold save, fire raise', '4 A added'],
  ['A3 hold save, fire lower', '2 A added'],
  ['A3 hold save, fire void', ''],
  ['A3 hold save, raise fire', '4 A added'],
  ['A2 save, void, B1 hold-course save, fire-course', '1 B added'],
  ['A2 save, lower, B1 hold-course', '1 A voided'],
  ['A2 save, remark', '', 'A'],
  ['A2 save, remark raise', '1 A added', 'A'],
  ['A2 hold save, remark', ''],
  ['A2 hold save, remark fire', '2 A added'],
  ['A2 save, remark void', '2 A voided'],
])('%s: the last ticket says "%s", and not how %s has changed', (story, ticket, changed = '') => {
  const table = new Table();
  for (const word of story.split(/[ ,]+/)) {
    const [, dish, units] = /^([A-C])(\d)$/.exec(word) ?? [];
    for (let unit = 0; unit < Number(units ?? 0); unit++) table.add(dish);
    if (word === 'save') table.save(false);
    else if (word === 'remark') table.lines[0].remark = 'Nut allergy';
    else if (!dish) STEPS[word.replace('-', ' ')](table, table.lines.filter(isLive).at(-1)!, new Random(1));
  }
  const unheard = table.lines.filter(isChanged).map((line) => line.product_name);
  table.save(true);
  expect([table.tickets.at(-1), unheard.join()]).toEqual([ticket, changed]);
});

it('a dish takes back no voided part of the same dish with a remark', () => {
  const table = new Table();
  table.add('A');
  table.lines[0].remark = 'No onion';
  for (const dish of ['A', 'A']) table.add(dish);
  table.raise(table.lines[0]);
  table.save(true);
  const [without, plain] = table.lines;
  table.lower(without);
  table.raise(plain);
  table.save(true);
  expect(table.tickets).toEqual(['2 A new, 2 A new', '1 A added, 1 A voided']);
});
