import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type DoCheck,
  type ElementRef,
  inject,
  Injector,
  type OnInit,
  viewChild,
} from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { type OrderStatusFilter, OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import type { OrderColumn } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { OrderListService } from '../../services/order-list/order-list.service.ts';
import type {
  OrderCounts,
  OrderListFilter,
  OrderListRow,
} from '../../services/order-list/order-list.types.ts';
import { PoleDisplayService } from '../../services/peripherals/pole-display.service.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import type { SummaryFilter } from '../../shell/header/header-setup.ts';
import { type HeaderActionEvent, HeaderComponent } from '../../shell/header/header.component.ts';
import { ClickDebounceDirective } from '../../ui/directives/click-debounce.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { DateFieldComponent } from '../../ui/fields/date-field.component.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { type Page, PagedList, type PageRequest } from '../../ui/lists/paged-list.ts';
import { ContactlessButtonComponent } from './contactless-button.component.ts';
import { OrderColumns } from './order-columns.service.ts';
import { OrderGridComponent } from './order-grid.component.ts';
import { OrderSelection } from './order-selection.ts';
import {
  allowedActions,
  countOf,
  FIRST_SORT,
  isShown,
  keyOf,
  nextSort,
  shownTabs,
  type Sort,
} from './order-summary.rules.ts';
import { type LeftList, type SummaryAction, SummaryActions } from './summary-actions.service.ts';

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** The order summary's sort. */
    sortby: Sort;
    /** Left by an action that leads away from the order summary, and taken by its next visit. */
    lastOrderSummaryFilter: LeftList;
  }
}

const PAGE_SIZE = 30;
/** By order type code. */
const TYPES: SummaryFilter[] = ['All', 'DineIn', 'TakeAway', 'RoomService', 'Delivery', 'NoCharge'];
const TAB_CAPTIONS: Record<OrderStatusFilter, TextKey> = {
  '': 'navigation.lbl_all',
  running: 'dinein.lbl_running',
  settled: 'front_common.lbl_settled',
  voided: 'order.lbl_voidedstatus',
  pending: 'roomservice.lbl_pending',
};

