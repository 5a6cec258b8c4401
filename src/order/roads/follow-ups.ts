import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { DeviceService } from '../../core/device/device.service.ts';
import type { MenuStock } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import type { GuestEvent } from '../api/guest-notification.service.ts';
import { isSettled } from '../engine/is-settled.ts';
import type { OrderRecord, PaymentLine } from '../engine/order-record.ts';
import { NotificationSystemService, PrintService, SocketService } from '../ports.ts';
import { Failures } from './failures.ts';
import { barOrderOf } from './save.rules.ts';

/** Everybody who hears of a changed order. None of them is waited for. */
@Injectable({ providedIn: 'root' })
export class FollowUps {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly deviceService = inject(DeviceService);
  private readonly printService = inject(PrintService);
  private readonly socketService = inject(SocketService);
  private readonly notificationSystemService = inject(NotificationSystemService);
  private readonly failures = inject(Failures);
  private readonly common = new Common();

  isSettled(order: OrderRecord): boolean {
    return isSettled(order, this.common.getCurDigitsAfterDecimal());
  }

  /** The guest messages that saving this order calls for. */
  guestEventsOf(order: OrderRecord): GuestEvent[] {
    const events: GuestEvent[] = order.guestdata.isNewOrder
      ? ['ONORDERPLACEMENT', 'ONNEWORDERGENERATION']
      : [];
    return this.isSettled(order) ? [...events, 'ONORDERSETTLEMENT'] : events;
  }

  updateSequenceNo(): void {
    if (!AppPlatform.isWeb) this.deviceService.syncOrderSequence().catch(this.failures.log);
  }

  openCashDrawer(payments: Pick<PaymentLine, 'linkmasterunkid'>[]): void {
    const types = Object.values(this.storage.read('APP_paymenttype') ?? {});
    const opens = payments.some(({ linkmasterunkid }) =>
      isOn(types.find((type) => sameId(type.linkmasterunkid, linkmasterunkid))?.shouldopencashdrawer),
    );
    if (opens) this.printService.openCashDrawer();
  }

  sendToBarController(order: OrderRecord): void {
    const device = this.storage
      .read('APP_terminalMapping')
      ?.find((row) => row.devicetype === 'BARCONTROLLER');
    const barOrder = device?.deviceip && barOrderOf(order);
    if (!barOrder) return;
    this.API.makeXHRRequest({
      method: 'POST',
      url: `https://${device.deviceip}/processbarcontroller`,
      headers: { 'Content-Type': 'application/json' },
      params: JSON.stringify(barOrder),
    }).catch(this.failures.log);
  }

  updateMenuItemStock(stock: MenuStock[] | undefined): void {
    if (!stock || !this.common.menuitemstockisactive()) return;
    this.storage.add('APP_stockitem', stock);
    this.socketService.emitEvent('itemMenustock', { data: stock, outletunkid: this.common.getOutletID() });
  }

  /** `saved` is the back office's copy, where that has been read. */
  cldOrderStatusUpdate(order: OrderRecord, saved?: OrderRecord): void {
    const { contactless } = order.guestdata;
    if (!contactless || !isOn(contactless.iscontactless)) return;
    const settled = this.isSettled(order) ? saved : undefined;
    const orderInfo = settled ?? order;
    const { display_order_no } = orderInfo.guestdata;
    this.notificationSystemService.sendNotificationToCLD('order_status_update', {
      status: settled ? 'SETTLED' : 'MODIFIED',
      device_id: contactless.device_UUID,
      queueunkid: contactless.cldorderqueueunkid,
      orderInfo,
      orderNo: display_order_no,
      display_order_no,
    });
  }

  publishDineInRefereshList(): void {
    const floor = this.storage.read('Floor_details');
    this.socketService.emitEvent('DineInRefreshList', {
      outletUnkID: this.common.getOutletID(),
      floorUnkID: floor?.floorUnkID,
      tableUnkID: floor?.tableunkid,
    });
  }
}
