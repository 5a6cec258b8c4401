import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { sameId, type Id } from '../../core/records/values.ts';
import { text, TextPipe, type TextKey } from '../../core/texts/text.ts';
import { storedMaster } from '../../order/stored-master.ts';
import {
  consolidatedOrders,
  consolidationLine,
  type ConsolidationLine as Line,
} from '../../services/inventory/engine/consolidation.ts';
import { ItemCatalog } from '../../services/inventory/engine/item-catalog.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';
import { IndentService } from '../../services/inventory/indent.service.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { wentUnanswered } from '../../services/inventory/inventory-client.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { PurchaseOrderService } from '../../services/inventory/purchase-order.service.ts';
import { author, workingDay } from '../../services/inventory/setup.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { CommonActions, type VendorChoice } from '../shared/inventory/common-actions.ts';
import { money, quantity, type Column, type LineTable } from '../shared/inventory/grid.ts';
import { LineGridComponent } from '../shared/inventory/line-grid.component.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { VendorList } from '../shared/inventory/vendor-list.ts';

const NOTICE_MS = 3000;

const entry = (label: TextKey, field: 'rate' | 'order_qty'): Column<Line> => ({
  label: text(label),
  atOnce: true,
  text: (line) => line[field],
  enter: (line, _, typed) => (line[field] = typed),
});

