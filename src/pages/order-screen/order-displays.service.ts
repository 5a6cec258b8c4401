/*
 * Keeps the pole display and the customer display in step with the current order. Starting hands
 * over the stored pole settings, shows a first text and then leaves the rest to events of the bus.
 * The subscriptions end with the injector that provides this service. An order has to be current
 * before the start, because its lines are read at once.
 */
import { DestroyRef, inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { OrderService } from '../../order/order.service.ts';
import { CustomerDisplayService } from '../../services/peripherals/customer-display.service.ts';
import { PoleDisplayService } from '../../services/peripherals/pole-display.service.ts';
import { OpenOrders } from './open-orders/open-orders.service.ts';

/** What the guest sees of the order screen, from its opening to its end. */
@Injectable()
export class OrderDisplays {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly orderOp = inject(OrderService);
  private readonly pole = inject(PoleDisplayService);
  private readonly customerDisplay = inject(CustomerDisplayService);
  private readonly orders = inject(OpenOrders);
  private readonly destroyRef = inject(DestroyRef);

  start(): void {
    const { eventListener, destroyRef, pole, customerDisplay } = this;
    pole.updateStatus(this.storage.read('pole-display-connection') ?? '');
    pole.setPoleDisplay(this.storage.read('APP_terminalMapping') ?? []);
    this.greetOnPole();
    // Text is dropped while no pole display is connected, so one that connects later is greeted
    // again.
    eventListener.subscribe('pole:connected', () => this.greetOnPole(), destroyRef);
    eventListener.subscribe('item:punchedItem', (item) => this.displayOnPole(item.product_name), destroyRef);
    // The order is read when the event comes, so a display that connects midway gets the one then
    // on the screen.
    eventListener.subscribe(
      'cds:connection-status',
      ({ connected }) => connected && customerDisplay.sendOrderDetailToCDS(this.orders.order),
      destroyRef,
    );
    // Leaves neither display with the order of a closed screen.
    destroyRef.onDestroy(() => {
      pole.showDisplayText();
      customerDisplay.orderClosed();
    });
  }

  /** After a reload the order may have lines. */
  private greetOnPole(): void {
    // With lines, the call without a text shows the name of the last one.
    if (this.orders.order.orderdata.length) this.displayOnPole();
    else this.pole.showWelcomeMsg();
  }

  /** The total, under the text or else the name of the last line. */
  displayOnPole(text = ''): void {
    const { order } = this.orders;
    const last = order.orderdata.at(-1);
    // Leaves before the totals are worked out when there is nowhere or nothing to show them.
    if (!this.pole.isDisplayConnected || !last) return;
    const { finalTotal } = this.orderOp.calculateOrderAmount(order);
    // An empty alternate name counts as none: '' with the product name Tea shows Tea.
    this.pole.displayOnPole(text || last.alternate_name || last.product_name, `Total: ${finalTotal}`);
  }
}
