import { inject, Injectable } from '@angular/core';
import { text } from '../../core/texts/text.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { RoomPosting } from '../../order/roads/hotel/room-posting.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { PaymentJournal } from './payment-journal.ts';

/** Charges a whole order to the room that it is for, in one step. */
@Injectable({ providedIn: 'root' })
export class RoomCharge {
  private readonly roomPosting = inject(RoomPosting);
  private readonly journal = inject(PaymentJournal);
  private readonly loader = inject(LoaderService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('ORDEROPERATION');

  /** Undefined once the user knows why it isn't charged, or that nobody can tell. */
  async post(order: OrderRecord, pageName: string): Promise<OrderRecord | undefined> {
    // The posting closes it.
    this.loader.showLoader();
    try {
      const posted = await this.roomPosting.postChargesToRoom(order, pageName, (sent, payment) =>
        this.journal.note(sent, [payment], payment),
      );
      this.journal.clear();
      return posted;
    } catch (failure) {
      this.failures.report(failure, { title: 'Error', fallback: text('payment.lbl_room_not_charged') });
      // A reload fails the request too, and the note must outlive it.
      if (!this.journal.leaveUnknown(failure))
        void this.zqAlert.messagesRead().then(() => this.journal.clear());
      return undefined;
    }
  }
}
