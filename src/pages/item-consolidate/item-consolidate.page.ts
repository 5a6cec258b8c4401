/*
 * Gathers the lines of the given indents in an editable grid and saves the ticked ones as purchase
 * orders. The load reads items, stock, vendors and prices, and hands the lines to itemList only
 * when they are named and priced. The grid, the vendor choice and order() then share those line
 * objects and change them in place. A new vendor prices its lines again. A successful save leaves
 * the page, while a failed one keeps the lines as they are for another try.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { isOn, sameId, type Id } from '../../core/records/values.ts';
import { text, TextPipe, type TextKey } from '../../core/texts/text.ts';
import { storedMaster } from '../../order/stored-master.ts';
import {
  consolidatedOrders,
  consolidationLine,
  priceConsolidated,
  type ConsolidationLine as Line,
} from '../../services/inventory/engine/consolidation.ts';
import { ItemCatalog } from '../../services/inventory/engine/item-catalog.ts';
import type { LastPurchaseInfo, VendorOrder } from '../../services/inventory/engine/records.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';
import { IndentService } from '../../services/inventory/indent.service.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { wentUnanswered } from '../../services/inventory/inventory-client.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { PurchaseOrderService } from '../../services/inventory/purchase-order.service.ts';
import { author, outletSettings, workingDay } from '../../services/inventory/setup.ts';
import { VendorPrices } from '../../services/inventory/vendor-prices.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { CommonActions, type VendorChoice } from '../shared/inventory/common-actions.ts';
import { purchaseOrderRows, totalOf, vendorOf, writtenOn } from '../shared/inventory/document-lists.ts';
import { money, quantity, type LineTable } from '../shared/inventory/grid.ts';
import { LineGridComponent } from '../shared/inventory/line-grid.component.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { UnansweredSaves } from '../shared/inventory/unanswered-saves.ts';
import { VendorList } from '../shared/inventory/vendor-list.ts';

const NOTICE_MS = 3000;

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
        <div class="filters buttons carries-notices">
          <ion-button fill="clear" class="end" (click)="cancel()">{{ 'common.lbl31' | text }}</ion-button>
          <ion-button (click)="order()">{{ 'navigation.lbl_purchaseorder' | text }}</ion-button>
        </div>
      </div>
    </ion-content>
  `,
})
export class ItemConsolidatePage implements OnInit {
  /**
   * Has to be set before ngOnInit, which starts the load with these ids at once.
   */
  indentIds: Id[] = [];
  /**
   * Not used on this page; cancel() hands them back to the list of indents.
   */
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);
  private readonly invApi = inject(InventoryApiService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly indentService = inject(IndentService);
  private readonly poService = inject(PurchaseOrderService);
  private readonly actions = inject(CommonActions);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  private itemList: Line[] = [];
  private readonly vendors = new VendorList();
  private readonly vendorPrices = new VendorPrices();
  /**
   * Stays empty when the outlet's uselastpurchaserate is off, when there are no lines or when the
   * read fails. Lines are then priced without a last purchase.
   */
  private lastPurchases: (LastPurchaseInfo & { itemmasterunkid: Id })[] = [];
  /** Another vendor doesn't change a price that was typed. */
  private readonly pricedByHand = new WeakSet<Line>();
  /**
   * Replaced during the load, before the first line is priced. Pricing and the building of orders
   * both rely on it.
   */
  private catalog = new ItemCatalog();
  /**
   * Kept between tries, so that the next order() knows which saves never got an answer.
   */
  private readonly unanswered = new UnansweredSaves();
  /**
   * Not shown here; it only serves the check for orders that an unanswered save may have left
   * behind.
   */
  private readonly list = purchaseOrderRows();
  /** The list before the user has changed anything in it. */
  private proposed = '[]';

  protected readonly displayDate = DateTimeUtil.formatedDate(workingDay());
  protected readonly table: LineTable<Line> = {
    heading: text('common_report.lbl61'),
    // A function, because the load replaces itemList; an array passed here would remain the empty
    // one from the start.
    lines: () => this.itemList,
    ticks: { has: (line) => line.checked, set: (line, isTicked) => (line.checked = isTicked) },
    columns: [
      { label: text('purchaseorder.lbl_poitem'), text: (line) => line.name },
      { label: text('inventoryitem.lbl_authqty'), away: true, text: (line) => quantity(line.auth_qty, line) },
      { label: text('purchaseorder.lbl_stockonhand'), away: true, text: (line) => line.stock_on_hand },
      { label: text('purchaseorder.lbl_minstock'), away: true, text: (line) => quantity(line.min_qty, line) },
      {
        label: text('purchaseorder.lbl_recomqty'),
        away: true,
        text: (line) => quantity(line.recomm_qty, line),
      },
      {
        label: text('common.lbl_price'),
        atOnce: true,
        text: (line) => line.rate,
        enter: (line, _, typed) => {
          line.rate = typed;
          // The mark belongs to the line object itself. If a line were replaced by a copy, its
          // typed price would be lost at the next pricing.
          this.pricedByHand.add(line);
        },
      },
      {
        label: text('item.lblorderqty'),
        times: true,
        atOnce: true,
        text: (line) => line.order_qty,
        enter: (line, quantity, typed) => {
          line.order_qty = typed;
          // A quantity above zero ticks the line, but going back to zero doesn't untick it.
          // order() then refuses that line until it is unticked or has a quantity.
          line.checked ||= quantity > 0;
        },
      },
      {
        label: text('purchaseorder.lbl_posubtotal'),
        strong: true,
        // Both fields can hold what was typed, so they go through numberOf first: a price of 0.80
        // and a quantity of 100 show 80.00.
        text: (line) => money(numberOf(line.rate) * numberOf(line.order_qty)),
      },
      {
        label: text('purchaseorder.lbl_vendor'),
        away: true,
        words: true,
        mark: (line) => (line.vendor ? line.vendorname : ''),
        text: (line) => (line.vendor ? line.vendorname : 'Select Vendor'),
        pick: (line, tap) => this.openVendorSelection(line, tap),
      },
    ],
  };

  ngOnInit(): void {
    this.nav.work = {
      // Any difference in the serialised lines counts as work: a tick, a typed value, another
      // vendor. Before the load has finished both sides are an empty list, so there is nothing to
      // lose yet.
      isUnderWay: () => JSON.stringify(this.itemList) !== this.proposed,
      // A dismissed question gives undefined, which counts as a no here.
      giveUp: async () => !!(await this.confirmLoss()),
    };
    void this.failures.attempt(() => this.loadConsolidateItemList());
  }

  /**
   * Gives the chosen vendor to all lines, ticked or not, and replaces vendors chosen before.
   * Without a vendor list or a choice nothing changes.
   */
  protected async assignVendor(): Promise<void> {
    const vendors = await this.knownVendors();
    const chosen = vendors && (await this.actions.pickVendor(vendors));
    if (chosen) await this.setVendor(this.itemList, chosen);
  }

  /**
   * Orders the ticked lines only. Each check before the save ends the attempt with a message or a
   * question and leaves the lines untouched, so the user can correct them and tap again.
   */
  protected async order(): Promise<void> {
    const lines = this.itemList.filter((line) => line.checked);
    if (!lines.length)
      return this.failures.tell(text('order.lbl_cannotcontinue'), text('common.lbl_selectitem'));
    // Their names have not been in sight till now.
    if (!this.vendors.isKnown) return void (await this.knownVendors());
    // Only the first faulty line is reported, and a missing vendor goes before a missing quantity.
    // A vendor that nameVendors() has just cleared is caught here too.
    const lacking = lines.find((line) => !line.vendor || numberOf(line.order_qty) <= 0);
    if (lacking) {
      const problem = lacking.vendor
        ? `${lacking.name}: ${text('inventoryitem.lbl_zeroqtynotallow')}`
        : text('inventoryitem.lbl_assignvendorforselected');
      return this.failures.tell(text('front_common.lbl_warning'), problem);
    }
    // A price of zero or less is possible, but only after a yes; dismissing the question stops the
    // order as a no does.
    const hasFreeLine = lines.some((line) => numberOf(line.rate) <= 0);
    if (hasFreeLine && !(await this.ask('front_common.lbl_allowzerorate', 'front_common.lbl_confirmorder')))
      return;
    await this.failures.attempt(async () => {
      // An earlier save without an answer may have been carried out all the same. This has to come
      // before the next save, or the same orders could be written twice.
      if (!(await this.unanswered.maySaveAgain(this.list))) return;
      // Built anew at each try, so corrections made after a refusal are included.
      const orders = consolidatedOrders(lines, this.catalog, storedMaster, author());
      await this.poService.saveMarketListPo(orders).catch((failure: unknown) => {
        // Only a save that got no answer is remembered, one entry for each order in it. The
        // failure is thrown on in either case, which keeps the navigation and the success notice
        // from running.
        if (wentUnanswered(failure)) this.unanswered.add(...orders.map(soughtAs));
        throw failure;
      });
      await this.nav.setRoot('PurchaseOrderPage');
      this.zqAlert.showNotification(text('purchaseorder.lbl_purchaseordersuccesssave'), NOTICE_MS);
    });
  }

  protected async cancel(): Promise<void> {
    // Asks even if nothing was changed, unlike isUnderWay, which compares with the proposal.
    if (!(await this.confirmLoss())) return;
    await this.nav.setRoot('IndentPage', {
      indentTab: 'RECEIVED',
      lastSelectedFilters: this.lastSelectedFilters,
    });
  }

  private async loadConsolidateItemList(): Promise<void> {
    // The result of prepare() is not taken, because the vendor list keeps it. The load still waits
    // for it, as the lines are named from that list below.
    const [asked, catalog] = await Promise.all([
      this.indentService.getItemConsolidateData(this.indentIds),
      this.invItems.getInventoryData(),
      this.vendors.prepare(),
    ]);
    const ids = asked.map((item) => item.itemmasterunkid);
    // Needs the ids of the first read and so can't run beside it.
    const levels = await this.invApi.getStockNow(ids);
    // Last purchase prices are only a help: a failure is logged and the load goes on. A failure of
    // the stock read above ends it, and the grid stays empty.
    if (ids.length && isOn(outletSettings().uselastpurchaserate))
      this.lastPurchases =
        (await this.invApi.getLastPurchaseDetailMultiItem(ids).catch(this.failures.log)) ?? [];
    this.catalog = catalog;
    const lines = asked.map((item) => {
      const level = levels.find((row) => sameId(row.itemmasterunkid, item.itemmasterunkid));
      return consolidationLine(item, level, catalog);
    });
    // Goes before the pricing, so that a vendor cleared here no longer brings its listed price.
    // The lines are passed in because itemList doesn't hold them yet.
    this.nameVendors(lines);
    // Before anybody can type in them: that is no part of the proposal.
    await this.price(lines);
    // Taken after the pricing and with no wait before itemList is set, so the proposal and the
    // list match from the first moment.
    this.proposed = JSON.stringify(lines);
    this.itemList = lines;
  }

  /** Reads them if that has failed before, and names those of the lines. */
  private async knownVendors(): Promise<VendorChoice[] | undefined> {
    const vendors = await this.vendors.read();
    this.nameVendors();
    return vendors;
  }

  /** A vendor that is no longer in use is none. */
  private nameVendors(lines = this.itemList): void {
    // While the vendors are unknown the lines keep the ids they have. Without this check a failed
    // read would look like a list without any vendor and clear them all.
    if (this.vendors.isKnown) for (const line of lines) nameVendor(line, this.vendors.find(line.vendor));
  }

  /** Choosing the line's own vendor again takes it away. */
  private async openVendorSelection(line: Line, tap: Event): Promise<void> {
    // An event forgets its control once it has been handled.
    const anchor = { currentTarget: tap.currentTarget } as Event;
    const vendors = await this.knownVendors();
    const chosen = vendors && (await this.actions.chooseVendor(vendors, line.vendor, anchor));
    if (chosen) await this.setVendor([line], sameId(chosen.id, line.vendor) ? undefined : chosen);
  }

  private async setVendor(lines: Line[], vendor?: VendorChoice): Promise<void> {
    // Vendors are set first because price() reads them from the lines. Leaving the vendor out
    // clears it.
    for (const line of lines) nameVendor(line, vendor);
    await this.loader.during(() => this.price(lines));
  }

  /** As an order that is written by hand would be. */
  private async price(lines: Line[]): Promise<void> {
    const isListed = isOn(outletSettings().fetchpricepo);
    const price = async (line: Line) => {
      // The rate is read before priceConsolidated() runs, so that it can be put back for a line
      // priced by hand.
      const { itemmasterunkid: id, vendor, rate } = line;
      // With fetchpricepo off, or without a vendor, there is no listed price, and the pricing has
      // only the last purchase to go by, if there is one.
      const listed = isListed && vendor ? await this.vendorPrices.find(vendor, id) : undefined;
      const last = this.lastPurchases.find((row) => sameId(row.itemmasterunkid, id));
      priceConsolidated(line, { listed, last }, this.catalog, storedMaster.digits);
      // A line priced by hand goes through the same pricing as the others; only its rate is
      // restored.
      if (this.pricedByHand.has(line)) line.rate = rate;
    };
    await Promise.all(lines.map(price));
  }

  private confirmLoss(): Promise<boolean | undefined> {
    return this.ask('front_common.lbl_ordercancel', 'purchaseorder.lbl_cancelconsolidation');
  }

  private ask(message: TextKey, title: TextKey): Promise<boolean | undefined> {
    // Gives undefined when the dialog is dismissed. Callers test for a yes, so that stops them as
    // a no does.
    return unlessDismissed(this.zqAlert.confirm(text(message), text(title)));
  }
}

/**
 * Describes an order so that it can be found again later: by the working day and the vendor, and
 * by the total of its lines.
 */
const soughtAs = ({ order_detail: { vendor, vendorname: vendor_name }, item_detail }: VendorOrder) => ({
  query: writtenOn(workingDay(), vendorOf({ vendor, vendor_name })),
  total: totalOf(item_detail),
});

/**
 * Writes into the given line rather than a copy, as the grid and pricedByHand hold on to that
 * object. No vendor is an empty id and name, which the checks for a missing vendor treat as false.
 */
function nameVendor(line: Line, vendor?: VendorChoice): void {
  Object.assign(line, { vendor: vendor?.id ?? '', vendorname: vendor?.value ?? '' });
}
