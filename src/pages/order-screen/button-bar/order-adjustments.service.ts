import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../../core/records/storage.service.ts';
import { sameId } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { DiscountService } from '../../../order/discounts/discount.service.ts';
import { isLive } from '../../../order/engine/line-facts.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { OrderService } from '../../../order/order.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';

/** Puts an extra charge or a discount on the whole order. Both answer whether they did. */
@Injectable({ providedIn: 'root' })
export class OrderAdjustments {
  private readonly storage = inject(StorageService);
  private readonly orderOp = inject(OrderService);
  private readonly discountService = inject(DiscountService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);

  async addExtraCharge(order: OrderRecord): Promise<boolean> {
    if (!this.hasLines(order)) return false;
    const applied = order.extrachargedata.filter(isLive);
    const data = (this.storage.read('APP_extracharge') ?? [])
      .filter((charge) => !applied.some((line) => sameId(line.extrachargeunkid, charge.extrachargeunkid)))
      .map((charge) => ({ id: charge.extrachargeunkid, value: charge.chargename, charge }));
    if (!data.length)
      return this.refuse(text('order.lbl_noextracharge'), text('order.lbl_noactiveextrachrge'));

    const picked = await unlessDismissed(this.modalCtrl.pickOne({ title: text('dinein.lbl43'), data }));
    if (!picked) return false;
    const { finalTotal, basepriceTotal } = this.orderOp.calculateOrderAmount(order);
    order.extrachargedata.push(
      this.orderOp.calculateExtracharge({ ...picked.charge }, finalTotal, basepriceTotal),
    );
    return true;
  }

  async addDiscount(order: OrderRecord): Promise<boolean> {
    if (!this.hasLines(order)) return false;
    const isGiven = this.discountService.applyOrderDiscount(order).then(() => true);
    return !!(await unlessDismissed(isGiven));
  }

  private hasLines({ orderdata }: OrderRecord): boolean {
    return (
      orderdata.length > 0 ||
      this.refuse(text('front_common.lbl_warning'), text('order.lbl_notplacedorderyet'))
    );
  }

  private refuse(title: string, message: string): false {
    void this.zqAlert.showAlertMessage(title, message);
    return false;
  }
}
