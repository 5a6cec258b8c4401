/*
 * Connects each action of a delivery card with the service that carries it out. The handlers
 * translate the order into the keys the shared order actions expect, or pass it whole to the
 * delivery services. Their result tells the caller whether the order has changed. Recalling also
 * leaves the board for the order screen, and printing updates the order object in place instead of
 * having it read again.
 */
import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { num } from '../../order/engine/amounts.ts';
import { dueOf, folioOf } from '../../services/delivery/delivery-order.ts';
import { DeliveryStatusService } from '../../services/delivery/delivery-status.service.ts';
import type { HubOrder } from '../../services/online-orders/hub-order.ts';
import { OnlineOrderHubService } from '../../services/online-orders/online-order-hub.service.ts';
import { OrderActions, type OrderKeys } from '../../services/order-actions/order-actions.service.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { type BoardAction, type DeliveryTab, printCounterOf } from './board.rules.ts';

/**
 * Merges a further key into the storage's type, which lets `storage.add` below accept
 * 'deliveryTab' with a typed value. It has no effect at run time.
 */
declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** Left by a recall from the delivery board, and taken by its next visit. */
    deliveryTab: { tab: DeliveryTab };
  }
}

/**
 * A missing guest becomes an empty string, as the key is passed on as text.
 */
const keysOf = (order: HubOrder): OrderKeys => ({
  foliounkid: folioOf(order),
  guestunkid: String(order.order.details.guestunkid ?? ''),
  due: dueOf(order),
});

/** What the buttons of a card do. */
@Injectable({ providedIn: 'root' })
export class BoardActions {
  private readonly storage = inject(StorageService);
  private readonly nav = inject(NavigatorService);
  private readonly morvel = inject(OnlineOrderHubService);
  private readonly delivery = inject(DeliveryStatusService);
  private readonly actions = inject(OrderActions);

  /** Each answers true when the order has changed, and false when nothing was done. */
  readonly handlers: Record<BoardAction, (order: HubOrder, tab: DeliveryTab) => Promise<boolean | void>> = {
    view: (order) => this.morvel._viewOrderDetail({ order }),
    recall: (order, tab) => this.recallOrder(order, tab),
    accept: (order) => this.delivery.accept(order),
    decline: (order) => this.delivery.decline(order),
    foodReady: (order) => this.delivery.updateOrderStatus(order, 'FoodReady'),
    // Whatever the request gives, the answer is false, so an additional rider doesn't count as a
    // change of the order. `reprintKot` does the same.
    additionalRider: (order) => this.delivery.requestAdditionalDriver(order).then(() => false),
    riderRequest: (order) => this.delivery.swiggyRiderRequest(order),
    assignDriver: (order) => this.delivery.assignDriver(order),
    dispatch: (order) => this.delivery.updateOrderStatus(order, 'Dispatched'),
    callBack: (order) => this.delivery.contactSwiggyPatner(order),
    complete: (order) => this.delivery.updateOrderStatus(order, 'Completed'),
    // Accepting a return sends the same status as completing a delivery.
    acceptReturn: (order) => this.delivery.updateOrderStatus(order, 'Completed'),
    undo: (order) => this.delivery.undoAction(order),
    // Offline this gives false without opening the settlement.
    settle: async (order) => this.actions.checkOnline() && this.actions.settle(keysOf(order)),
    void: (order) => this.voidOrder(order),
    print: (order) => this.print(order),
    reprintKot: (order) => this.actions.reprintKot(keysOf(order)).then(() => false),
  };

  private async recallOrder(order: HubOrder, tab: DeliveryTab): Promise<boolean | void> {
    // Both checks come before the recall, so nothing has been requested when one of them fails.
    if (!this.actions.checkOnline() || !this.actions.checkMenu()) return;
    const orderInfo = await this.actions.recall(keysOf(order));
    if (!orderInfo) return false;
    // Stored before the navigation, while the tab is still at hand; a recall that gives no order
    // has returned by then and leaves no tab behind.
    this.storage.add('deliveryTab', { tab });
    await this.nav.setRoot('OrderscreenPage', { orderInfo, openSettlement: false, openFrom: 'DELIVERY' });
  }

  private voidOrder(order: HubOrder): Promise<boolean> {
    // An order with nothing due, or less than nothing, is voided as a settled one. The date is the
    // part of the time before the first space: '2026-03-04 12:00:00' gives '2026-03-04'.
    const entry = {
      foliounkid: folioOf(order),
      isSettled: dueOf(order) <= 0,
      orderDate: String(order.order.details.time).split(' ')[0],
    };
    return this.actions.voidOrders([entry], { notice: text('delivery_manager.lbl_successfully_voided') });
  }

  /** Counted on the card at once, so that the button goes for a user who may not print again. */
  private async print(order: HubOrder): Promise<boolean | void> {
    if (!(await this.actions.print(keysOf(order)))) return false;
    // The amount due decides which counter is raised: the guest check's while something is due,
    // otherwise the receipt's. `conditionsOf` reads the same one to decide on the print button.
    const counter = printCounterOf(order);
    // Changes the shared order object and stores text again, so '1' becomes '2'.
    order.order.details[counter] = String(num(order.order.details[counter]) + 1);
  }
}
