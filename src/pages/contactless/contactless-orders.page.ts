import { ChangeDetectionStrategy, Component, DestroyRef, inject, type OnInit } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { ElapsedTimePipe } from '../../core/pipes/age.pipes.ts';
import { AppTimePipe } from '../../core/pipes/date.pipes.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { searchable } from '../../core/search-text.ts';
import { type TextKey, TextPipe } from '../../core/texts/text.ts';
import { orderTotals } from '../../order/order-arithmetic.ts';
import type { QueueCounts } from '../../services/online-orders/contactless-client.ts';
import { ContactlessOrderService } from '../../services/online-orders/contactless-order.service.ts';
import { onQueueChange } from '../../services/online-orders/queue-changes.ts';
import { OrderActions, type OrderKeys } from '../../services/order-actions/order-actions.service.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { TakesMoneyDirective } from '../../ui/directives/takes-money.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { PagedList } from '../../ui/lists/paged-list.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { listRowsOf, type QueueListRow } from './contactless-orders.rules.ts';

const TABS = ['all', 'pending', 'accepted', 'rejected'] as const;
type Tab = (typeof TABS)[number];

interface RowAction {
  icon: string;
  caption: TextKey;
  run: (row: QueueListRow) => Promise<unknown>;
}

const keysOf = ({ foliounkid, orderInfo, totals }: QueueListRow): OrderKeys => ({
  foliounkid,
  guestunkid: orderInfo.guestdata.guestunkid,
  due: totals.baldue,
});

/** The outlet's queue of orders from guests' phones. */
@Component({
  selector: 'contactless',
  imports: [
    AppTimePipe,
    CurrencyDecimalPipe,
    ElapsedTimePipe,
    FooterComponent,
    HeaderComponent,
    IonContent,
    ListStateComponent,
    SearchFieldComponent,
    TakesMoneyDirective,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './contactless-orders.page.html',
  styleUrl: './contactless-orders.page.css',
})
export class ContactlessOrdersPage implements OnInit {
  private readonly cld = inject(ContactlessOrderService);
  private readonly orderActions = inject(OrderActions);
  private readonly nav = inject(NavigatorService);
  private readonly failures = new Failures('CONTACTLESS');
  private readonly rights = new Common().orderPrivilege();
  private counts?: QueueCounts;
  private isActing = false;

  protected readonly tabs = TABS.map((tab) => ({ tab, caption: `common.lbl_${tab}` as const }));
  protected searchText = '';
  protected readonly list = new PagedList<QueueListRow, { tab: Tab }>({
    filter: { tab: 'pending' },
    pageSize: Infinity,
    read: ({ tab }) => this.fetchOrdersList(tab),
    onFailure: this.failures.log,
  });
  protected readonly actionsByStatus: Partial<Record<string, RowAction[]>> = {
    PENDING: [
      { icon: 'ban-outline', caption: 'dinein.lbl_block', run: (row) => this.cld._declineOrder(row, true) },
      { icon: 'close-outline', caption: 'dinein.lbl_decline', run: (row) => this.cld._declineOrder(row) },
      { icon: 'eye-outline', caption: 'dinein.lbl_view', run: (row) => this.cld._viewOrderDetail(row) },
      { icon: 'checkmark-outline', caption: 'dinein.lbl_accept', run: (row) => this.cld._acceptOrder(row) },
    ],
    ACCEPTED: this.allowedOnAccepted(),
  };

  constructor() {
    onQueueChange(() => this.getCLDOrders());
    inject(EventBus).subscribe('order:stored', () => this.getCLDOrders(), inject(DestroyRef));
  }

  protected get shown(): QueueListRow[] {
    const sought = searchable(this.searchText.trim());
    return this.list.rows.filter(({ words }) => words.includes(sought));
  }

  ngOnInit(): void {
    this.getCLDOrders();
  }

  protected countOf(tab: Tab): number | undefined {
    if (!this.counts) return undefined;
    const counts = tab === 'all' ? Object.values(this.counts) : [this.counts[tab]];
    return counts.reduce((sum: number, count) => sum + (Number(count) || 0), 0);
  }

  protected async act(action: RowAction, row: QueueListRow): Promise<void> {
    if (this.isActing || !this.orderActions.checkOnline()) return;
    this.isActing = true;
    if (await action.run(row).finally(() => (this.isActing = false))) this.getCLDOrders();
  }

  /** The tab stays: rows must not change under a finger because a guest has ordered. */
  private getCLDOrders(): void {
    void this.list.refresh();
    this.cld._getOrderCount().then(({ data }) => (this.counts = data), this.failures.log);
  }

  private async fetchOrdersList(tab: Tab) {
    const { data } = await this.cld._getAllOrders(tab);
    return {
      rows: data.flatMap((row) => listRowsOf(row, (order) => orderTotals.calculateOrderAmount(order))),
    };
  }

  private allowedOnAccepted(): RowAction[] {
    const { canVoidRunningOrder, canVoidTodayOrder, canRecallRunning, canSettleOrder } = this.rights;
    const settle = (row: QueueListRow) => this.orderActions.settle(keysOf(row));
    const actions: [boolean, RowAction][] = [
      [
        canVoidRunningOrder && canVoidTodayOrder,
        { icon: 'trash-outline', caption: 'dinein.lbl_void', run: (row) => this.voidOrder(row) },
      ],
      [
        canRecallRunning,
        { icon: 'enter-outline', caption: 'dinein.lbl6', run: (row) => this.recallOrder(row) },
      ],
      [canSettleOrder, { icon: 'card-outline', caption: 'dinein.lbl7', run: settle }],
    ];
    return actions.filter(([allowed]) => allowed).map(([, action]) => action);
  }

  private voidOrder({ foliounkid, totals, orderInfo }: QueueListRow): Promise<boolean> {
    const orderDate = orderInfo.guestdata.time.split(' ')[0];
    return this.orderActions.voidOrders([{ foliounkid, isSettled: totals.baldue <= 0, orderDate }]);
  }

  private async recallOrder(row: QueueListRow): Promise<void> {
    const orderInfo = this.orderActions.checkMenu() && (await this.orderActions.recall(keysOf(row)));
    if (orderInfo) await this.nav.leaveTo('OrderscreenPage', { orderInfo, openFrom: 'CONTACTLESS' });
  }
}
