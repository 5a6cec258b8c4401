import { inject, Injectable } from '@angular/core';
import { sameId } from '../../core/records/values.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { GatewayResult } from '../../order/ports.ts';
import { PaymentJournal } from '../../services/settlement/payment-journal.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { OnlinePaymentComponent } from '../online-payment/online-payment.component.ts';

/** Shows a gateway's verdict. Only one for the order that is being settled closes what is open. */
@Injectable({ providedIn: 'root' })
export class GatewayResults {
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly journal = inject(PaymentJournal);

  /** The order of the open settlement. */
  settling?: OrderRecord;

  show(objPgResponse: GatewayResult): void {
    const { name: orderName, card } = this.journal.noteVerdict(objPgResponse);
    const foliounkid = this.settling?.guestdata.foliounkid;
    const endsSettlement = !!foliounkid && sameId(foliounkid, objPgResponse.folioUnkId);
    if (endsSettlement) {
      this.journal.clear();
      this.zqAlert.popAlert();
      this.modalCtrl.dismissAllOpenModel();
    }
    const params = { objPgResponse, orderName, card, endsSettlement };
    void unlessDismissed(this.modalCtrl.openFittedModal(OnlinePaymentComponent, params, 'pgResponse-modal'));
  }
}
