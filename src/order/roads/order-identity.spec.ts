import { TestBed } from '@angular/core/testing';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { PaymentJournal } from '../../services/settlement/payment-journal.ts';
import { PaymentLookup } from './payment-lookup.ts';
import type { PeripheralDevice } from '../../core/records/master-data.ts';
import { demo } from '../../testing/back-office.ts';
import {
  closeTill,
  fault,
  type House,
  HOUSES,
  refuseOnce,
  type StoredFolio,
  Till,
} from '../../testing/till.ts';
import { blankOrder, type OrderRecord } from '../engine/order-record.ts';
import { answer } from '../items/taking-order.fixture.ts';
import { AccountCharges } from './hotel/account-charges.ts';
import { OutsideBooks } from './outside-books.ts';
import { voidOrders } from './voiding.fixture.ts';

afterEach(async () => {
  await demo('fiscal', undefined, 'DELETE');
  await closeTill();
});

const ON_THE_WEB: House = 'back office, on the web';

type Mishap = [path: string, kind: string, times?: number];
const MISHAPS: Mishap[] = [
  ['order/save', 'none'],
  ['order/save', 'lose-reply', 99],
  ['order/save', 'lose-request', 99],
  ['order/get', 'http'],
  ['order/get', 'lose-reply', 3],
  ['order/get', 'http', 99],
];

async function openHouse(house: House): Promise<Till> {
  const till = await Till.openIn(house);
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, IsEinvoicePortal: 1 });
  return till;
}

async function taken(till: Till): Promise<OrderRecord> {
  const order = await till.take();
  order.guestdata.gstin_number = 'TAX-9';
  return order;
}

/** Two tills begin an order in the same second, and the other one's is stored first. */
async function takeSecond(till: Till): Promise<OrderRecord> {
  const theirs = await taken(till);
  const { guestunkid } = await till.save(till.pay(structuredClone(theirs))).then(() => theirs.guestdata);
  till.storage.add('toldSales', []);
  await till.database.truncateOrder();
  const own = await taken(till);
  own.guestdata.guestunkid = guestunkid;
  return own;
}

/** As a user does, who may be asked to save again. */
const save = (till: Till, order: OrderRecord, isAsked: boolean): Promise<OrderRecord> =>
  till.save(order).catch(async (failure: unknown) => {
    if (!isAsked) throw failure;
    await demo('faults', undefined, 'DELETE');
    return till.save(order);
  });

const storedAs = async ({ orderdata }: OrderRecord): Promise<StoredFolio[]> => {
  const mark = orderdata[0].hash_code;
  const folios = await demo<StoredFolio[]>('table/folio');
  return folios.filter((folio) => folio.orderdata.some(({ hash_code }) => hash_code === mark));
};

const isUnreadable = ([path, , times]: Mishap) => path === 'order/get' && times === 99;
/** There, an order that can't be looked up gets a number of the terminal's until then: see below. */
const isNumberedTwice = (house: House, mishap: Mishap) => house === 'back office' && isUnreadable(mishap);

const CASES = (Object.keys(HOUSES) as House[]).flatMap((house) =>
  MISHAPS.filter((mishap) => !isNumberedTwice(house, mishap)).flatMap((mishap) =>
    [true, false].map((atOnce) => [house, mishap, atOnce] as const),
  ),
);

it.each(CASES)(
  'numbered by the %s, after %j, paid at once: %s: an order is known by its own number and payments',
  async (house, [path, kind, times], atOnce) => {
    const till = await openHouse(house);
    const order = await takeSecond(till);
    const numbers: string[] = [];
    const note = (saved: OrderRecord) => (numbers.push(saved.guestdata.display_order_no), saved);
    const portalIsDown = () => fault('servicecontroller/sendportaldata', 'http', { status: 500 });

    if (atOnce) till.pay(order);
    await portalIsDown();
    const sent = structuredClone(order);
    if (kind !== 'none') await fault(path, kind, { times });
    const isAsked = house === ON_THE_WEB && (kind === 'lose-request' || isUnreadable([path, kind, times]));
    let saved = note(await save(till, order, isAsked));
    await demo('faults', undefined, 'DELETE');
    if (!atOnce) {
      await portalIsDown();
      saved = note(await till.save(till.pay(till.addLine(saved))));
    }
    await TestBed.inject(NetworkStatusService).pingServer();
    if (HOUSES[house].platform !== 'web') await till.synchronise();

    const folios = await storedAs(order);
    expect(folios).toMatchObject([{ state: 'settled', paymentdata: { length: 1 } }]);
    const [{ foliounkid, guestdata }] = folios;
    expect(numbers).toEqual(numbers.map(() => guestdata.display_order_no));

    await TestBed.inject(OutsideBooks).settle();
    const sales = async () =>
      (await demo<{ foliounkid: string }[]>('table/tax_sale')).filter(
        (sale) => sale.foliounkid === foliounkid,
      );
    expect(await sales()).toHaveLength(1);
    expect(await demo('table/tax_sale')).toHaveLength(2);

    const [payment] = saved.paymentdata;
    const found = await TestBed.inject(PaymentLookup).recorded(sent, payment.hash_code);
    expect(found).toMatchObject({ guestdata: { foliounkid } });
  },
);

