import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { answer } from '../../order/items/taking-order.fixture.ts';
import { OrderPrinter, SettlementDialog, type SettlementResult } from '../../order/ports.ts';
import { demo } from '../../testing/back-office.ts';
import { button, option } from '../../testing/dialog-gestures.ts';
import { closeTill, fault, foliosOf, refuseOnce, requestsTo, Till } from '../../testing/till.ts';
import { RegroupActions } from '../regroup/regroup-actions.service.ts';
import { OrderActions } from './order-actions.service.ts';
import { signedInOwner } from './unsaved-orders.ts';

const actions = () => TestBed.inject(OrderActions);
const locks = () => demo<unknown[]>('table/lock');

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
      .toMatchObject([{ status: 1 }, { islock: '0' }]);
    expect(await locks()).toEqual([]);
    expect((await foliosOf(order))[0].state).toBe(state);
  });
});

it('touches no order to which the user has left unsaved changes here', async () => {
  const till = await Till.open();
  const order = await till.save(await till.take());
  const foliounkid = order.guestdata.foliounkid!;
  till.storage.add('unsavedDirtyOrders', [{ modified: order, original: order, owner: signedInOwner() }]);
  const deeds = [
    () => actions().settle(order.guestdata),
    () => actions().voidOrders([{ foliounkid, isSettled: false, orderDate: '', hasGuestlinetype: false }]),
    () => TestBed.inject(RegroupActions).splitOrder(order.guestdata),
  ];
  for (const deed of deeds) {
    const done = deed();
    await answer('save or close it first', 'OK');
    expect(await done).toBe(false);
  }
  till.storage.remove('unsavedDirtyOrders');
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
    await page.getByRole('checkbox').nth(2).click();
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

  it.each([
    ['KOT', [[[1, true, false]], []]],
    ['Captain', [[[1, true, true]], []]],
    ['Label', [[], [[1, true]]]],
  ])(
    'on the tab %s prints the chosen line, and saves all lines with that one fired',
    async (tab, printed) => {
      expect(await fireOneOfThree(tab)).toEqual({ done: true, held: [0, 0, 1], printed });
    },
  );

  it('sends the kitchen nothing when the firing is not saved', async () => {
    const changed = () => fault('order/save', 'reply', { reply: { status: 'orderchanged' } });
    expect(await fireOneOfThree('KOT', changed)).toEqual({ done: false, held: [0, 1, 1], printed: [[], []] });
    await answer('were not fired', 'OK');
  });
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
