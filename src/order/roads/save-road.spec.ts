import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import { ApiService } from '../../core/api/api.service.ts';
import { dateText, dateTimeText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { cutOffNote } from '../../core/sync/push-notes.ts';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { demo } from '../../testing/back-office.ts';
import { signIn } from '../../testing/sign-in.ts';
import { outcome } from '../../testing/dialog-gestures.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { TransactionLockService } from '../api/transaction-lock.service.ts';
import { OrderItemModel } from '../engine/order-item-model.ts';
import { type OrderDiscountLine, type OrderRecord, VoidKind } from '../engine/order-record.ts';
import { answer } from '../items/taking-order.fixture.ts';
import { OrderPrinter } from '../ports.ts';
import { storedMaster } from '../stored-master.ts';
import {
  closeTill,
  fault,
  foliosOf,
  guestMessages,
  refuseOnce,
  requestsTo,
  Till,
} from '../../testing/till.ts';
import { CutOffSaves } from './cut-off-saves.ts';
import { bringToDay } from './day-close.rules.ts';
import { prepareToStore } from './prepare-to-store.ts';
import { PrintCounts } from './print-counts.ts';
import { selected } from './voiding.fixture.ts';

/** The browser itself sends a request again when its connection was cut, so three faults aren't enough. */
const cutOff = (kind: string) => fault('order/save', kind, { times: 99 });
const model = new OrderItemModel(storedMaster);
const reconnect = () => demo('faults', undefined, 'DELETE');

afterEach(closeTill);

describe('saving online', () => {
  it('keeps key and totals through save, recall and save, and tells the guest once', async () => {
    const till = await Till.open();
    const order = await till.take(2);
    const { finalTotal } = till.orderOp.calculateOrderAmount(order);
    const saved = await till.save(order);
    const again = await till.save(await till.orderOp.recallOrder({ ...saved.guestdata, due: finalTotal }));

    expect(again.guestdata).toMatchObject({ foliounkid: saved.guestdata.foliounkid, isNewOrder: 0 });
    expect(till.orderOp.calculateOrderAmount(structuredClone(again)).finalTotal).toBe(finalTotal);
    expect(await till.database.getAllOrders()).toEqual([again]);
    const stock = till.storage
      .read('APP_stockitem')
      ?.find((row) => row.productunkid === order.orderdata[0].productunkid);
    expect(stock?.product_stock).toBe(1);
    await expect.poll(guestMessages).toEqual(['ONORDERPLACEMENT']);
  });

  it('saves a double tap once', async () => {
    const till = await Till.open();
    const order = till.pay(await till.take());
    const first = till.save(order);
    order.guestdata.updated_at = '2099-01-01 00:00:00';
    await Promise.all([first, till.save(structuredClone(order))]);

    expect(await requestsTo('order/save')).toHaveLength(1);
    expect(till.printed).toEqual(['drawer']);
    expect(await till.database.getAllOrders()).toEqual([]);
    await expect
      .poll(async () => (await guestMessages()).sort())
      .toEqual(['ONORDERPLACEMENT', 'ONORDERSETTLEMENT']);
  });

  it('answers an old copy with "orderchanged" and does nothing else', async () => {
    const till = await Till.open();
    const old = await till.save(await till.take());
    await till.save(till.addLine(structuredClone(old)));

    expect(await till.orderOp.finishOrder([till.pay(old)])).toMatchObject({ status: 'orderchanged' });
    expect(till.printed).toEqual([]);
    expect(await foliosOf(old)).toMatchObject([{ state: 'running', orderdata: { length: 2 } }]);
  });

  it.each<[string, (till: Till, order: OrderRecord) => OrderRecord]>([
    ['a dish', (till, order) => till.addLine(order)],
    ['one more of a dish', (_, order) => (model.addQuantity(order.orderdata[0], 1), order)],
    ['a payment', (till, order) => till.pay(order)],
  ])('has %s saved that the browser sends twice, unseen', async (_, change) => {
    const till = await Till.open();
    const order = change(till, await till.save(await till.take()));
    order.guestdata.modified_datetime = '2026-01-01 12:00:01';
    await fault('order/save', 'twice');
    const { orderdata, paymentdata } = await till.save(order);
    expect(orderdata.map(({ quantity }) => quantity)).toEqual(
      order.orderdata.map(({ quantity }) => quantity),
    );
    expect(paymentdata).toHaveLength(order.paymentdata.length);
    expect(await till.database.countWaitingOrders()).toBe(0);
  });

  it('does not take an order whose only payment is void for settled', async () => {
    const till = await Till.open();
    await till.save(till.pay(await till.take(), 'CARD', { void: VoidKind.voidItem }));
    expect(await till.database.getAllOrders()).toHaveLength(1);
    await expect.poll(guestMessages).toEqual(['ONORDERPLACEMENT']);
  });

  it('counts receipts anew once other payments are on the bill, and else goes on', async () => {
    const till = await Till.open();
    const counts = async (order: OrderRecord) =>
      [order, ...(await foliosOf(order))].map(({ guestdata }) => guestdata.receipt_print_counter);
    const { guestdata } = await till.save(till.pay(await till.take()));
    const printed = () =>
      TestBed.inject(OrderApiService).updatePrintCount(guestdata.foliounkid!, 'RECEIPT', 1);
    const again = () => till.orderOp.getOrderOnlineData(guestdata.foliounkid!);

    await printed();
    const grown = await till.save(till.addLine(await again()));
    expect(await counts(grown)).toEqual([1, 1]);
    expect(await counts(await till.save(till.pay(await again())))).toEqual([0, 0]);

    await printed();
    const voided = await again();
    Object.assign(voided.paymentdata[0], { void: VoidKind.voidItem, updated: -1, currentvoidpayment: true });
    expect(await counts(await till.save(voided))).toEqual([0, 0]);

    // The old count must not arrive afterwards.
    const printCounts = TestBed.inject(PrintCounts);
    await fault('order/updatePrintCount', 'http');
    await printCounts.tell({ foliounkid: guestdata.foliounkid!, kind: 'RECEIPT', count: 1 });
    const paid = await till.save(till.pay(await again()));
    await printCounts.settle();
    expect(await counts(paid)).toEqual([0, 0]);
  });

  it.each([
    ['the first', 1, 0],
    ['a copy where somebody else has printed it meanwhile', 2, 2],
  ])(
    'the receipt of a bill that was paid anew by a save of which nobody has heard is %s',
    async (_, count, expected) => {
      const till = await Till.open();
      const { guestdata } = await till.save(till.pay(await till.take()));
      const printed = (times: number) =>
        TestBed.inject(OrderApiService).updatePrintCount(guestdata.foliounkid!, 'RECEIPT', times);
      await printed(1);
      const order = till.pay(till.addLine(await till.orderOp.getOrderOnlineData(guestdata.foliounkid!)));
      const sent = structuredClone(order);
      prepareToStore(sent);
      await TestBed.inject(OrderApiService).syncOrder({ [guestdata.guestunkid]: sent });
      await printed(count);

      const print = vi.spyOn(TestBed.inject(OrderPrinter), 'printingWrapper');
      await TestBed.inject(CutOffSaves).giveUp({ ...order, draft: 1 });
      await expect.poll(() => print.mock.calls).toHaveLength(1);
      const counted = { guestdata: { receipt_print_counter: expected } };
      expect(print.mock.calls).toMatchObject([['settleOrder', counted, false]]);
      expect(await foliosOf(order)).toMatchObject([counted]);
    },
  );

  it('lets an order that costs nothing leave the device with its receipt number', async () => {
    const till = await Till.open();
    const order = { ...(await till.take()), extrachargedata: [] };
    Object.assign(order.orderdata[0], { baseprice: 0, totalprice: 0, tax: [] });
    const saved = await till.save(order);
    expect(await till.database.getAllOrders()).toHaveLength(1);
    Object.assign(saved.guestdata, { generateReceiptNo: 1, updated: 2 });
    await till.save(saved);
    expect(await till.database.getAllOrders()).toEqual([]);
  });

  it('succeeds when the order is stored but cannot be read back', async () => {
    const till = await Till.open();
    await fault('order/get', 'http');
    const saved = await till.save(await till.take());
    expect(saved.guestdata.foliounkid).toBe((await foliosOf(saved))[0].foliounkid);
    expect(saved.orderdata[0].addFlag).toBe(1);
  });

  it('succeeds when the cash drawer fails, online and offline', async () => {
    const till = await Till.open();
    vi.spyOn(TestBed.inject(OrderPrinter), 'openCashDrawer').mockImplementation(() => {
      throw new Error('Jammed');
    });
    await till.save(till.pay(await till.take()));
    await expect.poll(guestMessages).toHaveLength(2);
    till.setOnline(false);
    await till.save(till.pay(await till.take()));
  });

  it('opens the drawer for voided cash and names it, less what was paid in cash instead, once', async () => {
    const till = await Till.open();
    const voidPayment = (order: OrderRecord) => {
      const voided = { void: VoidKind.voidItem, updated: -1, currentvoidpayment: true } as const;
      Object.assign(order.paymentdata.at(-1)!, voided);
      return order;
    };
    const paid = await till.save(till.pay(await till.take()));
    const { amount } = paid.paymentdata[0];
    const partly = await till.save(till.pay(voidPayment(paid), 'CASH', { amount: 1 }));
    await answer(`$ ${(Number(amount) - 1).toFixed(2)}`, 'OK');
    expect(till.printed).toEqual(['drawer', 'drawer']);

    till.printed.length = 0;
    till.setOnline(false);
    const open = await till.save(voidPayment(partly));
    await answer('$ 1.00', 'OK');
    await till.save(till.pay(till.addLine(open), 'CARD'));
    expect(till.printed).toEqual(['drawer']);
  });

  it('sends the bar controller only what is new since the last save', async () => {
    const till = await Till.open();
    till.storage.add('APP_terminalMapping', [{ devicetype: 'BARCONTROLLER', deviceip: 'localhost:9' }]);
    const fetched = vi.spyOn(globalThis, 'fetch');
    onTestFinished(() => fetched.mockRestore());
    const poured = (order: OrderRecord, bccode: string) => {
      order.orderdata[order.orderdata.length - 1].bccode = bccode;
      return order;
    };
    const saved = await till.save(poured(await till.take(2), '77'));
    await till.save(poured(till.addLine(poured(saved, '77')), '78'));

    const sent = fetched.mock.calls
      .filter(([url]) => url === 'https://localhost:9/processbarcontroller')
      .map(([, request]) => JSON.parse(request?.body as string) as unknown);
    const sender = { waitercode: saved.guestdata.userunkid, tablecode: '0' };
    expect(sent).toEqual([
      { ...sender, Itemcode: '77,77' },
      { ...sender, Itemcode: '78' },
    ]);
  });

  it('rejects a refusal with its reason and keeps nothing on the device', async () => {
    const till = await Till.open();
    await refuseOnce('order/save', 'The day is closed.');
    await expect(till.save(await till.take())).rejects.toMatchObject({
      message: 'The day is closed.',
    });
    expect(await till.database.getAllOrders()).toEqual([]);
  });

  it('refuses to save or post an order whose fixed discount has outlived its lines', async () => {
    const till = await Till.open();
    const order = await till.take();
    order.discountdata.push({ discount_type: 0, value: 99, void: 0 } as OrderDiscountLine);
    const refusal = { message: expect.stringContaining('more than the total') as string };
    await expect(till.save(order)).rejects.toMatchObject(refusal);
    await expect(till.orderOp.postChargesToRoom(order, '')).rejects.toMatchObject(refusal);
    expect(await foliosOf(order)).toEqual([]);
  });

  it('asks the tax portal for an invoice when the guest has a tax number', async () => {
    const till = await Till.open();
    till.storage.add('companySetting', { companyid: '10001', companyname: '', IsEinvoicePortal: 1 });
    const order = till.pay(await till.take());
    order.guestdata.gstin_number = 'TAX-9';
    await fault('servicecontroller/sendportaldata', 'http');
    await till.save(order);
    expect(await requestsTo('servicecontroller/sendportaldata')).toHaveLength(1);
  });
});

describe('without a network', () => {
  it('brings a save, a voided line and a settle to the server once', async () => {
    const till = await Till.open();
    const earlier = await till.save(till.addLine(await till.take()));
    await expect.poll(guestMessages).toHaveLength(1);
    till.setOnline(false);

    const fresh = await till.take();
    expect(await till.orderOp.finishOrder([fresh])).toMatchObject({
      foliounkid: '',
      data: { guestdata: { isNewOrder: 0 }, orderdata: [{ addFlag: 1, oldquantity: 1, difference: 0 }] },
    });
    const paid = till.pay(await till.orderOp.initSettleOrder(fresh.guestdata));
    const result = { action: 'CHANGE', data: paid, settleOrderWithPrint: true } as const;
    expect(await till.orderOp.settleOrder(result, fresh.guestdata.guestunkid)).toBe(true);
    Object.assign(earlier.orderdata[0], { void: VoidKind.voidItem, updated: -1 });
    till.orderOp.calculateOrderAmount(earlier);
    await till.save(earlier);
    await expect.poll(() => till.printed).toEqual(['drawer', 'settleOrder']);
    expect(await requestsTo('order/save')).toHaveLength(1);

    await till.synchronise();
    await till.synchronise();
    expect(await requestsTo('order/saveall')).toHaveLength(1);
    expect(await foliosOf(fresh)).toMatchObject([{ state: 'settled', paymentdata: { length: 1 } }]);
    expect(await foliosOf(earlier)).toMatchObject([{ orderdata: [{ void: 1 }, { void: 0 }] }]);
    expect((await guestMessages()).sort()).toEqual([
      'ONORDERPLACEMENT',
      'ONORDERPLACEMENT',
      'ONORDERSETTLEMENT',
    ]);
  });

  it.each([
    ['lose-request', '0'],
    ['lose-request', '1'],
    ['lose-reply', '0'],
    ['lose-reply', '1'],
  ] as const)(
    'keeps a save that dies (%s), numbers it, with central numbers "%s", and doubles nothing',
    async (kind, central) => {
      const till = await Till.open();
      const terminal = {
        ...till.storage.read('selectedTerminal')!,
        manageordno: '1',
        centralizedorderno: '1',
      };
      till.storage.add('selectedTerminal', terminal);
      till.storage.add('manage-centralize-order', central);
      await cutOff(kind);
      const order = await till.save(await till.take());
      // Only the back office knows the number of one that has arrived.
      const isLookedUp = kind === 'lose-reply' && central === '1';
      expect(!!order.guestdata.foliounkid).toBe(isLookedUp);
      const { display_order_no } = order.guestdata;
      await till.save(till.pay(till.addLine(order)));

      await reconnect();
      await till.synchronise();
      expect(await foliosOf(order)).toMatchObject([
        {
          state: 'settled',
          guestdata: { display_order_no },
          orderdata: { length: 2 },
          paymentdata: { length: 1 },
        },
      ]);
      expect((await guestMessages()).sort()).toEqual(['ONORDERPLACEMENT', 'ONORDERSETTLEMENT']);
    },
  );

  it('saves on the device within seconds when the line is up but carries nothing', async () => {
    const till = await Till.open();
    TestBed.inject(ApiService).timeouts.ping = 100;
    TestBed.inject(NetworkStatusService).timing.patience = 1500;
    await fault('*', 'delay', { ms: 60_000, times: 99 });
    await fault('/torv', 'delay', { ms: 60_000, times: 99 });

    const order = await till.save(await till.take());

    expect(await till.database.getAllOrders()).toMatchObject([
      { guestdata: order.guestdata, unsynced: true },
    ]);
  });

  it('does not double the new line of a saved order whose answer was lost', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    await cutOff('lose-reply');
    await till.save(till.addLine(order));
    await reconnect();
    await till.synchronise();
    expect(await foliosOf(order)).toMatchObject([{ orderdata: { length: 2 } }]);
  });

  it.each(['terminal', 'tab'])(
    'names what a save that was cut off has kept on the device, when another %s changed the order',
    async (where) => {
      const till = await Till.open();
      const order = till.addLine(await till.save(await till.take()));
      order.draft = 1;
      till.setOnline(false);
      const kept = await till.save(structuredClone(order));
      if (where === 'tab') await till.save({ ...kept, draft: 2 });
      else await demo('table/folio', { set: { lastSender: null, guestdata: { hash_code: 1 } } });
      // The page died before it heard of the save, so the order has come back unsaved.
      order.pushed = cutOffNote(order.orderdata);
      till.setOnline(where === 'terminal');
      expect(await till.orderOp.finishOrder([order])).toMatchObject({
        status: 'orderchanged',
        arrived: { orderdata: { length: 2 } },
      });
    },
  );

  it.each([
    ['its waiter had been paid', true, 'success'],
    ['a manager has settled it', false, 'orderchanged'],
  ])(
    'knows a new order again whose day was closed after a save that was cut off: %s',
    async (_, isPaid, status) => {
      const till = await Till.open();
      const workOn = (workingdate: string) =>
        demo('table/outlet', { where: { outlet_name: 'Brindlecove Kitchen' }, set: { workingdate } });
      const [yesterday, dayBefore] = [1, 2].map((days) =>
        dateText(new Date(Date.now() - days * 24 * 3_600_000)),
      );
      await workOn(yesterday);
      const order = await till.take();
      // It had waited once before.
      order.guestdata.time = `${dayBefore} 23:58:00`;
      bringToDay(order.guestdata, `${yesterday} 23:58:00`);
      if (isPaid) till.pay(order);
      const first = structuredClone(order);
      prepareToStore(first);
      await TestBed.inject(OrderApiService).syncOrder({ [order.guestdata.guestunkid]: first });
      const [{ foliounkid }] = await foliosOf(order);
      if (!isPaid) await till.save(till.pay(await till.orderOp.getOrderOnlineData(foliounkid)));
      await workOn(dateText(new Date()));

      order.pushed = cutOffNote(order.orderdata);
      bringToDay(order.guestdata, dateTimeText(new Date()));
      const result = await till.orderOp.finishOrder([order]);
      expect(result).toMatchObject({ status });
      if (!isPaid) expect(result).toMatchObject({ arrived: { guestdata: { foliounkid } } });
      expect(await foliosOf(order)).toMatchObject([{ state: 'settled', paymentdata: { length: 1 } }]);
    },
  );

  it.each([
    ['before', false],
    ['after', true],
  ])(
    'stores a dish as fired whose new order a cut-off save had brought held, %s it was read back',
    async (_, isRead) => {
      const till = await Till.open();
      const order = await till.take();
      order.orderdata[0].hold = 1;
      const first = structuredClone(order);
      prepareToStore(first);
      await TestBed.inject(OrderApiService).syncOrder({ [order.guestdata.guestunkid]: first });
      if (isRead) await till.synchronise();
      order.pushed = cutOffNote(structuredClone(order.orderdata));
      order.orderdata[0].hold = 0;
      await till.save(order);
      expect(await foliosOf(order)).toMatchObject([{ orderdata: [{ hold: 0 }] }]);
    },
  );

  it.each([
    ['a paid', true, 'waiter'],
    ['an open', false, 'waiter'],
    ['an open', false, 'colleague'],
  ])(
    'stores what was remarked on %s order after a cut-off save had brought it: %#',
    async (_, isPaid, by) => {
      const till = await Till.open();
      const order = await till.take();
      if (isPaid) till.pay(order);
      const first = structuredClone(order);
      prepareToStore(first);
      await TestBed.inject(OrderApiService).syncOrder({ [order.guestdata.guestunkid]: first });
      order.pushed = cutOffNote(structuredClone(order.orderdata), undefined, { ...order.guestdata });
      const remarks = 'Nut allergy';
      if (by === 'waiter') order.guestdata.remarks = remarks;
      else await demo('table/folio', { set: { lastSender: null, guestdata: { hash_code: 1, remarks } } });
      await till.save(order);
      expect(await foliosOf(order)).toMatchObject([
        { guestdata: { remarks }, orderdata: { length: 1 }, paymentdata: { length: Number(isPaid) } },
      ]);
    },
  );

  it('counts a new order as paid whose payment a cut-off save had brought, whatever else has changed since', async () => {
    const till = await Till.open();
    const order = till.pay(await till.take());
    const first = structuredClone(order);
    prepareToStore(first);
    await TestBed.inject(OrderApiService).syncOrder({ [order.guestdata.guestunkid]: first });
    order.pushed = cutOffNote(structuredClone(order.orderdata));
    order.guestdata.remarks = 'Nut allergy';
    expect((await till.save(order)).paymentdata).toHaveLength(1);
  });

  it('knows an order again that got another key, because an earlier one had the same', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    const { foliounkid, ...header } = order.guestdata;
    const guestunkid = '9000000001';
    await demo('table/folio', { where: { foliounkid }, set: { guestunkid, guestdata: { guestunkid } } });
    const unheard = { ...order, guestdata: header };
    const orderdata = order.orderdata.map((line) => ({ ...line, foliodetailunkid: undefined, hash_code: 1 }));
    const stranger = { ...order, orderdata, guestdata: { ...header, display_order_no: 'X-1' } };
    const copies = await TestBed.inject(StoredCopies).of([unheard, stranger]);
    expect(copies).toMatchObject([{ guestdata: { foliounkid } }, undefined]);
  });

  it('recalls the offline change, not the older server copy, until it has gone up', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    till.setOnline(false);
    await till.save(till.addLine(order));
    till.setOnline(true);

    const saved = await till.save(till.addLine(await till.orderOp.getOrder(order.guestdata)));
    expect(saved.orderdata).toHaveLength(3);
    expect(await till.database.getAllOrders()).toEqual([saved]);
  });

  it('loses no change to an order that went up while it was open on the screen', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    till.setOnline(false);
    const onScreen = await till.save(till.addLine(order));
    await till.synchronise();

    await till.save(till.pay(till.addLine(onScreen)));
    await vi.waitUntil(() => !TestBed.inject(OrderSyncService).getSyncingStatus(), 15_000);
    expect(await foliosOf(order)).toMatchObject([
      { state: 'settled', orderdata: { length: 3 }, paymentdata: { length: 1 } },
    ]);
  });

  it.each<[string, (order: OrderRecord) => unknown, object]>([
    ['a dish was fired', ({ orderdata: [dish] }) => (dish.hold = 0), { orderdata: [{ hold: 0 }] }],
    [
      'the guest was named',
      ({ guestdata }) => (guestdata.remarks = 'Nut allergy'),
      { guestdata: { remarks: 'Nut allergy' } },
    ],
  ])('knows that %s after a new order went up from under the screen', async (_, change, expected) => {
    const till = await Till.open();
    till.setOnline(false);
    const order = await till.take();
    order.orderdata[0].hold = 1;
    const onScreen = await till.save(order);
    await till.synchronise();
    change(onScreen);
    onScreen.guestdata.updated_at = DateTimeUtil.getUTCDateTimeString();
    await till.save(onScreen);
    await till.synchronise();
    expect(await foliosOf(order)).toMatchObject([expected]);
  });

  it.each([
    ['saved before', true],
    ['new', false],
  ])('takes no second payment for a %s order that went up from under the screen', async (_, online) => {
    const till = await Till.open();
    till.setOnline(online);
    const order = await till.save(await till.take());
    till.setOnline(false);
    const onScreen = await till.save(till.addLine(order));
    await till.synchronise();
    const [{ foliounkid }] = await foliosOf(order);
    await till.save(till.pay(await till.orderOp.getOrderOnlineData(foliounkid)));

    expect(await till.orderOp.finishOrder([till.pay(onScreen)])).toMatchObject({ status: 'orderchanged' });
    await vi.waitUntil(() => !TestBed.inject(OrderSyncService).getSyncingStatus(), 15_000);
    expect(await foliosOf(order)).toMatchObject([{ paymentdata: { length: 1 } }]);
    expect(await till.database.countWaitingOrders()).toBe(0);
  });

  it.each<[string, string, (order: OrderRecord) => unknown]>([
    ['nobody else has changed it', 'success', () => undefined],
    ['a colleague has lowered a price', 'orderchanged', ({ orderdata: [dish] }) => (dish.baseprice -= 1)],
    ['a colleague has fired a dish', 'orderchanged', ({ orderdata }) => (orderdata[1].hold = 0)],
    ['a colleague has added the same', 'orderchanged', ({ orderdata: [dish] }) => model.addQuantity(dish, 1)],
    ['a colleague knows the phone number', 'orderchanged', ({ guestdata }) => (guestdata.mobile = '555')],
  ])(
    'has a bill paid whose last change went up from under the screen, if %s: %s',
    async (_, status, change) => {
      const till = await Till.open();
      const order = till.addLine(await till.take());
      order.orderdata[1].hold = 1;
      const longer = await till.save(order);
      till.setOnline(false);
      model.addQuantity(longer.orderdata[0], 1);
      await till.save(longer);
      const onScreen = await till.orderOp.getOrder(order.guestdata);
      await till.synchronise();

      const theirs = await till.orderOp.getOrderOnlineData(onScreen.guestdata.foliounkid!);
      change(theirs);
      Object.assign(theirs.guestdata, { updated: 1 });
      theirs.orderdata.forEach((line) => (line.updated = 1));
      await TestBed.inject(OrderApiService).syncOrder({ [theirs.guestdata.guestunkid]: theirs });
      await till.synchronise();
      expect(await till.orderOp.finishOrder([till.pay(onScreen)])).toMatchObject({ status });
      expect(await foliosOf(order)).toMatchObject([
        { paymentdata: { length: Number(status === 'success') } },
      ]);
    },
  );

  it('names what a cut-off payment of an offline order has brought that others had paid meanwhile', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    till.setOnline(false);
    const onScreen = till.pay(till.addLine(await till.save(till.addLine(order))));
    onScreen.draft = 1;
    await till.save(structuredClone(onScreen));
    till.setOnline(true);
    const { foliounkid } = order.guestdata;
    const theirs = till.pay(await till.orderOp.getOrderOnlineData(foliounkid!));
    prepareToStore(theirs);
    await TestBed.inject(OrderApiService).syncOrder({ [theirs.guestdata.guestunkid]: theirs });
    await till.synchronise();

    // The page died before it heard of the save, so the order has come back unsaved.
    onScreen.pushed = cutOffNote(structuredClone(onScreen.orderdata));
    expect(await till.orderOp.finishOrder([onScreen])).toMatchObject({
      status: 'orderchanged',
      arrived: { guestdata: { foliounkid }, orderdata: { length: 3 }, paymentdata: { length: 2 } },
    });
    await vi.waitUntil(() => !TestBed.inject(OrderSyncService).getSyncingStatus(), 15_000);
  });

  it('tells the kitchen of an order that a cut-off save kept here, though it was closed while the line was down', async () => {
    const till = await Till.open();
    till.setOnline(false);
    const order = await till.take();
    order.draft = 1;
    await till.save(structuredClone(order));
    // The page died before it heard of the save, and the waiter closes the order that has come back.
    order.pushed = cutOffNote(order.orderdata);
    const cutOffSaves = TestBed.inject(CutOffSaves);
    await cutOffSaves.giveUp(order);
    const now = performance.now.bind(performance);
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + 5 * 60_000);
    onTestFinished(() => clock.mockRestore());

    // The line is back, and the order has yet to go up.
    till.setOnline(true);
    await cutOffSaves.settle();
    expect(till.printed).not.toContain('kot');
    await till.synchronise();
    await cutOffSaves.settle();
    expect(till.printed.filter((print) => print === 'kot')).toHaveLength(1);
  });

  it.each([false, true])("keeps another tab's offline payment (back online: %s)", async (online) => {
    const till = await Till.open();
    till.setOnline(false);
    const first = await till.save(await till.take());
    const second = structuredClone(first);
    await till.save(till.pay(till.addLine(first)));
    till.setOnline(online);

    expect(await till.orderOp.finishOrder([till.addLine(second)])).toMatchObject({ status: 'orderchanged' });
    expect(await till.database.getAllOrders()).toMatchObject([{ paymentdata: { length: 1 } }]);
  });

  it('lets no void, split or bulk settlement pass over a payment that has yet to go up', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    const row = selected(order);
    const ref = { guestunkid: order.guestdata.guestunkid, foliounkid: row.foliounkid };
    till.setOnline(false);
    await till.save(till.pay(order));
    till.setOnline(true);

    for (const start of [
      () => till.orderOp.initVoidOrder([row]),
      () => till.orderOp.getOrderForSplitMerge(ref),
      () => till.orderOp.preCheckingForMultiSettle(ref.foliounkid),
    ]) {
      await expect(start()).rejects.toBe(false);
      await answer('Synchronise first', 'OK');
    }
    expect(await till.orderOp.getOrderUnConditionally(ref)).toMatchObject([{ paymentdata: { length: 1 } }]);
  });

  it('opens the local copy when the line dies during a recall', async () => {
    const till = await Till.open();
    const order = await till.save(await till.take());
    await fault('frontservice/checkisguestlock', 'lose-request', { times: 99 });
    expect(await till.orderOp.getOrder(order.guestdata)).toEqual(order);
  });

  it("takes the tax office's code off a bill that is paid anew, but not off any other", async () => {
    const till = await Till.open();
    const sold = await till.save(till.pay(await till.take(), 'CASH', { amount: 1 }));
    sold.guestdata.FISCAL = 'Code';
    till.setOnline(false);
    const longer = await till.save(till.addLine(sold));
    expect(longer.guestdata.FISCAL).toBe('Code');
    expect((await till.save(till.pay(longer))).guestdata.FISCAL).toBeUndefined();
  });

  it('tells the guest of an offline order that a later save brings up', async () => {
    const till = await Till.open();
    till.setOnline(false);
    const order = await till.save(await till.take());
    till.setOnline(true);
    await till.save(till.pay(await till.orderOp.initSettleOrder(order.guestdata)));
    await expect.poll(guestMessages).toHaveLength(2);

    await till.synchronise();
    expect(await foliosOf(order)).toMatchObject([{ state: 'settled' }]);
    expect((await guestMessages()).sort()).toEqual(['ONORDERPLACEMENT', 'ONORDERSETTLEMENT']);
  });

  it('refuses on the web, where nothing could be kept; saving again makes one order', async () => {
    Object.assign(globalThis, { PLATFORM: 'web' });
    const till = await Till.open();
    const order = await till.take();
    till.setOnline(false);
    await fault('/torv', 'lose-request', { times: 3 });
    await expect(till.save(order)).rejects.toMatchObject({
      message: 'You need an internet connection to perform this operation.',
    });

    // The line is back, though no ping has told so yet.
    await cutOff('lose-request');
    await expect(till.save(order)).rejects.toMatchObject({
      message: expect.stringMatching(/has not got this/) as string,
    });
    await reconnect();
    await cutOff('lose-reply');
    await demo('faults', { path: 'order/list', kind: 'lose-request', times: 9 });
    await expect(till.save(order)).rejects.toMatchObject({
      message: expect.stringMatching(/save it again/) as string,
    });
    await TestBed.inject(NetworkStatusService).pingServer();
    await reconnect();
    await till.save(order);
    expect(await foliosOf(order)).toMatchObject([{ orderdata: { length: 1 } }]);
  });

  it('finds on the web that a payment has arrived unheard, whatever the clocks say', async () => {
    Object.assign(globalThis, { PLATFORM: 'web' });
    const till = await Till.open();
    const order = await till.save(await till.take());
    await demo('clock', { now: new Date(Date.now() + 90_000).toISOString().slice(0, 19).replace('T', ' ') });
    await cutOff('lose-reply');
    const paid = await till.save(till.pay(order));
    expect(paid.paymentdata).toMatchObject([{ void: 0 }]);
    await expect.poll(() => till.printed).toContain('drawer');
    expect(await foliosOf(order)).toMatchObject([{ state: 'settled', paymentdata: { length: 1 } }]);
  });
});

