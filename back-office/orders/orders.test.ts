/*
 * Drives the back office through its call interface and checks how it saves, merges, locks, lists
 * and accounts for orders. terminal signs a user in and wraps the calls, while open and newOrder
 * compose orders as a device would. withLine, withMore and edited return changed copies, so one
 * order that was read can serve as the common base of two competing edits. The tests share one set
 * of demo data, loaded once before the constants below and restored after each test. Totals are
 * checked against the same calculator that the devices use.
 */
import fc from 'fast-check';
import { DiscountTarget } from '../../src/order/engine/discount-calculator.ts';
import { OrderDataFilter } from '../../src/order/engine/order-data-filter.ts';
import { OrderItemModel } from '../../src/order/engine/order-item-model.ts';
import { round4 } from '../../src/order/engine/amounts.ts';
import { type OrderItemLine, type OrderRecord, VoidKind } from '../../src/order/engine/order-record.ts';
import { OrderTotalsCalculator } from '../../src/order/engine/order-totals.ts';
import { seedOf, UNTIMED } from '../../src/order/engine/testing/random-order.fixture.ts';
import { accountEntries, accounts } from '../accounts/tables.ts';
import { findProductBySku, stockOf } from '../catalog/look-ups.ts';
import { discounts, extraCharges, modifierGroups, paymentTypes, products } from '../catalog/tables.ts';
import { audit, outlets, users } from '../company/tables.ts';
import { unwrap } from '../core/call.ts';
import { addDays, dateText, dateTimeText, setClock } from '../core/clock.ts';
import { loadDomains, openData } from '../core/domains.ts';
import { signIn } from '../core/login.ts';
import { answer } from '../core/paths.ts';
import { query, restore } from '../core/store.ts';
import { terminals } from '../devices/tables.ts';
import { drawerOf } from '../shifts/drawer.ts';
import { endShift, runningShift, startShift } from '../shifts/running-shift.ts';
import { shifts } from '../shifts/tables.ts';
import { OrderComposer } from './compose.ts';
import type { OrderRow } from './lists.ts';
import { serverMaster } from './master.ts';
import { folios } from './tables.ts';

// The data must be open before the constants below are made, because they read the tables while
// the module loads.
await loadDomains();
openData({ seed: 'demo', products: 0, history: 4 });

const kitchen = outlets.all()[0];
const userId = (username: string) => users.find({ username })!.userunkid;
const [soup, bread] = ['101', '102'].map((sku) => findProductBySku(sku)!);
const cash = paymentTypes.all()[0];
/**
 * The time is fixed when this line runs, so parts made through this master carry the same
 * date-time throughout the tests.
 */
const master = serverMaster(userId('manager'));
const model = new OrderItemModel(master);
const totals = (order: OrderRecord) => new OrderTotalsCalculator(master).calculateOrderAmount(order);

interface Reply {
  status: string;
  foliounkid: string;
  saved_orders: { foliounkid: string; guestunkid: string; oldguestunkid: string }[];
  data: OrderRecord[];
  list: OrderRow[];
  count: number;
}

/**
 * The device id defaults to the user name. terminal() called twice is therefore the same device,
 * while terminal('cashier') is another one, which matters wherever a test needs two devices.
 */
function terminal(username = 'manager', appdeviceunkid = username) {
  const user = userId(username);
  const token = signIn({
    user,
    outlet: kitchen.outletunkid,
    device: '',
    deviceName: '',
    platform: 'electron',
  });
  const call = (url: string, data: object, outer = 'servicecontroller/doPost') => {
    const body = { url, data: JSON.stringify(data), userunkid: user, appdeviceunkid };
    // The trip through JSON leaves what a device would receive: undefined fields vanish and no
    // object is shared with the server's data.
    return JSON.parse(JSON.stringify(answer({ ...unwrap(outer, body), body, token, origin: '' }))) as Reply;
  };
  // Keyed by client key, so two orders with the same key cannot go in one call.
  const map = (orders: OrderRecord[]) =>
    Object.fromEntries(
      orders.map((order) => [order.guestdata.guestunkid, OrderDataFilter.filterOrderData(order)]),
    );
  const get = (foliounkid?: string) => call('order/get', { foliounkid }).data[0];
  const send = (url: string, ...orders: OrderRecord[]) => call(url, map(orders));
  const save = (order: OrderRecord) => send('order/save', order);
  return {
    ...{ call, get, send, save },
    // Reads back under the id from the reply, because a newly composed order does not know its
    // foliounkid yet.
    saveAndRead: (order: OrderRecord) => get(save(order).foliounkid),
    sync: (...orders: OrderRecord[]) => call('order/saveall', map(orders), 'sync/orders'),
  };
}

