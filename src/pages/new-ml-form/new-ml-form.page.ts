/*
 * Shows one market list in the shared document form: the page describes fields, table, totals and
 * actions, and `document-form` gets that description as its input. The record in `order` is the
 * shared state, which the header getter, the lines and the save all work on. The description reads
 * it through functions, since `ngOnInit` may put a copy in its place. Saving first writes the
 * totals of the lines into the header, then hands the whole record to the service.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import type { Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import {
  createDefaultML,
  duplicateOfList,
  type MarketListRecord,
} from '../../services/inventory/engine/market-list.ts';
import { InventoryFolioType } from '../../services/inventory/engine/records.ts';
import { InventoryPrintService } from '../../services/inventory/inventory-print.service.ts';
import { MarketListService } from '../../services/inventory/market-list.service.ts';
import { author } from '../../services/inventory/setup.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { DocumentFormComponent } from '../shared/inventory/document-form.component.ts';
import { marketListRows } from '../shared/inventory/document-lists.ts';
import { filtersFor, linesChanged, type FormDefinition } from '../shared/inventory/form-definition.ts';
import { money } from '../shared/inventory/grid.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { MarketLines } from './market-lines.ts';

/** Writes a new market list, a recalled one, or the copy of one. */
@Component({
  selector: 'page-new-ml-form',
  imports: [DocumentFormComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-form [form]="form" />',
})
export class NewMarketListFormPage implements OnInit {
  operation: 'add' | 'edit' | 'duplicate' = 'add';
  order = createDefaultML(author());
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);
  private readonly mlService = inject(MarketListService);
  private readonly invPrint = inject(InventoryPrintService);
  private readonly common = new Common();
  /**
   * Gets a function instead of the record: `ngOnInit` replaces `order` for a duplicate, and lines
   * holding the first object would work on a list that isn't the one saved.
   */
  private readonly lines = new MarketLines(() => this.order);

  /**
   * Has to stay below `common` and `lines`: `lines.table` and the print privilege are evaluated
   * once, while this object is built. The privilege for the date is asked anew at each call of
   * `disabled`.
   */
  protected readonly form: FormDefinition = {
    headerfor: 'AddMarketList',
    title: text('navigation.lbl_marketlist'),
    // `||` rather than `??`, so that an empty number, too, shows the text for a new list.
    number: () => this.header.voucher_no || text('setting.lbl_new'),
    storedId: () => this.header.marketlistunkid,
    lockType: InventoryFolioType.marketList,
    record: () => this.order,
    reread: (id) => this.mlService.getMarketListDetail(id),
    fields: [
      {
        type: 'date',
        label: text('common_report.lbl1'),
        ahead: true,
        quiet: true,
        disabled: () => !this.common.hasPrivilege(Privilege.dateMarketList),
        value: () => this.header.filterdate,
        set: (day) => (this.header.filterdate = day),
      },
      {
        type: 'text',
        label: text('dinein.lbl27'),
        lines: 2,
        value: () => this.header.comment,
        set: (comment) => (this.header.comment = comment),
      },
    ],
    tables: [this.lines.table(() => this.operation !== 'duplicate')],
    totals: [
      {
        label: text('purchaseorder.lbl_market_noofitem'),
        text: () => String(this.lines.totals.TotalItemCount),
      },
      { label: text('common.lbl_total'), grand: true, text: () => money(this.lines.totals.TotalAmount) },
    ],
    buttons: [
      {
        label: text('inventoryitem.lbl_assignvendor'),
        icon: 'list-outline',
        run: () => this.lines.assignVendor(),
      },
    ],
    list: marketListRows(),
    send: () => this.send(),
    failureCode: 'ZQ_N_ML_01',
    print: this.common.hasPrivilege(Privilege.printMarketList)
      ? (id) => this.invPrint.printMarketList(id)
      : undefined,
    isChanged: () => linesChanged(this.header.marketlistunkid, this.order.item_detail),
    cancelTitle: 'Cancel Order',
    back: (saved) =>
      this.nav.setRoot('MarketListPage', {
        lastSelectedFilters: filtersFor(saved, this.lastSelectedFilters),
      }),
  };

  ngOnInit(): void {
    // The copy has to be made before the lines open, because they read whatever `order` holds by
    // then. `operation` must be set before this hook runs; a later change to 'duplicate' copies
    // nothing.
    if (this.operation === 'duplicate') this.order = duplicateOfList(this.order, author().now);
    void this.lines.open();
  }

  private get header(): MarketListRecord['marketlist_detail'] {
    return this.order.marketlist_detail;
  }

  private send(): Promise<Id> {
    // `header` is the object inside `order`, so the totals travel with the record. This page
    // writes them nowhere else, so the merge has to come before the save.
    Object.assign(this.header, this.lines.totals);
    return this.mlService.saveMarketList(this.order);
  }
}
