import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { DeviceService } from '../../core/device/device.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import type { MenuStock } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import type { GuestEvent } from '../api/guest-notification.service.ts';
import { round4 } from '../engine/amounts.ts';
import { isSettled } from '../engine/is-settled.ts';
import type { OrderRecord, PaymentLine } from '../engine/order-record.ts';
import { isTakenHere } from '../engine/payment-facts.ts';
import { effectsOf } from '../engine/settlement/tenders.ts';
import { exceedsStock, unitsTaken } from '../items/line.rules.ts';
import { GuestChannel, OrderPrinter, OutletChannel } from '../ports.ts';
import { Failures } from '../../ui/failures.ts';
import { barOrderOf } from './save.rules.ts';

/** Everybody who hears of a changed order. None of them may hold up a save. */
@Injectable({ providedIn: 'root' })
export class FollowUps {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly databaseService = inject(DatabaseService);
  private readonly deviceService = inject(DeviceService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly outletChannel = inject(OutletChannel);
  private readonly guestChannel = inject(GuestChannel);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  isSettled(order: OrderRecord): boolean {
    return isSettled(order, this.common.getCurDigitsAfterDecimal());
  }

  /** The guest messages that storing this order calls for. Of its payment he hears when that is stored, not later. */
  guestEventsOf(order: OrderRecord, isPaidNow = order.paymentdata.some(isTakenHere)): GuestEvent[] {
    const events: GuestEvent[] = order.guestdata.isNewOrder
      ? ['ONORDERPLACEMENT', 'ONNEWORDERGENERATION']
      : [];
    return isPaidNow && this.isSettled(order) ? [...events, 'ONORDERSETTLEMENT'] : events;
  }

  /** For orders that the back office has closed. */
  async removeLocalOrders(folios: string[]): Promise<void> {
    for (const { guestdata } of await this.databaseService.getAllOrders()) {
      if (folios.includes(String(guestdata.foliounkid)))
        await this.databaseService.deleteOrder(guestdata.guestunkid);
    }
  }

  updateSequenceNo(): void {
    if (!AppPlatform.isWeb) this.deviceService.syncOrderSequence().catch(this.failures.log);
  }

  /** When one of them was made with a tender that opens it. */
  openCashDrawer(payments: Pick<PaymentLine, 'linkmasterunkid'>[]): void {
    const types = Object.values(this.storage.read('APP_paymenttype') ?? {});
    const opens = types.filter((type) => effectsOf(type).drawer).map((type) => type.linkmasterunkid);
    if (payments.some(({ linkmasterunkid }) => opens.some((id) => sameId(id, linkmasterunkid))))
      this.orderPrinter.openCashDrawer();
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

  /** `sold` is the order that has just been taken off the stock. */
  updateMenuItemStock(stock: MenuStock[] | undefined, sold?: OrderRecord): void {
    if (!stock || !this.common.menuitemstockisactive()) return;
    this.storage.add('APP_stockitem', stock);
    this.outletChannel.emitEvent('itemMenustock', { data: stock, outletunkid: this.common.getOutletID() });
    if (sold) this.tellSoldMeanwhile(sold);
  }

  /** For an order that is kept on the device: nobody answers with what is left. */
  takeOffStock({ orderdata }: OrderRecord): void {
    if (!this.common.menuitemstockisactive()) return;
    const outlet = this.common.getOutletID();
    const stock = this.storage.read('APP_stockitem')?.map((row) => {
      const taken = sameId(row.outletunkid, outlet) ? unitsTaken(row.productunkid, orderdata) : 0;
      return taken ? { ...row, product_stock: round4(Number(row.product_stock) - taken) } : row;
    });
    if (stock) this.storage.add('APP_stockitem', stock);
  }

  /** The stock is looked at when a dish is tapped, and until the save others sell, too. */
  private tellSoldMeanwhile({ orderdata }: OrderRecord): void {
    const missing = new Map<string, string>();
    const products = orderdata.flatMap((line) => [line, ...line.modifier]);
    for (const { productunkid, product_name, menu_stock } of products) {
      const short = -Number(this.common.getMenuStock(productunkid) ?? 0);
      const units = Math.min(short, unitsTaken(productunkid, orderdata));
      const wasAsked = exceedsStock(productunkid, menu_stock, orderdata);
      if (units > 0 && !wasAsked) missing.set(String(productunkid), `${units} ${product_name}`);
    }
    if (!missing.size) return;
    const names = [...missing.values()].join(', ');
    this.failures.tell(text('itemlookup.lbl_menuoutofstock'), `${text('order.lbl_oversold')} ${names}`);
  }

  /** `saved` is the back office's copy, where that has been read. */
  cldOrderStatusUpdate(order: OrderRecord, saved?: OrderRecord): void {
    const { contactless } = order.guestdata;
    if (!contactless || !isOn(contactless.iscontactless)) return;
    const settled = this.isSettled(order) ? saved : undefined;
    const orderInfo = settled ?? order;
    const { display_order_no } = orderInfo.guestdata;
    this.guestChannel.sendNotificationToCLD('order_status_update', {
      status: settled ? 'SETTLED' : 'MODIFIED',
      device_id: contactless.device_UUID,
      queueunkid: contactless.cldorderqueueunkid,
      orderInfo,
      orderNo: display_order_no,
      display_order_no,
    });
  }

  /**
   * Every order that has changed at the back office passes here: this terminal's lists and locks hear of it, and
   * the other terminals, also of one without a table. One that has moved is given twice, at its old place and at its
   * new one.
   */
  announceTables(orders: readonly OrderRecord[]): void {
    this.eventListener.publish('order:stored', orders);
    const tables = new Set(orders.flatMap(({ guestdata }) => guestdata.tableunkid || ''));
    for (const tableunkid of tables) this.publishDineInRefereshList(tableunkid);
  }

  /** Has the other terminals read the table's floor again; without a table, the floor that the user works on. */
  publishDineInRefereshList(tableunkid?: string): void {
    const floorUnkID = this.storage
      .read('APP_floor')
      ?.find(({ tablelist }) => tablelist.some((table) => sameId(table.tableunkid, tableunkid)))?.floorunkid;
    const floor = floorUnkID ? { floorUnkID, tableunkid } : this.storage.read('Floor_details');
    this.outletChannel.emitEvent('DineInRefreshList', {
      outletUnkID: this.common.getOutletID(),
      floorUnkID: floor?.floorUnkID,
      tableUnkID: floor?.tableunkid,
    });
  }
}