/** Turns approved indents into one purchase order for each vendor. */
@Component({
  selector: 'page-item-consolidate',
  imports: [HeaderComponent, IconDirective, IonButton, IonContent, LineGridComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <header headerfor="" [pagetitle]="'purchaseorder.lbl_itemconsolidate' | text"></header>
    <ion-content [scrollY]="false">
      <div class="page">
        <section class="card grow">
          <div class="card-head">
            <p class="grow">{{ 'common_report.lbl1' | text }}: {{ displayDate }}</p>
            <ion-button fill="outline" (click)="assignVendor()">
              <app-icon slot="start" name="list-outline" aria-hidden="true" />
              {{ 'inventoryitem.lbl_assignvendor' | text }}
            </ion-button>
          </div>
          <div class="scroll sideways"><line-grid [table]="table" /></div>
        </section>
        <div class="filters">
          <ion-button fill="clear" class="end" (click)="cancel()">{{ 'common.lbl31' | text }}</ion-button>
          <ion-button (click)="order()">{{ 'navigation.lbl_purchaseorder' | text }}</ion-button>
        </div>
      </div>
    </ion-content>
  `,
})
export class ItemConsolidatePage implements OnInit {
  indentIds: Id[] = [];
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);
  private readonly invApi = inject(InventoryApiService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly indentService = inject(IndentService);
  private readonly poService = inject(PurchaseOrderService);
  private readonly actions = inject(CommonActions);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('INVENTORY');
  private itemList: Line[] = [];
  private readonly vendors = new VendorList();
  private catalog = new ItemCatalog();
  /** An attempt had no answer. */
  private mayBeOrdered = false;
  /** The list before the user has changed anything in it. */
  private proposed = '[]';

  protected readonly displayDate = DateTimeUtil.formatedDate(workingDay());
  protected readonly table: LineTable<Line> = {
    heading: text('common_report.lbl61'),
    lines: () => this.itemList,
    ticks: { has: (line) => line.checked, set: (line, isTicked) => (line.checked = isTicked) },
    columns: [
      { label: text('purchaseorder.lbl_poitem'), text: (line) => line.name },
      { label: text('inventoryitem.lbl_authqty'), text: (line) => quantity(line.auth_qty, line) },
      { label: text('purchaseorder.lbl_stockonhand'), text: (line) => line.stock_on_hand },
      { label: text('purchaseorder.lbl_minstock'), text: (line) => quantity(line.min_qty, line) },
      {
        label: text('purchaseorder.lbl_recomqty'),
        text: (line) => quantity(line.recomm_qty, line),
      },
      entry('common.lbl_price', 'rate'),
      entry('item.lblorderqty', 'order_qty'),
      {
        label: text('purchaseorder.lbl_posubtotal'),
        strong: true,
        text: (line) => money(numberOf(line.rate) * numberOf(line.order_qty)),
      },
      {
        label: text('purchaseorder.lbl_vendor'),
        long: true,
        words: true,
        text: (line) => (line.vendor ? line.vendorname : 'Select Vendor'),
        pick: (line, tap) => this.openVendorSelection(line, tap),
      },
    ],
  };

  ngOnInit(): void {
    this.nav.work = {
      isUnderWay: () => JSON.stringify(this.itemList) !== this.proposed,
      giveUp: async () => !!(await this.confirmLoss()),
    };
    void this.failures.attempt(() => this.loadConsolidateItemList());
  }

  protected async assignVendor(): Promise<void> {
    const vendors = await this.knownVendors();
    const chosen = vendors && (await this.actions.pickVendor(vendors));
    if (chosen) for (const line of this.itemList) setVendor(line, chosen);
  }

  protected async order(): Promise<void> {
    const lines = this.itemList.filter((line) => line.checked);
    if (!lines.length)
      return this.failures.tell(text('order.lbl_cannotcontinue'), text('common.lbl_selectitem'));
    // Their names have not been in sight till now.
    if (!this.vendors.isKnown) return void (await this.knownVendors());
    const lacking = lines.find((line) => !line.vendor || numberOf(line.order_qty) <= 0);
    if (lacking) {
      const problem = lacking.vendor
        ? 'inventoryitem.lbl_zeroqtynotallow'
        : 'inventoryitem.lbl_assignvendorforselected';
      return this.failures.tell(text('front_common.lbl_warning'), text(problem));
    }
    const hasFreeLine = lines.some((line) => numberOf(line.rate) <= 0);
    if (hasFreeLine && !(await this.ask('front_common.lbl_allowzerorate', 'front_common.lbl_confirmorder')))
      return;
    const again = text('inventoryitem.lbl_save_twice');
    if (this.mayBeOrdered && !(await unlessDismissed(this.zqAlert.confirm(again)))) return;
    await this.failures.attempt(async () => {
      const orders = consolidatedOrders(lines, this.catalog, storedMaster, author());
      await this.poService.saveMarketListPo(orders).catch((failure: unknown) => {
        this.mayBeOrdered ||= wentUnanswered(failure);
        throw failure;
      });
      await this.nav.setRoot('PurchaseOrderPage');
      this.zqAlert.showNotification(text('purchaseorder.lbl_purchaseordersuccesssave'), NOTICE_MS);
    });
  }

  protected async cancel(): Promise<void> {
    if (!(await this.confirmLoss())) return;
    await this.nav.setRoot('IndentPage', {
      indentTab: 'RECEIVED',
      lastSelectedFilters: this.lastSelectedFilters,
    });
  }

  private async loadConsolidateItemList(): Promise<void> {
    const [asked, catalog] = await Promise.all([
      this.indentService.getItemConsolidateData(this.indentIds),
      this.invItems.getInventoryData(),
      this.vendors.prepare(),
    ]);
    const levels = await this.invApi.getStockDetail(
      workingDay(),
      asked.map((item) => item.itemmasterunkid),
    );
    this.catalog = catalog;
    this.itemList = asked.map((item) => {
      const level = levels.find((row) => sameId(row.itemmasterunkid, item.itemmasterunkid));
      return consolidationLine(item, level, catalog, storedMaster.digits);
    });
    this.nameVendors();
    this.proposed = JSON.stringify(this.itemList);
  }

  /** Reads them if that has failed before, and names those of the lines. */
  private async knownVendors(): Promise<VendorChoice[] | undefined> {
    const vendors = await this.vendors.read();
    this.nameVendors();
    return vendors;
  }

  /** A vendor that is no longer in use is none. */
  private nameVendors(): void {
    if (this.vendors.isKnown)
      for (const line of this.itemList) setVendor(line, this.vendors.find(line.vendor));
  }

  /** Choosing the line's own vendor again takes it away. */
  private async openVendorSelection(line: Line, tap: Event): Promise<void> {
    // An event forgets its control once it has been handled.
    const anchor = { currentTarget: tap.currentTarget } as Event;
    const vendors = await this.knownVendors();
    const chosen = vendors && (await this.actions.chooseVendor(vendors, line.vendor, anchor));
    if (chosen) setVendor(line, sameId(chosen.id, line.vendor) ? undefined : chosen);
  }

  private confirmLoss(): Promise<boolean | undefined> {
    return this.ask('front_common.lbl_ordercancel', 'purchaseorder.lbl_cancelconsolidation');
  }

  private ask(message: TextKey, title: TextKey): Promise<boolean | undefined> {
    return unlessDismissed(this.zqAlert.confirm(text(message), text(title)));
  }
}

function setVendor(line: Line, vendor?: VendorChoice): void {
  Object.assign(line, { vendor: vendor?.id ?? '', vendorname: vendor?.value ?? '' });
}
