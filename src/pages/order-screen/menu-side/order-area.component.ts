import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  Input,
  type OnInit,
  output,
  ViewChild,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../../core/common.ts';
import { EventBus } from '../../../core/event-bus.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { text, TextPipe } from '../../../core/texts/text.ts';
import type { OrderItemLine, OrderRecord } from '../../../order/engine/order-record.ts';
import type { ProductTile } from '../../../order/items/item-records.ts';
import { ItemService } from '../../../order/items/item.service.ts';
import { OrderService } from '../../../order/order.service.ts';
import { ItemLookupService } from '../../../services/item-lookup/item-lookup.service.ts';
import { FirstPaint } from '../../../shell/first-paint.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { SelectTextDirective } from '../../../ui/directives/select-text.directive.ts';
import { SearchFieldComponent } from '../../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { HorizontalTabsComponent } from '../../../ui/tabs/horizontal-tabs.component.ts';
import { ToolButtonComponent } from '../../../ui/tool-button.component.ts';
import {
  changedDisplay,
  displayConfigOf,
  type MenuPreviewResult,
} from '../../shared/tiles/menu-preview.rules.ts';
import { OrderActionButtonsComponent } from '../button-bar/order-action-buttons.component.ts';
import type { OrderActionEvent } from '../order-screen.types.ts';
import { ItemTilesComponent } from '../../shared/tiles/item-tiles.component.ts';
import { LostMenu } from './lost-menu.ts';
import { ScannedCodes } from './scanned-codes.ts';
import { TakeAwayRefresh } from './take-away-refresh.ts';

declare module '../../../core/event-bus.ts' {
  interface AppEvents {
    'items-changed': OrderItemLine[];
    'user:previewchange': { action: MenuPreviewResult };
    'rate-plan-changed': undefined;
  }
}

const SHORTEST_SEARCH = 3;
const UNKNOWN_CODE_MS = 6000;
/** So many groups fit into two or three rows on a wide screen; a narrower one has a single row. */
const FEW_GROUPS = 16;
/** The same for a phone. */
const FEW_SUB_GROUPS = 6;

/**
 * The menu side of the order screen. It takes what a barcode reader sends. What the page puts
 * inside it stands under the button bar.
 */
@Component({
  selector: 'order-area',
  imports: [
    HorizontalTabsComponent,
    IonButton,
    IconDirective,
    ItemTilesComponent,
    OrderActionButtonsComponent,
    SearchFieldComponent,
    SelectTextDirective,
    TextPipe,
    ToolButtonComponent,
  ],
  providers: [ScannedCodes],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  host: { class: 'pane menu-side' },
  templateUrl: './order-area.component.html',
  styleUrl: './order-area.component.css',
})
export class OrderAreaComponent implements OnInit {
  @Input({ required: true }) order!: OrderRecord;
  readonly callOrderDetail = output<OrderActionEvent>();
  /** Asks for the focus in the item code field (true) or in the search field. */
  readonly itemSkuFocus = output<boolean>();

  @ViewChild(OrderActionButtonsComponent, { static: true }) buttonBar!: OrderActionButtonsComponent;
  @ViewChild(SearchFieldComponent, { static: true }) private searchField!: SearchFieldComponent;
  @ViewChild('itemCodeSKU', { static: true }) barcodeInput!: ElementRef<HTMLInputElement>;

