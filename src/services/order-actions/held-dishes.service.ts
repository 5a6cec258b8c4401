import { inject, Injectable } from '@angular/core';
import { escapeHtml } from '../../core/html.ts';
import { text } from '../../core/texts/text.ts';
import { GrownDiscounts } from '../../order/discounts/grown-discounts.ts';
import { findOrderTotal } from '../../order/engine/find-order-total.ts';
import { isHeld } from '../../order/engine/kitchen.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { AwaitedCards } from '../settlement/awaited-cards.ts';

/** Guests pay for everything on the order, and nobody looks at a paid one again. */
@Injectable({ providedIn: 'root' })
export class HeldDishes {
  private readonly zqAlert = inject(AlertService);
  private readonly grownDiscounts = inject(GrownDiscounts);
  private readonly awaitedCards = inject(AwaitedCards);

  /** What stands before every payment. Rejects without a reason on a no. */
  async confirmPayment(...orders: OrderRecord[]): Promise<true> {
    if (!(await this.awaitedCards.mayGoOnWithout(orders.map(({ guestdata }) => guestdata)))) throw undefined;
    for (const order of orders) await this.grownDiscounts.approve(order);
    return this.confirmHeld(...orders);
  }

  /** Asks whether the kitchen has been forgotten. Rejects without a reason on a no. */
  async confirmHeld(...orders: OrderRecord[]): Promise<true> {
    const held = orders.flatMap((order) => {
      const names = this.namesOfHeld(order);
      if (!names.length) return [];
      const whose = orders.length > 1 ? `#${order.guestdata.display_order_no}: ` : '';
      return escapeHtml(whose + names.join(', '));
    });
    if (!held.length) return true;
    const goesOn = await this.zqAlert.askConfirmation({
      title: text('order.lbl_held_and_paid'),
      message: `${text('order.lbl_still_held')}<br><b>${held.join('<br>')}</b>`,
      primaryButton: text('order.lbl_pay'),
    });
    if (!goesOn) throw undefined;
    return true;
  }

  private namesOfHeld(order: OrderRecord): string[] {
    const held = order.orderdata.filter((line) => isLive(line) && isHeld(line));
    // On a no-charge order the dishes may cost nothing.
    const isPaid = () => order.guestdata.ordertype !== 'NOCHARGE' && findOrderTotal(order).baldue <= 0;
    if (!held.length || isPaid()) return [];
    return [...new Set(held.map((line) => line.product_name))];
  }
}
