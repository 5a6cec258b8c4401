import {
  ChangeDetectionStrategy,
  Component,
  type DoCheck,
  type ElementRef,
  inject,
  NgZone,
  type OnDestroy,
  type OnInit,
  ViewChild,
  ViewEncapsulation,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { MenuController } from '@ionic/angular/menu-controller';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { Privilege } from '../../core/privileges.ts';
import type { FloorTable } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isEmpty } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { type OrderRecord, ReceiptType } from '../../order/engine/order-record.ts';
import { Failures } from '../../ui/failures.ts';
import { UsageAnalytics } from '../../platform/usage-analytics.ts';
import { DineInService } from '../../services/dine-in/dine-in.service.ts';
import { PeripheralService } from '../../services/peripherals/peripheral.service.ts';
import { type HeaderActionEvent, HeaderComponent } from '../../shell/header/header.component.ts';
import { TakesMoneyDirective } from '../../ui/directives/takes-money.directive.ts';
import { Layers } from '../../ui/modal/layers.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { TablePickerComponent } from '../dine-in/table-picker.component.ts';
import { displayConfigOf } from '../shared/tiles/menu-preview.rules.ts';
import { OrderLeaving } from './actions/order-leaving.service.ts';
import { OrderSaving } from './actions/order-saving.service.ts';
import { OrderSending } from './actions/order-sending.service.ts';
import { OrderSettling } from './actions/order-settling.service.ts';
import { OrderAreaComponent } from './menu-side/order-area.component.ts';
import { ChangeWatch } from './open-orders/change-watch.service.ts';
import { isNew } from './open-orders/open-orders.rules.ts';
import { OpenOrders } from './open-orders/open-orders.service.ts';
import { OrderSwitch } from './open-orders/order-switch.service.ts';
import { RunningStrip } from './open-orders/running-strip.service.ts';
import { QuickPayService } from './order-side/footer/quick-pay.service.ts';
import { OrderDisplays } from './order-displays.service.ts';
import type {
  OrderActionEvent,
  OrderDetailEvent,
  OrderScreenOrigin,
  OrderScreenParams,
} from './order-screen.types.ts';
import { OrderDetailComponent } from './order-side/order-detail.component.ts';
import { OrderTotalBarComponent } from './order-total-bar.component.ts';

export { inheritUnsavedOrders as beforeShown } from '../../services/order-actions/unsaved-orders.ts';

const FOCUS_AFTER_MS = 1000;

