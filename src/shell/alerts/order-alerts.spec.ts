import { NgZone } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { AppEnvironment } from '../../core/app-environment.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { dialogWith } from '../../order/items/taking-order.fixture.ts';
import { ContactlessOrderService } from '../../services/online-orders/contactless-order.service.ts';
import { NotificationSystemService } from '../../services/online-orders/notification-system.service.ts';
import type { QueueEntry } from '../../services/online-orders/online-topics.ts';
import { demo } from '../../testing/back-office.ts';
import { pause } from '../../testing/dialog-gestures.ts';
import { signIn } from '../../testing/sign-in.ts';
import { closeTill, foliosOf, requestsTo, Till } from '../../testing/till.ts';
import { cardOf } from './alert-card.rules.ts';
import { OrderAlerts } from './order-alerts.service.ts';

afterEach(closeTill);

const order = async (place: string, device = 'Nora') =>
  (await demo<{ data: QueueEntry }>('play', { as: 'guest', do: 'order', place, device })).data;

/** A session that takes guests' orders, and whatever anybody sends it over the relay. */
async function listen() {
  const till = await Till.open();
  await demo('play', { as: 'guest', do: 'enable' });
  await signIn('manager', { outlet: 'Kitchen' });
  const alerts = TestBed.inject(OrderAlerts);
  const events = TestBed.inject(EventBus);
  return {
    till,
    alerts,
    events,
    titles: () => alerts.notificationList.map((alert) => cardOf(alert).title),
    hear: (type: string, data: unknown) =>
      events.publish(
        type === 'order_manipulated'
          ? 'contactless:order-manipulated-notification'
          : 'contactless:new-notification',
        { type, data },
      ),
  };
}

it('shows what the back office has, whatever a stranger sends over the relay', async () => {
  const { till, alerts, titles, hear } = await listen();
  await alerts.onLoginEvent();
  expect(titles()).toEqual(['Alert']);
  alerts.remove(alerts.notificationList[0]);
  const entry = await order('Table 1');
  const forged = structuredClone(entry);
  forged.orderInfo.orderdata[0].quantity = 9;

  hear('new_order', { queueunkid: { toString: 1 }, orderInfo: entry.orderInfo });
  for (let n = 0; n < 500; n++) hear('new_order', { ...forged, queueunkid: n ? `${n}` : entry.queueunkid });
  hear('order_settlement', entry);
  hear('order_manipulated', entry);
  await expect.poll(titles).toEqual(['New order at table 1']);
  const [card] = alerts.notificationList;
  expect(card.entry?.orderInfo.orderdata[0].quantity).toBe(2);

  const later = await order('Take away', 'Ben');
  hear('new_order', later);
  await expect.poll(titles).toEqual(['New order at table 1', 'New take-away order']);
  expect((await requestsTo('contactless/getallorders')).length).toBeLessThan(10);

  // Accepted, but not paid.
  const cld = TestBed.inject(ContactlessOrderService);
  await cld._acceptOrder(card.entry!);
  await expect.poll(titles).toEqual(['New take-away order']);
  hear('order_settlement', entry);
  await pause(2500);
  expect(titles()).toEqual(['New take-away order']);

  const [{ foliounkid }] = await foliosOf(entry.orderInfo);
  const saved = await till.orderOp.getOrderOnlineData(foliounkid);
  await till.save(till.pay(saved));
  hear('order_settlement', entry);
  await expect.poll(titles).toEqual(['New take-away order', 'Paid at table 1']);

  // Told once, and an old bill to nobody who signs in later.
  alerts.remove(alerts.notificationList[1]);
  hear('order_settlement', entry);
  await pause(2500);
  expect(titles()).toEqual(['New take-away order']);
  await alerts.onLoginEvent();
  hear('order_settlement', entry);
  await pause(2500);
  expect(titles()).toEqual(['Alert']);
});

it('is not looked through for each message over the relay', async () => {
  const { events } = await listen();
  const connected = new Promise((resolve) => events.subscribe('contactless:connected', resolve));
  const zone = TestBed.inject(NgZone);
  zone.run(() => TestBed.inject(NotificationSystemService).initNotificationSystem());
  await connected;
  const [heard, checked] = [vi.fn(), vi.fn()];
  events.subscribe('contactless:order-manipulated-notification', heard);
  const sender = new WebSocket(AppEnvironment.urls.contactlessNotificationSocket);
  await new Promise((resolve) => (sender.onopen = resolve));
  const outletunkid = new Common().getOutletID();
  const send = (event: string, data: object) => sender.send(JSON.stringify({ event, data }));
  send('veltra_reg_outlet', { outlet_id: outletunkid, acid: new StorageService().getRaw('acid') });
  const watch = zone.onMicrotaskEmpty.subscribe(checked);
  for (let n = 0; n < 100; n++) send('order_manipulated', { outletunkid });
  await expect.poll(() => heard.mock.calls.length).toBe(100);
  watch.unsubscribe();
  sender.close();
  expect(checked.mock.calls.length).toBeLessThan(50);
});

it("takes the login's card for the marketplaces away once nothing waits there", async () => {
  await Till.open();
  await signIn('manager', { outlet: 'Garden Bar' });
  const alerts = TestBed.inject(OrderAlerts);
  const lines = () => alerts.notificationList.map((alert) => cardOf(alert).line);
  await alerts.onLoginEvent();
  expect(lines()).toEqual(['Online orders are waiting.']);
  for (const { ref_id } of await demo<{ ref_id: string }[]>('table/market_order?status=Placed'))
    await demo('play', { as: 'marketplace', do: 'cancel', ref_id });
  TestBed.inject(EventBus).publish('morvel:status-update', { ref_id: '', status: '' });
  await expect.poll(lines).toEqual([]);
});

it('says that a guest has paid: on the card, and once he has been declined', async () => {
  await Till.open();
  await demo('play', { as: 'guest', do: 'enable' });
  const call = { as: 'guest', do: 'order', place: 'Table 1', name: 'Nora', paid: true };
  const { data: entry } = await demo<{ data: QueueEntry }>('play', call);
  const payment = expect.stringMatching(/^Paid: .+ \d+\.\d\d$/) as string;
  const alert = { type: 'new_order', src: 'contactless', received_time: 0, entry } as const;
  expect(cardOf(alert)).toMatchObject({ body: payment });

  expect(await TestBed.inject(ContactlessOrderService)._declineOrder(entry)).toBe(true);
  const told = await dialogWith('This declined order had been paid');
  expect(told.textContent).toMatch(/Nora, Table 1: .+ \d+\.\d\d/);
});
