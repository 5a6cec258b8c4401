import { TestBed } from '@angular/core/testing';
import { EventBus } from '../../core/event-bus.ts';
import { Privilege } from '../../core/privileges.ts';
import { demo } from '../../testing/back-office.ts';
import { outcome } from '../../testing/dialog-gestures.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { answer, approveAsManager, dialogWith } from '../items/taking-order.fixture.ts';
import type { GatewayRequestBody } from '../../services/settlement/payment-gateway.service.ts';
import {
  closeTill,
  foliosOf,
  guestMessages,
  letTimePass,
  refuseOnce,
  requestsTo,
  Till,
} from '../../testing/till.ts';
import { FiscalPrinters } from '../ports.ts';
import { OutsideBooks } from './outside-books.ts';
import { UnheardVoids } from './unheard-voids.ts';
import { chooseReason, selected, voidOrders } from './voiding.fixture.ts';

const REFUND = 'order/voidonlinepgorder';
/** Back offices differ in the letter case of the kinds. */
const BY_GATEWAY = { paymenttype: 'BANK', jsondata: '{}', pg_response: { cmnpgtransactionid: 'PG-1' } };

const stateOf = async (order: OrderRecord) => (await foliosOf(order))[0].state;

afterEach(closeTill);

describe('voiding orders', () => {
  it('voids a running order: the kitchen and the guest hear of it, the device forgets it', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    expect(await voidOrders(till, [order])).toEqual({ result: true });

    expect(await stateOf(order)).toBe('voided');
    expect(till.printed).toEqual(['voidOrder', 'kot', 'checker']);
    expect(await till.database.getAllOrders()).toEqual([]);
    await expect.poll(guestMessages).toEqual(['ONORDERPLACEMENT', 'ONVOIDORDER']);
  });

  it.each([
    ['and the kitchen hears of it, as it may still be cooking', {}, ['voidOrder', 'kot', 'checker']],
    ['without a ticket for what was eaten long ago', { updated_at: '2020-01-01 12:00:00' }, ['voidOrder']],
  ])("writes a settled order off in the manager's name, %s", async (_, guestdata, printed) => {
    const till = await Till.open('cashier');
    const order = await till.save(till.pay(await till.take(), 'CARD'));
    await demo('table/folio', { where: { foliounkid: order.guestdata.foliounkid }, set: { guestdata } });
    const voiding = till.orderOp.initVoidOrder([selected(order)]);
    await answer('Void or wastage', 'Wastage');
    await approveAsManager();
    await chooseReason();
    await voiding;

    const [manager] = await demo<{ userunkid: string }[]>('table/user?username=manager');
    expect(await foliosOf(order)).toMatchObject([{ state: 'wastage', voided: { user: manager.userunkid } }]);
    expect(till.printed).toEqual(printed);
  });

  it('leaves alone what another terminal has settled since the list was read', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    const shown = structuredClone(order);
    await till.save(till.pay(order));
    expect(await voidOrders(till, [shown])).toEqual({ rejected: false });
    await dialogWith('changed on another terminal');
    expect(await stateOf(order)).toBe('settled');
  });

  it.each([
    [
      'a manager approves what is paid',
      'cashier',
      (till: Till, order: OrderRecord) => till.pay(order, 'CARD'),
    ],
    ['the list shows what is due', 'manager', (_: Till, order: OrderRecord) => order],
  ])('voids no more than that: %s, and another terminal sells more', async (_, user, prepare) => {
    const till = await Till.open(user);
    const order = await till.save(prepare(till, await till.take()));
    const { baldue: due } = till.orderOp.calculateOrderAmount(structuredClone(order));
    const voiding = outcome(till.orderOp.initVoidOrder([{ ...selected(order), due }]));
    await answer('Void or wastage', 'Void');
    if (user === 'cashier') await approveAsManager();
    await dialogWith('Guest left');
    await till.save(prepare(till, till.addLine(order)));
    const state = await stateOf(order);
    await chooseReason();
    expect(await voiding).toEqual({ rejected: false });
    await dialogWith('changed on another terminal');
    expect(await stateOf(order)).toBe(state);
  });

  it('leaves alone what has grown since the list was read, also for whoever may void no paid orders', async () => {
    const till = await Till.open();
    const privilege = JSON.stringify({ privileges: [Privilege.voidRunningOrder] });
    till.storage.add('userSetting', { ...till.storage.read('userSetting')!, sysdefined: 0, privilege });
    const order = await till.save(await till.take());
    const { baldue: due } = till.orderOp.calculateOrderAmount(structuredClone(order));
    await till.save(till.addLine(order));
    const voiding = outcome(till.orderOp.initVoidOrder([{ ...selected(order), due }]));
    await answer('Void or wastage', 'Void');
    await dialogWith('changed on another terminal');
    expect(await voiding).toEqual({ rejected: false });
    expect(await stateOf(order)).toBe('running');
  });

  it("names a guest's reward that is lost with the order", async () => {
    const till = await Till.open();
    const terminal = till.storage.read('selectedTerminal')!;
    const other = { ...terminal.outletconfig?.other, third_party_loyalty_name: 'club' };
    till.storage.add('selectedTerminal', { ...terminal, outletconfig: { ...terminal.outletconfig, other } });
    const order = await till.take();
    const reward = {
      loyalty: 'club',
      remark: 'Welcome back',
      void: 0,
      discountamount: '0.5000',
      value: '0.5',
    };
    order.discountdata.push(reward as object as OrderRecord['discountdata'][number]);
    const voiding = outcome(till.orderOp.initVoidOrder([selected(await till.save(order))]));
    await answer('Welcome back has been used up', 'Cancel');
    expect(await voiding).toEqual({ rejected: false });
  });

  it("cancels the tax portal's invoice of a voided order", async () => {
    const till = await Till.open();
    till.storage.add('companySetting', { companyid: '10001', companyname: '', IsEinvoicePortal: 1 });
    const paid = till.pay(await till.take());
    paid.guestdata.gstin_number = 'TAX-9';
    const order = await till.save(paid);
    await voidOrders(till, [order]);
    await expect
      .poll(async () => JSON.stringify(await demo('outbox')))
      .toContain(`Orders ${order.guestdata.foliounkid}`);
  });

  it('has the kitchen and the guest hear of a void once, whose answer was lost', async () => {
    const till = await Till.open();
    const [heard, unheard] = [await till.save(await till.take()), await till.save(await till.take())];
    await demo('faults', { path: 'order/void', kind: 'lose-reply', times: 2 });
    expect(await voidOrders(till, [heard])).toEqual({ result: true });
    expect(till.printed).toEqual(['voidOrder', 'kot', 'checker']);

    // Nor can anybody be asked what has become of it, until the line is back.
    await demo('faults', { path: 'order/get', kind: 'lose-request', skip: 1, times: 3 });
    expect(await voidOrders(till, [unheard])).toEqual({ rejected: false });
    await answer('nobody knows whether this has been voided', 'OK');
    // Nobody may go on with the order until then.
    till.setOnline(false);
    expect(await outcome(till.orderOp.recallOrder(unheard.guestdata))).toMatchObject({
      rejected: { message: expect.stringContaining('whether this order was voided') as string },
    });
    till.setOnline(true);
    // Nor does it grow old when the device's clock is put right.
    const now = Date.now();
    const clock = vi.spyOn(Date, 'now').mockImplementation(() => now + 13 * 3_600_000);
    TestBed.inject(EventBus).publish('app:InternetStatus', { action: 'networkStatus', data: 'online' });
    await expect.poll(() => till.printed).toHaveLength(6);
    clock.mockRestore();
    expect(await requestsTo('order/void')).toHaveLength(2);
    await expect
      .poll(guestMessages)
      .toEqual(['ONORDERPLACEMENT', 'ONORDERPLACEMENT', 'ONVOIDORDER', 'ONVOIDORDER']);
  });

  it('stops no dish in the kitchen for a void that never arrived, though a merge uses the order up', async () => {
    const till = await Till.open();
    const [order, target] = [await till.save(await till.take()), await till.save(await till.take())];
    await demo('faults', { path: 'order/void', kind: 'lose-request' });
    expect(await voidOrders(till, [order])).toEqual({ rejected: false });
    order.guestdata.updated = -1;
    const orders = [order, till.addLine(target)].map((one) => [one.guestdata.guestunkid, one] as const);
    await till.orderOp.saveSpliteMergeTransfer(Object.fromEntries(orders), 'MERGE');
    await TestBed.inject(UnheardVoids).settle();
    expect(till.printed).toEqual([]);
  });

  it('has the cash go back for a void that is heard of a day later, and prints nothing more', async () => {
    const till = await Till.open();
    const order = await till.save(till.pay(await till.take()));
    await demo('faults', { path: 'order/void', kind: 'lose-reply', times: 9 });
    await demo('faults', { path: 'order/get', kind: 'lose-request', skip: 1, times: 9 });
    expect(await voidOrders(till, [order])).toEqual({ rejected: false });
    await answer('nobody knows whether this has been voided', 'OK');
    await demo('faults', undefined, 'DELETE');
    letTimePass(24 * 3_600_000);
    await TestBed.inject(UnheardVoids).settle();
    await answer('Give this back in cash', 'OK');
    expect(new Set(till.printed)).toEqual(new Set(['drawer']));
  });

  it('lets no void leave before it is noted on the disk, or a crash would keep it from the kitchen', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    let written = (): void => undefined;
    vi.spyOn(till.storage, 'flush').mockReturnValue(new Promise((resolve) => (written = resolve)));
    const voiding = voidOrders(till, [order]);
    await expect.poll(() => till.storage.read('pendingVoids')).toHaveLength(1);
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(await requestsTo('order/void')).toEqual([]);
    written();
    expect(await voiding).toEqual({ result: true });
  });

  it('takes the refusal of a repeat, which the browser has sent unseen, for no refusal', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    await demo('faults', { path: 'order/void', kind: 'twice' });
    expect(await voidOrders(till, [order])).toEqual({ result: true });
    expect(till.printed).toEqual(['voidOrder', 'kot', 'checker']);
  });

  it('rejects false, having said why, whenever nothing was voided', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    const refused = async (words: string, rows = [selected(order)]) => {
      expect(await outcome(till.orderOp.initVoidOrder(rows))).toEqual({ rejected: false });
      await answer(words, 'OK');
    };
    await refused('Select at least one order', []);
    await refused('only on this device', [{ ...selected(order), foliounkid: '' }]);
    const locked = { status: 'Success', data: { islock: 'true' } };
    await demo('faults', { path: 'frontservice/checkisguestlock', kind: 'reply', reply: locked });
    await refused('in use by another user');
    till.setOnline(false);
    await refused('check your internet connection');
    till.setOnline(true);

    const cancelled = outcome(till.orderOp.initVoidOrder([selected(order)]));
    await answer('Void or wastage', 'Cancel');
    expect(await cancelled).toEqual({ rejected: false });

    await refuseOnce('order/void', 'Not today.');
    expect(await voidOrders(till, [order])).toEqual({ rejected: false });
    await dialogWith('Not today.');
    expect(await stateOf(order)).toBe('running');
    expect(till.printed).toEqual([]);
    expect(await till.database.getAllOrders()).toHaveLength(1);
  });
});

