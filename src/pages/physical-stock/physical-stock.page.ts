import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { bookStockInUnit, type PhysicalStockLine } from '../../services/inventory/engine/stock-vouchers.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { outletSettings, userId } from '../../services/inventory/setup.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { button } from '../shared/inventory/common-actions.ts';
import { DocumentRegisterComponent } from '../shared/inventory/document-register.component.ts';
import { quantity } from '../shared/inventory/grid.ts';
import type { RegisterAction, RegisterFilters } from '../shared/inventory/register-definition.ts';
import { differenceColumns, voucherColumns } from '../shared/inventory/voucher-columns.ts';
import { COUNT } from '../shared/inventory/voucher-kinds.ts';
import { voucherRegister } from '../shared/inventory/voucher-register.ts';
import { CountCheck } from './count-check.ts';
import { nextSteps, type Count, type CountStep } from './physical-stock.rules.ts';

const VOIDED = 'This voucher is voided, you can not preview';

/** The register of stock counts. */
@Component({
  selector: 'page-physical-stock',
  imports: [DocumentRegisterComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-register [register]="register" />',
})
export class PhysicalStockPage implements OnInit {
  lastSelectedFilters?: RegisterFilters;

  private readonly invApi = inject(InventoryApiService);
  private readonly loader = inject(LoaderService);
  private readonly check = new CountCheck();
  private readonly common = new Common();
  private readonly needsApproval = isOn(outletSettings().askforapprove);

  protected readonly register = voucherRegister<PhysicalStockLine>(COUNT, {
    headerfor: 'physicalStock',
    emptyText: text('common.lbl_purchase_item_detail_physical'),
    statuses: { CREATED: 'Created', APPROVED: 'Approved', REJECTED: 'Rejected', PROCESSED: 'Processed' },
    voidedText: { tapped: VOIDED, found: VOIDED },
    columns: (header) => [
      {
        label: text('physicalstock.lbl_physicalstock'),
        text: (line) => quantity(line.physicalstock, line),
      },
      { ...voucherColumns().price, times: false },
      ...differenceColumns(() => header),
    ],
    recalls: (count) => count.voucher_detail.status === 'CREATED',
    actions: [
      { ...button('reject'), ...this.step('REJECTED') },
      { ...button('approve'), ...this.step('APPROVED') },
      {
        label: text('front_common.lbl_process'),
        icon: 'checkmark-done-outline',
        place: 'main',
        fresh: true,
        ...this.step('PROCESSED'),
      },
    ],
  });

  ngOnInit(): void {
    void this.register.start(this.lastSelectedFilters);
  }

  private step(status: CountStep): Pick<RegisterAction<Count>, 'offered' | 'run'> {
    const steps = ({ voucher_detail }: Count) =>
      nextSteps(voucher_detail.status, this.needsApproval, (right) => this.common.hasPrivilege(right));
    return {
      offered: (count) => steps(count).includes(status),
      run: (count) => this.changeStatus(count, status),
    };
  }

  private async changeStatus(count: Count, status: CountStep): Promise<string | void> {
    if (status === 'PROCESSED' && !(await this.check.pass(count))) return;
    Object.assign(count.voucher_detail, {
      status,
      updated: 1,
      modifiyby_userunkid: userId(),
      modified_datetime: DateTimeUtil.getWorkingDateTimeString(),
      processing_date: DateTimeUtil.obj2strDate(new Date()),
    });
    for (const line of count.item_detail)
      Object.assign(line, { updated: 1, unit_bookstock: bookStockInUnit(line) });
    await this.loader.during(() => this.invApi.savePhysicalStock(count));
    return '';
  }
}
