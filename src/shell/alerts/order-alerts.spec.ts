import { TestBed } from '@angular/core/testing';
import { EventBus } from '../../core/event-bus.ts';
import { ContactlessOrderService } from '../../services/online-orders/contactless-order.service.ts';
import type { QueueEntry } from '../../services/online-orders/online-topics.ts';
import { demo } from '../../testing/back-office.ts';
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
  await new Promise((resolve) => setTimeout(resolve, 2500));
  expect(titles()).toEqual(['New take-away order']);

  const [{ foliounkid }] = await foliosOf(entry.orderInfo);
  const saved = await till.orderOp.getOrderOnlineData(foliounkid);
  await till.save(till.pay(saved));
  hear('order_settlement', entry);
  await expect.poll(titles).toEqual(['New take-away order', 'Paid at table 1']);
});
