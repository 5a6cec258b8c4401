import { ChangeDetectionStrategy, Component, inject, Input } from '@angular/core';
import { Common } from '../../../../core/common.ts';
import { DateTimeUtil } from '../../../../core/dates/date-time-util.ts';
import { Privilege } from '../../../../core/privileges.ts';
import { text, TextPipe } from '../../../../core/texts/text.ts';
import { DiscountService } from '../../../../order/discounts/discount.service.ts';
import { OrderItemModel } from '../../../../order/engine/order-item-model.ts';
import { type Bit, type OrderItemLine, ReceiptType } from '../../../../order/engine/order-record.ts';
import { storedMaster } from '../../../../order/stored-master.ts';
import { AlertService } from '../../../../ui/alert/alert.service.ts';
import { IconDirective } from '../../../../ui/icon.directive.ts';
import { unlessDismissed } from '../../../../ui/modal/dialog.ts';
import { ModalService } from '../../../../ui/modal/modal.service.ts';
import { hasSeats } from '../lines/line-groups.rules.ts';
import { holdOrFire, moveToSeat, qualifies } from './bulk.rules.ts';
import { LineSelection } from './line-selection.ts';

/** What can be done to all ticked lines at once. They stay ticked, for the next operation. */
@Component({
  selector: 'order-action',
  templateUrl: './order-action.component.html',
  styles: ':host button { flex: 1 0 auto; }',
  imports: [IconDirective, TextPipe],
  host: { class: 'actions dense carries-notices' },
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class OrderActionComponent {
  @Input({ required: true }) data!: OrderItemLine[];
  @Input({ required: true }) orderType!: string;
  @Input() receiptType: number = ReceiptType.plain;
  @Input() pax = 0;

  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly discountService = inject(DiscountService);
  private readonly selection = inject(LineSelection);
  private readonly common = new Common();
  private readonly itemModel = new OrderItemModel(storedMaster);

  protected readonly showHold = this.common.hasPrivilege(Privilege.holdItem);
  protected readonly showFire = [Privilege.fireItem, Privilege.sendToKitchen].every((right) =>
    this.common.hasPrivilege(right),
  );
  private readonly canChangeSeat = this.common.hasPrivilege(Privilege.changeSeat);

  protected get showSeat(): boolean {
    return this.canChangeSeat && this.orderType === 'DINEIN' && hasSeats(this.receiptType);
  }

  /** With nothing ticked the button stays usable, and says what is missing. */
  protected canHoldFire(mode: Bit): boolean {
    const lines = this.selection.among(this.data);
    return lines.length === 0 || lines.some((line) => qualifies(line, mode));
  }

  protected async applyDiscount(): Promise<void> {
    const lines = this.getSelected();
    if (lines) await unlessDismissed(this.discountService.applyBulkItemDiscount(lines, this.orderType));
  }

  protected async voidDiscount(): Promise<void> {
    const lines = this.getSelected();
    if (lines) await unlessDismissed(this.discountService.voidBulkItemDiscount(lines));
  }

  protected async holdFireItems(mode: Bit): Promise<void> {
    const lines = this.getSelected();
    if (!lines) return;
    const word = mode ? 'Hold' : 'Fire';
    if (!lines.some((line) => qualifies(line, mode))) {
      const message = `Cannot perform ${word} operation on selected item(s)!`;
      return void this.zqAlert.showAlertMessage("Can't continue", message);
    }
    const question = this.zqAlert.askConfirmation({
      title: `${word} ${text('discount.lbl16')}`,
      message: `${text('submenugroup.lbl_confmsg')} ${word} ${text('submenugroup.lbl_select_itm')}?`,
      primaryButton: word,
    });
    if (!(await unlessDismissed(question))) return;
    for (const line of holdOrFire(lines, mode)) this.itemModel.updateItemFlag(line);
  }

  protected async changeSeat(): Promise<void> {
    const lines = this.getSelected();
    if (!lines) return;
    const data = Array.from({ length: this.pax }, (_, at) => ({
      id: `${at + 1}`,
      value: `Seat - ${at + 1}`,
    }));
    const seat = await unlessDismissed(this.modalCtrl.pickOne({ title: text('order.lbl28'), data }));
    if (!seat) return;
    moveToSeat(lines, Number(seat.id), {
      modified_time: DateTimeUtil.getWorkingDateTimeString(),
      modifiedBy: this.common.getUserID() ?? '',
    });
  }

  /** With none ticked, the user is told. */
  private getSelected(): OrderItemLine[] | undefined {
    const lines = this.selection.among(this.data);
    if (lines.length > 0) return lines;
    return void this.zqAlert.showAlertMessage(text('common.lbl_notcontinue'), text('order.lbl_select_items'));
  }
}
