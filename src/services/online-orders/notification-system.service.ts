/*
 * Keeps the lines to the hub and the relay and republishes on the event bus what arrives,
 * according to what the signed-in user may hear. `initNotificationSystem` hangs up both lines and
 * then opens those that rights or unfinished work call for, so it can be called again whenever the
 * user changes. Where push is available, the hub's notices come that way, with the socket as
 * fallback if registering fails. Messages to the relay are sent at once or wait in storage until
 * `joinRelay` has announced the outlet.
 */
import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import { memberOf } from '../../core/api/http.ts';
import { AppEnvironment } from '../../core/app-environment.ts';
import { Common } from '../../core/common.ts';
import { DeviceService } from '../../core/device/device.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, type Numeric, parseJson } from '../../core/records/values.ts';
import type { GuestChannel } from '../../order/ports.ts';
import { AppLifecycle } from '../../platform/app-lifecycle.ts';
import { type PushMessage, PushRegistration } from '../../platform/push-registration.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { NoticeSocket, type SocketMessage } from './notice-socket.ts';

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** What waits for the relay, oldest first. */
    CLDNotificationQueue: SocketMessage[];
  }
}

/**
 * `fromHub` passes these on as order notices; a type neither listed here nor named there goes no
 * further.
 */
const HUB_ORDER_EVENTS = ['new_order', 'status_update', 'rider_assigned', 'outlet_status_update'];
/**
 * All other types from the relay, a missing one included, go to the topic for manipulated orders.
 */
const GUEST_ORDER_EVENTS = ['new_order', 'updated_order', 'order_settlement'];
const PUSH_CHANNEL = {
  id: 'onlineCustomSound',
  name: 'Online orders',
  description: 'Sound for online order notification',
  importance: 4,
  sound: 'online_order_tone',
} as const;
const REGISTER_QUESTION = {
  title: 'Online order notifications',
  message:
    "Please register your device for online orders or else you won't be able to receive real time notifications.",
  primaryButton: 'Register Now',
};

/** Turns what the hub and the relay send into topics, and carries messages to the relay. Injected as `pushNT`. */
@Injectable({ providedIn: 'root' })
export class NotificationSystemService implements GuestChannel {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly deviceService = inject(DeviceService);
  private readonly zqAlert = inject(AlertService);
  private readonly push = inject(PushRegistration);
  private readonly zone = inject(NgZone);
  private readonly log = new Failures('NOTIFICATION').log;
  private readonly common = new Common();

  /**
   * The type is written out because the initializer mentions the field itself, which TypeScript
   * can't infer.
   */
  private readonly hub: NoticeSocket = new NoticeSocket(() => AppEnvironment.urls.morvelNotificationSocket, {
    opened: (again) => {
      // Repeated at each opening, since a new WebSocket carries nothing over from the one before.
      // It precedes the topic, so that subscribers act on a line that has been announced.
      this.hub.send({ event: 'reg_outlet', outlet_id: this.common.getFromTerminalConfig('morvel_ref_id') });
      this.eventListener.publish('morvel:connected', again);
    },
    // `NoticeSocket` delivers outside Angular's zone; without this step the screen wouldn't follow
    // what the subscribers change.
    received: (message) => this.zone.run(() => this.fromHub(message)),
    // A line kept open only for the kitchen's sake is retried without bothering the user with a
    // card.
    lost: (notice) => this.hearsHub && this.eventListener.publish('morvel:new-notification', notice),
  });

  /**
   * The right is asked for at each message, not at the opening, because the line may be open
   * merely to deliver what guests are owed.
   */
  private readonly relay = new NoticeSocket(() => AppEnvironment.urls.contactlessNotificationSocket, {
    opened: (again) => this.joinRelay(again),
    received: ({ event: type = '', data }) =>
      this.common.hearsGuests() &&
      this.eventListener.publish(
        GUEST_ORDER_EVENTS.includes(type)
          ? 'contactless:new-notification'
          : 'contactless:order-manipulated-notification',
        { type, data },
      ),
    lost: (notice) =>
      this.common.hearsGuests() && this.eventListener.publish('contactless:new-notification', notice),
  });

