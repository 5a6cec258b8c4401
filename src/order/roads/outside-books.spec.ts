import { TestBed } from '@angular/core/testing';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import type { PeripheralDevice } from '../../core/records/master-data.ts';
import type { TerminalConfig } from '../../core/records/outlet-records.ts';
import { signedInOwner } from '../../services/order-actions/unsaved-orders.ts';
import type { QueueEntry } from '../../services/online-orders/online-topics.ts';
import { demo } from '../../testing/back-office.ts';
import { closeTill, fault, foliosOf, letTimePass, refuseOnce, requestsTo, Till } from '../../testing/till.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { isLive } from '../engine/line-facts.ts';
import { type OrderRecord, VoidKind } from '../engine/order-record.ts';
import { answer, openDialogs } from '../items/taking-order.fixture.ts';
import { AccountCharges } from './hotel/account-charges.ts';
import { OutsideBooks } from './outside-books.ts';
import { StoredOrders } from './stored-orders.ts';
import { sayWhetherItCameOut } from './tax-office/tax-printer.fixture.ts';
import { voidOrders } from './voiding.fixture.ts';

const ROOMS = ['12', '14'];
const GUESTLINE = '1';
const VIEWPOINT = '2';

let till: Till;
afterEach(async () => {
  for (const toast of document.querySelectorAll('ion-toast')) toast.remove();
  await demo('fiscal', undefined, 'DELETE');
  await closeTill();
});

const reread = async (order: OrderRecord): Promise<OrderRecord> =>
  (await till.orderOp.getOrderUnConditionally(order.guestdata))[0];

function posted(order: OrderRecord, room: string): OrderRecord {
  const { paymenttypeunkid } = till.tender('LODGE');
  // As the room list gives it: folio, room, guest, stay, the room's id, the folio, the account.
  const folio = `PL-9${room}`;
  const byRoom = String(till.tender('LODGE').jsondata).includes(`"pms_code":"${GUESTLINE}"`);
  const roominfo = [byRoom ? room : folio, room, 'Imogen Hale', '', '', room, folio, 'B-1'].join('|');
  Object.assign(order.guestdata, {
    roominfo,
    linkpaymentmasterid: paymenttypeunkid,
    masterfolio: '',
    room_no: '',
  });
  return order;
}

type Correction = (order: OrderRecord) => Promise<OrderRecord>;

/** Each as its screen does it, with what the back office has. */
const CORRECTIONS: Record<string, Correction> = {
  'add a dish': (order) => till.save(till.addLine(order)),
  async 'pay in cash'(order) {
    till.pay(order);
    await TestBed.inject(AccountCharges).claim(order);
    return till.save(order);
  },
  async 'put it on an account'(order) {
    till.pay(order, 'ACCT', { account_code: 'H1' });
    await TestBed.inject(AccountCharges).claim(order);
    return till.save(order);
  },
  'void a payment': (order) => till.save(withoutPayment(order)),
  'post to a room': async (order) =>
    reread(await till.orderOp.postChargesToRoom(posted(withoutPayments(order), ROOMS[0]), 'test')),
  'post to another room': async (order) =>
    reread(await till.orderOp.postChargesToRoom(posted(withoutPayments(order), ROOMS[1]), 'test')),
};

function withoutPayment(order: OrderRecord): OrderRecord {
  const payment = order.paymentdata.find(isLive);
  if (payment) Object.assign(payment, { void: VoidKind.voidItem, updated: -1, currentvoidpayment: true });
  return order;
}

function withoutPayments(order: OrderRecord): OrderRecord {
  while (order.paymentdata.some(isLive)) withoutPayment(order);
  return order;
}

const salesOf = async () =>
  (await demo<Booked[]>('table/tax_sale')).filter(({ voided }) => !voided).map(({ amount }) => amount);
const catchUp = () => TestBed.inject(OutsideBooks).settle();

interface Booked {
  kind?: string;
  room?: string;
  amount: number;
  voided: boolean;
}

