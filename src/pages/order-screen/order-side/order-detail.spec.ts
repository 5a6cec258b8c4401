import { TestBed } from '@angular/core/testing';
import { OrderTypeCode } from '../../../core/enumerations.ts';
import { isNews } from '../../../order/engine/kitchen.ts';
import { type OrderRecord, ReceiptType } from '../../../order/engine/order-record.ts';
import { answer, press } from '../../../order/items/taking-order.fixture.ts';
import { closeTill, fault, refuseOnce, requestsTo, Till } from '../../../testing/till.ts';
import { demo } from '../../../testing/back-office.ts';
import type { OrderDetailEvent } from '../order-screen.types.ts';
import { OrderDetailHeaderComponent } from './header/order-detail-header.component.ts';
import { OrderDetailComponent } from './order-detail.component.ts';

let till: Till;
beforeEach(async () => void (till = await Till.open()));
afterEach(closeTill);

function showCard(order: OrderRecord, layout: number = ReceiptType.plain) {
  order.orderdata.forEach((line, index) => (line.itemorderid = `ITMNO_${1001 + index}`));
  const fixture = TestBed.createComponent(OrderDetailComponent);
  fixture.componentRef.setInput('orderdata', order);
  fixture.componentRef.setInput('receipttype', layout);
  const events: OrderDetailEvent[] = [];
  fixture.componentInstance.onOrderDetailAction.subscribe((event) => events.push(event));
  fixture.autoDetectChanges();
  const card = fixture.nativeElement as HTMLElement;
  const texts = (selector: string) =>
    [...card.querySelectorAll(selector)].map((part) => part.textContent.trim());
  return { fixture, card, events, texts, pay: () => card.querySelector<HTMLElement>('.pay')?.click() };
}

function addViewpoint(parameters: string[]): void {
  const Parameters_values = Object.fromEntries(parameters.map((value, at) => [`p${at}`, value]));
  const types = Object.values(till.storage.read('APP_paymenttype') ?? {});
  const method = {
    ...till.tender('CASH'),
    paymenttypeunkid: '0',
    linkmasterunkid: '0',
    paymenttype: 'ExternalPosting',
  };
  const kept = types.filter((type) => type.paymenttype !== 'ExternalPosting');
  const all = [...kept, { ...method, jsondata: JSON.stringify({ pms_code: '2', Parameters_values }) }];
  till.storage.add('APP_paymenttype', Object.fromEntries(all.map((type) => [type.paymenttypeunkid, type])));
}

it('moves the ticked lines to another seat', async () => {
  const order = till.addLine(till.addLine(await till.take(1, OrderTypeCode.DineIn), 2), 3);
  order.guestdata.pax = 4;
  [2, 1, 2].forEach((seat, index) => (order.orderdata[index].pax = seat));
  const { card, texts } = showCard(order, ReceiptType.bySeat);
  expect(texts('.seat, .value')).toEqual(['Seat - 2', '1', '3', 'Seat - 1', '2']);

  await press(card, 'More options', 'Change seat');
  await answer('Tick at least one item', 'OK');
  for (const tick of [...card.querySelectorAll<HTMLElement>('.order-line .tick')].slice(1)) tick.click();
  await press(card, 'Change seat');
  await answer('Select seat', 'Seat - 3');
  await expect.poll(() => texts('.seat, .value')).toEqual(['Seat - 2', '1', 'Seat - 3', '2', '3']);
});

it('leaves an untouched order with a taxed percentage charge as it is, as time goes by', async () => {
  const order = await till.take(1, OrderTypeCode.DineIn);
  order.extrachargedata[0].tax = structuredClone(order.orderdata[0].tax);
  const { fixture } = showCard(order);
  const before = JSON.stringify(order);
  vi.setSystemTime(Date.now() + 60_000);
  fixture.detectChanges();
  vi.useRealTimers();
  expect(JSON.stringify(order)).toBe(before);
});

