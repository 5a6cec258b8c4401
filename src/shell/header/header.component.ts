/*
 * Draws the bar above a page and turns taps into typed events for that page. What it shows comes
 * from the page's inputs, the setup read from the session, and notices on the event bus. Taps that
 * concern the page leave through `headerAction`, and the page answers by changing inputs or
 * publishing notices; the others go to services or popovers. Whether a new order may start is
 * worked out again when the inputs or the order strip change.
 */
import {
  type AfterViewChecked,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  Input,
  NgZone,
  type OnChanges,
  type OnInit,
  output,
  type Type,
} from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { MenuController } from '@ionic/angular/menu-controller';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { Floor } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { AppUpdateInfo } from '../../core/update/app-update-info.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { CustomerDisplayService } from '../../services/peripherals/customer-display.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { SteadyDirective } from '../../ui/directives/steady.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { type Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { applyBrand } from '../brand.ts';
import { SideMenuPlace } from '../menu/side-menu-place.ts';
import { ReleaseNotesComponent } from '../popovers/release-notes.component.ts';
import { SyncStatusComponent } from '../popovers/sync-status.component.ts';
import { UserActionComponent } from '../popovers/user-action.component.ts';
import { HeaderActions } from './header-actions.service.ts';
import { readHeaderSetup, type SummaryFilter } from './header-setup.ts';
import { NoticeBadges } from './notice-badges.ts';
import { OutletChangeService } from './outlet-change.service.ts';
import type { RunningOrderStripEntry, StripOrder } from './running-order-strip.ts';
import { activePosition, hasRoomForNewOrder, ordersOf } from './strip.rules.ts';
import { SyncState } from './sync-state.ts';

/**
 * Each entry is both the `headerfor` of a register's page and the action sent for adding to it, so
 * a page must use exactly this spelling to get its button.
 */
const INVENTORY_KINDS = [
  'purchaseorder',
  'goodReceiptNote',
  'physicalStock',
  'indent',
  'stockTransfer',
  'stockAdjustment',
  'manufacturing',
  'marketList',
  'goodsreturn',
] as const;
type AddingKind = (typeof INVENTORY_KINDS)[number] | 'GuestDatabase';

/**
 * `action` tells the kinds apart: a plain string, or an object with `for` in the case of floors
 * and waiters. Kinds without `data` declare it as undefined, so that a listener can destructure
 * both fields from any event.
 */
export type HeaderActionEvent =
  | { action: 'recall-order'; data: Pick<StripOrder, 'foliounkid' | 'guestunkid' | 'due' | 'isNew'> }
  | { action: 'new-order'; data: object }
  | { action: 'toggle-table-view'; data: boolean }
  | { action: { for: 'floorchange'; floor: Floor } | { for: 'toggle-waiter-assignment' }; data?: undefined }
  | { action: SummaryFilter | AddingKind; data?: undefined };

/**
 * Merges into the bus's own interface, so that publishing or subscribing under these names is
 * checked for the right payload.
 */
declare module '../../core/event-bus.ts' {
  interface AppEvents {
    /** Opens the delivery manager's panel for a call order, or closes it. */
    'delivery:start-new-call-order': undefined;
    /** The position of the floor on which the dine-in page has opened. */
    orderonfloorload: number;
  }
}

/** The bar over every working page. The page names itself in `headerfor` and gets the controls of that kind. */
@Component({
  selector: 'header[headerfor]',
  imports: [IconDirective, IonSpinner, SteadyDirective, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'headbar', role: 'banner', '[class.offline]': 'isDevice && !sync.connected' },
  templateUrl: './header.component.html',
})
export class HeaderComponent implements OnInit, OnChanges, AfterViewChecked {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private readonly menuCtrl = inject(MenuController);
  private readonly sideMenuPlace = inject(SideMenuPlace);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly outletChangeService = inject(OutletChangeService);
  protected readonly actions = inject(HeaderActions);
  protected readonly badges = inject(NoticeBadges);
  protected readonly sync = inject(SyncState);

  @Input() headerfor = '';
  /** On the order screen: the type of its order, such as "TAKEAWAY". */
  @Input() ordertype = '';
  /** On the order screen: the tables are shown in place of the order. */
  @Input() showTableView = false;
  @Input() pagetitle = '';
  /** "RECEIVED" hides an inventory register's add button. */
  @Input() hideButton?: string;
  /** On the order summary: the order type that it lists. */
  @Input() activeFilter: SummaryFilter = 'All';
  readonly headerAction = output<HeaderActionEvent>();