describe('recalling', () => {
  it("follows the next user's rights at once", async () => {
    const till = await Till.open();
    const ref = (await till.save(await till.take())).guestdata;
    await till.orderOp.initSettleOrder(ref);
    await signIn('waiter');

    await expect(till.orderOp.initSettleOrder(ref)).rejects.toMatchObject({
      name: 'Refusal',
      message: "You don't have access to settle this order",
    });
    await expect(till.orderOp.recallOrder({ ...ref, due: '0.00' })).rejects.toThrow('access to recall');
    await expect(till.orderOp.recallOrder({ ...ref, due: 5 })).resolves.toBeDefined();
  });

  it('stops at a lock, unless the user may take it over', async () => {
    const till = await Till.open('admin');
    const ref = (await till.save(await till.take())).guestdata;
    await TestBed.inject(TransactionLockService).updateGuestLockData({
      foliounkid: ref.foliounkid!,
      islock: 1,
    });
    const [lock] = await demo<{ id: string }[]>(`table/lock?record=${ref.foliounkid}`);
    const elsewhere = await demo<{ id: string }[]>('table/login', { add: { user: '1', token: 'elsewhere' } });
    await demo('table/lock', { where: { id: lock.id }, set: { login: elsewhere[0].id } });

    await signIn('waiter');
    expect(await outcome(till.orderOp.getOrder(ref))).toEqual({ rejected: undefined });
    await answer('in use by another user', 'OK');

    await signIn('manager');
    const recalled = till.orderOp.getOrder(ref);
    await answer('Do you want to unlock it?', 'Unlock');
    expect((await recalled).guestdata.foliounkid).toBe(ref.foliounkid);
  });
});
