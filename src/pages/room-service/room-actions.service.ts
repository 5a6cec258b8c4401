import { inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { PmsService } from '../../order/api/pms.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { OrderService } from '../../order/order.service.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { HeldDishes } from '../../services/order-actions/held-dishes.service.ts';
import { OrderActions, type OrderKeys } from '../../services/order-actions/order-actions.service.ts';
import { RoomCharge } from '../../services/settlement/room-charge.ts';
import { NewOrderService } from '../../shell/landing/new-order.service.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { TablePanel } from '../shared/table-panel/table-panel.ts';
import type { PanelRequest } from '../shared/table-panel/table-panel.types.ts';
import { type Room, RoomBoard } from './room-board.service.ts';
import { headerOfRoom } from './room-service.rules.ts';

/** Where a tap on a room leads: to a new order, or to the panel and what that asks for. */
@Injectable()
export class RoomActions {
  private readonly board = inject(RoomBoard);
  private readonly panel = inject(TablePanel);
  private readonly orderActions = inject(OrderActions);
  private readonly heldDishes = inject(HeldDishes);
  private readonly orderOp = inject(OrderService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly roomCharge = inject(RoomCharge);
  private readonly pms = inject(PmsService);
  private readonly newOrderService = inject(NewOrderService);
  private readonly nav = inject(NavigatorService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('ROOMSERVICE');
  private readonly common = new Common();
  private selectedRoom?: Room;

  constructor() {
    this.board.loaded.pipe(takeUntilDestroyed()).subscribe(() => {
      const open = this.selectedRoom;
      if (!open) return;
      const room = this.board.list.rows.find(
        (row) => row.linkmasterunkid === open.linkmasterunkid && row.room === open.room,
      );
      void this.panel.update(room?.orders ?? [], room?.cldOrders ?? []);
    });
  }

  async openRoom(room: Room): Promise<void> {
    const [unsaved] = room.unsaved;
    if (unsaved && !room.cldOrders.length) return this.show(await this.orderActions.resume(unsaved));
    if (!room.orders.length && !room.cldOrders.length) return this.openNewOrder(room);
    if (!this.orderActions.checkMenu()) return;
    this.selectedRoom = room;
    const request = await this.panel.open('ROOMSERVICE', `Room: ${room.room}`, room.orders, room.cldOrders);
    this.selectedRoom = undefined;
    if (request) await this.tableActionEvent(request, room);
  }

  async openNewOrder(room: Room): Promise<void> {
    const begun = room.unsaved.find(({ guestdata }) => guestdata.isNewOrder);
    if (begun) return this.show(begun);
    if (!this.orderActions.checkMenu()) return;
    if (!this.common.hasPrivilege(Privilege.newOrder)) {
      return this.failures.tell('Warning', "You don't have permission to take new order.");
    }
    if (!room.orders.length && this.internetService.online) {
      const orders = await this.failures.attempt(() => this.board.cardsOf(room));
      if (!orders) return;
      if (orders.length) {
        void this.board.reload();
        return this.openRoom({ ...room, orders });
      }
    }
    const settings = this.common.getOutletConfig('roomservice') ?? {};
    const header = headerOfRoom(room, this.propertyId, settings, (email) => this.common.validateEmail(email));
    await this.show(await this.newOrderService.create(OrderTypeCode.RoomService, header));
  }

  /** Whatever the answer, the list shows how the room stands now. */
  async cleanRoom({ linkmasterunkid }: Room): Promise<void> {
    await this.failures.attempt(() => this.pms.updateRoomStatus(this.propertyId, linkmasterunkid, 'CLEAN'));
    await this.board.reload();
  }

  private get propertyId(): string {
    return this.board.property?.paymenttypeunkid ?? '';
  }

  private async tableActionEvent({ action, data }: PanelRequest, room: Room): Promise<void> {
    if (action === 'NEWORDER') return this.openNewOrder(room);
    if (action === 'REFRESHORDERS') return this.board.reload();
    if (!data || !this.orderActions.checkOnline()) return;
    if (action === 'POST') return this.postCharges(data);
    const toSettle = action === 'SETTLE';
    if (toSettle && !this.common.hasPrivilege(Privilege.recallRunningOrder)) {
      if (await this.orderActions.settle(data)) await this.board.reload();
    } else {
      await this.show(await this.orderActions.recall(data, { toSettle }), toSettle);
    }
  }

  private async postCharges(keys: OrderKeys): Promise<void> {
    if (!this.orderActions.checkSaved([keys.foliounkid])) return;
    const order = await this.orderActions.recall(keys, { toSettle: true });
    if (!order || !(await unlessDismissed(this.heldDishes.confirmPayment(order)))) return;
    const posted = await this.roomCharge.post(order, 'room-service');
    // One without an answer may have settled the order all the same.
    if (!posted) return this.board.reload();
    this.orderOp
      .getOrderUnConditionally(keys)
      .then(([saved]) => this.orderPrinter.printingWrapper('settleOrder', saved))
      .catch(this.failures.log);
    await this.board.reload();
  }

  private async show(orderInfo: OrderRecord | undefined, openSettlement = false): Promise<void> {
    if (orderInfo)
      await this.nav.setRoot('OrderscreenPage', { orderInfo, openSettlement, openFrom: 'ROOMSERVICE' });
  }
}
