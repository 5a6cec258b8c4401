import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import type {
  GatewayResult,
  OrderKeeper,
  SettlementDialog,
  SettlementResult,
  SettlementStart,
} from '../../order/ports.ts';
import { checkTotal } from '../../order/roads/prepare-to-store.ts';
import { HeldDishes } from '../../services/order-actions/held-dishes.service.ts';
import { PaymentJournal } from '../../services/settlement/payment-journal.ts';
import { Failures } from '../../ui/failures.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { GatewayResults } from './gateway-results.ts';
import { SettlementComponent } from './settlement.component.ts';

/** The way into the settlement, for every screen. */
@Injectable({ providedIn: 'root' })
export class SettlementDialogs implements SettlementDialog {
  private readonly storage = inject(StorageService);
  private readonly modalCtrl = inject(ModalService);
  private readonly gatewayResults = inject(GatewayResults);
  private readonly journal = inject(PaymentJournal);
  private readonly heldDishes = inject(HeldDishes);
  private readonly failures = new Failures('SETTLEMENT');

  async open(
    orderInfo: OrderRecord,
    keeper?: OrderKeeper,
    start?: SettlementStart,
  ): Promise<SettlementResult> {
    // The second half of a double tap.
    if (this.gatewayResults.settling) throw false;
    try {
      checkTotal(orderInfo);
    } catch (refusal) {
      throw this.failures.report(refusal);
    }
    const currencies = Object.values(this.storage.read('APP_currency') ?? {});
    const baseCurrency = currencies.find((currency) => isOn(currency.isbasecurrency));
    if (!baseCurrency) throw this.failures.refusal('Warning', text('order.lbl_no_base_currency'));

    this.gatewayResults.settling = orderInfo;
    try {
      await this.heldDishes.confirmPayment(orderInfo);
      const params = { orderInfo, baseCurrency, keeper, ...start };
      const result = await this.modalCtrl.openLargeModal(SettlementComponent, params, 'settletment-modal');
      this.journal.clear();
      return result;
    } finally {
      this.gatewayResults.settling = undefined;
      // Neither its user nor a verdict has ended it, or nothing is noted any more.
      this.journal.leave();
    }
  }

  showGatewayResult(result: GatewayResult): void {
    this.gatewayResults.show(result);
  }

  prepare(): Promise<void> {
    return this.journal.tellInterrupted();
  }
}