it("another till's sale isn't taken for untold, though its order has the key that one of here was sent with", async () => {
  const till = await openHouse('device');
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, IsEinvoicePortal: 0 });
  till.storage.add('APP_terminalMapping', [await demo<PeripheralDevice>('fiscal', {})]);
  const own = await takeSecond(till);
  await till.save(till.pay(own));
  const [theirs] = await demo<StoredFolio[]>(`table/folio?guestunkid=${own.guestdata.guestunkid}`);
  await voidOrders(till, [theirs]);
  await answer(`#${theirs.guestdata.display_order_no}`, 'OK');
});

it.each(['is synchronised', 'is saved again'])(
  'an order that was numbered here, though it had arrived, is named with its own number once it %s',
  async (next) => {
    const till = await openHouse('back office');
    const renumbered = vi.fn();
    TestBed.inject(EventBus).subscribe('app:orderRenumbered', renumbered);
    await fault('order/save', 'lose-reply', { times: 99 });
    await fault('order/list', 'lose-request', { times: 99 });
    const order = await till.save(await till.take());
    await demo('faults', undefined, 'DELETE');
    if (next === 'is saved again') await till.save(till.addLine(structuredClone(order)));
    await till.synchronise();
    const [{ guestdata }] = await storedAs(order);
    const { display_order_no } = guestdata;
    const was = order.guestdata.display_order_no;
    expect(display_order_no).not.toBe(was);
    expect(renumbered.mock.calls).toMatchObject([[{ was, order: { guestdata: { display_order_no } } }]]);
  },
);

it('what an earlier build has noted by client keys is told, and known as told', async () => {
  const till = await openHouse('device');
  const order = till.pay(await taken(till));
  await fault('servicecontroller/sendportaldata', 'http', { status: 500 });
  const saved = await till.save(order);
  const { foliounkid, ...header } = saved.guestdata;
  const notes = till.storage.read('unheardOrders')!;
  const sent = blankOrder(header);
  till.storage.add(
    'unheardOrders',
    notes.map((note) => ({ ...note, id: header.guestunkid, sent })),
  );
  await TestBed.inject(OutsideBooks).settle();
  const sales = () => demo<{ foliounkid: string; voided: boolean }[]>('table/tax_sale');
  expect(await sales()).toMatchObject([{ foliounkid, voided: false }]);
  expect(till.storage.read('unheardOrders')).toEqual([]);
  const [[, told]] = till.storage.read('toldSales')!;
  till.storage.add('toldSales', [[header.guestunkid, told]]);
  await voidOrders(till, [saved]);
  await expect.poll(sales).toMatchObject([{ foliounkid, voided: true }]);
});

it.each(Object.keys(HOUSES) as House[])(
  "numbered by the %s, a new order that the hotel wouldn't take is charged by and by",
  async (house) => {
    const till = await openHouse(house);
    const jsondata = JSON.stringify({
      pms_code: '2',
      Parameters_values: { site: 'x', OutsideGuestCode: 'W' },
    });
    const types = Object.values(till.storage.read('APP_paymenttype') ?? {});
    const changed = types.map((type) => (type.shortcode === 'LODGE' ? { ...type, jsondata } : type));
    till.storage.add(
      'APP_paymenttype',
      Object.fromEntries(changed.map((type) => [type.paymenttypeunkid, type])),
    );
    const order = till.pay(await takeSecond(till));
    await TestBed.inject(AccountCharges).claim(order);
    await refuseOnce('posting:accountcharge', 'Closed for the night.');
    await till.save(order);
    expect(await demo('table/hotel_charge')).toEqual([]);
    await TestBed.inject(OutsideBooks).settle();
    const booked = await demo<{ kind: string }[]>('table/hotel_charge');
    expect(booked.map(({ kind }) => kind).sort()).toEqual(['accountcharge', 'accountpayment']);
  },
);

it.each(Object.keys(HOUSES) as House[])(
  'numbered by the %s, a new order that a dead page has left paid is found by what it noted before',
  async (house) => {
    const till = await openHouse(house);
    const order = till.pay(await takeSecond(till));
    const journal = TestBed.inject(PaymentJournal);
    journal.note(order, order.paymentdata, order.paymentdata[0]);
    const entries = till.storage.read('payment-under-way')!;
    till.storage.add(
      'payment-under-way',
      entries.map((entry) => ({ ...entry, tab: 'dead' })),
    );
    await till.save(order);
    await journal.tellInterrupted();
    await answer('This payment is recorded', 'OK');
  },
);