/** Where every order is taken. The page only connects its parts; see the README for who does what. */
@Component({
  selector: 'page-orderscreen',
  imports: [
    HeaderComponent,
    IonButton,
    OrderAreaComponent,
    OrderDetailComponent,
    OrderTotalBarComponent,
    TakesMoneyDirective,
    TablePickerComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  providers: [
    OpenOrders,
    OrderSwitch,
    RunningStrip,
    ChangeWatch,
    OrderSending,
    OrderSaving,
    OrderSettling,
    OrderLeaving,
    OrderDisplays,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'order-screen' },
  templateUrl: './order-screen.page.html',
  styleUrl: './order-screen.page.css',
  encapsulation: ViewEncapsulation.None,
})
export class OrderscreenPage implements OrderScreenParams, OnInit, DoCheck, OnDestroy {
  orderInfo!: OrderRecord;
  openFrom?: OrderScreenOrigin;
  openSettlement = false;
  multiModeTakeAway?: unknown;

  @ViewChild(OrderAreaComponent, { static: true }) private menuSide!: OrderAreaComponent;
  @ViewChild('panes', { static: true }) private panes!: ElementRef<HTMLElement>;

  protected readonly orderSwitch = inject(OrderSwitch);
  private readonly orders = inject(OpenOrders);
  private readonly strip = inject(RunningStrip);
  private readonly changeWatch = inject(ChangeWatch);
  protected readonly saving = inject(OrderSaving);
  private readonly settling = inject(OrderSettling);
  private readonly leaving = inject(OrderLeaving);
  private readonly displays = inject(OrderDisplays);
  protected readonly quickPayService = inject(QuickPayService);
  private readonly storage = inject(StorageService);
  private readonly menuCtrl = inject(MenuController);
  private readonly dineInService = inject(DineInService);
  private readonly peripheralService = inject(PeripheralService);
  private readonly usageAnalytics = inject(UsageAnalytics);
  private readonly layers = inject(Layers);
  private readonly zone = inject(NgZone);
  private readonly failures = new Failures('ORDERSCREEN');
  private readonly common = new Common();

  protected showTableView = false;
  private activeItemCodeScane = displayConfigOf(this.common.getTerminalConfig().jsondata).activeItemCodeScane;
  private focusTimer?: ReturnType<typeof setTimeout>;
  private hasOrder = true;

  protected get data(): OrderRecord {
    return this.orders.order;
  }

  /** Follows the order that is shown, as the item service does. */
  protected get receipttype(): number {
    const layouts = this.storage.read('receiptType');
    const isDineIn = Number(this.data.guestdata.type) === OrderTypeCode.DineIn;
    return Number((isDineIn ? layouts?.DineinReceipt : layouts?.TakeawayReceipt) ?? ReceiptType.plain);
  }

  ngOnInit(): void {
    const landsOn = this.common.getMultiMode().op;
    if (Number(landsOn) === OrderTypeCode.TakeAway) {
      this.storage.add('multiModeTakeAway', !isEmpty(this.multiModeTakeAway));
    }
    this.leaving.start(this.openFrom, isNew(this.orderInfo));
    this.hasOrder = this.orderSwitch.start(this.orderInfo);
    this.orderSwitch.shown.subscribe((order) => this.presentOrder(order));
    this.strip.start();
    this.displays.start();
    void this.peripheralService.prepareCloudPrint();
  }

  ionViewDidEnter(): void {
    // The swipe belongs to the two panes here.
    void this.menuCtrl.swipeGesture(false, 'appMenu');
    this.setFocusField(this.activeItemCodeScane);
    if (!this.hasOrder) void this.leaving.afterSave();
    else if (this.openSettlement) void this.settling.openSettlePanel();
  }

  ngDoCheck(): void {
    this.changeWatch.lookSoon();
  }

  /** Not at destruction, which comes after the next order screen has started. */
  ionViewWillLeave(): void {
    void this.menuCtrl.swipeGesture(true, 'appMenu');
  }

  ngOnDestroy(): void {
    clearTimeout(this.focusTimer);
  }

  protected getHeaderEvent({ action, data }: HeaderActionEvent): Promise<void> | void {
    if (action === 'recall-order') return this.orderSwitch.loadOrder(data);
    if (action === 'new-order') return this.startNewOrderOfSameOrderType();
    if (action === 'toggle-table-view') this.showTableView = data;
  }

  protected getOrderAreaEvent({ action, printAndSave }: OrderActionEvent): Promise<void> | void {
    this.usageAnalytics.trackEvent('orderscreen', 'button', action);
    switch (action) {
      case 'saveOrder':
        return this.saving.saveOrder(printAndSave);
      case 'closeOrder':
        return this.leaving.close();
      case 'settleOrder':
        return this.settling.openSettlePanel();
      case 'printReceipt':
        return this.saving.printReceipt();
      case 'appliedExtraCharge':
      case 'appliedDiscount':
        return this.displays.displayOnPole();
    }
  }

  protected processOrderDetailEvent({ action, data }: OrderDetailEvent): Promise<void> | void {
    this.usageAnalytics.trackEvent('orderscreen', 'button', action);
    switch (action) {
      case 'quickPay':
        return this.saving.quickPay(data);
      case 'settleByDefault':
        return this.settling.openSettlePanel({ byDefault: true });
      case 'postNfinish':
        return this.settling.finishPosted(data);
      case 'guestdata-changed':
        return this.orderSwitch.followGuest(data);
      case 'detailViewer':
        return this.displays.displayOnPole();
    }
  }

  /** On a phone; elsewhere both are in sight. */
  protected showPane(pane: 'menu' | 'order'): void {
    const { firstElementChild, lastElementChild } = this.panes.nativeElement;
    (pane === 'menu' ? firstElementChild : lastElementChild)?.scrollIntoView({
      block: 'nearest',
      inline: 'start',
    });
  }

  /** Puts the cursor in the item code field or the search field, unless the user is busy elsewhere by then. */
  protected setFocusField(itemCode: boolean): void {
    this.activeItemCodeScane = itemCode;
    const focus = () => {
      // A field, or whatever the keyboard has gone on to since.
      if (this.layers.top || document.activeElement?.matches(':focus-visible')) return;
      const field = (itemCode ? this.menuSide.barcodeInput : this.menuSide.searchProduct).nativeElement;
      // A field that is read-only when it gets the focus doesn't bring up the keyboard on the screen.
      field.readOnly = true;
      field.focus({ preventScroll: true });
      field.readOnly = false;
    };
    clearTimeout(this.focusTimer);
    this.focusTimer = this.zone.runOutsideAngular(() => setTimeout(focus, FOCUS_AFTER_MS));
  }

  /** The table view shows no orders, so the floor's rule for a busy table is asked here. */
  protected async startNewOrderOfSameOrderType(table?: FloorTable): Promise<void> {
    if (table && !this.common.hasPrivilege(Privilege.orderOnBusyTable)) {
      const isBusy = await this.failures.attempt(() => this.dineInService.isBusy(table));
      if (isBusy)
        this.failures.tell(
          text('front_common.lbl_warning'),
          text('dinein.lbl_nopermissiontoneworderonreservetable'),
        );
      if (isBusy !== false) return;
    }
    const order = await this.orderSwitch.createOrder(table && this.dineInService.headerFor(table));
    if (order) this.orderSwitch.add(order);
  }

  private presentOrder(order: OrderRecord): void {
    this.showTableView = false;
    if (!order.orderdata.length) {
      this.showPane('menu');
      this.menuSide.setSearch('');
    }
    this.setFocusField(this.activeItemCodeScane);
  }
}
