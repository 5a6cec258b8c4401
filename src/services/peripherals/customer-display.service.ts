import { DestroyRef, inject, Injectable } from '@angular/core';
import { padZero } from '../../core/dates/date-forms.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { parseJson } from '../../core/records/values.ts';
import type { OrderRecord, OrderTotals } from '../../order/engine/order-record.ts';
import { orderTotals } from '../../order/order-arithmetic.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { type DisplayConnection, DisplaySocket } from '../../platform/displays/display-socket.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import type { Notice } from '../../ui/alert/notices.ts';
import {
  type CdsOrder,
  type ChangeShown,
  generateCDSObject,
  type MoneyFormat,
  settlementOf,
  tenderedOf,
} from './customer-display.rules.ts';
import { settingOf } from './device-templates.ts';

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    'cds:connection-status': { connected: boolean };
  }
}

const RETRIES = 3;
const RETRY_STEP_S = 10;
/** So long the guest can read the change. */
const SETTLED_MS = 3000;

const lostText = (seconds: number) =>
  `Lost connection to Customer Display, retrying in 00:${padZero(seconds)}`;

/** The screen that shows the guest the order. It publishes `cds:connection-status`. */
@Injectable({ providedIn: 'root' })
export class CustomerDisplayService {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(AlertService);
  private readonly displaySocket = inject(DisplaySocket);

  private connection?: DisplayConnection;
  private isCDSConnected = false;
  private canConnectCDS = false;
  /** Counts to the give-up, however far apart the losses lie. */
  private CDSConnRetryCount = 0;
  private CDSConnRetryingIn = 0;
  private countdown?: ReturnType<typeof setInterval>;
  private notice?: Notice;
  private previousSendDetail = '';
  /** Since a settlement, what came after it. */
  private held?: { timer: ReturnType<typeof setTimeout>; isClosed?: boolean; next?: CdsOrder };

  constructor() {
    inject(DestroyRef).onDestroy(() => this.disconnectCDS());
  }

  /** Connects, unless it is connected or about to try again. */
  initialize(): void {
    if (!this.isCDSConnected && !this.countdown) this.connectCDS();
  }

  /** No retry follows, and one that was due is called off. */
  disconnectCDS(): void {
    this.endHold();
    this.hangUp();
    this.endNotice();
    this.canConnectCDS = false;
    this.CDSConnRetryCount = this.CDSConnRetryingIn = 0;
  }

  /** False only when a display is set up and can't be reached. */
  getCDSConnectionStatus(): boolean {
    return !this.canConnectCDS || !!this.countdown || this.isCDSConnected;
  }

  sendOrderDetailToCDS(order: OrderRecord): void {
    if (!this.isCDSConnected) return;
    const data = generateCDSObject(order, this.totalsOf(order), this.baseCurrency);
    const { held } = this;
    if (!held) return this.sendDetail(data);
    // Until the close, it may be the paid order itself.
    if (!held.isClosed && JSON.stringify(data) === this.previousSendDetail) return;
    const isFirstItem = held.next?.items.length === 0 && data.items.length > 0;
    held.next = data;
    if (isFirstItem) this.endHold();
  }

  orderSettled(order: OrderRecord, changeDue?: ChangeShown): void {
    const { guestdata, paymentdata } = order;
    if (!this.isCDSConnected || !paymentdata.length || Number(guestdata.type) === OrderTypeCode.NoCharge)
      return;
    const base = this.baseCurrency;
    const tendered = tenderedOf(paymentdata, this.storage.read('APP_currency'), base);
    this.endHold();
    this.send('order-settled', settlementOf(this.totalsOf(order).finalTotal, base, tendered, changeDue));
    this.held = { timer: setTimeout(() => this.endHold(), SETTLED_MS) };
  }

  orderClosed(): void {
    if (!this.isCDSConnected) return;
    if (this.held) {
      Object.assign(this.held, { isClosed: true, next: undefined });
      return;
    }
    this.previousSendDetail = '';
    this.send('order-closed', {});
  }