/**
 * Counts up for each composed order, so that no two share a client key unless a test sets it so.
 */
let lastKey = 1_700_000_000;
const open = (time = dateTimeText()) =>
  new OrderComposer(kitchen, {
    guestunkid: String(++lastKey),
    ordertype: 'DINEIN',
    time,
    userunkid: master.userId,
  });

/**
 * The default composer is made anew on each call, so orders do not share lines. The totals are
 * worked out before the order is handed over.
 */
function newOrder(composer = open().add(soup, 2)): OrderRecord {
  composer.totals();
  return composer.order;
}

function withLine(order: OrderRecord, product = bread): OrderRecord {
  // Cloned, so that the order passed in stays a usable older copy.
  const copy = structuredClone(order);
  copy.orderdata.push(model.prepareItem({ ...product, quantity: 1 }));
  totals(copy);
  return copy;
}

/**
 * Changes the first line only. More may be negative, or 0 to do no more than stamp the line with a
 * time.
 */
function withMore(order: OrderRecord, more: number, modified_time = dateTimeText()): OrderRecord {
  const copy = structuredClone(order);
  model.addQuantity(copy.orderdata[0], more);
  // Set after addQuantity, so that the time chosen by the test is the one that stands.
  copy.orderdata[0].modified_time = modified_time;
  totals(copy);
  return copy;
}

const quantities = (order: OrderRecord) => order.orderdata.map((line) => line.quantity);

// Tests change outlets, stock and shifts, and one moves the clock; without this the later ones
// would start from their leftovers.
afterEach(() => {
  restore();
  setClock();
});

