import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { text } from '../../core/texts/text.ts';
import { Failures } from '../../ui/failures.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { isBlank, isOn, num } from '../engine/amounts.ts';
import { nothingDue } from '../engine/is-settled.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { orderTotals } from '../order-arithmetic.ts';
import { DiscountOffers } from './discount-offers.ts';

/** Who has approved a discount in percent has seen the order as it was then, and not the dishes that came later. */
@Injectable({ providedIn: 'root' })
export class GrownDiscounts {
  private readonly offers = inject(DiscountOffers);
  private readonly managerGate = inject(ManagerGate);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('DISCOUNT');
  private readonly common = new Common();
  /** On how much each was last approved here. */
  private readonly approved = new Map<string, number>();

  /** Before a save. What is free gets its receipt number without a payment, at which this would be asked. */
  async approveFree(order: OrderRecord): Promise<true> {
    const { receiptno, generateReceiptNo } = order.guestdata;
    const isPaid = order.paymentdata.some(isLive);
    if (
      !isPaid &&
      (receiptno || generateReceiptNo) &&
      nothingDue(order, this.common.getCurDigitsAfterDecimal())
    )
      await this.approve(order);
    return true;
  }

  /** Before a payment. Rejects without a value when nobody allows what a discount has grown to. */
  async approve(order: OrderRecord): Promise<void> {
    if (this.offers.mayGive('OrderDiscount')) return;
    for (const [index, discount] of order.discountdata.entries()) {
      if (!isLive(discount) || !isOn(discount.discount_type) || !isBlank(discount.loyalty)) continue;
      const key = `${order.guestdata.guestunkid} ${discount.discountunkid}`;
      const given = this.approved.get(key) ?? discount.calculateon;
      const basis = orderTotals.basisOfDiscount(order, index);
      const [before, now] = [given, basis].map((on) =>
        this.common.toFixDecimal((num(on) * num(discount.value)) / 100),
      );
      if (isBlank(given) || Number(now) <= Number(before)) continue;
      const subject = `${discount.discount_name}: ${before} → ${now}`;
      // Nobody can approve it then, so the user must know what else he can do.
      if (!this.internetService.online)
        throw this.failures.refusal(subject, text('discount.lbl_grown_offline'));
      if (!(await this.managerGate.authorize(false, 'OrderDiscount', subject))) throw undefined;
      this.approved.set(key, basis);
    }
  }
}
