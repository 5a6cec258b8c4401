import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { ReasonType } from '../../core/enumerations.ts';
import { escapeHtml } from '../../core/html.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { Privilege } from '../../core/privileges.ts';
import type { Id } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { DiscountService } from '../../order/discounts/discount.service.ts';
import { isOn, num } from '../../order/engine/amounts.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import {
  type ExtraChargeLine,
  type OrderDiscountLine,
  type OrderRecord,
  type TipLine,
  VoidKind,
} from '../../order/engine/order-record.ts';
import { OrderService } from '../../order/order.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { type Authority, ManagerGate } from '../../ui/manager/manager-gate.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { TapGuard } from '../../ui/modal/tap-guard.ts';
import { ReasonPicker } from '../../ui/pickers/reason-picker.service.ts';
import { ShownLines } from './shown-lines.ts';

export type DetailViewerResult = { isChanged: boolean } & (
  | { action: 'discount'; data: OrderDiscountLine[] }
  | { action: 'extracharge'; data: ExtraChargeLine[] }
  | { action: 'tip'; data: TipLine[] }
);

/** The `isnew` of a charge that was added since the last save. */
const UNSAVED_CHARGE = -1;

/** Lists an order's discounts, extra charges or tips, and voids them; the order changes only by the result. */
@Component({
  selector: 'detail-viewer',
  imports: [CurrencyDecimalPipe, DialogHeaderComponent, IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './detail-viewer.component.html',
  styleUrl: './detail-viewer.component.css',
})
export class DetailViewerComponent extends Dialog<DetailViewerResult> implements OnInit {
  title = '';
  action: DetailViewerResult['action'] = 'discount';
  items!: OrderRecord;

  protected discounts = new ShownLines<OrderDiscountLine>();
  protected charges = new ShownLines<ExtraChargeLine>();
  protected tips = new ShownLines<TipLine>();
  protected paymentExtracharge: ExtraChargeLine[] = [];
  protected readonly isLive = isLive;
  protected readonly isOn = isOn;

  private basepriceTotal = 0;
  private finalTotal = 0;

  private readonly zqAlert = inject(AlertService);
  private readonly orderOp = inject(OrderService);
  private readonly managerGate = inject(ManagerGate);
  private readonly discountService = inject(DiscountService);
  private readonly tapGuard = inject(TapGuard);
  private readonly reasonPicker = inject(ReasonPicker);
  private readonly common = new Common();

  protected get discountTotal(): number {
    return this.discounts.items.filter(isLive).reduce((sum, line) => sum + num(line.discountamount), 0);
  }

  ngOnInit(): void {
    const order = this.items;
    if (this.action === 'extracharge') {
      this.charges = new ShownLines(order.extrachargedata);
      this.paymentExtracharge = order.paymentdata
        .flatMap((payment) => payment.extracharge ?? [])
        .filter(isLive);
    } else if (this.action === 'tip') {
      this.tips = new ShownLines(order.tipdata);
    } else {
      // Before the copy, because it brings the discounts' amounts up to date.
      const totals = this.orderOp.calculateOrderAmount(order);
      this.basepriceTotal = totals.basepriceTotal;
      this.finalTotal = totals.finalTotal + totals.totalDiscount;
      this.discounts = new ShownLines(order.discountdata);
    }
  }

  /** What a percentage was taken of. */
  protected baseOf(line: OrderDiscountLine): number {
    return isOn(line.discount_apply_on) ? this.finalTotal : this.basepriceTotal;
  }

  protected async voidDiscount(line: OrderDiscountLine): Promise<void> {
    await unlessDismissed(this.discountService.voidOrderDiscount(this.discounts.items, line));
    if (!this.discounts.items.length) this.closeModal();
  }

  protected async voidCharge(line: ExtraChargeLine): Promise<void> {
    const confirmation = this.zqAlert.askConfirmation({
      title: text('common.lbl_delete_ext_chrg'),
      message: `${text('common.lbl2')} <b>${escapeHtml(line.chargename)}</b>?`,
      primaryButton: 'Delete',
      danger: true,
    });
    if (!(await unlessDismissed(confirmation))) return;
    const voider = await this.authorize(line.chargename, line.total);
    if (!voider) return;
    if (num(line.isnew) !== UNSAVED_CHARGE) return this.openReason(line, voider.manager);
    this.charges.takeOut(line);
    if (!this.charges.items.length) this.closeModal();
  }

  /** A saved one has been paid, and would pay for somebody else's dishes. */
  protected async voidTip(line: TipLine): Promise<void> {
    // The next tip moves up under the finger.
    this.tapGuard.coverLastTap();
    const voider = line.foliodetailunkid && (await this.authorize(text('front_common.lbl_tip'), line.amount));
    if (voider) this.void(line, voider.manager);
    else if (!line.foliodetailunkid) this.tips.takeOut(line);
    if (!this.tips.items.length) this.closeModal();
  }

  protected closeModal(): void {
    const { action } = this;
    if (action === 'extracharge') this.close({ action, ...this.charges.result() });
    else if (action === 'tip') this.close({ action, ...this.tips.result() });
    else this.close({ action, ...this.discounts.result() });
  }

  private authorize(name: string, amount: number): Promise<Authority | undefined> {
    const mayVoid = this.common.hasPrivilege(Privilege.voidItem);
    return this.managerGate.authorize(mayVoid, 'VoidItem', `${name} ${this.common.toFixDecimal(amount)}`);
  }

  private async openReason(line: ExtraChargeLine, manager?: Id): Promise<void> {
    const reason = await unlessDismissed(this.reasonPicker.pick(ReasonType.VoidExtraCharge));
    if (!reason) return;
    line.reason = reason.id;
    this.void(line, manager);
  }

  private void(line: ExtraChargeLine | TipLine, manager?: Id): void {
    line.void = VoidKind.voidItem;
    line.updated = -1;
    line.voiduserunkid = manager ?? this.common.getUserID() ?? '';
    line.voidtime = DateTimeUtil.getWorkingDateTimeString();
  }
}
