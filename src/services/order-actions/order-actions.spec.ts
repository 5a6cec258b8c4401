import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { EventBus } from '../../core/event-bus.ts';
import { orderName } from '../../order/engine/order-name.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { answer, dialogWith } from '../../order/items/taking-order.fixture.ts';
import { OrderPrinter, SettlementDialog, type SettlementResult } from '../../order/ports.ts';
import { OutsideBooks } from '../../order/roads/outside-books.ts';
import { PrintService } from '../../print/print.service.ts';
import { demo } from '../../testing/back-office.ts';
import { button, option } from '../../testing/dialog-gestures.ts';
import { closeTill, fault, foliosOf, refuseOnce, requestsTo, Till } from '../../testing/till.ts';
import { BulkSettling } from '../../pages/shared/bulk-settling.service.ts';
import { RegroupActions } from '../regroup/regroup-actions.service.ts';
import { OrderActions } from './order-actions.service.ts';
import { THIS_TAB } from '../../core/this-tab.ts';
import { signedInOwner } from './unsaved-orders.ts';

const actions = () => TestBed.inject(OrderActions);
const locks = () => demo<unknown[]>('table/lock');

async function lockElsewhere(record: string): Promise<void> {
  const [{ id: login }] = await demo<{ id: string }[]>('table/login', { add: { token: 'of another' } });
  await demo('table/lock', { add: { kind: 'order', record, login, takenAt: Date.now() } });
}

afterEach(closeTill);

describe('settling from a list', () => {
  type Ending = (till: Till, order: OrderRecord) => Promise<SettlementResult>;
  const pay: Ending = (till, order) => Promise.resolve({ action: 'CHANGE', data: till.pay(order) });

  it.each<[string, string, Ending]>([
    ['paid', 'settled', pay],
    ['left unchanged', 'running', () => Promise.resolve({ action: 'NOCHANGE' })],
    ['dismissed', 'running', () => Promise.reject()],
    ['refused', 'running', (till, order) => refuseOnce('order/save', 'No.').then(() => pay(till, order))],
  ])('holds the lock until the dialog is %s', async (_, state, end) => {
    const open = async (order: OrderRecord) => {
      await expect.poll(locks).toHaveLength(1);
      return end(till, order);
    };
    const till: Till = await Till.open('manager', [{ provide: SettlementDialog, useValue: { open } }]);
    const order = await till.save(await till.take());

    expect(await actions().settle(order.guestdata)).toBe(state === 'settled');
    await expect
      .poll(() => requestsTo('frontservice/updatelockGuest'))
      .toMatchObject([{ status: 1 }, { islock: 0 }]);
    expect(await locks()).toEqual([]);
    expect((await foliosOf(order))[0].state).toBe(state);
  });
});

