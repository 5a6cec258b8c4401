import { ChangeDetectionStrategy, Component, type DoCheck, inject, Input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../../../core/common.ts';
import { CurrencyDecimalPipe } from '../../../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../../../core/texts/text.ts';
import { round4 } from '../../../../order/engine/amounts.ts';
import type { OrderRecord, OrderTotals } from '../../../../order/engine/order-record.ts';
import { OrderService } from '../../../../order/order.service.ts';
import { TakesMoneyDirective } from '../../../../ui/directives/takes-money.directive.ts';
import { IconDirective } from '../../../../ui/icon.directive.ts';
import { unlessDismissed } from '../../../../ui/modal/dialog.ts';
import type { OrderDetailEvent } from '../../order-screen.types.ts';
import { CardDialogs, type DetailKind } from '../card-dialogs.ts';
import { isFreeOfCharge } from '../free-of-charge.ts';
import { promotionsInPrices, totalItemCount } from './footer.rules.ts';
import { QuickPayService } from './quick-pay.service.ts';

/** The order's amounts and its one money button. What stands between its tags comes before that button. */
@Component({
  selector: 'order-detail-footer',
  templateUrl: './order-detail-footer.component.html',
  styleUrl: './order-detail-footer.component.css',
  imports: [IonButton, IconDirective, CurrencyDecimalPipe, TakesMoneyDirective, TextPipe],
  host: { class: 'totals carries-notices' },
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class OrderDetailFooterComponent implements DoCheck {
  @Input({ required: true }) data!: OrderRecord;
  readonly onFooterAction = output<OrderDetailEvent>();

  private readonly orderOp = inject(OrderService);
  private readonly quickPayService = inject(QuickPayService);
  private readonly cardDialogs = inject(CardDialogs);
  private readonly common = new Common();
  private paying = false;

  protected readonly linesHaveTax = !this.common.shownetamount();
  protected screen!: OrderTotals;
  /** The promotions that are taken off the subtotal, and those that are in it. */
  protected promotions = { takenOff: 0, inPrices: 0 };
  protected itemCount = '';
  protected showTax = true;
  protected postsToRoom = false;
  protected offersPay = false;
  protected canPay = false;

  /** Adding up the priced lines is cheaper than any test of whether they have changed. */
  ngDoCheck(): void {
    const { guestdata, orderdata } = this.data;
    this.screen = this.orderOp.calculateOrderAmount(this.data);
    const { totalPromoDiscount } = this.screen;
    const inPrices = totalPromoDiscount && promotionsInPrices(orderdata);
    this.promotions = { takenOff: round4(totalPromoDiscount - inPrices), inPrices };
    this.itemCount = totalItemCount(orderdata, this.common.getCurDigitsAfterDecimal());
    this.showTax = !!this.screen.taxTotal || !isFreeOfCharge(guestdata);
    this.postsToRoom = guestdata.ordertype === 'ROOMSERVICE';
    this.offersPay = this.quickPayService.isOffered(this.data);
    this.canPay = this.quickPayService.canPay(this.data, this.screen);
  }

  protected async pay(): Promise<void> {
    if (this.paying) return;
    this.paying = true;
    try {
      const event = await unlessDismissed(
        this.postsToRoom
          ? this.quickPayService.postnFinish(this.data)
          : this.quickPayService.quickSettle(this.data),
      );
      if (event) this.onFooterAction.emit(event);
    } finally {
      this.paying = false;
    }
  }

  protected async openDetailViewer(kind: DetailKind): Promise<void> {
    const { data } = this;
    if (await this.cardDialogs.editDetails(data, kind))
      this.onFooterAction.emit({ action: 'detailViewer', data });
  }
}