  protected readonly itemService = inject(ItemService);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly orderOp = inject(OrderService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly itemlookupservice = inject(ItemLookupService);
  private readonly firstPaint = inject(FirstPaint);
  private readonly takeAwayRefresh = inject(TakeAwayRefresh);
  private readonly lostMenu = inject(LostMenu);
  private readonly modalCtrl = inject(ModalService);
  private readonly scannedCodes = inject(ScannedCodes);
  private readonly destroyRef = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /** Until it is 'loaded', the item service still holds the lists of the screen before. */
  protected menu: 'loading' | 'loaded' | 'failed' | 'lost' = 'loading';
  protected readonly screen = this.itemService.screen;
  protected MenuItemLayout = this.storage.read('MenuItemLayout');
  protected displayConfig = displayConfigOf(new Common().getTerminalConfig().jsondata);
  /** Undefined while too little has been typed to search for. */
  protected results?: ProductTile[];

  private loading?: Promise<void>;

  ngOnInit(): void {
    void unlessDismissed(this.firstPaint.passed().then(() => this.itemlookupservice.IsFreezeitemAvailable()));
    this.itemlookupservice.frozenElsewhere.pipe(takeUntilDestroyed(this.destroyRef)).subscribe();
    this.listen();
    this.loading = this.start();
  }

  protected get showsTabs(): boolean {
    return !this.results && this.MenuItemLayout !== 'retailModeView';
  }

  protected get hasFewGroups(): boolean {
    return this.screen.menugroup.length <= FEW_GROUPS;
  }

  protected get hasFewSubGroups(): boolean {
    return this.screen.submenugroup.length <= FEW_SUB_GROUPS;
  }

  protected get products(): ProductTile[] {
    if (this.showsTabs) return this.screen.products;
    return this.results ?? this.itemService.allProducts;
  }

  protected async itemDataLoadForMenu(): Promise<void> {
    let menu = await this.loadMenu();
    if (menu === 'lost' && (await this.lostMenu.fetchAgain())) menu = await this.loadMenu();
    this.menu = menu;
    this.serachProduct();
  }

  /** Where the groups don't all fit on the screen, any of them is still two taps away. */
  protected async pickGroup(): Promise<void> {
    const data = this.screen.menugroup.map((tab) => ({ ...tab, checked: tab.clicked === 1 }));
    const group = await unlessDismissed(
      this.modalCtrl.pickOne({ title: text('order.lbl_menu_groups'), data }),
    );
    if (group) this.itemService.refreshSubMenuGroupList(group);
  }

  protected onItemClicked(product: ProductTile): void {
    void this.itemService.addItem(product);
  }

  get searchProduct(): ElementRef<HTMLInputElement> {
    return this.searchField.input;
  }

  protected serachProduct(): void {
    const { value } = this.searchProduct.nativeElement;
    const searches = this.menu === 'loaded' && value.length >= SHORTEST_SEARCH;
    this.results = searches ? this.itemService.searchProducts(value) : undefined;
  }

  setSearch(value: string): void {
    this.searchProduct.nativeElement.value = this.searchField.value = value;
    this.serachProduct();
  }

  /** Adds the product with that item code. One that is read while the menu loads waits for it. */
  protected async onKeypress(code: string): Promise<void> {
    this.barcodeInput.nativeElement.value = '';
    if (this.menu === 'loading') await this.loading;
    if (this.menu !== 'loaded' || !code.trim()) return;
    const product = this.itemService.findBySku(code);
    if (product) return this.onItemClicked(product);
    // Whoever scans looks at the goods, and what isn't in the order leaves unpaid.
    this.zqAlert.showNotification(`${text('order.lbl_no_such_code')} ${code.trim()}`, UNKNOWN_CODE_MS);
  }

  private async start(): Promise<void> {
    if (this.takeAwayRefresh.isDue) await this.takeAwayRefresh.truncateConfigurationForTakeAway();
    if (!this.destroyRef.destroyed) await this.itemDataLoadForMenu();
  }

  private async loadMenu(): Promise<'loaded' | 'failed' | 'lost'> {
    // The item service has logged why it rejects.
    if (!(await unlessDismissed(this.itemService.callOnInit()))) return 'failed';
    return this.lostMenu.isLost ? 'lost' : 'loaded';
  }

  private listen(): void {
    const { eventListener, itemService, destroyRef } = this;
    eventListener.subscribe('items-changed', (lines) => itemService.changeOrderdFlag(lines), destroyRef);
    // It doesn't wait for the orders that go up first.
    this.internetService
      .onNetworkChange()
      .pipe(takeUntilDestroyed(destroyRef))
      .subscribe(() => this.menu === 'lost' && void this.itemDataLoadForMenu());
    eventListener.subscribe('rate-plan-changed', () => itemService.getAllProducts(), destroyRef);
    eventListener.subscribe(
      'user:previewchange',
      ({ action }) => this.handlePreviewChange(action),
      destroyRef,
    );

    this.scannedCodes.start(
      this.element,
      this.barcodeInput.nativeElement,
      (code) => void this.onKeypress(code),
    );
  }

  private handlePreviewChange(result: MenuPreviewResult): void {
    if (result.action === 'closeModal') return this.itemSkuFocus.emit(result.data);
    this.MenuItemLayout = result.data;
    if (result.data) this.storage.add('MenuItemLayout', result.data);
    const changed = changedDisplay(this.displayConfig, result);
    if (!changed) return;
    this.displayConfig = changed;
    void this.orderOp.saveMenuDisplayConfig(changed);
    this.itemSkuFocus.emit(changed.activeItemCodeScane);
  }
}