describe('saving', () => {
  it('gives back any order with its totals and key, and an unchanged save changes nothing', UNTIMED, () => {
    const till = terminal();
    const modifiers = modifierGroups
      .all()
      .flatMap((group) => group.entries.map((e) => e.modifieritemtranunkid));
    // The fractional quantity 1.335 brings rounding into play. A discount may also be null, which
    // leaves the line without one.
    const line = fc.record({
      product: fc.constantFrom(...products.all().filter((product) => Number(product.price) > 6)),
      quantity: fc.constantFrom(1, 2, 3, 7, 1.335),
      chosen: fc.subarray(modifiers, { maxLength: 2 }),
      discount: fc.option(fc.constantFrom(...discounts.all().filter((d) => d.discount_type === '1'))),
    });
    const charge = fc.constantFrom(...extraCharges.all());
    fc.assert(
      fc.property(fc.array(line, { minLength: 1, maxLength: 4 }), charge, (lines, charged) => {
        const composer = open();
        for (const { product, quantity, chosen, discount } of lines) {
          composer.add(product, quantity, chosen);
          if (discount) composer.discount(discount);
        }
        // The charge is copied because the same table row is drawn again in other runs.
        composer.order.extrachargedata.push(
          new OrderTotalsCalculator(master).calculateExtracharge({ ...charged }, 0, 0),
        );
        // Worked out after the charge has been pushed, so it is part of the expected sums.
        const expected = composer.totals();

        const read = till.saveAndRead(composer.order);
        const version = read.guestdata.hash_code;
        expect(read.guestdata.guestunkid).toBe(composer.order.guestdata.guestunkid);
        expect(folios.get(read.guestdata.foliounkid)?.sums.finalTotal).toBe(expected.finalTotal);
        // Sends back exactly what was read. The hash_code is the version of the order, so an equal
        // one shows that nothing counted as a change.
        const again = till.saveAndRead(read);
        expect(again.guestdata.hash_code).toBe(version);
        expect(totals(again)).toEqual(expected);
        // Works the lines out again from their parts, which shows that the stored amounts follow
        // from them and are not just handed back.
        for (const item of again.orderdata) model.recalculateLine(item);
        expect(totals(again).finalTotal).toBe(expected.finalTotal);
      }),
      { numRuns: 200, seed: seedOf(process.env['SEED']) },
    );
  });

  it("gives an order its outlet's tax number, else that of a terminal which may belong to another", () => {
    const [own, others] = ['TAX 48-2201', 'TAX 48-2202'];
    const save = () => {
      const order = newOrder();
      // The order names a terminal that carries the other tax number, so both sources are at hand
      // in each save.
      order.guestdata.terminalunkid = terminals.find({ regno1: others })!.terminalunkid;
      return terminal().saveAndRead(order).guestdata.regno1;
    };
    expect(save()).toBe(own);
    // With regno1 emptied the terminal's number shows up. giveNumbers would stay with the outlet
    // if regno2 or regno3 were filled, so this also relies on those being empty.
    outlets.save({ ...kitchen, regno1: '' });
    expect(save()).toBe(others);
  });

  it('takes a repeated save once: it knows the first again, and refuses a later one', () => {
    const [till, order] = [terminal(), newOrder()];
    const first = till.saveAndRead(order);
    // The order still has no foliounkid here, so the repeat has to be recognised by other means
    // and must give the same result.
    expect(till.saveAndRead(order)).toEqual(first);
    const later = withLine(first);
    const second = till.saveAndRead(later);
    // The second sending of this copy is based on a version that the first has already replaced,
    // so it is refused and adds no second bread.
    expect(till.save(later).status).toBe('orderchanged');
    expect(till.get(first.guestdata.foliounkid)).toEqual(second);
    expect(quantities(second)).toEqual([2, 1]);
  });

  it('answers a stale copy with "orderchanged", but not for a print', () => {
    const till = terminal();
    const read = till.saveAndRead(newOrder());
    const { foliounkid } = read.guestdata;
    // The print happens between reading and saving, yet the save that follows still succeeds.
    till.call('order/updatePrintCount', { foliounkid, countertype: 'GUESTCHECK', counter: 2 });
    expect(till.save(withMore(read, 1)).status).toBe('success');
    expect(till.save(withLine(read)).status).toBe('orderchanged');
    // The quantity is 2 + 1 = 3. The copy was read before the print, but the counter stays at 2
    // because mergeHeader keeps the higher one.
    expect(till.get(foliounkid)).toMatchObject({
      orderdata: [{ quantity: 3, oldquantity: 3, addFlag: 1, updated: 0 }],
      guestdata: { guestcheck_print_counter: 2 },
    });
  });

  // The order is dated yesterday. A plain save is refused, while a sync keeps it under its own day
  // and marks it with syncedLate.
  it('refuses a closed day online, and keeps what is synchronised into it', () => {
    const order = newOrder(open(dateTimeText(addDays(-1))).add(soup));
    expect(terminal().save(order).status).toBe('error');
    const [saved] = terminal().sync(order).saved_orders;
    expect(folios.get(saved.foliounkid)).toMatchObject({ day: dateText(addDays(-1)), syncedLate: true });
  });

  // The flags stand for yesterday, today and tomorrow, with the working date already moved to
  // tomorrow. Under '1' only tomorrow is taken; under '0' today is taken as well.
  it.each([
    ['1', [false, false, true]],
    ['0', [false, true, true]],
  ])(
    'after an early close (dated by it: %s) takes the orders of these days: %j',
    (workingtrandate, taken) => {
      const [yesterday, today, tomorrow] = [-1, 0, 1].map((days) => addDays(days));
      const general = { activatedayclose: '1', workingtrandate };
      outlets.save({
        ...kitchen,
        workingdate: dateText(tomorrow),
        outletconfiglist: { ...kitchen.outletconfiglist, general },
      });
      const save = (day: Date) =>
        terminal().save(newOrder(open(dateTimeText(day)).add(soup))).status === 'success';
      expect([yesterday, today, tomorrow].map(save)).toEqual(taken);
    },
  );

  it('settles in bulk without touching the lines, and only for the amount due', () => {
    const till = terminal();
    const read = till.saveAndRead(newOrder());
    const { foliounkid, guestunkid } = read.guestdata;
    const settle = (amount: number) => {
      // The payment line comes from a throwaway order; only its paymentdata is used.
      const { paymentdata } = open().pay(cash, amount).order;
      // The empty orderdata must not be read as the removal of all lines: the folio still has its
      // quantity of 2 afterwards.
      const order = {
        guestdata: { foliounkid, guestunkid, generateReceiptNo: 1 },
        orderdata: [],
        paymentdata,
      };
      return till.call('order/saveall', { [guestunkid]: order }).status;
    };
    const due = totals(read).baldue;
    // One less than the due amount is refused, the exact amount settles, and the same amount again
    // is refused because the order is settled by then.
    expect([settle(due - 1), settle(due), settle(due)]).toEqual(['error', 'success', 'error']);
    const folio = folios.get(foliounkid);
    expect(folio).toMatchObject({
      state: 'settled',
      orderdata: [{ quantity: 2 }],
      paymentdata: [{ amount: due }],
    });
    // Digits only, since giveNumbers puts the outlet's prefix on order numbers but not on receipt
    // numbers.
    expect(folio?.guestdata.receiptno).toMatch(/^\d+$/);
  });

  it("splits a waiter's order wholly or not at all, and leaves the parts to the waiter", () => {
    const till = terminal();
    const read = terminal('waiter').saveAndRead(newOrder());
    // An updated of -1 in the header marks the original as the order that the parts replace.
    const absorbed = (order: OrderRecord) => ({
      ...order,
      guestdata: { ...order.guestdata, updated: -1 as const },
    });
    const parts = [newOrder(), newOrder()];
    // Turns 1700000005 into 1000000050. JavaScript lists integer-like keys in rising order, so the
    // parts come ahead of the original in the sent map, and a refusal of the original has to undo
    // parts that came first.
    for (const part of parts) part.guestdata.guestunkid = `1${part.guestdata.guestunkid.slice(2)}0`;
    // Another save in between makes the waiter's copy stale.
    const current = till.saveAndRead(withMore(read, 2));
    const before = folios.all().length;
    const split = (order: OrderRecord) =>
      till.send('order/save_splite_merge_transfer', ...parts, absorbed(order));
    // The stale split must leave the number of folios as it was: no part may remain.
    expect([split(read).status, folios.all().length]).toEqual(['orderchanged', before]);
    // The second attempt fails because the first has changed the original by absorbing it.
    expect([split(current).status, split(current).status]).toEqual(['success', 'orderchanged']);
    // The original was stored before its parts, so it is the first of the last three. All three
    // belong to the waiter although the manager's terminal did the split.
    expect(
      folios
        .all()
        .slice(-3)
        .map(({ state, guestdata }) => [state, guestdata.userunkid]),
    ).toEqual(['voided', 'running', 'running'].map((state) => [state, userId('waiter')]));
  });

  // The columns are the name, the voidType and the stock left. Three pieces are sold, so a void
  // brings back 3 and wastage brings back none.
  it.each([
    ['void', 2, 3],
    ['wastage', 4, 0],
  ])('counts menu stock through saves and a %s', (_, voidType, left) => {
    const [till, product] = [terminal(), findProductBySku('LAST3')!];
    const stock = () => stockOf(kitchen.outletunkid).find((row) => row.productunkid === product.productunkid);
    const read = till.saveAndRead(newOrder(open().add(product, 2)));
    // Only the difference counts: 2 are taken first and 1 more now, which uses up the stock of 3.
    till.save(withMore(read, 1));
    expect(stock()?.product_stock).toBe(0);
    const request = { foliounkid: read.guestdata.foliounkid, voidType };
    // The waiter's attempt is refused, and the manager's void after it still finds the order as it
    // was.
    expect(terminal('waiter').call('order/void', request).status).toBe('error');
    expect([till.call('order/void', request).status, stock()?.product_stock]).toEqual(['success', left]);
  });
});

