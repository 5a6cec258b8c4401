/*
 * Shows one online order and the actions its present status allows. The rules name the actions, a
 * table turns each into a button, and a press either moves the order to a new status or closes the
 * dialog. After a change of status the buttons and the time left are worked out again from the
 * order. Contactless orders are accepted and declined through a service of their own. The class at
 * the end is how other code opens this dialog or the one for voided orders.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  Injectable,
  type OnInit,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import type { OnlineOrderStatus } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { DeliveryStatusService, type NextStatus } from '../../services/delivery/delivery-status.service.ts';
import { ContactlessOrderService } from '../../services/online-orders/contactless-order.service.ts';
import { type HubOrder, sourceOf, statusOf } from '../../services/online-orders/hub-order.ts';
import type { QueueEntry } from '../../services/online-orders/online-topics.ts';
import type { OrderDetails } from '../../services/online-orders/order-details.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { BreakUpComponent } from '../shared/online-order/break-up.component.ts';
import { type BreakUpRow, totalValueBreakUp } from '../shared/online-order/break-up.rules.ts';
import { Clock } from '../shared/online-order/clock.ts';
import { OrderHeadComponent } from '../shared/online-order/order-head.component.ts';
import { OrderItemsComponent } from '../shared/online-order/order-items.component.ts';
import { TimeLeftComponent } from '../shared/online-order/time-left.component.ts';
import { isClosed, type Span, spanInDetail } from '../shared/online-order/timing.rules.ts';
import { VoidOrderDetailModal } from '../void-order-detail/void-order-detail.modal.ts';
import { CustomerPanelComponent } from './customer-panel.component.ts';
import { allowedActions, type DetailAction, penaltyMessageAt } from './online-order-detail.rules.ts';

interface ActionButton {
  label: TextKey;
  /** It is what is pressed next. */
  isMain?: boolean;
  /**
   * Left out where the button only names a state, as for held and completed.
   */
  handler?: () => Promise<unknown>;
}

