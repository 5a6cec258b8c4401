import { inject, Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { Refusal } from '../../core/api/refusal.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { PaymentTypeRecord } from '../../core/records/master-data.ts';
import { isNonZero, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { PmsService } from '../../order/api/pms.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { TableOrderCard } from '../../services/dine-in/table-orders.ts';
import type { QueueEntry } from '../../services/online-orders/online-topics.ts';
import { pendingOrders } from '../../services/online-orders/pending-orders.ts';
import {
  inheritUnsavedOrders,
  signedInOwner,
  storedUnsavedOrders,
} from '../../services/order-actions/unsaved-orders.ts';
import { OrderListService, type OrderListRow } from '../../services/order-list/order-list.service.ts';
import { InHouseRooms } from '../../services/rooms/in-house-rooms.service.ts';
import type { InHouseRoomRow } from '../../services/rooms/rooms.rules.ts';
import { Failures } from '../../ui/failures.ts';
import { type Page, PagedList } from '../../ui/lists/paged-list.ts';
import { cardsByStay, withPending } from './room-service.rules.ts';

export const NOT_CONFIGURED = 'Room service is not configured in this outlet!';
const MOST_ORDERS = 999;

/** A stay with what the restaurant knows of it. */
export interface Room extends InHouseRoomRow {
  orders: TableOrderCard[];
  /** From guests' phones, waiting to be accepted. */
  cldOrders: QueueEntry[];
  /** The guest has left, and is listed only for such an order. */
  checkedoutGuest?: string;
  /** What this user has left unsaved, the last one first. */
  unsaved: OrderRecord[];
  /** Dishes wait to be fetched. */
  isDirty: boolean;
}

/** The rooms of one hotel at a time, with their running orders. */
@Injectable()
export class RoomBoard {
  private readonly pms = inject(PmsService);
  private readonly inHouseRooms = inject(InHouseRooms);
  private readonly orderListService = inject(OrderListService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly readPending = pendingOrders('_getRoomOrders');
  private readonly failures = new Failures('ROOMSERVICE');

  readonly properties = this.pms.getPostingMethods();
  readonly list = new PagedList<Room, { property?: PaymentTypeRecord }>({
    filter: { property: this.properties.at(0) },
    pageSize: Infinity,
    read: ({ property }) => this.read(property),
    onFailure: this.failures.log,
    onRenewed: () => this.loaded.next(),
  });
  readonly loaded = new Subject<void>();

  get property(): PaymentTypeRecord | undefined {
    return this.list.filter.property;
  }

  get takesGuestOrders(): boolean {
    return !!this.property && isNonZero(this.pms.getAuthCode(this.property).activateContactless);
  }

  /** The rooms stay in sight until the reply. */
  async reload(): Promise<void> {
    await this.list.refresh();
  }

  /** The room's orders as they are now. Nobody announces what other terminals do in rooms. */
  async cardsOf({ linkmasterunkid }: Room): Promise<TableOrderCard[]> {
    return cardsByStay(await this.ordersOf(linkmasterunkid)).get(linkmasterunkid) ?? [];
  }

  /** Running ones, by the links of their stays. A room shown as free by mistake would get a second order. */
  private async ordersOf(links: string): Promise<OrderListRow[]> {
    const type = OrderTypeCode.RoomService;
    const running = await this.orderListService.getRunningOrders(type, '', links, true, MOST_ORDERS);
    if (running.isOfDevice) throw new Refusal(text('dinein.lbl_not_loaded'));
    return running.list;
  }

  private async read(property?: PaymentTypeRecord): Promise<Page<Room>> {
    if (!property) throw new Refusal(NOT_CONFIGURED);
    if (!this.internetService.isInternetConnected())
      throw new Refusal('Please check your connection and try again!');
    const [inHouse, pending] = await Promise.all([
      this.inHouseRooms.load(property),
      this.readPending(),
      inheritUnsavedOrders(),
    ]);
    const unsaved = storedUnsavedOrders()
      .filter(({ owner }) => owner === signedInOwner())
      .map(({ modified }) => modified)
      .filter(({ guestdata }) => sameId(guestdata.linkpaymentmasterid, property.paymenttypeunkid))
      .reverse();
    const stays = withPending(inHouse, pending, property.paymenttypeunkid, this.takesGuestOrders).map(
      (stay) => ({
        ...stay,
        unsaved: unsaved.filter(({ guestdata }) => sameId(guestdata.linkmasterunkid, stay.linkmasterunkid)),
      }),
    );
    const links = [...new Set(inHouse.map(({ linkmasterunkid }) => linkmasterunkid))].join();
    if (!links) return { rows: stays.map((stay) => ({ ...stay, orders: [], isDirty: false })) };

    // Without its state a room can still be served.
    const [orders, statuses] = await Promise.all([
      this.ordersOf(links),
      this.pms.fetchPropertyOrders(property.paymenttypeunkid, links).catch(this.failures.log),
    ]);
    const cards = cardsByStay(orders);
    const states = new Map(orders.map((row) => [String(row.linkmasterunkid), row.room_status]));
    if (Array.isArray(statuses)) {
      for (const { linkmasterunkid, order_status } of statuses)
        states.set(String(linkmasterunkid), order_status);
    }
    const rows = stays.map((stay) => ({
      ...stay,
      orders: cards.get(stay.linkmasterunkid) ?? [],
      isDirty: states.get(stay.linkmasterunkid) === 'DIRTY',
    }));
    return { rows };
  }
}