describe('work on saved orders', () => {
  const bulkOrder = ({ guestdata }: OrderRecord) => ({
    ...guestdata,
    foliounkid: guestdata.foliounkid!,
    due: 1,
  });
  const deeds: ((orders: OrderRecord[]) => Promise<unknown>)[] = [
    ([{ guestdata }]) => actions().settle(guestdata),
    (orders) => TestBed.inject(BulkSettling).settle(orders.map(bulkOrder)),
    ([{ guestdata }]) => TestBed.inject(RegroupActions).splitOrder(guestdata),
    (orders) => TestBed.inject(RegroupActions).mergeOrders(orders.map(({ guestdata }) => guestdata)),
    (orders) => TestBed.inject(RegroupActions).transferOrders(orders),
  ];

  it.each<[string, string, string, (till: Till, order: OrderRecord) => unknown]>([
    [
      'with changes that the user has left unsaved here',
      'save or close it first',
      'OK',
      (till, order) =>
        till.storage.add('unsavedDirtyOrders', [
          { modified: order, original: order, owner: signedInOwner(), tab: THIS_TAB },
        ]),
    ],
    [
      'that another terminal has open, and names it',
      '#This transaction is in use by another user',
      'Cancel',
      (_, { guestdata: { foliounkid: record } }) => lockElsewhere(record!),
    ],
    [
      'that another terminal has voided since the list was read',
      'changed on another terminal',
      'OK',
      (_, { guestdata: { foliounkid } }) =>
        demo('table/folio', { where: { foliounkid }, set: { guestdata: { isvoid: 1 } } }),
    ],
  ])('never begins on an order %s', async (_, question, button, happen) => {
    const till = await Till.open();
    const orders = [await till.save(await till.take()), await till.save(await till.take())];
    await happen(till, orders[0]);
    for (const deed of deeds) {
      const done = deed(orders);
      await answer(question.replace('#', orderName(orders[0].guestdata)), button);
      expect(await done).toBeFalsy();
    }
    till.storage.remove('unsavedDirtyOrders');
  });

  it('reads an order while it asks for the lock, and once more when the user has taken it over', async () => {
    const till = await Till.open();
    const { guestdata } = await till.save(await till.take());
    const foliounkid = guestdata.foliounkid!;
    const reads = async () => (await requestsTo('order/get')).length;
    const before = await reads();
    await fault('frontservice/checkisguestlock', 'hold');
    const opened = actions().recall(guestdata);
    await expect.poll(reads).toBe(before + 1);
    await demo('faults', undefined, 'DELETE');
    expect(await opened).toMatchObject({ guestdata: { foliounkid } });
    expect(await reads()).toBe(before + 1);

    await lockElsewhere(foliounkid);
    const taken = actions().recall(guestdata);
    await dialogWith('in use by another user');
    await demo('table/folio', { where: { foliounkid }, set: { guestdata: { remarks: 'By the window' } } });
    await answer('in use by another user', 'Unlock');
    expect(await taken).toMatchObject({ guestdata: { remarks: 'By the window' } });
  });

  it('takes no money for dishes on hold without a question, from one order or from several', async () => {
    const till = await Till.open();
    const held = await till.take();
    held.orderdata[0].hold = 1;
    const orders = [await till.save(held), await till.save(await till.take())];
    for (const deed of deeds.slice(0, 2)) {
      const done = deed(orders);
      await answer(held.orderdata[0].product_name, 'Cancel');
      expect(await done).toBe(false);
    }
  });

  it('pays no money out for an order below zero, neither by itself nor among others', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    const voucher = { discount_type: '2', value: 99, discountamount: '99.0000', void: 0 };
    const where = { foliounkid: order.guestdata.foliounkid };
    await demo('table/folio', { where, set: { discountdata: [{ ...voucher, foliodetailunkid: '1' }] } });
    for (const deed of deeds.slice(0, 2)) {
      const done = deed([order]);
      await answer('The discount is more than the total', 'OK');
      expect(await done).toBeFalsy();
    }
  });

  it('voids no order with changes that the user has left unsaved here', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    const foliounkid = order.guestdata.foliounkid!;
    till.storage.add('unsavedDirtyOrders', [{ modified: order, original: order, owner: signedInOwner() }]);
    const done = actions().voidOrders([{ foliounkid, isSettled: false, orderDate: '' }]);
    await answer('save or close it first', 'OK');
    expect(await done).toBe(false);
    till.storage.remove('unsavedDirtyOrders');
  });
});

