import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { OrderService } from '../order.service.ts';

/** What is asked of a manager, with the right that makes it needless. */
const RIGHTS = { ItemDiscount: Privilege.itemDiscount, OrderDiscount: Privilege.orderDiscount };

export interface DiscountOffer {
  discounts: DiscountDefinition[];
  /** The manager who allowed them, if the user may not. */
  userunkid?: string;
}

/** The one place that says when a manager must approve a discount, and which ones he may then give. */
@Injectable({ providedIn: 'root' })
export class DiscountOffers {
  private readonly orderOp = inject(OrderService);
  private readonly common = new Common();

  /**
   * `choose` picks those for the case, from a manager's own discounts when there are any given. Rejects without a value
   * when no manager approves.
   */
  async make(
    kind: keyof typeof RIGHTS,
    choose: (approved?: DiscountDefinition[]) => DiscountDefinition[],
  ): Promise<DiscountOffer> {
    if (this.common.hasPrivilege(RIGHTS[kind])) return { discounts: choose() };
    const approval = await unlessDismissed(this.orderOp.managerConfirmation<DiscountDefinition>(kind));
    if (!approval) throw undefined;
    return { discounts: choose(approval.data), userunkid: approval.userunkid };
  }
}
