import { ChangeDetectionStrategy, Component, type OnInit } from '@angular/core';
import { text } from '../../core/texts/text.ts';
import { DocumentRegisterComponent } from '../shared/inventory/document-register.component.ts';
import type { RegisterFilters } from '../shared/inventory/register-definition.ts';
import { voucherColumns } from '../shared/inventory/voucher-columns.ts';
import { MANUFACTURE } from '../shared/inventory/voucher-kinds.ts';
import { voucherRegister } from '../shared/inventory/voucher-register.ts';

/** The register of what was produced here. */
@Component({
  selector: 'page-manufacturing',
  imports: [DocumentRegisterComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-register [register]="register" />',
})
export class ManufacturingPage implements OnInit {
  lastSelectedFilters?: RegisterFilters;

  protected readonly register = voucherRegister(MANUFACTURE, {
    headerfor: 'manufacturing',
    emptyText: text('common.lbl_purchase_item_manufacturing'),
    voidsByType: true,
    columns: () => Object.values(voucherColumns()),
  });

  ngOnInit(): void {
    void this.register.start(this.lastSelectedFilters);
  }
}