  private endHold(): void {
    const { held } = this;
    this.held = undefined;
    clearTimeout(held?.timer);
    if (held?.isClosed) this.orderClosed();
    if (held?.next) this.sendDetail(held.next);
  }

  private sendDetail(data: CdsOrder): void {
    const detail = JSON.stringify(data);
    if (!this.isCDSConnected || detail === this.previousSendDetail) return;
    this.previousSendDetail = detail;
    this.send('order-detail', data);
  }

  private get baseCurrency(): MoneyFormat {
    const { sign = '', placement = '1', decimalpoint = '4' } = this.storage.read('currencySetting') ?? {};
    return { sign, signplacement: placement, digitsafterdecimal: decimalpoint };
  }

  /** Of a copy: the calculation writes into its order. */
  private totalsOf(order: OrderRecord): OrderTotals {
    return orderTotals.calculateOrderAmount(structuredClone(order));
  }

  private send(event: string, data: object): void {
    this.connection?.send(JSON.stringify({ event, data }));
  }

  private connectCDS(): void {
    this.hangUp();
    this.endNotice();
    const device = this.storage
      .read('APP_terminalMapping')
      ?.find((row) => row.devicetype === 'CUSTOMERDISPLAY');
    const [ip, port] = [settingOf(device, 'deviceip'), settingOf(device, 'deviceport')];
    this.canConnectCDS = !AppPlatform.isWeb && !!ip && !!port;
    if (!this.canConnectCDS) return;
    this.connection = this.displaySocket.open(ip, Number(port), {
      connected: () => this.onConnected(),
      received: (text) => this.onNewMessage(text),
      lost: () => this.retryConnection(),
    });
  }

  private onConnected(): void {
    this.isCDSConnected = true;
    this.CDSConnRetryingIn = 0;
    // A display that was restarted shows nothing until it gets the order again.
    this.previousSendDetail = '';
    this.zqAlert.showNotification('Successfully connected to the Customer Display');
    this.publishConnectionStatus(true);
  }

  private onNewMessage(text: string): void {
    if (parseJson<{ event?: string }>(text.replaceAll('\0', ''))?.event !== 'CDSINUSE') return;
    void this.zqAlert.showAlertMessage(
      "Can't connect to Customer Display",
      'The Customer Display is already connected to another terminal!',
    );
    this.isCDSConnected = false;
    this.CDSConnRetryCount = RETRIES;
    this.publishConnectionStatus(false);
  }

  private retryConnection(): void {
    this.hangUp();
    if (++this.CDSConnRetryCount > RETRIES) return this.giveUp();
    let seconds = (this.CDSConnRetryingIn += RETRY_STEP_S);
    const notice = this.showNotice(lostText(seconds), 'Retry Now');
    const retry = () => this.notice === notice && this.connectCDS();
    this.countdown = setInterval(() => (--seconds ? notice.setMessage(lostText(seconds)) : retry()), 1000);
    void notice.onDidDismiss().then(retry);
  }

  private giveUp(): void {
    this.CDSConnRetryCount = this.CDSConnRetryingIn = 0;
    this.showNotice("Can't connect to Customer Display, please check if it is running!", 'Close');
    this.publishConnectionStatus(false);
  }

  private showNotice(message: string, button: string): Notice {
    this.notice = this.zqAlert.showNotificationWithButton(message, button, false);
    void this.notice.present();
    return this.notice;
  }

  private endNotice(): void {
    clearInterval(this.countdown);
    void this.notice?.dismiss();
    this.countdown = this.notice = undefined;
  }

  private hangUp(): void {
    this.connection?.close();
    this.connection = undefined;
    this.isCDSConnected = false;
  }

  private publishConnectionStatus(connected: boolean): void {
    this.eventListener.publish('cds:connection-status', { connected });
  }
}
