/*
 * Leads a set of listed orders into one common payment dialog. The orders are read afresh, refused
 * as a whole if one of them has a negative total, and passed through the confirmation for held
 * dishes. Only then is the amount due of each entry brought up to date and the dialog opened.
 * Callers must tell undefined, a refusal, from false, where the user went no further.
 */
import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { text } from '../../core/texts/text.ts';
import { num, sameId } from '../../order/engine/amounts.ts';
import { findOrderTotal } from '../../order/engine/find-order-total.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { BulkOrder } from '../../order/engine/settlement/bulk-payment.ts';
import { HeldDishes } from '../../services/order-actions/held-dishes.service.ts';
import { OrderActions } from '../../services/order-actions/order-actions.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';

/**
 * Imported on demand, so the dialog's code is loaded when a bulk settlement gets that far and not
 * with this service.
 */
const loadBulkSettlement = async () =>
  (await import('../bulk-settlement/bulk-settlement.component.ts')).BulkSettlementComponent;

/** Settles several orders of a list with one tender. */
@Injectable({ providedIn: 'root' })
export class BulkSettling {
  private readonly orderActions = inject(OrderActions);
  private readonly heldDishes = inject(HeldDishes);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('BULK-SETTLEMENT');
  private readonly common = new Common();

  /** Whether any was settled; undefined when they may not be settled together, which the user has been told. */
  async settle(listed: BulkOrder[]): Promise<boolean | undefined> {
    const orders = await this.orderActions.readForWork(listed, { toSettle: true });
    if (!orders) return undefined;
    // One such order stops them all. The message names each of them, as in "#12, #15" before the
    // text.
    const belowZero = orders.filter((order) => findOrderTotal(order).finalTotal < 0);
    if (belowZero.length) {
      const numbers = belowZero.map(({ guestdata }) => `#${guestdata.display_order_no}`).join(', ');
      this.failures.tell(
        text('front_common.lbl_warning'),
        `${numbers}: ${text('front_common.lbl_lowerdisamount')}`,
      );
      return undefined;
    }
    if (!(await unlessDismissed(this.heldDishes.confirmPayment(...orders)))) return false;
    const bulkOrders = listed.map((entry) => ({ ...entry, due: this.dueOf(entry, orders) }));
    const dialog = this.modalCtrl.openFittedModal(
      loadBulkSettlement(),
      { bulkOrders, orders },
      'bulk-settletment-modal',
    );
    // A dismissed dialog has no action and so counts as nothing settled.
    return (await unlessDismissed(dialog))?.action === 'CHANGE';
  }

  /** Another terminal may have added to the order since the list was read. */
  private dueOf({ foliounkid, due }: BulkOrder, orders: OrderRecord[]): BulkOrder['due'] {
    const order = orders.find(({ guestdata }) => sameId(guestdata.foliounkid, foliounkid));
    const { baldue } = findOrderTotal(order ?? {});
    const digits = this.common.getCurDigitsAfterDecimal();
    // Compared as the currency shows them. With two digits, a listed 10.5 against 10.5001 gives
    // "10.50" twice and the listed value stays; against 12 the fresh balance replaces it.
    return num(due).toFixed(digits) === baldue.toFixed(digits) ? due : baldue;
  }
}
