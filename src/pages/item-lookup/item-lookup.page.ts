import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type ElementRef,
  inject,
  type OnInit,
  ViewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular/ion-content';
import { merge } from 'rxjs';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { ItemLookupService } from '../../services/item-lookup/item-lookup.service.ts';
import type {} from '../../services/online-orders/online-topics.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { Freezing } from './freezing.ts';
import { OWN } from './item-lookup.rules.ts';
import { ItemTableComponent } from './item-table.component.ts';
import { MenuBrowser } from './menu-browser.ts';
import { StockChanges } from './stock-changes.ts';

/** The outlet's menu, or one that it has on a marketplace, with what is frozen and what is in stock. */
@Component({
  selector: 'page-item-lookup',
  imports: [
    FooterComponent,
    HeaderComponent,
    IconDirective,
    IonContent,
    ItemTableComponent,
    SearchFieldComponent,
    TextPipe,
  ],
  providers: [MenuBrowser, Freezing, StockChanges],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './item-lookup.page.html',
  styleUrl: './item-lookup.page.css',
})
export class ItemLookupPage implements OnInit {
  protected readonly browser = inject(MenuBrowser);
  protected readonly freezing = inject(Freezing);
  protected readonly stock = inject(StockChanges);
  private readonly itemLookupService = inject(ItemLookupService);
  private readonly modalCtrl = inject(ModalService);

  protected readonly menuiteminventoryisactive = new Common().menuitemstockisactive();
  protected readonly sameId = sameId;
  /** The chosen group's sub-groups are folded away; its rows stay. */
  protected isCollapsed = false;
  @ViewChild('list', { static: true }) private list!: ElementRef<HTMLElement>;

  constructor() {
    inject(EventBus).subscribe(
      'item-lookup:update-stock-notification',
      () => this.followHub(),
      inject(DestroyRef),
    );
    const { frozenElsewhere, soldElsewhere } = this.itemLookupService;
    merge(frozenElsewhere, soldElsewhere)
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.browser.loadItems());
  }

  ngOnInit(): void {
    this.browser.loadMenuportalCombo();
  }

  ionViewDidEnter(): void {
    void this.browser.initItemLookup();
    void this.refreshFrozen();
  }

  /** Offers the menus of the other portals. */
  protected async openMenuselect(): Promise<void> {
    const { selectedMenu } = this.browser;
    const data = (await this.browser.allMenus())
      .filter((menu) => menu.foodportal_name !== selectedMenu.foodportal_name)
      .map((menu, id) => ({
        id,
        menu,
        value: menu.menuType === OWN ? menu.menuname : `${menu.foodportal_name} - ${menu.menuname}`,
      }));
    const picked = data.length
      ? await unlessDismissed(this.modalCtrl.pickOne({ title: 'Select Menu', data }))
      : undefined;
    if (!picked) return;
    await this.browser.initItemLookup(picked.menu);
    this.isCollapsed = false;
    this.toTop();
  }

  protected selectmenuGroup(id: Id): void {
    this.isCollapsed = !this.isCollapsed && sameId(id, this.browser.groupId);
    if (this.isCollapsed) return;
    void this.browser.selectmenuGroup(id);
    this.toTop();
  }

  protected toTop(): void {
    this.list.nativeElement.scrollTop = 0;
  }

  private async refreshFrozen(): Promise<void> {
    if (await unlessDismissed(this.itemLookupService.IsFreezeitemAvailable())) this.browser.loadItems();
  }

  private followHub(): void {
    if (!this.browser.groups.length) return;
    this.modalCtrl.dismissAllOpenModel();
    void this.browser.prepareInitMenu();
  }
}