  constructor() {
    const life = inject(DestroyRef);
    life.onDestroy(() => this.disconnectWebSockets());
    // An outage of the whole network easily outlasts the three retries.
    const revive = () => [this.hub, this.relay].forEach((socket) => socket.revive());
    // `revive` acts only on a line with losses. One that was never started or was stopped on
    // purpose has none and stays closed.
    this.eventListener.subscribe('app:InternetStatus', ({ data }) => data === 'online' && revive(), life);
    // What a phone is sent while it lies in a pocket reaches the application only if it is tapped.
    const catchUp = () =>
      this.push.available && this.isOnDuty && this.eventListener.publish('morvel:connected', true);
    // `onResume` is ended by a signal, not by a DestroyRef, so the controller translates one into
    // the other.
    const running = new AbortController();
    life.onDestroy(() => running.abort());
    // Says the same as a hub line that came back, which also makes `NotedAnswers` look up what is
    // still open.
    inject(AppLifecycle).onResume(catchUp, running.signal);
  }

  /** Whether marketplaces' orders are this user's business. */
  get hearsHub(): boolean {
    return (
      !!this.common.getFromTerminalConfig('morvel_ref_id') &&
      this.common.hasPrivilege(Privilege.deliveryManager)
    );
  }

  /** A device keeps the rights of its last user. */
  private get isOnDuty(): boolean {
    // Needed where time has passed since the lines were set up: when the application resumes, and
    // after the wait for a registration.
    return this.hearsHub && isOn(this.storage.read('islogin'));
  }

  /** This terminal has sent marketplaces' orders to the kitchen: whoever is signed in, it must hear when one is cancelled. */
  private get owesKitchen(): boolean {
    // Either tickets that were printed or answers that aren't settled will do, but without the
    // outlet's id there is nothing to register at the hub.
    return (
      this.has('printedHubTickets', 'hubAnswers') && !!this.common.getFromTerminalConfig('morvel_ref_id')
    );
  }

  /** A guest has yet to hear of an answer that was given here, whoever is signed in. */
  private get owesGuests(): boolean {
    return this.has('guestAnswers', 'CLDNotificationQueue');
  }

  private has(
    ...keys: ('printedHubTickets' | 'hubAnswers' | 'guestAnswers' | 'CLDNotificationQueue')[]
  ): boolean {
    // A missing record and an empty one both count as nothing owed.
    return keys.some((key) => this.storage.read(key)?.length);
  }

  initNotificationSystem(): void {
    this.disconnectWebSockets();
    if (this.push.available) {
      // For a user without the right, an empty id is registered in place of the phone's.
      (this.hearsHub ? this.initPush() : this.deviceService.registerDeviceForPushNotification('')).catch(
        this.log,
      );
    }
    // Push stands in for the hub's socket, so that a phone doesn't hear of an order twice. If its
    // user lacks the right but the kitchen is still owed, this is false and the socket opens.
    const isPushed = this.push.available && this.hearsHub;
    if (!isPushed && (this.hearsHub || this.owesKitchen)) this.hub.start();
    if (this.common.hearsGuests() || this.owesGuests) this.relay.start();
  }

  disconnectWebSockets(): void {
    this.hub.stop();
    this.relay.stop();
  }

  /**
   * Nothing is lost while the line is down: the queue alone makes `owesGuests` true, so the next
   * start opens the relay whoever is signed in.
   */
  sendNotificationToCLD(event: 'order_status_update' | 'order_manipulated', data: object): void {
    if (this.relay.send({ event, data })) return;
    // Appended at the end, because `joinRelay` sends from the front and the oldest must go first.
    this.storage.add('CLDNotificationQueue', [
      ...(this.storage.read('CLDNotificationQueue') ?? []),
      { event, data },
    ]);
  }