describe('late copies', () => {
  it('takes a batch once, also when the device went on before it knew', () => {
    const [tablet, order] = [terminal(), newOrder()];
    // The reply is kept for comparison but not written into the order, as if the device had never
    // received it.
    const { saved_orders } = tablet.sync(order);
    order.guestdata.sync_attempt = 2;
    expect(tablet.sync(order).saved_orders).toEqual(saved_orders);
    expect(tablet.sync(withLine(withMore(order, 1))).saved_orders).toEqual(saved_orders);
    // The first version arrives once more and must not undo the later one: the quantity stays at 2
    // + 1 = 3 and the bread stays.
    tablet.sync(order);
    expect(quantities(tablet.get(saved_orders[0].foliounkid))).toEqual([3, 1]);
  });

  it('gives the second order with a client key that of a moment later, once', () => {
    const [mine, theirs] = [newOrder(), newOrder()];
    // Both orders now share one client key, so the one synchronised second has to get another.
    const key = (theirs.guestdata.guestunkid = mine.guestdata.guestunkid);
    terminal('cashier').sync(theirs);
    const [saved] = terminal().sync(mine).saved_orders;
    const seconds = Number(saved.guestunkid) - Number(key);
    expect([saved.oldguestunkid, seconds > 0 && seconds < 60]).toEqual([key, true]);
    // Sending it again, even with a further line, must lead to the same order and not to a third
    // key.
    expect(terminal().sync(withLine(mine)).saved_orders).toEqual([saved]);
  });

  const [early, late] = [`${dateText()} 10:00:00`, `${dateText()} 11:00:00`];
  type Edit = (order: OrderRecord) => OrderRecord;
  // Both edits start from the same order with a quantity of 2, and the online one is stored first.
  // Changes in quantity add up, so +3 and +1 give 6, and +3 and -1 give 4. Two removals of 1 would
  // give 0, but 1 remains.
  it.each<[string, Edit, Edit, number[]]>([
    ['both add a line', withLine, withLine, [2, 1, 1]],
    ['an untouched line keeps the change of the other', (o) => withMore(o, 3), withLine, [5, 1]],
    ['a change to another line counts whatever the clock', withLine, (o) => withMore(o, 1, ''), [3, 1]],
    ['more of one line from both adds up', (o) => withMore(o, 3, early), (o) => withMore(o, 1, late), [6]],
    ['whichever came first', (o) => withMore(o, 3, late), (o) => withMore(o, 1, early), [6]],
    ['so does a part voided offline', (o) => withMore(o, 3, late), (o) => withMore(o, -1, early), [4]],
    ['but never to nothing', (o) => withMore(o, -1), (o) => withMore(o, -1), [1]],
  ])('%s', (_, online, offline, expected) => {
    // Two different devices are needed here: the same one would count as going on from its own
    // save.
    const till = terminal('cashier');
    const read = till.saveAndRead(newOrder());
    till.save(online(read));
    terminal().sync(offline(read));
    const merged = till.get(read.guestdata.foliounkid);
    expect(quantities(merged)).toEqual(expected);
    // Recalculating shows that the amounts of each merged line fit its merged quantity and add up
    // to the stored sum.
    for (const line of merged.orderdata) model.recalculateLine(line);
    expect(folios.get(read.guestdata.foliounkid)?.sums.finalTotal).toBe(totals(merged).finalTotal);
  });

  it.each([
    [early, late, 'offline'],
    [late, early, 'online'],
  ])('of two remarks, made online at %s and offline at %s, keeps the %s one', (first, second, expected) => {
    const remarked = (order: OrderRecord, remark: string, time: string) => {
      // Adding 0 leaves the quantity alone and only stamps the line, so the remark is the sole
      // difference and the time decides.
      const copy = withMore(order, 0, time);
      copy.orderdata[0].remark = remark;
      return copy;
    };
    const till = terminal('cashier');
    const read = till.saveAndRead(newOrder());
    till.save(remarked(read, 'online', first));
    terminal().sync(remarked(read, 'offline', second));
    expect(till.get(read.guestdata.foliounkid).orderdata[0].remark).toBe(expected);
  });

  // A percentage discount that does not apply to the whole order, because the test looks for it on
  // the line.
  const percent = discounts
    .all()
    .find((row) => row.discount_type === '1' && Number(row.apply_on) !== DiscountTarget.order)!;
  const [modifier] = modifierGroups.all().flatMap((group) => group.entries);
  // A function and not a constant, so that each use gives newly made modifier and discount parts.
  const prepared = () =>
    open().add(soup, 1, [modifier.modifieritemtranunkid]).discount(percent).order.orderdata[0];
  const edits: Record<string, (line: OrderItemLine) => unknown> = {
    less: (line) => model.removeQuantity(line, 1),
    remark: (line) => (line.remark = 'Hot'),
    seat: (line) => (line.pax = 3),
    modifier: (line) => line.modifier.push(...prepared().modifier),
    discount: (line) => line.discount.push(...prepared().discount),
    otherRemark: (line) => (line.remark = 'Cold'),
  };
  function edited(order: OrderRecord, names: string[], time: string): OrderRecord {
    const copy = structuredClone(order);
    for (const name of names) edits[name](copy.orderdata[0]);
    // The stamp and the totals come last, after all edits are on the line.
    return withMore(copy, 0, time);
  }
  const auditOf = ({ guestdata }: OrderRecord) =>
    audit.all().flatMap((entry) => (entry.foliounkid === guestdata.foliounkid ? entry.operation : []));

  // The last pair has the discount on both sides; the merged line must still carry it once.
  it.each([
    [['less', 'remark', 'modifier', 'discount'], ['seat']],
    [['seat'], ['less', 'remark', 'modifier', 'discount']],
    [
      ['discount', 'remark', 'seat'],
      ['discount', 'less', 'modifier'],
    ],
  ])('merges %j made online with %j made offline on one line, whoever was later', (online, offline) => {
    // Both clock orders are run, because edits to different fields of a line must not depend on
    // which was later.
    for (const [first, second] of [
      [early, late],
      [late, early],
    ]) {
      const till = terminal('cashier');
      const read = till.saveAndRead(newOrder());
      till.save(edited(read, online, first));
      terminal().sync(edited(read, offline, second));
      const merged = till.get(read.guestdata.foliounkid);
      // toMatchObject also compares the length of arrays, so this proves that there is one line
      // with one modifier and one discount. The quantity is 2 - 1 = 1.
      expect(merged.orderdata).toMatchObject([
        { quantity: 1, remark: 'Hot', pax: 3, modifier: [{ void: 0 }], discount: [{ void: 0 }] },
      ]);
      // Puts each edit once on a single copy; the merge must cost the same as if one person had
      // made them all.
      const alone = edited(read, [...new Set([...online, ...offline])], late);
      expect(folios.get(read.guestdata.foliounkid)?.sums.finalTotal).toBe(totals(alone).finalTotal);
      expect(auditOf(read)).toEqual([]);
    }
  });

  const paidUp: Edit = (order) => ({
    ...order,
    paymentdata: open().pay(cash, totals(order).baldue).order.paymentdata,
  });
  // Two remarks cannot both be kept, so one is reported as lost. A line added to a paid order is
  // reported as late, and a second full payment is reported as an overpayment too.
  it.each<[Edit, Edit, string[]]>([
    [(o) => edited(o, ['remark'], early), (o) => edited(o, ['otherRemark'], late), ['Lost Change']],
    [paidUp, withLine, ['Late Change']],
    [paidUp, paidUp, ['Late Change', 'Overpayment']],
  ])('leaves audit rows for what a merge cannot put right (%#)', (online, offline, expected) => {
    const till = terminal('cashier');
    const read = till.saveAndRead(newOrder());
    till.save(online(read));
    terminal().sync(offline(read));
    expect(auditOf(read)).toEqual(expected);
  });

  it("counts a device's own change once, however often and whichever way it arrives", () => {
    const [till, tablet] = [terminal('cashier'), terminal()];
    const read = till.saveAndRead(newOrder());
    // The tablet saves this copy but goes on working from it without the answer, so its later
    // copies contain the 1 more again.
    const unanswered = withMore(read, 1);
    tablet.save(unanswered);
    till.save(withMore(till.get(read.guestdata.foliounkid), 10));
    tablet.sync(withLine(unanswered));
    tablet.sync(withMore(unanswered, 1));
    // The quantity runs from 2 to 3 by the tablet and to 13 by the till. The first sync brings
    // only the bread, and the second, now at 4 against the 3 already counted, adds 1 for 14. The
    // bread stays although the last copy lacks it.
    expect(quantities(till.get(read.guestdata.foliounkid))).toEqual([14, 1]);
  });
});