/** The orders of one business day. */
@Component({
  selector: 'page-ordersummary',
  imports: [
    ClickDebounceDirective,
    ContactlessButtonComponent,
    DateFieldComponent,
    FooterComponent,
    HeaderComponent,
    IconDirective,
    IonContent,
    ListStateComponent,
    OrderGridComponent,
    SearchFieldComponent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './order-summary.page.html',
  styleUrl: './order-summary.page.css',
})
export class OrderSummaryPage implements OnInit, DoCheck {
  /** The order screen comes back from an order of the contactless page. */
  openContactless = false;

  protected readonly actions = inject(SummaryActions);
  private readonly orderColumns = inject(OrderColumns);
  private readonly orderListService = inject(OrderListService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('ORDERSUMMARY');
  private readonly common = new Common();
  private readonly injector = inject(Injector);
  private readonly scroller = viewChild.required<ElementRef<HTMLElement>>('scroller');
  /** What this visit comes back to, when the last one led to an order. */
  private left?: LeftList;

  protected readonly rights = this.common.orderPrivilege();
  protected readonly isContactlessActive = this.common.allowContactless();
  protected readonly canChangeDate = this.common.hasPrivilege(Privilege.seePastOrders);
  protected workingDay = this.orderListService.runningFilter().date;
  protected readonly tabs = shownTabs(this.rights);
  protected readonly tabCaptions = TAB_CAPTIONS;
  protected readonly selection = new OrderSelection();
  protected readonly list = new PagedList<OrderListRow, OrderListFilter>({
    filter: this.firstFilter(),
    pageSize: PAGE_SIZE,
    read: (filter, page) => this.readPage(filter, page),
    keyOf,
    keep: (row) => isShown(row, this.rights),
    onFailure: (failure) => {
      this.ticksAll = false;
      if (failure instanceof Refusal) this.failures.report(failure);
      else this.failures.log(failure);
    },
    onRenewed: () => this.onRenewed(),
  });
  protected columns: OrderColumn[] = this.orderColumns.shown(this.list.filter.order_type);
  private counts?: OrderCounts;
  private isOfDevice = false;
  /** The day shown has no running orders, so "All" stands in for "Running". */
  private isTurned = false;
  /** A day has been chosen, and nobody knows yet whether anything runs on it. */
  private mayTurn = false;
  /** All orders are to be ticked, as soon as they are there. */
  private ticksAll = false;
  private followedRows?: OrderListRow[];

  constructor() {
    const events = inject(EventBus);
    const life = inject(DestroyRef);
    const refresh = () => this.refresh();
    events.subscribe('app:InternetStatus', refresh, life);
    events.subscribe('order:stored', refresh, life);
    events.subscribe(
      'app:callFromSyncService',
      ({ action, value }) => {
        if (action === 'completed' && value === 'autoSync') void refresh();
      },
      life,
    );
    const poleDisplayService = inject(PoleDisplayService);
    poleDisplayService.updateStatus(this.storage.read('pole-display-connection') ?? '');
    poleDisplayService.setPoleDisplay(this.storage.read('APP_terminalMapping') ?? []);
  }

  protected get orderType(): SummaryFilter {
    return TYPES[Number(this.list.filter.order_type)];
  }

  protected get allowed() {
    return allowedActions(this.selection.rows, this.list.filter.order_status, this.rights);
  }

  ngOnInit(): void {
    void this.load({}, this.left?.held);
  }

  ngDoCheck(): void {
    if (this.list.rows !== this.followedRows) this.selection.follow((this.followedRows = this.list.rows));
  }

  /** With the place to which an order leads back. */
  protected get leaving(): LeftList {
    const top = Math.max(...this.scrollers.map(({ scrollTop }) => scrollTop));
    return { ...this.list.filter, held: this.list.rows.length, top };
  }

  /** The list or, on a low screen, its whole page. The other one stays at 0. */
  private get scrollers(): Element[] {
    const list = this.scroller().nativeElement;
    return [list, list.closest('.page')!];
  }

  protected countOf(tab: OrderStatusFilter): number | undefined {
    return this.counts && countOf(tab, this.counts, this.rights);
  }

  protected async load(change?: Partial<OrderListFilter>, held?: number): Promise<boolean> {
    this.isTurned = this.mayTurn = this.ticksAll = false;
    this.followDay();
    const isLoaded = await this.list.load({ ...change, selectall: this.selection.isAll }, held);
    if (this.list.state === 'failed') this.counts = undefined;
    return isLoaded;
  }

  protected refresh(): Promise<boolean> {
    this.followDay();
    return this.list.refresh();
  }

  protected filterByType({ action }: HeaderActionEvent): void {
    const order_type = OrderTypeCode[action as SummaryFilter];
    this.columns = this.orderColumns.shown(order_type);
    void this.load({ order_type });
  }

  protected sortBy(key: string): void {
    const sort = nextSort(this.list.filter, key);
    // A full storage costs no more than the next visit's order.
    this.failures.onlyLog(() => this.storage.add('sortby', sort));
    void this.load(sort);
  }

  /** Without a connection the day stays in the field, for the next load. */
  protected changeDay(date: string): void {
    if (!this.internetService.online) {
      this.list.filter = { ...this.list.filter, date };
      this.failures.noInternet();
      return;
    }
    const order_status = this.isTurned ? 'running' : this.list.filter.order_status;
    void this.load({ date, order_status });
    this.mayTurn = order_status === 'running' && this.tabs.includes('');
  }

  protected refuseOtherDays(): void {
    this.failures.tell(text('front_common.lbl_warning'), text('front_common.lbl_cantseepastorder'));
  }

  protected selectAll(ticked: boolean): void {
    // While the list is read again in the background, it can't tell whether it has more.
    this.ticksAll = ticked && (this.list.hasMore || this.list.state === 'loading');
    if (!this.ticksAll) return this.selection.setAll(ticked);
    this.list.filter = { ...this.list.filter, selectall: true };
    void this.list.refresh();
  }

  protected async configureColumns(): Promise<void> {
    const { order_type } = this.list.filter;
    if (await this.orderColumns.configure(order_type)) this.columns = this.orderColumns.shown(order_type);
  }

  protected act(action: SummaryAction, tap: Event): Promise<void> {
    return this.reloadAfter(
      this.actions.run(action, { rows: this.selection.rows, filter: this.leaving, tap }),
    );
  }

  /** The list keeps its place, so that the next order is where it was. */
  protected async reloadAfter(action: Promise<boolean>): Promise<void> {
    if (!(await action)) return;
    this.selection.setAll(false);
    await this.refresh();
  }

  /** Over midnight, or with a new working date, whoever looks at today goes on looking at today. */
  private followDay(): void {
    const { date } = this.orderListService.runningFilter();
    if (this.list.filter.date === this.workingDay) this.list.filter = { ...this.list.filter, date };
    this.workingDay = date;
  }

  /** What was left behind may be another user's, so it opens nothing that this one may not see. */
  private firstFilter(): OrderListFilter {
    const last = (this.left = this.storage.read('lastOrderSummaryFilter'));
    this.storage.remove('lastOrderSummaryFilter');
    return {
      ...this.orderListService.runningFilter(),
      ...FIRST_SORT,
      ...this.storage.read('sortby'),
      page_size: PAGE_SIZE,
      exclude_voided_by_splitormerge:
        this.common.getOutletConfig('other')?.exclude_voided_by_splitormerge ?? '0',
      searchText: '',
      order_type: last?.order_type ?? '',
      ...(last && this.canChangeDate && { date: last.date }),
      ...(last && this.tabs.includes(last.order_status) && { order_status: last.order_status }),
    };
  }

  private async readPage(
    filter: OrderListFilter,
    { offset, size }: PageRequest,
  ): Promise<Page<OrderListRow>> {
    const searchField = this.columns.map(({ id }) => id).join();
    const request = { ...filter, searchField, page_no: offset + 1, page_size: size };
    const { list, count, pageLength, isOfDevice = false } = await this.orderListService.getList(request);
    this.isOfDevice = isOfDevice;
    return { rows: list, total: count, length: pageLength };
  }

  private onRenewed(): void {
    const { top } = this.left ?? {};
    this.left = undefined;
    if (top)
      afterNextRender(() => this.scrollers.forEach((one) => (one.scrollTop = top)), {
        injector: this.injector,
      });
    if (this.ticksAll) {
      this.selection.follow(this.list.rows);
      this.selection.setAll(true);
    }
    this.ticksAll = false;
    const turns = this.mayTurn && !this.list.rows.length;
    this.mayTurn = false;
    if (!turns) return this.count();
    void this.load({ order_status: '' });
    this.isTurned = true;
  }

  /** The tabs' counts follow every load that has come through. Those of another filter would be wrong. */
  private count(): void {
    const { filter } = this.list;
    const { searchText, selectall, ...request } = filter;
    void this.orderListService
      .getOrderCount(request, this.isOfDevice)
      .catch(this.failures.log)
      .then((reply) => filter === this.list.filter && (this.counts = reply?.cnt));
  }
}
