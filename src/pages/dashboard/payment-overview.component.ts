/*
 * Lists names and amounts in a dialog, for two kinds of rows with one template. A category row is
 * known by its `Category_Name` and shows `Total`; other rows show `payment_total` under the
 * payment method, or under the city ledger when the method is empty. An empty list shows a note
 * instead.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TextPipe } from '../../core/texts/text.ts';
import type { CategorySalesRow, PaymentDetailRow } from '../../services/dashboard/dashboard-rows.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { SignedAmountPipe } from './signed-amount.pipe.ts';

/** The rows behind one figure: the methods of a payment type, or all categories. */
@Component({
  selector: 'payment-overview',
  imports: [DialogHeaderComponent, SignedAmountPipe, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  styles: '.flush { padding-block-end: var(--s4); } .item:last-child { border: 0; } .item .cut { flex: 1; }',
  template: `
    <header [dialogTitle]="title + ' ' + ('report.lbl_summary' | text)" (dismiss)="close(false)"></header>
    <div class="scroll flush">
      @for (row of data; track $index) {
        @let name = row.Category_Name ?? (row.payment_method || row.cityledger);
        <p class="item">
          <span class="cut" [title]="name ?? ''">{{ name }}</span>
          <b>{{ row.Total ?? row.payment_total | signed }}</b>
        </p>
      } @empty {
        <p class="note">{{ 'common.lbl35' | text }}</p>
      }
    </div>
  `,
})
export class PaymentOverviewComponent extends Dialog<never> {
  title = '';
  /**
   * Partial, since a row has the fields of one kind only; the template's fallbacks from category
   * to payment fields rely on the others being absent.
   */
  data: Partial<PaymentDetailRow & CategorySalesRow>[] = [];
}