it('expects cash in the drawer that it goes into, and less in the one that it is given back from', () => {
  const [taker, giver] = ['manager', 'admin'].map((name) => {
    const user = userId(name);
    // A shift that is already running is used, so gains are measured from what its drawer held
    // before.
    const { shiftunkid } = runningShift(user) ?? startShift(user, user, dateTimeText(), []);
    // Read anew on each call, since the stored shift changes during the test.
    const shift = () => shifts.get(shiftunkid)!;
    const before = drawerOf(shift()).expectedamt;
    return { ...terminal(name), user, shift, gained: () => round4(drawerOf(shift()).expectedamt - before) };
  });
  const gained = () => [taker.gained(), giver.gained()];
  const due = totals(newOrder()).baldue;
  const take = () => taker.save(newOrder(open().add(soup, 2).pay(cash))).foliounkid;
  // voidedby names the taker each time, so the expectations show that the signed-in user's drawer
  // pays the money back.
  const voidAs = (till: typeof taker, foliounkid: string) =>
    expect(till.call('order/void', { foliounkid, voidedby: taker.user }).status).toBe('success');
  const [first, second, third] = [take(), take(), take()];
  voidAs(taker, first);
  // Three orders were paid into the taker's drawer and one was given back from it, which leaves
  // two.
  expect(gained()).toEqual([2 * due, 0]);
  voidAs(giver, second);
  expect(gained()).toEqual([2 * due, -due]);
  // With the taker's shift ended, the third void still goes to the giver and leaves the taker's
  // figure alone.
  endShift(taker.shift(), taker.user, dateTimeText(), []);
  voidAs(giver, third);
  expect(gained()).toEqual([2 * due, -2 * due]);

  const { cfaccountunkid: contractunkid } = accounts.all({ kind: 'CITYLEDGER' })[0];
  const payment = {
    contractunkid,
    masterunkid: cash.linkmasterunkid,
    crdb: '0',
    baseamount: '20',
    amount: '20',
  };
  giver.call('cashiering/addpayment', payment);
  // An account payment of 20 raises the same drawer, and voiding it below brings the figure back
  // to -2 * due.
  expect(giver.gained()).toBe(round4(20 - 2 * due));
  giver.call('cashiering/voidAll', { foliodetailunkid: accountEntries.all({ contractunkid })[0].id });
  expect(giver.gained()).toBe(-2 * due);
});