  /**
   * The order matters: first the outlet is announced, then the queue goes out, and only then do
   * subscribers hear of the connection. What they send in response thus follows the older
   * messages.
   */
  private joinRelay(again: boolean): void {
    const data = {
      outlet_id: this.common.getOutletID(),
      app: 'veltra',
      // A relay that knows the back office asks it about these.
      acid: this.storage.getRaw('acid'),
      companyunkid: this.common.getCompanyunkid(),
      userunkid: this.common.getUserID(),
    };
    this.relay.send({ event: 'veltra_reg_outlet', data });
    for (const message of this.storage.read('CLDNotificationQueue') ?? []) this.relay.send(message);
    // There is no await since the queue was read, so no message can have joined it unsent.
    this.storage.remove('CLDNotificationQueue');
    this.eventListener.publish('contactless:connected', again);
  }

  private fromHub({ event: type = '', data }: SocketMessage): void {
    // Comes before the check of the right: a terminal that only owes its kitchen must still learn
    // that an order changed, though its user gets no notice.
    if (HUB_ORDER_EVENTS.includes(type)) this.tellOfChange(data);
    if (!this.hearsHub) return;
    const kind = memberOf(data, 'notification_type') as Numeric;
    if (HUB_ORDER_EVENTS.includes(type))
      this.eventListener.publish('morvel:new-notification', { type, data });
    // Complaints hand on only their `notification_type`, and a change of stock hands on nothing,
    // so subscribers have to fetch the rest.
    if (type === 'morvel_complaints') this.eventListener.publish('complain-notification', kind);
    if (type === 'delete_complaint') this.eventListener.publish('delete-morvel-complaints', kind);
    if (type === 'update_stock') this.eventListener.publish('item-lookup:update-stock-notification');
  }

  private async initPush(): Promise<void> {
    await this.push.listen(PUSH_CHANNEL, (message) => this.fromPush(message));
    // No socket opens on this road, so the topic is published by hand, as for a first connection.
    this.eventListener.publish('morvel:connected', false);
    // Runs only while offline. It ends when the network is back; an id registered earlier or a
    // dismissed question leaves the method altogether, and "Register Now" without a network asks
    // again.
    while (!this.internetService.isInternetConnected()) {
      if (this.storage.read('appSetting')?.push_reg_id) return;
      if (!(await unlessDismissed(this.zqAlert.askConfirmation(REGISTER_QUESTION)))) return;
      if (!this.internetService.isInternetConnected())
        this.zqAlert.showNotification('Please check your internet connection and try again');
    }
    // Nobody has allowed notices, or this phone can't get any. Meanwhile the user may have signed out.
    if (!(await this.registerForPush().catch(this.log)) && this.isOnDuty) this.hub.start();
  }

  private async registerForPush(): Promise<boolean> {
    const id = await this.push.requestId();
    // Without an id the device service isn't called, and the false result lets `initPush` fall
    // back to the socket.
    return !!id && !!(await this.deviceService.registerDeviceForPushNotification(id));
  }

  private fromPush({ foreground, data: { is_morvel, notification_type, payload } }: PushMessage): void {
    if (!isOn(is_morvel as Numeric)) return;
    // The payload may arrive as JSON text or already as an object.
    const data: unknown = typeof payload === 'string' ? parseJson(payload) : payload;
    this.tellOfChange(data);
    // A message that didn't arrive in the foreground gets here by a tap, and so has a topic of its
    // own.
    this.eventListener.publish(foreground ? 'morvel:new-notification' : 'morvel:notification-clicked', {
      type: String(notification_type),
      data,
    });
  }

  private tellOfChange(data: unknown): void {
    const ref_id = memberOf(memberOf(memberOf(data, 'order'), 'details'), 'ref_id') as Numeric | undefined;
    // Published even if no id was found on the way down; subscribers must be ready for undefined.
    this.eventListener.publish('morvel:order-changed', ref_id);
  }
}