  protected readonly OrderTypeCode = OrderTypeCode;
  protected readonly isDevice = !AppPlatform.isWeb;
  protected setup = readHeaderSetup();
  protected runningOrders: readonly RunningOrderStripEntry[] = [];
  protected canStartTakeAway = false;
  protected canStartDineIn = false;
  protected activeFloor = 0;
  protected isWaiterAssignmentMode = false;
  protected showNewDeliveryOrderScreen = false;
  protected addsTo?: AddingKind;
  /**
   * Asked for at creation, since a notice published before this header existed was missed; later
   * ones arrive through the subscription.
   */
  protected isCDSConnected = this.customerDisplayService.getCDSConnectionStatus();
  protected appUpdateAvailable = AppUpdateInfo.isUpdateAvailable(null, true);
  /**
   * Set when the active order takes another position, and cleared after the next check of the
   * view, when the strip's new elements exist.
   */
  private stripMoved = false;

  // Here and not in `ngOnInit`, which comes after that of the page and would miss its first notices.
  constructor() {
    // Called for the window's title and icon; the logo that it returns isn't needed here.
    applyBrand(inject(StorageService).read('companySetting'));
    const events = inject(EventBus);
    const life = inject(DestroyRef);
    events.subscribe('header:running-order-list', ({ data }) => this.refreshRunningOrderList(data), life);
    events.subscribe('orderonfloorload', (position) => (this.activeFloor = position), life);
    events.subscribe('cds:connection-status', ({ connected }) => (this.isCDSConnected = connected), life);
    events.subscribe(
      'app:update-info',
      (info) => (this.appUpdateAvailable = this.isDevice && !!info.available),
      life,
    );
    events.subscribe(
      'delivery:start-new-call-order',
      () => (this.showNewDeliveryOrderScreen = !this.showNewDeliveryOrderScreen),
      life,
    );
    // The page outlives an outlet change when the first order's guest form is cancelled.
    events.subscribe('user:loggedin', () => (this.setup = readHeaderSetup()), life);
  }

  ngOnInit(): void {
    // Ahead of the button, for the swipe.
    if (this.headerfor !== 'ORDERSCREEN') void this.sideMenuPlace.fill();
  }

  /**
   * Runs before `ngOnInit` and again when inputs change. A page named `indent` gets `indent` in
   * `addsTo`, or undefined while `hideButton` is RECEIVED; DINEIN is not in the list and gives
   * undefined. `GuestDatabase` keeps its button whatever `hideButton` says.
   */
  ngOnChanges(): void {
    const register =
      this.hideButton === 'RECEIVED' ? undefined : INVENTORY_KINDS.find((kind) => kind === this.headerfor);
    this.addsTo = this.headerfor === 'GuestDatabase' ? this.headerfor : register;
    this.checkIfCanStartNewOrder();
  }

  /**
   * Called after each check of the view, so the flag limits the scroll to checks that follow a
   * real move.
   */
  ngAfterViewChecked(): void {
    if (!this.stripMoved) return;
    this.stripMoved = false;
    // Outside the zone, so that the frame callback doesn't set off another change detection merely
    // for scrolling.
    this.zone.runOutsideAngular(() => requestAnimationFrame(() => this.revealActiveOrder()));
  }

  /** Why the menu doesn't open here. */
  protected get barred(): string {
    return this.headerfor === 'ORDERSCREEN' ? text('front_common.lbl_close_order_first') : '';
  }

  protected async toggleMenu(): Promise<void> {
    if (this.barred) return this.zqAlert.showNotification(this.barred);
    // Awaited, so that the menu is filled before it opens.
    await this.sideMenuPlace.fill();
    await this.menuCtrl.toggle('appMenu');
  }

  protected onClickRunningOrder(entry: RunningOrderStripEntry): void {
    // A tap on an inactive entry recalls the first of its orders, so `ordersOf` has to yield at
    // least one. A tap on the active entry matters only while the tables are shown: it asks for
    // the order again.
    if (!entry.isactive) {
      const [{ foliounkid, guestunkid, due, isNew }] = ordersOf(entry);
      this.headerAction.emit({ action: 'recall-order', data: { foliounkid, guestunkid, due, isNew } });
    } else if (this.showTableView) {
      this.toggleTableView();
    }
  }