async function expectInAgreement(order: OrderRecord): Promise<void> {
  const [{ state, paymentdata }] = await foliosOf(order);
  const payments = state === 'voided' ? [] : paymentdata.filter(isLive);
  const onRooms = payments.filter(({ paymenttype }) => paymenttype === 'ExternalPosting');
  const charged = TestBed.inject(AccountCharges).isConfigured ? payments : onRooms;
  const total = till.orderOp.calculateOrderAmount(await reread(order)).finalTotal;
  const standing = async (table: string) =>
    (await demo<Booked[]>(`table/${table}`)).filter(
      ({ voided, kind }) => !voided && kind !== 'accountpayment',
    );
  const amounts = async (table: string) => (await standing(table)).map(({ amount }) => amount).sort();
  const isSold = state === 'settled' && onRooms.length < payments.length;
  await expect.poll(() => amounts('tax_sale')).toEqual(isSold ? [total] : []);
  expect(await amounts('hotel_charge')).toEqual(charged.map(({ amount }) => amount).sort());
}

async function openHouse(pms_code: string): Promise<void> {
  till = await Till.open();
  const jsondata = JSON.stringify({
    pms_code,
    Parameters_values: { site: 'pier-lodge', OutsideGuestCode: 'W' },
  });
  const types = Object.values(till.storage.read('APP_paymenttype') ?? {});
  const changed = types.map((type) => (type.shortcode === 'LODGE' ? { ...type, jsondata } : type));
  till.storage.add(
    'APP_paymenttype',
    Object.fromEntries(changed.map((type) => [type.paymenttypeunkid, type])),
  );
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, FiscalQREnabled: 1 });
  till.storage.add('APP_terminalMapping', [await demo<PeripheralDevice>('fiscal', {})]);
}

it.each([
  [5, GUESTLINE],
  [11, GUESTLINE],
  [4, VIEWPOINT],
  [12, VIEWPOINT],
])('hotel and tax office agree with an order that is corrected at random, by seed %i', async (seed, code) => {
  await openHouse(code);
  let order = await till.save(await till.take(1, OrderTypeCode.RoomService));
  const steps: string[] = [];
  const names = Object.keys(CORRECTIONS);
  for (let step = 0, drawn = seed; step < 8; step++) {
    drawn = (drawn * 48_271) % 2_147_483_647;
    const due = till.orderOp.calculateOrderAmount(structuredClone(order)).baldue;
    const name = names[drawn % names.length];
    if (due <= 0 && /^(pay|put)/.test(name)) continue;
    steps.push(name);
    order = await CORRECTIONS[name](await reread(order));
    await expectInAgreement(order).catch((fault: unknown) => {
      throw new Error(steps.join(', '), { cause: fault });
    });
  }
  const alerts = TestBed.inject(AlertService);
  // One that has been told may still be on its way.
  const areRead = async () => {
    if (openDialogs().some(({ textContent }) => textContent.includes('Give this back')))
      await answer('Give this back', 'OK');
    return !alerts.hasMessage;
  };
  await expect.poll(areRead).toBe(true);
  await voidOrders(till, [await reread(order)]);
  await expectInAgreement(order);
});

it('a room is charged in place of another only once the hotel takes it', async () => {
  await openHouse(GUESTLINE);
  const order = await CORRECTIONS['post to a room'](await till.take(1, OrderTypeCode.RoomService));
  await refuseOnce('posting:chargepost', 'The folio is closed.');
  const again = CORRECTIONS['post to another room'](await reread(order));
  await expect(again).rejects.toMatchObject({ message: 'The folio is closed.' });
  expect(await demo('table/hotel_charge')).toMatchObject([{ room: ROOMS[0], voided: false }]);
  await CORRECTIONS['post to another room'](await reread(order));
  expect(await demo('table/hotel_charge')).toMatchObject([
    { room: ROOMS[0], voided: true },
    { room: ROOMS[1], voided: false },
  ]);
});

