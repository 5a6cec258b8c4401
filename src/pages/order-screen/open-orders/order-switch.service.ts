import { DestroyRef, inject, Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { Common } from '../../../core/common.ts';
import { EventBus } from '../../../core/event-bus.ts';
import { sameId } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { noteWords } from '../../../order/engine/kitchen.ts';
import type { OrderHeader, OrderRecord } from '../../../order/engine/order-record.ts';
import { markOf } from '../../../order/engine/stored-ids.ts';
import { ItemService } from '../../../order/items/item.service.ts';
import { OrderService } from '../../../order/order.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { NewOrderService } from '../../../shell/landing/new-order.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import type { OrderChoice, UnsavedOrderEntry } from '../order-screen.types.ts';
import { differs, hasGuest, isEntryOf, isNew, takeAddedLines } from './open-orders.rules.ts';
import { OpenOrders } from './open-orders.service.ts';
import { OrderLocks } from '../../../services/order-actions/order-locks.service.ts';
import { RateOverride } from './rate-override.service.ts';
import { RunningStrip } from './running-strip.service.ts';

/** Every way in which an order comes onto the screen. */
@Injectable()
export class OrderSwitch {
  private readonly eventListener = inject(EventBus);
  private readonly orderOp = inject(OrderService);
  private readonly itemService = inject(ItemService);
  private readonly newOrderService = inject(NewOrderService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('ORDERSCREEN');
  private readonly orders = inject(OpenOrders);
  private readonly locks = inject(OrderLocks);
  private readonly rateOverride = inject(RateOverride);
  private readonly strip = inject(RunningStrip);
  private readonly common = new Common();

  /** Each order that takes the place of another on the screen. */
  readonly shown = new Subject<OrderRecord>();
  private standIn?: OrderRecord;

  constructor() {
    const life = inject(DestroyRef);
    life.onDestroy(() => this.locks.hold(this, []));
    this.eventListener.subscribe(
      'contactless:status-update',
      ({ foliounkid }) => void this.takeAddition(foliounkid).catch(this.failures.log),
      life,
    );
  }

  /**
   * Unsaved work that was found comes before the order's saved form, a copy of itself and an empty new order. False when it
   * has been finished since the list was read from which it comes: then there is nothing to work on.
   */
  start(order: OrderRecord): boolean {
    const left = this.orders.restore(order);
    const { tableunkid } = order.guestdata;
    const isEmpty = isNew(order) && !hasGuest(order) && !order.orderdata.length && !tableunkid;
    const found =
      left ?? this.orders.unsaved.findLast(({ modified }) => isEmpty || !differs(modified, order));
    if (this.orders.unsaved.length) this.zqAlert.showNotification(text('order.lbl_unsaved_restored'));
    if (left && order.guestdata.isvoid) {
      left.outdated = true;
      this.failures.tell(text('front_common.lbl_warning'), text('order.lbl_changed_meanwhile'));
    }
    const isGone = !found && isNew(order) && order.orderdata.length > 0;
    const shown = isGone ? this.orderOp.emptyOrder(this.orders.orderType) : order;
    this.rateOverride.resume(found ? found.modified : shown, isEmpty && !found);
    this.makeCurrent(found || this.entryOf(shown));
    return !isGone;
  }

  async loadOrder(choice: OrderChoice): Promise<void> {
    if (isEntryOf(this.orders.current, choice)) return;
    const unsaved = this.orders.find(choice);
    if (unsaved) return this.turnTo(unsaved);
    try {
      const order = await this.loader.during(() => this.orderOp.recallOrder(choice));
      this.turnTo(this.entryOf(order));
    } catch (failure) {
      this.failures.report(failure);
    }
  }

  /** Opens one more order beside the current one. */
  add(order: OrderRecord): void {
    this.orders.saveTempOrder();
    this.show(this.entryOf(order));
  }

  /** Undefined when the manager declined or the guest form was cancelled. */
  createOrder(place?: Partial<OrderHeader>): Promise<OrderRecord | undefined> {
    return this.newOrderService.create(this.orders.orderType, place);
  }

  /** Puts the order in the place of the current one, as its own baseline. */
  replace(order: OrderRecord): void {
    this.orders.forget(this.orders.current);
    this.show(this.entryOf(order));
  }

  /** An empty order, to be seen behind the guest form or until the next page is there. */
  resetOrderData(): void {
    this.standIn = this.orderOp.emptyOrder(this.orders.orderType);
    this.replace(this.standIn);
  }

  /** Nothing that is put on this order would last. */
  get showsStandIn(): boolean {
    return this.orders.order === this.standIn;
  }

  /** Goes on with another record of the current order; the baseline stays. */
  adopt(order: OrderRecord): void {
    this.orders.current.modified = order;
    this.itemService.setOrder(order);
  }

  /** The guest may have brought a business source, and that another rate plan. */
  followGuest(order: OrderRecord): void {
    this.rateOverride.follow(order);
    this.adopt(order);
    this.eventListener.publish('rate-plan-changed');
    this.strip.redraw();
  }

  show(entry: UnsavedOrderEntry): void {
    if (isEntryOf(this.orders.current, markOf(entry.modified.guestdata)))
      this.rateOverride.follow(entry.modified);
    else this.rateOverride.begin(entry.modified);
    this.makeCurrent(entry);
    this.eventListener.publish('items-changed', entry.modified.orderdata);
    this.eventListener.publish('orderaction:setSelectAll', false);
    this.eventListener.publish('item:showCheckBoxForBulkOperation', false);
    this.eventListener.publish('item:resetOrderAction');
    this.strip.redraw();
    this.shown.next(entry.modified);
  }

  /** A guest has added to an order that is open here, and that has just been accepted. */
  private async takeAddition(foliounkid: string | undefined): Promise<void> {
    const isIt = ({ original }: UnsavedOrderEntry) =>
      !!foliounkid && sameId(original.guestdata.foliounkid, foliounkid);
    if (!foliounkid || !this.orders.all.some(isIt)) return;
    const stored = await this.orderOp.getOrderOnlineData(foliounkid);
    const entry = this.orders.all.find(isIt);
    if (!entry || !takeAddedLines(entry, stored)) return;
    for (const order of [entry.original, entry.modified]) this.orderOp.calculateOrderAmount(order);
    if (entry === this.orders.current) this.eventListener.publish('items-changed', entry.modified.orderdata);
    this.orders.store();
    this.strip.redraw();
  }

  private makeCurrent(entry: UnsavedOrderEntry): void {
    const order = entry.modified;
    this.orders.current = entry;
    this.itemService.setOrder(order);
    if (this.common.menuitemstockisactive()) {
      for (const product of this.itemService.allProducts) this.itemService.addMenuStock(product);
    }
    this.orders.store();
    this.locks.hold(
      this,
      this.orders.all.map(({ modified }) => modified),
    );
  }

  private turnTo(entry: UnsavedOrderEntry): void {
    this.orders.saveTempOrder();
    this.show(entry);
  }

  /** The baseline comes last: label and totals are not the user's changes. */
  private entryOf(order: OrderRecord): UnsavedOrderEntry {
    if (isNew(order)) this.orders.label(order);
    this.orderOp.calculateOrderAmount(order);
    noteWords(order.orderdata);
    return { modified: order, original: structuredClone(order) };
  }
}
