import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { Privilege } from '../../core/privileges.ts';
import type { Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { MarketListRecord as List } from '../../services/inventory/engine/market-list.ts';
import { InventoryFolioType } from '../../services/inventory/engine/records.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { InventoryPrintService } from '../../services/inventory/inventory-print.service.ts';
import { MarketListService } from '../../services/inventory/market-list.service.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { button } from '../shared/inventory/common-actions.ts';
import { marketListRows } from '../shared/inventory/document-lists.ts';
import { DocumentRegisterComponent } from '../shared/inventory/document-register.component.ts';
import { DocumentRegister } from '../shared/inventory/document-register.ts';
import { marketColumns } from '../shared/inventory/market-columns.ts';
import type {
  DocumentDetail,
  RegisterFilters,
  RegisterPlace,
} from '../shared/inventory/register-definition.ts';
import { MarketPurchase } from './market-purchase.ts';

/** The register of market lists. */
@Component({
  selector: 'page-market-list',
  imports: [DocumentRegisterComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-register [register]="register" />',
})
export class MarketListPage implements OnInit {
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);
  private readonly mlService = inject(MarketListService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly invPrint = inject(InventoryPrintService);
  private readonly market = inject(MarketPurchase);
  private readonly common = new Common();

  protected readonly register = new DocumentRegister<List>({
    headerfor: 'marketList',
    title: text('navigation.lbl_marketlist'),
    emptyText: text('common.lbl_purchase_marketlist'),
    statuses: { PENDING: 'Pending', COMPLETED: 'Completed' },
    voidedText: { found: 'The purchase order is been voided.' },
    list: marketListRows(),
    read: (id) => this.getMlDetail(id),
    statusOf: (list) => list.marketlist_detail.status,
    detail: detailOf,
    add: (place) => this.openInvWizard('add', place),
    void: {
      offered: () => this.common.hasPrivilege(Privilege.voidMarketList),
      warnsOfStock: false,
      send: (ids, reason) => this.mlService.voidMarketListDetail(ids, reason),
    },
    actions: [
      {
        ...button('print'),
        offered: () => this.common.hasPrivilege(Privilege.printMarketList),
        run: (list) => this.invPrint.printMarketList(list.marketlist_detail.marketlistunkid),
      },
      { ...button('duplicate'), run: (list, place) => this.duplicate(list, place) },
      {
        ...button('recall'),
        offered: this.whilePending(Privilege.editMarketList),
        lock: InventoryFolioType.marketList,
        run: (list, place) => this.openInvWizard('edit', place, list),
      },
      {
        label: text('purchaseorder.lbl_market_purches'),
        icon: 'basket-outline',
        place: 'main',
        fresh: true,
        offered: this.whilePending(Privilege.purchaseMarketList),
        run: (list) => this.market.purchase(list),
      },
    ],
  });

  ngOnInit(): void {
    void this.register.start(this.lastSelectedFilters);
  }

  private whilePending(right: Privilege): (list: List) => boolean {
    return (list) => list.marketlist_detail.status === 'PENDING' && this.common.hasPrivilege(right);
  }

  private async getMlDetail(id: Id): Promise<List> {
    const list = await this.mlService.getMarketListDetail(id);
    await this.invItems.nameLines(list.item_detail);
    return list;
  }

  private async duplicate(list: List, place: RegisterPlace): Promise<void> {
    if (await this.market.isUsable(list)) await this.openInvWizard('duplicate', place, list);
  }

  private openInvWizard(
    operation: 'add' | 'edit' | 'duplicate',
    { lastSelectedFilters }: RegisterPlace,
    order?: List,
  ): Promise<void> {
    return this.nav.setRoot('NewMarketListFormPage', {
      operation,
      lastSelectedFilters,
      ...(order && { order }),
    });
  }
}

function detailOf({
  marketlist_detail: { voucher_no, created_date, comment },
  item_detail,
}: List): DocumentDetail {
  const notes = [
    `${text('purchaseorder.lbl_create')}: ${DateTimeUtil.formatedDateTime(created_date)}`,
    comment && `${text('front_common.lbl_remark')}: ${comment}`,
  ];
  const columns = Object.values(marketColumns());
  const table = { heading: text('common_report.lbl61'), lines: () => item_detail, columns };
  return { number: voucher_no, notes, tables: [table] };
}