  protected createNewOrder(): void {
    this.headerAction.emit({ action: 'new-order', data: {} });
  }

  protected toggleTableView(): void {
    // Sends the wanted state and leaves `showTableView` alone, since the page sets that input.
    this.headerAction.emit({ action: 'toggle-table-view', data: !this.showTableView });
  }

  protected floorChanged(floor: Floor, position: number): void {
    // Marked at once, without waiting for the page; a later `orderonfloorload` notice can still
    // correct it.
    this.activeFloor = position;
    this.headerAction.emit({ action: { floor, for: 'floorchange' } });
  }

  protected toggleWaiterAssignment(): void {
    // Only entering the mode needs a connection. Leaving it must stay possible offline, or the
    // user would be stuck in it.
    if (!this.isWaiterAssignmentMode && !this.internetService.online) {
      return void this.zqAlert.showAlertMessage('No Internet', 'You are not connected to Internet.');
    }
    this.isWaiterAssignmentMode = !this.isWaiterAssignmentMode;
    // The event says toggle, not on or off, so the page has to keep its own state in step.
    this.headerAction.emit({ action: { for: 'toggle-waiter-assignment' } });
  }

  protected filterOrders(action: SummaryFilter): void {
    // Written here although it is an input, so that the choice shows at once. Angular overwrites
    // it only when the page's bound value changes.
    this.activeFilter = action;
    this.headerAction.emit({ action });
  }

  protected onClickAppUpdateIcon(): void {
    this.zqAlert.appUpdateAlert(AppUpdateInfo.getUpdateInfo());
  }

  protected async connectCDS(): Promise<void> {
    if (!(await this.actions.askToReconnectDisplay())) return;
    // Set before `initialize`, so that a failure notice arriving during or after that call can
    // still turn the flag back.
    this.isCDSConnected = true;
    this.customerDisplayService.initialize();
  }

  protected async openOutletSelection(): Promise<void> {
    if (this.headerfor !== 'ORDERSCREEN') return this.outletChangeService.chooseOutlet();
    void this.zqAlert.showAlertMessage(
      "Can't continue",
      `You cannot change the outlet while on this screen! ${text('front_common.lbl_close_order_first')}`,
    );
  }

  protected openRelease(event: Event): void {
    this.openPopover(ReleaseNotesComponent, event);
  }

  protected openUserAction(event: Event): void {
    this.openPopover(UserActionComponent, event, { src: this.headerfor });
  }

  protected openSyncStatus(event: Event): void {
    this.openPopover(SyncStatusComponent, event);
  }

  private openPopover<C extends Dialog<unknown>>(
    component: Type<C>,
    event: Event,
    params?: Partial<C>,
  ): void {
    void unlessDismissed(this.modalCtrl.createPopover(component, event, params));
  }

  private refreshRunningOrderList(strip: RunningOrderStripEntry[]): void {
    // A mere change of dots must not scroll the strip away under the finger.
    this.stripMoved ||= activePosition(strip) !== activePosition(this.runningOrders);
    // Replaced only after the comparison above, which needs the old list. `||=` keeps a move noted
    // when a second notice arrives before the view is checked.
    this.runningOrders = strip;
    this.checkIfCanStartNewOrder();
  }

  private checkIfCanStartNewOrder(): void {
    // An empty `type` matches neither comparison, so a missing privilege or a full strip bars both
    // kinds at once. With DINEIN and four unsaved orders the type stands, and a dine-in order may
    // start if that type is active and permitted; with five, `type` is empty and both flags are
    // false.
    const { orderTypeStatus: active, mayTakeOrders, dineInPrivilege, takeAwayPrivilege } = this.setup;
    const type = mayTakeOrders && hasRoomForNewOrder(this.runningOrders) ? this.ordertype : '';
    this.canStartTakeAway = type === 'TAKEAWAY' && !!active.takeaway && takeAwayPrivilege;
    this.canStartDineIn = type === 'DINEIN' && !!active.dinein && dineInPrivilege;
  }

  /**
   * `nearest` doesn't scroll when the active entry is already in full view, and `?.` covers a
   * strip without one.
   */
  private revealActiveOrder(): void {
    this.element
      .querySelector('.strip [aria-current]')
      ?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }
}
