import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { TextPipe } from '../../core/texts/text.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { CustomBillService } from '../../print/custom-bill.service.ts';
import { PrintService } from '../../print/print.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { Dialog } from '../../ui/modal/dialog.ts';

/** The popover that offers an order's usual receipt or the company's custom bill. Neither print is waited for. */
@Component({
  selector: 'custom-receipt',
  imports: [IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'popover-menu' },
  template: `
    <button type="button" class="item" (click)="print()">
      <app-icon name="print-outline" aria-hidden="true" />
      {{ 'order.lbl10' | text }}
    </button>
    <button type="button" class="item" (click)="printBill()">
      <app-icon name="receipt-outline" aria-hidden="true" />
      {{ 'front_common.lbl_printbill' | text }}
    </button>
  `,
})
export class CustomReceiptComponent extends Dialog<{ operation: 'receipt' | 'bill' }> {
  private readonly printService = inject(PrintService);
  private readonly customBillService = inject(CustomBillService);

  orderObj!: OrderRecord;

  protected print(): void {
    void this.printService.printingWrapper('printOrder', this.orderObj);
    this.close({ operation: 'receipt' });
  }

  protected printBill(): void {
    void this.customBillService.generatePrintBillsFormat(this.orderObj);
    this.close({ operation: 'bill' });
  }
}