it.each([
  ['the page dies as the room is charged', ''],
  ['the next page looks before the room is charged', 'posting:chargepost'],
])('what a room pays in place of is taken back, though %s', async (_, late) => {
  await openHouse(VIEWPOINT);
  const order = await CORRECTIONS['pay in cash'](await till.take(1, OrderTypeCode.RoomService));
  const { promise, reject } = Promise.withResolvers<never>();
  const follow = vi.spyOn(TestBed.inject(StoredOrders), 'follow').mockReturnValue(promise);
  const next = await reread(order);
  if (late) await fault(late, 'hold');
  const posting = CORRECTIONS['post to a room'](next);
  if (late) await expect.poll(() => demo('faults')).toEqual([]);
  // It knows only what is on the disk.
  const nextPage = TestBed.runInInjectionContext(() => new OutsideBooks());
  if (late) await nextPage.settle();
  await demo('faults', undefined, 'DELETE');
  await expect.poll(() => follow.mock.calls).toHaveLength(1);
  await Promise.all([nextPage.settle(), nextPage.afterPayment(await reread(order))]);
  await expectInAgreement(order);
  reject(new Error('This page is dead.'));
  await expect(posting).rejects.toThrow('dead');
});

it('what a room pays in place of is taken back, though its posting got no answer, and the next one is refused', async () => {
  await openHouse(VIEWPOINT);
  const order = await CORRECTIONS['pay in cash'](await till.take(1, OrderTypeCode.RoomService));
  const [first, second] = [await reread(order), await reread(order)];
  await fault('posting:chargepost', 'lose-reply', { times: 99 });
  await fault('order/get', 'lose-request', { times: 99 });
  await expect(CORRECTIONS['post to a room'](first)).rejects.toBeDefined();
  await demo('faults', undefined, 'DELETE');
  await expect(CORRECTIONS['post to another room'](second)).rejects.toBeDefined();
  await catchUp();
  await expectInAgreement(order);
});

it('a bill that was posted and paid on is taken back as it was charged, when it is voided', async () => {
  await openHouse(GUESTLINE);
  const order = await CORRECTIONS['post to a room'](await till.take(1, OrderTypeCode.RoomService));
  await till.save(till.pay(till.addLine(await reread(order))));
  await voidOrders(till, [await reread(order)]);
  expect(await demo('table/hotel_charge')).toMatchObject([{ room: ROOMS[0], voided: true }]);
});

it('what the hotel refuses and the printer misses is told by and by', async () => {
  await openHouse(VIEWPOINT);
  const order = await CORRECTIONS['put it on an account'](await till.take());
  await expectInAgreement(order);
  await refuseOnce('posting:accountchargevoid', 'Closed for the night.');
  await demo('fiscal', undefined, 'DELETE');
  await till.save(withoutPayment(await reread(order)));
  expect(await requestsTo('posting:accountchargevoid')).toHaveLength(1);
  till.storage.add('APP_terminalMapping', [await demo<PeripheralDevice>('fiscal', {})]);
  await sayWhetherItCameOut('No');
  await expectInAgreement(order);
});

it('a payment without a network is charged once, though its receipt is counted while the order goes up', async () => {
  await openHouse(VIEWPOINT);
  till.setOnline(false);
  const order = await CORRECTIONS['pay in cash'](await till.take());
  await fault('order/saveall', 'delay', { ms: 2000 });
  const goingUp = till.synchronise();
  await expect.poll(() => demo('faults'), { interval: 10 }).toEqual([]);
  await till.database.updatePrintCount(order.guestdata.guestunkid, 'RECEIPT', 1);
  await goingUp;
  await till.synchronise();
  expect(await foliosOf(order)).toMatchObject([
    { state: 'settled', guestdata: { receipt_print_counter: 1 } },
  ]);
  expect(await requestsTo('posting:accountcharge')).toHaveLength(1);
  // Else the next test hears of a printer that is switched off.
  await expect.poll(salesOf).toHaveLength(1);
});

it('the printer is told of a new payment, also when its answer to the void of the last one got lost', async () => {
  await openHouse(GUESTLINE);
  const order = await till.save(till.pay(await till.take()));
  await fault('fiscal', 'lose-reply');
  await till.save(till.pay(withoutPayment(await reread(order)), 'CARD'));
  await sayWhetherItCameOut('Yes');
  await expectInAgreement(order);
});

