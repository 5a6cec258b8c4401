import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { StockVoucher, VoucherLine } from '../../services/inventory/engine/records.ts';
import { isLive } from '../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { outletId } from '../../services/inventory/setup.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { button } from '../shared/inventory/common-actions.ts';
import { DocumentRegisterComponent } from '../shared/inventory/document-register.component.ts';
import {
  otherEnd,
  RECEIVED,
  sentAndReceived,
  storeFilter,
  type StoreChoice,
} from '../shared/inventory/other-outlet.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { voucherColumns } from '../shared/inventory/voucher-columns.ts';
import { TRANSFER } from '../shared/inventory/voucher-kinds.ts';
import { voucherRegister } from '../shared/inventory/voucher-register.ts';

/** The register of stock transfers: what this outlet has sent, and what is sent to it. */
@Component({
  selector: 'page-stock-transfer',
  imports: [DocumentRegisterComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-register [register]="register" />',
})
export class StockTransferPage implements OnInit {
  lastSelectedFilters?: RegisterFilters;

  private readonly invApi = inject(InventoryApiService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly loader = inject(LoaderService);

  protected readonly register = voucherRegister<VoucherLine, StoreChoice>(TRANSFER, {
    headerfor: 'stockTransfer',
    emptyText: text('common.lbl_purchase_item_transfer'),
    tabs: sentAndReceived('FORWARD'),
    party: storeFilter(),
    statuses: { PENDING: 'Pending', RECEIVED: 'Received' },
    voidedText: { found: text('inventoryitem.lbl_stocktransfervoid') },
    partyOf: otherEnd,
    columns: () => Object.values(voucherColumns()),
    recalls: ({ voucher_detail }, tab) => tab !== RECEIVED && voucher_detail.status === 'PENDING',
    voids: (tab) => tab !== RECEIVED,
    voidsByType: true,
    actions: [
      {
        ...button('receive'),
        // Its sender may have turned it to another outlet since the list was read.
        offered: ({ voucher_detail: { status, to_outletunkid } }, { tab }) =>
          tab === RECEIVED && status === 'PENDING' && sameId(to_outletunkid, outletId()),
        run: (transfer) => this.receive(transfer),
      },
    ],
  });

  ngOnInit(): void {
    void this.register.start(this.lastSelectedFilters);
  }

  private async receive(transfer: StockVoucher): Promise<string | void> {
    const lines = transfer.item_detail.filter(isLive);
    const ids = lines.map((line) => line.itemmasterunkid);
    const catalog = await this.loader.during(() => this.invItems.getInventoryData(ids));
    if (!(await this.invItems.CheckMaxMinQtyOutlet(catalog, { kind: 'ST_RECEIVED', limit: 'MAX', lines })))
      return;
    Object.assign(transfer.voucher_detail, { status: 'RECEIVED', updated: 1 });
    await this.loader.during(() => this.invApi.savePhysicalStock(transfer));
    return '';
  }
}
