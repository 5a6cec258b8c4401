import { inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { text } from '../../core/texts/text.ts';
import { type OrderRecord, type PaymentLine, VoidKind } from '../../order/engine/order-record.ts';
import type { Payment } from '../../order/engine/settlement/settlement.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { PaymentLookup } from '../../order/roads/payment-lookup.ts';
import { SaveRoad } from '../../order/roads/save-road.ts';
import { gatewayResponseOf } from '../../services/settlement/payment-gateway.service.ts';
import { PaymentJournal } from '../../services/settlement/payment-journal.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { OnlinePaymentComponent } from '../online-payment/online-payment.component.ts';
import { GatewayResults } from './gateway-results.ts';
import { OpenSettlement } from './open-settlement.ts';

/** A card through the gateway: the order is saved with a pending line, which only the back office can make count. */
@Injectable()
export class CardPayment {
  private readonly internetService = inject(NetworkStatusService);
  private readonly saveRoad = inject(SaveRoad);
  private readonly accountCharges = inject(AccountCharges);
  private readonly journal = inject(PaymentJournal);
  private readonly lookup = inject(PaymentLookup);
  private readonly gatewayResults = inject(GatewayResults);
  private readonly modalCtrl = inject(ModalService);
  private readonly loader = inject(LoaderService);
  private readonly open = inject(OpenSettlement);
  private readonly failures = new Failures('SETTLEMENT');

  /** The gateway's verdict closes the settlement; whatever else happens leaves it open. */
  async take({ line, changedue }: Payment): Promise<void> {
    if (!this.internetService.checkOnline()) return;
    const settleOrderWithPrint = this.open.settleOrderWithPrint && changedue.show;
    const objPayment = { ...line, void: VoidKind.failOnlinePayment, settleOrderWithPrint };
    const orderInfo = await this.loader.during(() => this.saveWith(objPayment));
    if (!orderInfo) return;

    this.journal.note(orderInfo, [objPayment], objPayment);
    const style = AppPlatform.isWeb ? 'onlinepayment-modal' : 'onlinepayment-app-modal';
    const sale = this.modalCtrl.openLargeModal(OnlinePaymentComponent, { objPayment, orderInfo }, style);
    if ((await unlessDismissed(sale)) === 'abandoned') await this.findOut(orderInfo, objPayment);
  }

  /** Undefined unless the back office has the line, and the user has then been told. */
  private async saveWith(line: PaymentLine): Promise<OrderRecord | undefined> {
    try {
      const sent = await this.open.copyToSend(line);
      await unlessDismissed(this.accountCharges.claim(sent));
      const result = await this.saveRoad.finishOrder(sent);
      if (result.status === 'success') {
        this.open.continueFrom(sent, result.data);
        return result.foliounkid
          ? result.data
          : void this.failures.tell('Alert', text('payment.lbl_card_not_charged'));
      }
      throw new Refusal(text('order.lbl_changed_elsewhere'), result);
    } catch (failure) {
      return void this.failures.reportUnsaved(failure);
    }
  }

  /** The guest may have paid although no verdict has come. */
  private async findOut(saved: OrderRecord, pending: PaymentLine): Promise<void> {
    const order = await this.loader.during(() => this.lookup.recorded(saved, pending.hash_code));
    if (!order) {
      const message = order === false ? 'payment.lbl_card_unconfirmed' : 'payment.lbl_outcome_unknown';
      return this.failures.tell('Alert', text(message));
    }
    const paid = order.paymentdata.find((line) => line.hash_code === pending.hash_code) ?? pending;
    const { amount, settleOrderWithPrint } = pending;
    const verdict = {
      status: 'SUCCESS',
      folioUnkId: saved.guestdata.foliounkid,
      amount,
      settleOrderWithPrint,
    };
    this.gatewayResults.show({ ...gatewayResponseOf(paid), ...verdict });
  }
}
