import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { type HubOrder, sourceOf } from '../../services/online-orders/hub-order.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { BreakUpComponent } from '../shared/online-order/break-up.component.ts';
import { type BreakUpRow, capitalised, totalValueBreakUp } from '../shared/online-order/break-up.rules.ts';
import { OrderHeadComponent } from '../shared/online-order/order-head.component.ts';
import { OrderItemsComponent } from '../shared/online-order/order-items.component.ts';

/** An order that was voided, written off or rejected, only to look at. */
@Component({
  selector: 'void-order-detail',
  imports: [BreakUpComponent, IconDirective, OrderHeadComponent, OrderItemsComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  styleUrl: '../shared/online-order/order-dialog.css',
  styles: `
    h3 {
      padding-block: var(--s4) var(--s2);
      font-weight: 700;
    }
  `,
  template: `
    <header [ofOrder]="order" (dismiss)="closeModal()">
      @if (kind) {
        <span class="tag stop">
          <i class="dot"></i>
          {{ kind }}
        </span>
      }
      @if (receiptno) {
        <span class="tag">
          <app-icon name="receipt-outline" aria-hidden="true" />
          {{ receiptno }}
        </span>
      }
    </header>
    <div class="scroll" tabindex="0">
      <order-items [order]="order" />
      @if (payments.length) {
        <h3>{{ 'order.lbl_payment_details' | text }}</h3>
        <break-up [rows]="payments" />
      }
      <break-up [rows]="totalValueBreakUp" />
    </div>
    @if (totalValue.length) {
      <footer><break-up class="grow" [rows]="totalValue" /></footer>
    }
  `,
})
export class VoidOrderDetailModal extends Dialog<never> implements OnInit {
  order!: HubOrder;

  private readonly storage = inject(StorageService);

  protected kind = '';
  protected receiptno?: string;
  protected payments: BreakUpRow[] = [];
  protected totalValueBreakUp: BreakUpRow[] = [];
  protected totalValue: BreakUpRow[] = [];

  ngOnInit(): void {
    const { order, payments, veltraFormat } = this.order;
    const rows = totalValueBreakUp(this.order, { voided: true });
    this.totalValueBreakUp = rows.filter(({ look }) => look !== 'grand');
    this.totalValue = rows.filter(({ look }) => look === 'grand');
    this.kind = capitalised(String(order.details.isvoid ?? ''));
    this.receiptno = (veltraFormat?.guestdata ?? order.details).receiptno;
    // Its reward points are in the break-up.
    if (sourceOf(this.order) === 'quenby') return;
    this.payments = payments.map(({ description, amount }) => ({
      label: description,
      value: Number(amount),
    }));
  }

  protected closeModal(): void {
    this.storage.remove('lastOrderSummaryFilter');
    this.close();
  }
}