describe('quick pay', () => {
  it('pays what an earlier payment has left, once for a double tap', async () => {
    const order = till.pay(await till.take(), 'CARD', { amount: 10 });
    const { baldue } = till.orderOp.calculateOrderAmount(order);
    const { pay, events } = showCard(order);
    pay();
    pay();
    await expect.poll(() => events).toEqual([{ action: 'quickPay', data: order }]);
    expect(order.paymentdata.map((payment) => payment.amount)).toEqual([10, baldue]);
  });

  it('is left out where no default tender can be used', async () => {
    const [withTender, without] = [OrderTypeCode.TakeAway, OrderTypeCode.Delivery];
    expect(showCard(await till.take(1, withTender)).texts('.pay span')).toEqual(['Quick pay']);
    expect(showCard(await till.take(1, without)).texts('.pay span')).toEqual([]);
  });

  it('takes cash while the line is going, and the hotel hears of it with the order', async () => {
    const order = await till.take();
    order.guestdata.display_order_no = 'New Order-1';
    const { pay, events } = showCard(order);
    addViewpoint(['a', 'b', 'c', 'd', 'HOUSE']);
    await fault('integration_settings/getdata', 'lose-request', { times: 99 });
    pay();
    await expect.poll(() => events).toHaveLength(1);
    await demo('faults', undefined, 'DELETE');
    await till.save(order);
    const [{ remark }] = await requestsTo<{ remark: string }>('posting:accountcharge');
    expect(remark).not.toContain('New Order');
  });

  it("charges the hotel's account first, and takes no payment while that fails", async () => {
    const order = await till.take();
    const { pay, events } = showCard(order);
    addViewpoint(['a', 'b', 'c', 'd', 'HOUSE']);
    await refuseOnce('posting:accountcharge', 'Account closed');
    pay();
    await answer('400 : Account closed', 'OK');
    await fault('posting:accountcharge', 'http', { status: 500 });
    pay();
    await answer('did not answer', 'OK');
    expect([order.paymentdata, events]).toEqual([[], []]);

    pay();
    await expect.poll(() => events).toHaveLength(1);
    expect((await requestsTo('posting:accountcharge')).at(-1)).toMatchObject({ receiptid: 'HOUSE' });
    await till.save(order);
    const amount = order.paymentdata[0].amount;
    expect(await demo('table/hotel_charge')).toMatchObject([
      { kind: 'accountcharge', amount },
      { kind: 'accountpayment', amount },
    ]);
  });
});

it.each([
  ['', 0],
  [', also when no answer comes', 9],
])('posts a room-service order to its room, but not a partly paid one%s', async (_, times) => {
  const order = till.pay(await till.take(1, OrderTypeCode.RoomService), 'CASH', { amount: 1 });
  const [stay] = await demo<{ hcy_foliounkid: string; masterfolio: string; room: string }[]>('table/stay');
  const types = Object.values(till.storage.read('APP_paymenttype') ?? {});
  const hotel = types.find((type) => type.paymenttype === 'Posting');
  Object.assign(order.guestdata, {
    linkpaymentmasterid: hotel?.paymenttypeunkid,
    roominfo: `${stay.masterfolio}|${stay.room}`,
  });
  const { pay, events, texts } = showCard(order);
  expect(texts('.pay span')).toEqual(['Post and finish']);
  pay();
  await answer('partly paid', 'OK');

  order.paymentdata = [];
  if (times) await fault('pms:chargepost', 'lose-reply', { times });
  pay();
  await expect.poll(() => events, { timeout: 10_000 }).toHaveLength(1);
  const posted = events[0].data;
  expect(posted.paymentdata).toMatchObject([{ paymenttype: 'Posting', void: 0 }]);
  expect(posted.orderdata.filter(isNews)).toHaveLength(1);
  await expect.poll(() => till.storage.read('payment-under-way')).toEqual([]);
});

it("offers in a table's panel what the user may do with each order", async () => {
  const order = await till.take(1, OrderTypeCode.DineIn);
  order.guestdata.orderSource = 'QR';
  const buttonsFor = (canEdit: boolean, isContactless: boolean) => {
    const fixture = TestBed.createComponent(OrderDetailHeaderComponent);
    fixture.componentRef.setInput('includeSrc', 'TABLEACTION');
    fixture.componentRef.setInput('data', { ...order, metadata: { canEdit, isContactless, finalTotal: 5 } });
    fixture.detectChanges();
    const parts = (fixture.nativeElement as HTMLElement).querySelectorAll<HTMLElement>('b, .icon-btn');
    return [...parts].map((part) => part.title).filter(Boolean);
  };
  expect(buttonsFor(true, false)).toEqual(['Expand', 'Recall']);
  expect(buttonsFor(true, true)).toEqual(['QR', 'Expand', 'View']);
  expect(buttonsFor(false, false)).toEqual([]);
});
