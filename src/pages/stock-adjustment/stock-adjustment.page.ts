/*
 * Sets up a voucher register for stock adjustments and leaves the display to the shared register
 * component, which gets it through the template.
 */
import { ChangeDetectionStrategy, Component, type OnInit } from '@angular/core';
import { text } from '../../core/texts/text.ts';
import { DocumentRegisterComponent } from '../shared/inventory/document-register.component.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { voucherColumns } from '../shared/inventory/voucher-columns.ts';
import { ADJUSTMENT, adjustmentName, adjustmentTypes } from '../shared/inventory/voucher-kinds.ts';
import { voucherRegister } from '../shared/inventory/voucher-register.ts';

/** The register of adjustments, wastage and consumption. */
@Component({
  selector: 'page-stock-adjustment',
  imports: [DocumentRegisterComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-register [register]="register" />',
})
export class StockAdjustmentPage implements OnInit {
  lastSelectedFilters?: RegisterFilters;

  /**
   * Built with the component, before the filters from outside are there; that is why loading waits
   * for ngOnInit(). The adjustment types are known locally and only wrapped in a promise to fit
   * load().
   */
  protected readonly register = voucherRegister(ADJUSTMENT, {
    headerfor: 'stockAdjustment',
    emptyText: text('common.lbl_purchase_item_detail_adjust'),
    party: { all: text('common_report.lbl_select'), load: () => Promise.resolve(adjustmentTypes()) },
    partyOf: adjustmentName,
    columns: () => Object.values(voucherColumns()),
  });

  ngOnInit(): void {
    // Without remembered filters, start() gets undefined.
    void this.register.start(this.lastSelectedFilters);
  }
}