it.each(['at once', 'in two steps'])(
  'counts what somebody without a shift corrects, %s, where it was paid',
  (steps) => {
    const [taker, corrector] = ['cashier', 'manager'].map(userId);
    const { shiftunkid } = runningShift(taker) ?? startShift(taker, taker, dateTimeText(), []);
    const ended = runningShift(corrector);
    // The corrector must have no running shift, otherwise the correction could go to a drawer of
    // their own.
    if (ended) endShift(ended, corrector, dateTimeText(), []);
    const expected = () => drawerOf(shifts.get(shiftunkid)!).expectedamt;
    const before = expected();
    const payment = (userunkid: string, amount: number) => {
      const [line] = open().pay(cash, amount).order.paymentdata;
      return { ...line, userunkid };
    };
    const order = newOrder(open().add(soup, 2));
    order.paymentdata = [payment(taker, totals(order).baldue)];
    const paid = terminal('cashier').saveAndRead(order);
    expect(expected()).toBeGreaterThan(before);
    Object.assign(paid.paymentdata[0], { void: VoidKind.voidItem, updated: -1, voiduserunkid: corrector });
    // In one case the void and the new payment arrive in a single save. In the other the void is
    // stored and read back first, so the payment meets a line that is already void.
    const voided = steps === 'at once' ? paid : terminal().saveAndRead(paid);
    voided.paymentdata.push(payment(corrector, 5));
    terminal().save(voided);
    // The full payment leaves the drawer and the 5 enters it, both in the shift of the cashier who
    // took the original money.
    expect(round4(expected() - before)).toBe(5);
  },
);