it('a paid bill that gets smaller is sold anew', async () => {
  await openHouse(GUESTLINE);
  const order = await reread(await till.save(till.pay(till.addLine(await till.take()))));
  Object.assign(order.orderdata[1], { void: VoidKind.voidItem, updated: -1 });
  till.orderOp.calculateOrderAmount(order);
  await till.save(order);
  await expectInAgreement(order);
  expect(await salesOf()).toHaveLength(1);
});

it.each([
  ['and was paid', (order: OrderRecord) => till.pay(order)],
  ['and is to be paid', (order: OrderRecord) => order],
])('what another till has sold follows a bill that has grown here offline, %s', async (_, end) => {
  await openHouse(GUESTLINE);
  const unpaid = await reread(await till.save(await till.take()));
  await till.save(till.pay(structuredClone(unpaid)));
  // That was the other one.
  till.storage.add('toldSales', []);
  till.setOnline(false);
  await till.save(end(till.addLine(unpaid)));
  await till.synchronise();
  await expectInAgreement(unpaid);
});

it('where nobody keeps the answers, a till that voids what another one has sold says so', async () => {
  await openHouse(GUESTLINE);
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, FiscalQREnabled: 0 });
  const jsondata = JSON.stringify(till.storage.read('APP_terminalMapping'));
  till.storage.add('APP_terminal', [{ terminalunkid: '99', terminal_name: 'Bar', jsondata }]);
  const order = await till.save(till.pay(await till.take()));
  const own = till.storage.read('toldSales')!;
  till.storage.add('toldSales', []);
  const saving = till.save(till.pay(till.addLine(await reread(order))));
  await answer('Have it voided there', 'OK');
  await saving;
  till.storage.add('toldSales', own);
  await voidOrders(till, [await reread(order)]);
  await answer('Have it voided there', 'OK');
});

it('of two orders that two tills made in one second, each has its own sale', async () => {
  await openHouse(GUESTLINE);
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, FiscalQREnabled: 0 });
  const theirs = await reread(await till.save(till.pay(await till.take())));
  till.storage.add('toldSales', []);
  const own = await till.take();
  own.guestdata.guestunkid = theirs.guestdata.guestunkid;
  await till.save(till.pay(own));
  expect(await salesOf()).toHaveLength(2);
  await voidOrders(till, [theirs]);
  await answer('Have it voided there', 'OK');
});

it('an account may have been charged without an answer: a void names the order', async () => {
  await openHouse(VIEWPOINT);
  await fault('posting:accountcharge', 'lose-reply');
  const saving = CORRECTIONS['put it on an account'](await till.take());
  await answer('did not answer', 'OK');
  await voidOrders(till, [await reread(await saving)]);
  await answer('must be taken back at the hotel', 'OK');
});

it('a hotel charges again what it has taken back for a void that fails', async () => {
  await openHouse(VIEWPOINT);
  const order = await CORRECTIONS['put it on an account'](await till.take());
  await refuseOnce('order/void', 'Not now.');
  await voidOrders(till, [await reread(order)]);
  await answer('Not now.', 'OK');
  await catchUp();
  await expectInAgreement(order);
  await voidOrders(till, [await reread(order)]);
  await expectInAgreement(order);
});

it('a hotel charges nothing again that has been taken back here, while the device has yet to send that', async () => {
  await openHouse(VIEWPOINT);
  const order = await CORRECTIONS['pay in cash'](await till.take());
  await fault('order/save', 'lose-request', { times: 99 });
  await till.save(till.addLine(withoutPayment(await reread(order))));
  await demo('faults', undefined, 'DELETE');
  await catchUp();
  await till.synchronise();
  await expectInAgreement(order);
  expect(await requestsTo('posting:accountcharge')).toHaveLength(1);
});