describe('card refunds', () => {
  it('leaves an order alone when the refund of its gateway payment fails on the way', async () => {
    const till = await Till.open();
    const order = await till.save(till.pay(await till.take(), 'CARD', BY_GATEWAY));
    await demo('faults', { path: REFUND, kind: 'http', times: 3 });
    expect(await voidOrders(till, [order])).toEqual({ rejected: false });
    await dialogWith('error from Payment Gateway');
    expect(await requestsTo('order/void')).toEqual([]);
  });

  it('asks the gateway once, and lets the order be voided when its answer was lost', async () => {
    const till = await Till.open();
    const order = await till.save(till.pay(await till.take(), 'CARD', BY_GATEWAY));
    await demo('faults', { path: REFUND, kind: 'lose-reply' });
    expect(await voidOrders(till, [order])).toEqual({ rejected: false });
    await answer('the card may have its money back already', 'OK');
    expect(await voidOrders(till, [order])).toEqual({ result: true });
    expect([await stateOf(order), (await requestsTo(REFUND)).length]).toEqual(['voided', 1]);
  });

  it('names an order whose card has its money back, though the void has failed', async () => {
    const till = await Till.open();
    const order = await till.save(till.pay(await till.take(), 'CARD', BY_GATEWAY));
    await refuseOnce('order/void', 'Not now.');
    expect(await voidOrders(till, [order])).toEqual({ rejected: false });
    await answer('Not now.', 'OK');
    const books = TestBed.inject(OutsideBooks);
    await books.settle();
    await answer(`Void it again: ${order.guestdata.display_order_no}`, 'OK');
    await books.settle();
    expect(till.storage.read('unheardOrders')).toEqual([]);
    expect(await voidOrders(till, [order])).toEqual({ result: true });
    expect(await requestsTo(REFUND)).toHaveLength(1);
  });

  it('leaves out an order with one failed refund, and never refunds a payment twice', async () => {
    const fiscalVoids: unknown[] = [];
    const fiscalPrinter: FiscalPrinters = {
      keepAnswer: () => Promise.resolve(true),
      callingFun: ({ isVoidRequest, guestdata }) => {
        if (isVoidRequest) fiscalVoids.push(guestdata.foliounkid);
        return Promise.resolve({ type: 'Fiscal', data: null });
      },
    };
    const till = await Till.open('manager', [{ provide: FiscalPrinters, useValue: fiscalPrinter }]);
    till.storage.add('APP_terminalMapping', [{ devicetype: 'FISCALPRINTER' }]);
    const halfPaid = till.pay(await till.take(), 'CARD', { ...BY_GATEWAY, amount: 10 });
    const twoCards = await till.save(till.pay(halfPaid, 'CARD', BY_GATEWAY));
    const rupee = Object.values(till.storage.read('APP_currency')!).find(({ sign }) => sign === '₹')!;
    const rupees = { currencyunkid: String(rupee.currencyunkid), exchangeamount: '80.0000', amount: 1 };
    const cash = await till.save(till.pay(till.pay(await till.take(), 'CASH', rupees)));

    await refuseOnce(REFUND, 'Declined', { skip: 1 });
    expect(await voidOrders(till, [twoCards, cash])).toEqual({ result: true });
    // From the drawer's own notes, or it would miss dollars and have rupees left.
    await answer(' + ₹ 80.00', 'OK');
    expect(till.printed.filter((what) => what === 'drawer')).toHaveLength(2);
    await answer('error from Payment Gateway', 'OK');
    expect([await stateOf(twoCards), await stateOf(cash)]).toEqual(['settled', 'voided']);
    expect(fiscalVoids).toEqual([cash.guestdata.foliounkid]);

    expect(await voidOrders(till, [twoCards])).toEqual({ result: true });
    const [first, second] = twoCards.paymentdata.map((payment) => payment.hash_code);
    const refunds = await requestsTo<GatewayRequestBody>(REFUND);
    expect(refunds.map(({ data }) => data.paymentinfo.hash_code)).toEqual([first, second, second]);
    expect(refunds[0].data.cmnpgtransactionid).toBe('PG-1');
  });
});
