import { ChangeDetectionStrategy, Component, DestroyRef, inject, type OnInit } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, type Numeric } from '../../core/records/values.ts';
import { type TextKey, TextPipe } from '../../core/texts/text.ts';
import type { HubOrder } from '../../services/online-orders/hub-order.ts';
import { OnlineOrderHubService } from '../../services/online-orders/online-order-hub.service.ts';
import { onQueueChange } from '../../services/online-orders/queue-changes.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { SteadyDirective } from '../../ui/directives/steady.directive.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { Clock } from '../shared/online-order/clock.ts';
import { BoardActions } from './board-actions.service.ts';
import { BoardCardComponent } from './board-card.component.ts';
import { BoardOrders } from './board-orders.ts';
import { type BoardAction, DELIVERY_TABS, type DeliveryTab, keyOf } from './board.rules.ts';
import { CallOrderPanelComponent, type FindGuests } from './call-order-panel.component.ts';
import type { CallOrderGuest } from './call-order.rules.ts';

const TAB_CAPTIONS: Record<DeliveryTab, TextKey> = {
  ALL: 'delivery_manager.lbl_all',
  NEW: 'delivery_manager.lbl_new',
  PREPARING: 'delivery_manager.lbl_preparing',
  DISPATCHED: 'delivery_manager.lbl_dispatched',
  COMPLETED: 'delivery_manager.lbl_completed',
};

/** The working day's deliveries and take-aways, and the panel for a new order by telephone. */
@Component({
  selector: 'page-delivery-manager',
  imports: [
    BoardCardComponent,
    CallOrderPanelComponent,
    FooterComponent,
    HeaderComponent,
    IonContent,
    ListStateComponent,
    SearchFieldComponent,
    SteadyDirective,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './delivery-manager.page.html',
  styleUrl: './delivery-manager.page.css',
})
export class DeliveryManagerPage implements OnInit {
  /** The order of the alert that has led here. */
  highlight_order?: { id: Numeric; status: string };

  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly loader = inject(LoaderService);
  private readonly morvel = inject(OnlineOrderHubService);
  private readonly actions = inject(BoardActions);
  private readonly common = new Common();
  private readonly isSingleMode = isOn(this.common.getMultiMode().st);

  protected readonly orders = new BoardOrders();
  protected readonly clock = new Clock();
  protected readonly rights = this.common.orderPrivilege();
  protected readonly tabs = DELIVERY_TABS.filter((tab) => tab !== 'NEW' || this.orders.morvelEnabled);
  protected readonly tabCaptions = TAB_CAPTIONS;
  protected readonly keyOf = keyOf;
  protected showNewOrderScreen = false;
  private isActing = false;

  constructor() {
    const events = this.eventListener;
    const life = inject(DestroyRef);
    const reload = () => void this.orders.fetchOrders();
    events.subscribe('delivery:start-new-call-order', () => this.startNewCallOrder(), life);
    events.subscribe('app:InternetStatus', reload, life);
    events.subscribe('order:stored', reload, life);
    onQueueChange(reload);
    if (!this.orders.morvelEnabled) return;
    events.subscribe('morvel:new-order', (order) => this.orders.morvelOnNewOrder(order), life);
    events.subscribe('morvel:status-update', reload, life);
    events.subscribe('morvel:connected', reload, life);
  }

  ngOnInit(): void {
    const kept = this.storage.read('deliveryTab')?.tab;
    this.storage.remove('deliveryTab');
    const wanted = this.highlight_order?.status === 'Returned' ? 'DISPATCHED' : kept;
    if (wanted && this.tabs.includes(wanted)) this.orders.list.filter.tab = wanted;
    void this.orders.fetchOrders();
    // By the topic, so that the header's button follows.
    if (this.isSingleMode) this.eventListener.publish('delivery:start-new-call-order');
  }

  protected readonly findGuests: FindGuests = async (searchText, { offset }) =>
    (await this.morvel._getGuestList<CallOrderGuest>(offset + 1, searchText)).data ?? [];

  /** One at a time, and the cards take no tap until they show what it has done. */
  protected async act(action: BoardAction, order: HubOrder): Promise<void> {
    if (this.isActing) return;
    this.isActing = true;
    const hasChanged = await this.actions.handlers[action](order, this.orders.tab).finally(
      () => (this.isActing = false),
    );
    if (hasChanged) await this.loader.during(() => this.orders.fetchOrders());
    // Refused, since another terminal may have changed it.
    else if (hasChanged === false && this.internetService.online) void this.orders.fetchOrders();
  }

  private startNewCallOrder(): void {
    this.showNewOrderScreen = !this.showNewOrderScreen;
    if (!this.showNewOrderScreen && this.isSingleMode) this.eventListener.publish('user:loggedout');
  }
}