it.each<[string, (left: OrderRecord) => Promise<unknown>]>([
  ['is saved again', (left) => till.save(left)],
  [
    'is given up after a week',
    async () => {
      letTimePass(8 * 24 * 3_600_000);
      await catchUp();
      till.storage.add('unsavedDirtyOrders', []);
      await catchUp();
    },
  ],
])(
  'an account is charged once for an order whose page died as it was saved, and which %s',
  async (_, end) => {
    await openHouse(VIEWPOINT);
    const order = till.pay(await till.take());
    await TestBed.inject(AccountCharges).claim(order);
    const left = structuredClone(order);
    await refuseOnce('posting:accountcharge', 'Closed for the night.');
    const stored = await till.save(order);
    await answer('Closed for the night.', 'OK');
    const entry = {
      modified: left,
      original: { ...left, orderdata: [] },
      owner: signedInOwner(),
      tab: 'dead',
    };
    till.storage.add('unsavedDirtyOrders', [entry]);
    await catchUp();
    await end(left);
    await expectInAgreement(stored);
  },
);

it('names the order whose room is no longer charged, though its void has failed', async () => {
  await openHouse(GUESTLINE);
  const order = await CORRECTIONS['post to a room'](await till.take(1, OrderTypeCode.RoomService));
  await refuseOnce('order/void', 'Not now.');
  await voidOrders(till, [await reread(order)]);
  await answer('Not now.', 'OK');
  await catchUp();
  await answer('no longer charged', 'OK');
  await CORRECTIONS['post to another room'](await reread(order));
  await expectInAgreement(order);
});

it('a sale that was missed on Saturday night is told on Monday', async () => {
  await openHouse(GUESTLINE);
  await demo('fiscal', undefined, 'DELETE');
  await till.save(till.pay(await till.take()));
  letTimePass(41 * 60 * 60_000);
  await demo('fiscal', {});
  await sayWhetherItCameOut('No');
  await expect.poll(salesOf).toHaveLength(1);
});

it('the tax office hears of a bill by and by, though its closed day takes no more ids of the hotel', async () => {
  await openHouse(VIEWPOINT);
  await demo('fiscal', undefined, 'DELETE');
  await refuseOnce('posting:accountcharge', 'Closed for the night.');
  await CORRECTIONS['pay in cash'](await till.take());
  await answer('Closed for the night.', 'OK');
  const terminal = till.storage.get('selectedTerminal') as TerminalConfig;
  terminal.outletconfig.general!.workingdate = '2099-01-01';
  till.storage.add('selectedTerminal', terminal);
  await refuseOnce('order/save', 'The day of this order is already closed.', { times: 99 });
  await demo('fiscal', {});
  await catchUp();
  await sayWhetherItCameOut('No');
  await expect.poll(salesOf).toHaveLength(1);
  await expect.poll(() => till.storage.read('unheardOrders')).toEqual([]);
});

it('a sale that goes up as its user signs out is told once somebody is back', async () => {
  await openHouse(GUESTLINE);
  till.setOnline(false);
  await till.save(till.pay(await till.take()));
  await fault('order/saveall', 'hold');
  const sending = till.synchronise();
  await expect.poll(() => requestsTo('order/saveall')).toHaveLength(1);
  const printers = [...till.storage.read('APP_terminalMapping')!];
  till.storage.add('islogin', false);
  till.storage.remove('APP_terminalMapping');
  await demo('faults', undefined, 'DELETE');
  await sending;
  expect(await salesOf()).toEqual([]);
  till.storage.add('islogin', true);
  till.storage.add('APP_terminalMapping', printers);
  // The synchronisation may still be at its note.
  await expect.poll(() => catchUp().then(salesOf)).toHaveLength(1);
});

it("a guest's bill that he pays by phone after eating is told by the till that has accepted it", async () => {
  await openHouse(GUESTLINE);
  const order = await till.take();
  const { terminalunkid } = till.storage.read('selectedTerminal')!;
  Object.assign(order.guestdata, { terminalunkid, contactless: { iscontactless: 1 } });
  const stored = await reread(await till.save(order));
  await TestBed.inject(OutsideBooks).afterStoring(stored);
  // As his phone has it stored.
  await TestBed.inject(OrderApiService).syncOrder({ [stored.guestdata.guestunkid]: till.pay(stored) });
  const orderInfo = await reread(stored);
  TestBed.inject(EventBus).publish('contactless:order-paid', { orderInfo } as QueueEntry);
  await expect.poll(salesOf).toHaveLength(1);
  await catchUp();
  expect(await salesOf()).toHaveLength(1);
});