describe('reprinting', () => {
  async function fireOneOfThree(tab: string, beforePrint?: () => Promise<unknown>) {
    const till = await Till.open();
    const taken = till.addLine(till.addLine(await till.take()));
    taken.orderdata.forEach((line, index) =>
      Object.assign(line, {
        itemorderid: `ITMNO_100${index + 1}`,
        hold: index ? 1 : 0,
        label_deviceunkid: '1',
      }),
    );
    const order = await till.save(taken);
    const printer = TestBed.inject(OrderPrinter);
    const prints = [vi.spyOn(printer, 'printKot'), vi.spyOn(printer, 'printLabels')];

    const done = actions().reprintKot(order.guestdata);
    await page.getByRole('tab', { name: tab }).click();
    await button('Print').click();
    await answer('Please select at least one', 'OK');
    for (const row of [1, 2]) await page.getByRole('checkbox').nth(row).click();
    await beforePrint?.();
    await button('Print').click();
    return {
      done: await done,
      held: (await foliosOf(order))[0].orderdata.map((line) => line.hold),
      printed: prints.map(({ mock }) =>
        mock.calls.map(([{ orderdata }, ...flags]) => [orderdata.length, ...flags]),
      ),
    };
  }

  /** All lines, of which the tickets print what is new; no reprint; also for the captain. */
  const SAVE = [3, false, true];

  it.each([
    ['KOT', [[SAVE, [1, true, false]], [[3]]]],
    ['Captain', [[SAVE, [1, true, true]], [[3]]]],
    ['Label', [[SAVE], [[3], [1, true]]]],
  ])(
    'on the tab %s prints the fired line as a save does, and only the other one as chosen',
    async (tab, printed) => {
      expect(await fireOneOfThree(tab)).toEqual({ done: true, held: [0, 0, 1], printed });
    },
  );

  it('sends the kitchen nothing when the firing is not saved', async () => {
    const changed = () => fault('order/save', 'reply', { reply: { status: 'orderchanged' } });
    expect(await fireOneOfThree('KOT', changed)).toEqual({ done: false, held: [0, 1, 1], printed: [[], []] });
    await answer('were not fired', 'OK');
  });

  it('in the web build has the kitchen hear of fired dishes whose save got no answer', async () => {
    Object.assign(globalThis, { PLATFORM: 'web' });
    const loseAnswers = async () => {
      await fault('order/save', 'lose-reply', { times: 2 });
      await fault('order/get', 'lose-request', { times: 3 });
    };
    expect(await fireOneOfThree('KOT', loseAnswers)).toMatchObject({ done: false, held: [0, 0, 1] });
    await answer('The server did not answer', 'OK');
    TestBed.inject(EventBus).publish('app:InternetStatus', { action: 'networkStatus', data: 'online' });
    const { mock } = vi.spyOn(TestBed.inject(OrderPrinter), 'printKot');
    await expect
      .poll(() => mock.calls)
      .toMatchObject([[{ orderdata: [{}, { difference: 1 }, {}] }, false, true]]);
  });
});

it('prints a receipt once, however often that is asked for while it waits for its code', async () => {
  const till = await Till.open();
  const { guestdata } = await till.save(till.pay(await till.take()));
  const code = Promise.withResolvers<void>();
  vi.spyOn(TestBed.inject(OutsideBooks), 'settleOrder').mockReturnValueOnce(code.promise);
  const print = vi.spyOn(TestBed.inject(PrintService), 'printingWrapper').mockResolvedValue(undefined);
  const first = actions().print(guestdata);
  expect(await actions().print(guestdata)).toBe(false);
  code.resolve();
  expect(await first).toBe(true);
  expect(print).toHaveBeenCalledOnce();
});

it("hands on the user's own orders only, and says when the back office refuses", async () => {
  const till = await Till.open();
  const order = await till.save(await till.take());
  const row = { foliounkid: order.guestdata.foliounkid!, userunkid: order.guestdata.userunkid };
  const handOn = async () => {
    const done = actions().changeOwner([row]);
    await option('Priya Nair').click();
    return done;
  };

  expect(await actions().changeOwner([row, { ...row, userunkid: '0' }])).toBe(false);
  await answer('other than yours', 'OK');
  await refuseOnce('shiftmanagement/transferorderownership', '');
  expect(await handOn()).toBe(false);
  await answer('The owner was not changed.', 'OK');
  expect(await handOn()).toBe(true);
  expect((await foliosOf(order))[0].guestdata.userunkid).not.toBe(row.userunkid);
});
