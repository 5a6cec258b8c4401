import { TestBed } from '@angular/core/testing';
import { OrderTypeCode } from '../../../core/enumerations.ts';
import { THIS_TAB } from '../../../core/this-tab.ts';
import { setQuantity } from '../../../order/engine/kitchen.ts';
import { isLive } from '../../../order/engine/line-facts.ts';
import { type OrderRecord, VoidKind } from '../../../order/engine/order-record.ts';
import { OrderPrinter } from '../../../order/ports.ts';
import { signedInOwner } from '../../../services/order-actions/unsaved-orders.ts';
import { PaymentJournal } from '../../../services/settlement/payment-journal.ts';
import { NavigatorService } from '../../../shell/navigator.service.ts';
import { demo } from '../../../testing/back-office.ts';
import { closeTill, foliosOf } from '../../../testing/till.ts';
import { answer, Counter } from '../order-screen.fixture.ts';

const ROOM = 'F-7101|101|Nora Whitlock|2024-05-01|2024-05-03|Double|With breakfast|R-3301';

let counter: Counter;
beforeEach(async () => void (counter = await Counter.signIn()));
afterEach(closeTill);

/** A new order, whose page has died while a room was charged in place of cash. */
async function cutOff(receipts = 0): Promise<OrderRecord> {
  const { till } = counter;
  const order = await till.take(1, OrderTypeCode.RoomService);
  order.guestdata.receipt_print_counter = receipts;
  till.pay(order, 'CASH', { void: VoidKind.voidItem, currentvoidpayment: true });
  const original = structuredClone({ ...order, orderdata: [] });
  const linkpaymentmasterid = till.tender('ROOM').paymenttypeunkid;
  Object.assign(order.guestdata, { roominfo: ROOM, linkpaymentmasterid });
  const journal = TestBed.inject(PaymentJournal);
  await till.orderOp.postChargesToRoom(order, 'settlement', (sent, payment) =>
    journal.note(sent, [payment], payment),
  );
  const [{ foliounkid, paymentdata }] = await foliosOf(order);
  // It has been voided just now for this device alone.
  const stored = paymentdata.map((line) => ({ ...line, currentvoidpayment: undefined }));
  await demo('table/folio', { where: { foliounkid }, set: { paymentdata: stored } });
  const notes = till.storage.read('payment-under-way')!;
  till.storage.add(
    'payment-under-way',
    notes.map((note) => ({ ...note, tab: 'dead' })),
  );
  const entry = { modified: order, original, owner: signedInOwner(), tab: THIS_TAB };
  till.storage.add('unsavedDirtyOrders', [entry]);
  till.printed.length = 0;
  return order;
}

/** Whoever is signed in reads of it. */
async function finish(): Promise<void> {
  await TestBed.inject(PaymentJournal).tellInterrupted();
  await answer('This payment is recorded', 'OK');
  await answer('Give this back in cash', 'OK');
}

it.each(['left behind', 'on the screen'])(
  'a posted order that is %s is finished at one blow, whenever the page dies',
  async (place) => {
    const order = await cutOff();
    if (place === 'on the screen') await counter.open(order);
    const { storage, printed } = counter.till;
    const has = (key: 'payment-under-way' | 'unsavedDirtyOrders' | 'owedReceipts') =>
      !!storage.read(key)?.length;
    const moments: boolean[][] = [];
    const look = () =>
      moments.push([
        has('payment-under-way'),
        has('unsavedDirtyOrders'),
        !printed.includes('kot'),
        !has('owedReceipts') && !printed.includes('settleOrder'),
      ]);
    const add = storage.add.bind(storage);
    vi.spyOn(storage, 'add').mockImplementation((key, value) => {
      add(key, value);
      // What is written now reaches the disk together with all that this turn still writes.
      queueMicrotask(look);
    });
    await finish();
    expect(moments.at(-1)).toEqual([false, false, false, false]);
    for (const moment of moments) expect(new Set(moment).size, String(moment)).toBe(1);
    expect(printed.filter((what) => what === 'kot')).toHaveLength(1);
  },
);

it.each([
  ['no copy of the bill before', 1, 0],
  ['a copy where somebody else has printed it meanwhile', 2, 2],
])(
  'the receipt of a room that has paid for others after all, while the page died, is %s',
  async (_, count, expected) => {
    const order = await cutOff(1);
    const [{ foliounkid }] = await foliosOf(order);
    await demo('table/folio', {
      where: { foliounkid },
      set: { guestdata: { receipt_print_counter: count } },
    });
    const print = vi.spyOn(TestBed.inject(OrderPrinter), 'printingWrapper');
    await finish();
    const counted = { guestdata: { receipt_print_counter: expected } };
    expect(print.mock.calls).toMatchObject([['settleOrder', counted, false]]);
    expect(await foliosOf(order)).toMatchObject([counted]);
  },
);

it('whoever has gone on with an order that its room has paid sees that, and his changes are saved', async () => {
  const order = await cutOff();
  await counter.open(order);
  const { till } = counter;
  const [dish] = counter.order.orderdata;
  setQuantity(dish, 2);
  await finish();
  expect(dish.quantity).toBe(2);
  expect(counter.order.paymentdata.filter(isLive)).toMatchObject([{ paymenttype: 'Posting' }]);
  expect(till.printed).not.toContain('kot');

  await counter.open(structuredClone(counter.order));
  const saved = counter.saveEnded();
  await counter.press('Save');
  await saved;
  expect(till.printed.filter((what) => what === 'kot')).toHaveLength(1);
  expect(await foliosOf(order)).toMatchObject([{ state: 'running', orderdata: [{ quantity: 2 }] }]);
});

it('the kitchen hears once of a posted order that somebody has tried to save since, whenever the page dies', async () => {
  const order = await cutOff();
  const { storage, printed } = counter.till;
  const [entry] = storage.read('unsavedDirtyOrders')!;
  storage.add('unsavedDirtyOrders', [{ ...entry, attempted: structuredClone(order.orderdata) }]);
  await counter.open(order);
  await answer('Give this back in cash', 'OK');
  const ended = counter.saveEnded();
  await counter.press('Save');
  await answer('changed on another terminal', 'OK');
  await ended;
  await expect.poll(() => storage.read('unsavedDirtyOrders')?.at(0)?.outdated).toBe(true);
  // A screen for other orders sets it aside.
  await counter.open();
  await TestBed.inject(PaymentJournal).tellInterrupted();
  await answer('This payment is recorded', 'OK');
  expect(printed.filter((what) => what === 'kot')).toHaveLength(1);
  expect(storage.read('setAsideOrders')).toEqual([]);
});

it("an order that was finished after a list had it as unsaved isn't taken up again", async () => {
  const order = await cutOff();
  await finish();
  const leave = vi.spyOn(TestBed.inject(NavigatorService), 'setRoot');
  await counter.open(order);
  expect(counter.order.orderdata).toEqual([]);
  expect(leave).toHaveBeenCalledOnce();
});
