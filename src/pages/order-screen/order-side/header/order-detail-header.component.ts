import { ChangeDetectionStrategy, Component, type DoCheck, inject, Input, output } from '@angular/core';
import { Common } from '../../../../core/common.ts';
import { DatabaseService } from '../../../../core/database/database.service.ts';
import { EventBus } from '../../../../core/event-bus.ts';
import { CurrencyDecimalPipe } from '../../../../core/pipes/decimal.pipes.ts';
import { Privilege } from '../../../../core/privileges.ts';
import { StorageService } from '../../../../core/records/storage.service.ts';
import { text, TextPipe } from '../../../../core/texts/text.ts';
import { isLive } from '../../../../order/engine/line-facts.ts';
import type { OrderTypeName } from '../../../../order/engine/order-record.ts';
import { ItemService } from '../../../../order/items/item.service.ts';
import { OrderService } from '../../../../order/order.service.ts';
import { OrderListService } from '../../../../services/order-list/order-list.service.ts';
import { AlertService } from '../../../../ui/alert/alert.service.ts';
import { ClickOutsideDirective } from '../../../../ui/directives/click-outside.directive.ts';
import { IconDirective } from '../../../../ui/icon.directive.ts';
import { LoaderService } from '../../../../ui/loader/loader.service.ts';
import { ToolButtonComponent } from '../../../../ui/tool-button.component.ts';
import { MOST_LISTED, UNNUMBERED } from '../../open-orders/open-orders.rules.ts';
import { isInOtherTab } from '../../../../services/order-actions/unsaved-orders.ts';
import type { OrderChoice } from '../../order-screen.types.ts';
import { LineSelection } from '../bulk/line-selection.ts';
import { CardDialogs } from '../card-dialogs.ts';
import { isFreeOfCharge } from '../free-of-charge.ts';
import type { CardHeaderEvent, CardHost, CardOrder } from '../order-side.types.ts';
import { RunningOrderListComponent } from './running-order-list.component.ts';
import { placeOf, type RunningOrderEntry, runningOrderEntries } from './running-orders.rules.ts';

const LOG_TAG = 'ORDERDETAILHEADER';
const TYPES_WITH_LIST: readonly OrderTypeName[] = ['DINEIN', 'ROOMSERVICE'];

/** Whose order it is, and what concerns it as a whole. What stands between its tags comes first. */
@Component({
  selector: 'order-detail-header',
  templateUrl: './order-detail-header.component.html',
  styleUrl: './order-detail-header.component.css',
  imports: [
    IconDirective,
    ClickOutsideDirective,
    RunningOrderListComponent,
    CurrencyDecimalPipe,
    TextPipe,
    ToolButtonComponent,
  ],
  host: { class: 'order-head', '(keydown.escape)': 'runningOrders = undefined' },
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class OrderDetailHeaderComponent implements DoCheck {
  @Input({ required: true }) data!: CardOrder;
  @Input() includeSrc: CardHost = 'ORDERSCREEN';
  readonly onOrderChange = output<CardHeaderEvent>();

  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly orderOp = inject(OrderService);
  private readonly itemService = inject(ItemService);
  private readonly orderListService = inject(OrderListService);
  private readonly cardDialogs = inject(CardDialogs);
  private readonly common = new Common();

  protected readonly selection = inject(LineSelection, { optional: true });
  protected screen!: ReturnType<typeof this.layOut>;
  /** There while the list is open. */
  protected runningOrders?: RunningOrderEntry[];

  /** The card turns from order to order, so nothing here is decided once. */
  ngDoCheck(): void {
    this.screen = this.layOut();
  }

  protected async toggleRunningOrders(): Promise<void> {
    this.runningOrders = this.runningOrders
      ? undefined
      : await this.loader.during(() => this.loadRunningOrders());
  }

  protected orderIndexChange(event: { action: 'order-change'; data: OrderChoice }): void {
    this.runningOrders = undefined;
    this.onOrderChange.emit(event);
  }

  protected async showOrderInformation(): Promise<void> {
    const order = this.data;
    if (this.screen.inPanel || !this.orderOp.canShowGuestModal(order.guestdata.type)) return;
    const header = await this.cardDialogs.editOrderInformation(order);
    if (!header) return;
    order.guestdata = header;
    this.onOrderChange.emit({ action: 'guest-information-changed', data: header });
  }

  protected async openChangeRatePlan(): Promise<void> {
    if (!(await this.cardDialogs.changeRatePlan(this.data.guestdata))) return;
    await this.itemService.setRateMatrix().catch((error: unknown) => this.log(error));
    this.eventListener.publish('rate-plan-changed');
  }

  protected report(action: 'bulk-operation' | 'expand' | 'recall' | 'cld_view_order'): void {
    this.onOrderChange.emit({ action, data: {} });
  }

  private layOut() {
    const { guestdata, orderdata, metadata } = this.data;
    const { fname, orderSource } = guestdata;
    const inPanel = this.includeSrc === 'TABLEACTION';
    const contactless = inPanel && !!metadata?.isContactless;
    const canEdit = inPanel && !!metadata?.canEdit;
    const withSource = fname ? `${fname} (${orderSource})` : orderSource;
    return {
      inPanel,
      number: guestdata.display_order_no || UNNUMBERED,
      guestLine: contactless ? withSource : fname,
      paxVisibility: this.common.paxVisibility(Number(guestdata.type)),
      showChangeRatePlan:
        !inPanel && this.common.hasPrivilege(Privilege.changeRatePlan) && !isFreeOfCharge(guestdata),
      showOrderListButton: !inPanel && TYPES_WITH_LIST.includes(guestdata.ordertype),
      showExpandButton: canEdit,
      showRecall: canEdit && !contactless && this.common.hasPrivilege(Privilege.recallRunningOrder),
      showCLDViewButton: contactless,
      hasLines: orderdata.some(isLive),
    };
  }

  private async loadRunningOrders(): Promise<RunningOrderEntry[] | undefined> {
    const { guestdata } = this.data;
    try {
      const place = placeOf(guestdata);
      const { list } = await this.orderListService.getRunningOrders(
        guestdata.type,
        place,
        '',
        false,
        MOST_LISTED,
      );
      const unsaved = this.storage
        .read('unsavedDirtyOrders')
        ?.filter((entry) => !isInOtherTab(entry))
        .map((entry) => entry.modified.guestdata);
      return runningOrderEntries(list, guestdata, unsaved ?? []);
    } catch (error) {
      this.log(error);
      // The list service has shown a refusal of the back office itself.
      if (error instanceof Error) this.zqAlert.showNotification(text('order.lbl_running_orders_failed'));
      return undefined;
    }
  }

  private log(error: unknown): void {
    this.databaseService.logIt('ERROR', error, LOG_TAG);
  }
}