it('locks an order against others until it is saved or the lock is old', () => {
  const [mine, other] = [terminal(), terminal('cashier')];
  const read = mine.saveAndRead(newOrder());
  const { foliounkid } = read.guestdata;
  // Asks from both terminals, in the order mine, other; the holder itself is told that the order
  // is free.
  const locked = () => [mine, other].map((t) => t.call('frontservice/checkisguestlock', { foliounkid }).data);
  const [free, held] = [{ islock: 'false' }, { islock: 'true' }];
  mine.call('frontservice/updatelockGuest', { foliounkid, islock: 1 });
  // Releasing has no effect when it comes from a terminal that does not hold the lock.
  other.call('frontservice/updatelockGuest', { foliounkid, islock: '0' });
  expect(locked()).toEqual([free, held]);
  mine.save(withLine(read));
  expect(locked()).toEqual([free, free]);
  // Here the lock is asked for with status where the calls above send islock.
  other.call('frontservice/updatelockGuest', { foliounkid, status: 1 });
  expect(locked()).toEqual([held, free]);
  // One minute beyond the half hour for which a lock holds.
  setClock(new Date(Date.now() + 31 * 60_000));
  expect(locked()).toEqual([free, free]);
});

it('lists a day by pages, in the order of its numbers, and only own orders when asked', () => {
  const filter = {
    date: dateText(addDays(-4)),
    sort_key: 'display_order_no',
    sort_order: 'asc',
    page_size: 3,
  };
  // Page number 9 means starting at the ninth row, and three rows follow. Sorted as plain text,
  // BK-10 and BK-11 would stand before BK-9.
  const { list, count } = terminal().call('order/list', { ...filter, page_no: 9 });
  expect(list.map((row) => row.display_order_no)).toEqual(['BK-9', 'BK-10', 'BK-11']);
  expect(count).toBe(folios.all({ day: filter.date, outlet: kitchen.outletunkid }).length);
  // No date is given, so the list falls back to the current day of the call.
  const own = terminal('waiter').call('order/list', {
    order_status: 'running',
    current_user_list_only: true,
  });
  expect(own.list.map((row) => row.table_name)).toEqual(['7', '9', '13']);
});

it('has views whose parts add up to the sums of the orders', () => {
  // The condition defaults to parts that are not void; '1' lets all settled rows through. SQLite's
  // total() gives 0 for no rows, where sum() would give null.
  const sum = (column: string, view: string, condition = 'void = 0') =>
    query<{ sum: number }>(
      `SELECT total(${column}) AS sum FROM ${view} WHERE state = 'settled' AND ${condition}`,
    )[0].sum;
  const sales =
    sum('total', 'fact_line') +
    sum('total', 'fact_modifier') +
    sum('total', 'fact_charge') +
    sum('amount', 'fact_tip') +
    sum('roundoff', 'fact_order', '1') -
    sum('amount', 'fact_discount', "void = 0 AND kind = 'order'");
  // Makes sure that there are real sales, since the comparisons below would also hold if each sum
  // were 0.
  expect(sales).toBeGreaterThan(1000);
  expect(sum('total', 'fact_order', '1')).toBeCloseTo(sales, 3);
  expect(sum('amount', 'fact_payment')).toBeCloseTo(sales, 3);
  expect(sum('amount', 'fact_tax', 'void = 0 AND isexempt = 0')).toBeCloseTo(
    sum('tax', 'fact_order', '1'),
    3,
  );
});