/** One order of a marketplace, a guest's phone or the telephone, with what may be done with it now. */
@Component({
  selector: 'delivery-order-detail',
  imports: [
    BreakUpComponent,
    CustomerPanelComponent,
    IconDirective,
    IonButton,
    OrderHeadComponent,
    OrderItemsComponent,
    TextPipe,
    TimeLeftComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './online-order-detail.modal.html',
  styleUrls: ['../shared/online-order/order-dialog.css', './online-order-detail.modal.css'],
})
export class OnlineOrderDetailModal extends Dialog<never> implements OnInit {
  /** The opener's own copy: its status is changed in place. */
  order!: HubOrder;

  private readonly delivery = inject(DeliveryStatusService);
  private readonly cld = inject(ContactlessOrderService);

  protected readonly clock = new Clock();
  protected readonly timeCaptions = {
    timeoutIn: text('order.lbl_timeoutin'),
    left: text('order.lbl_left'),
    timedOut: 'Timed Out',
  };
  protected span?: Span;
  protected isPlaced = false;
  protected showsCustomer = true;
  protected totalValueBreakUp: BreakUpRow[] = [];
  protected actionButton: ActionButton[] = [];

  /**
   * Set while an action runs. All buttons share it, so accept and decline can't run at once.
   */
  private isBusy = false;
  /**
   * One entry for each action the rules can name; the Record type makes the compiler ask for a new
   * one when an action is added. The handlers are arrows, so a request starts at the press and not
   * when the table is built.
   */
  private readonly buttons: Record<DetailAction, ActionButton> = {
    block: { label: 'order.lbl_block', handler: () => this.closeAfter(this.declineOrder(true)) },
    accept: { label: 'order.lbl_accept', isMain: true, handler: () => this.closeAfter(this.acceptOrder()) },
    decline: { label: 'order.lbl_decline', handler: () => this.closeAfter(this.declineOrder(false)) },
    callBack: {
      label: 'order.lbl_decline',
      // Declining is not final here: once the call to the partner succeeds, the order becomes
      // OnHold and the dialog stays open with new buttons.
      handler: () => this.becomes('OnHold', this.delivery.contactSwiggyPatner(this.order)),
    },
    foodReady: { label: 'order.lbl_foodready', isMain: true, handler: () => this.updateStatus('FoodReady') },
    additionalRider: {
      label: 'order.lbl_additional_rider',
      handler: () => this.closeAfter(this.delivery.requestAdditionalDriver(this.order)),
    },
    dispatch: { label: 'order.lbl_dispatch', isMain: true, handler: () => this.updateStatus('Dispatched') },
    assignDriver: {
      label: 'delivery_manager.lbl_assign_driver',
      // Assigning a driver also moves the order on to Dispatched, without a separate call to
      // updateStatus.
      handler: () => this.becomes('Dispatched', this.delivery.assignDriver(this.order)),
    },
    complete: { label: 'front_common.lblc', isMain: true, handler: () => this.updateStatus('Completed') },
    acceptReturn: {
      label: 'delivery_manager.lbl_accept_return',
      isMain: true,
      // A return that is accepted ends in the same status as a delivery that is completed; only
      // the label differs.
      handler: () => this.updateStatus('Completed'),
    },
    held: { label: 'order.lbl_decline' },
    completed: { label: 'order.lbl_completedstatus' },
  };

  constructor() {
    super();
    const [zqAlert, modalCtrl] = [inject(AlertService), inject(ModalService)];
    // With the questions above it, which may be about a state that has passed.
    const closeAll = () => {
      zqAlert.popAlert();
      modalCtrl.dismissAllOpenModel();
    };
    // The DestroyRef ties the subscription to this dialog. Without it, a closed dialog would go on
    // closing others at each status update.
    inject(EventBus).subscribe('morvel:status-update', closeAll, inject(DestroyRef));
  }

  protected get penaltyMessage() {
    // Reads the clock each time it is asked, so the message can change as time passes. Once the
    // order is no longer placed there is none.
    return this.isPlaced ? penaltyMessageAt(this.order.order_messages, this.clock.now) : undefined;
  }

  private get isContactless(): boolean {
    return sourceOf(this.order) === 'contactless';
  }

  private get queueEntry(): QueueEntry | undefined {
    const orderInfo = this.isContactless ? this.order.veltraFormat : undefined;
    const { cldqueueunkid: queueunkid = '', cld_device_id: device_id = '' } = this.order.order.details;
    // Undefined for an order that is not contactless or lacks its veltraFormat. Accept and decline
    // use that to choose the service.
    return orderInfo && { queueunkid, device_id, orderInfo, outletunkid: orderInfo.guestdata.outletunkid };
  }

  ngOnInit(): void {
    // A contactless order shows the customer only when it is delivered; orders from other sources
    // show it regardless.
    this.showsCustomer = !this.isContactless || this.order.veltraFormat?.guestdata.ordertype === 'DELIVERY';
    this.totalValueBreakUp = totalValueBreakUp(this.order);
    this.showStatus();
  }

  protected async run({ handler }: ActionButton): Promise<void> {
    // A press during a running action is dropped, not kept for later, so a double click can't
    // accept an order twice.
    if (this.isBusy) return;
    this.isBusy = true;
    // The flag is cleared when the handler's promise fails as well as when it succeeds, so a
    // failed action can be tried again.
    await handler?.().finally(() => (this.isBusy = false));
  }

  private showStatus(): void {
    this.isPlaced = statusOf(this.order) === 'placed';
    // Contactless and closed orders have no time left to show. Clearing the span matters after a
    // change of status, or the old one would stay.
    this.span = this.isContactless || isClosed(this.order) ? undefined : spanInDetail(this.order);
    const buttons = allowedActions(this.order).map((action) => this.buttons[action]);
    // Puts the main action last and keeps the order of the rules otherwise: accept, decline, block
    // becomes decline, block, accept.
    this.actionButton = [
      ...buttons.filter(({ isMain }) => !isMain),
      ...buttons.filter(({ isMain }) => isMain),
    ];
  }

  private acceptOrder(): Promise<boolean> {
    const entry = this.queueEntry;
    return entry ? this.cld._acceptOrder(entry) : this.delivery.accept(this.order);
  }

  private declineOrder(block: boolean): Promise<boolean> {
    const entry = this.queueEntry;
    // Blocking reaches only the contactless service. For other orders the flag is not passed on,
    // and both kinds of decline do the same.
    return entry ? this.cld._declineOrder(entry, block) : this.delivery.decline(this.order);
  }

  private updateStatus(status: NextStatus): Promise<void> {
    return this.becomes(status, this.delivery.updateOrderStatus(this.order, status));
  }

  /**
   * Takes a change that is already under way, and touches the order only after it has succeeded.
   * With false, the status and the buttons stay as they were.
   */
  private async becomes(status: OnlineOrderStatus, change: Promise<boolean>): Promise<void> {
    if (!(await change)) return;
    this.order.order.details.status = status;
    this.showStatus();
  }

  private async closeAfter(action: Promise<boolean>): Promise<void> {
    // The dialog stays open when the action answers false, so the user can try again or choose
    // another.
    if (await action) this.close();
  }
}

/**
 * Opens the order dialogs for callers that know just the OrderDetails interface. Both methods end
 * when the dialog is gone, and hand nothing back.
 */
@Injectable({ providedIn: 'root' })
export class OrderDetailDialogs implements OrderDetails {
  private readonly modalCtrl = inject(ModalService);

  async show(order: HubOrder, size: 'large' | 'full'): Promise<void> {
    // The chosen method is called apart from its service, so both openers must work without being
    // called on it.
    const open = size === 'large' ? this.modalCtrl.openLargeModal : this.modalCtrl.openDefaultModal;
    await unlessDismissed(open(OnlineOrderDetailModal, { order }));
  }

  async showVoided(order: HubOrder): Promise<void> {
    await unlessDismissed(this.modalCtrl.openDefaultModal(VoidOrderDetailModal, { order }));
  }
}
