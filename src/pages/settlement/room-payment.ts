import { inject, Injectable } from '@angular/core';
import { messageOf } from '../../core/api/refusal.ts';
import { escapeHtml } from '../../core/html.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { OrderHeader, OrderRecord, PaymentLine } from '../../order/engine/order-record.ts';
import { isExternalPosting } from '../../order/engine/settlement/tenders.ts';
import type { SettlementResult } from '../../order/ports.ts';
import { RoomPosting } from '../../order/roads/hotel/room-posting.ts';
import { orderTotals } from '../../order/order-arithmetic.ts';
import { PaymentJournal } from '../../services/settlement/payment-journal.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { OpenSettlement } from './open-settlement.ts';
import { type ChosenRoom, postingDescription, updateGuestInfo } from './settlement.rules.ts';

/** The whole bill to a hotel room. The back office saves the order with the same request. */
@Injectable()
export class RoomPayment {
  private readonly roomPosting = inject(RoomPosting);
  private readonly journal = inject(PaymentJournal);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly open = inject(OpenSettlement);
  private readonly failures = new Failures('SETTLEMENT');

  /** Works on a copy: without a result, the working copy is as it was. */
  async post(line: PaymentLine): Promise<SettlementResult | undefined> {
    const { roomData: stay, order, settleOrderWithPrint } = this.open;
    const takesGuest = stay && (await this.askAboutGuest(order.guestdata, stay));
    if (!stay || takesGuest === undefined) return undefined;

    const payment = { ...line, description: postingDescription(stay, line) };
    const data = await this.loader.during(async () => {
      const copy = await this.open.copyToSend(payment);
      orderTotals.calculateOrderAmount(copy);
      if (!isExternalPosting(line)) copy.guestdata.linkpaymentmasterid = line.paymenttypeunkid ?? '';
      if (takesGuest) updateGuestInfo(copy.guestdata, stay);
      this.journal.note(copy, [payment], payment);
      return this.postTo(stay, copy, payment);
    });
    return data && { action: 'POSTING-DONE', data, settleOrderWithPrint };
  }

  private async postTo(
    stay: ChosenRoom,
    order: OrderRecord,
    payment: PaymentLine,
  ): Promise<OrderRecord | undefined> {
    try {
      return await this.roomPosting.postAll(order, stay, payment, 'settlement');
    } catch (failure) {
      return failure ? this.tellFailure(failure) : undefined;
    }
  }

  /** A reload fails the request too, so the journal's note must stay until this has been read. */
  private async tellFailure(failure: unknown): Promise<undefined> {
    this.failures.log(failure);
    this.journal.leaveUnknown(failure);
    const message = escapeHtml(messageOf(failure) || 'Something went wrong while posting!');
    await unlessDismissed(this.zqAlert.showAlertMessage('Error', message));
  }

  /** Whether the room's guest becomes the order's; undefined calls the posting off. */
  private async askAboutGuest(header: OrderHeader, stay: ChosenRoom): Promise<boolean | undefined> {
    if (header.ordertype !== 'ROOMSERVICE') {
      const question = 'Do you want to save room information for this order?';
      return unlessDismissed(this.zqAlert.confirm(question, undefined, { orNo: true }));
    }
    if (sameId(header.linkmasterunkid, stay.linkmasterunkid)) return false;
    const room = (number: string) => `<b>${text('front_common.lbl_roomno')} ${escapeHtml(number)}</b>`;
    const answer = await unlessDismissed(
      this.zqAlert.askConfirmationOptions({
        title: 'Confirm',
        message: [
          text('front_common.lbl_roomposting_guestupdate_msg1'),
          room(header.room_no),
          text('front_common.lbl_roomposting_guestupdate_msg2'),
          room(stay.room),
          text('front_common.lbl_roomposting_guestupdate_msg3'),
        ].join(' '),
        button1: text('front_common.lbl_roomposting_guestupdate_op1'),
        button2: text('front_common.lbl_roomposting_guestupdate_op2'),
      }),
    );
    return answer?.action ? answer.data === 'button1' : undefined;
  }
}
