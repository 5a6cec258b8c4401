import { inject, Injectable } from '@angular/core';
import { escapeHtml } from '../../core/html.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { PaymentLookup } from '../../order/roads/payment-lookup.ts';
import type { ModalResult } from '../../ui/alert/alert-options.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { type AwaitedCard, outcomeOf, PaymentJournal, titleOf } from './payment-journal.ts';

/**
 * Cards that a gateway may still charge, though nobody waits for them any more. Declined ones look the same in an order, for
 * ever: so it is the journal that knows of them, at the terminal that has sent them, and for half an hour.
 */
@Injectable({ providedIn: 'root' })
export class AwaitedCards {
  private readonly journal = inject(PaymentJournal);
  private readonly lookup = inject(PaymentLookup);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('SETTLEMENT');

  /** Before orders are voided, divided or paid otherwise. Asks once about each card; false when that has to wait. */
  async mayGoOnWithout(orders: readonly { foliounkid?: string }[]): Promise<boolean> {
    const cards = this.journal.awaitedCards.filter((card) =>
      orders.some(({ foliounkid }) => sameId(foliounkid, card.foliounkid)),
    );
    let open = await this.stillOpen(cards);
    while (open?.length) {
      const answer = await this.ask(open);
      if (!answer?.action) return false;
      // While he read that, the guest may have paid.
      open = await this.stillOpen(open);
      if (answer.data === 'button2') break;
    }
    if (!open) return false;
    for (const card of cards) this.journal.giveUp(card);
    return true;
  }

  /** Undefined if one of them has paid, which the user has been told. */
  private async stillOpen(cards: AwaitedCard[]): Promise<AwaitedCard[] | undefined> {
    if (!cards.length) return cards;
    const look = (card: AwaitedCard) => {
      const order = { guestdata: card, orderdata: card.orderdata ?? [] };
      return this.lookup.verdictOn(order, card.sent, card.transaction);
    };
    const verdicts = await this.loader.during(() => Promise.all(cards.map(look)));
    const paid = cards.filter((_, index) => verdicts[index] === 'paid');
    if (!paid.length) return cards.filter((_, index) => !verdicts[index]);
    // Their receipts are due. It may also be another tab that looks after them.
    void this.journal.tellInterrupted();
    for (const card of paid) this.failures.tell(...outcomeOf(card, 'payment.lbl_is_recorded'));
    return undefined;
  }

  private ask(cards: AwaitedCard[]): Promise<ModalResult | undefined> {
    const names = cards.map((card) => escapeHtml(`${titleOf(card)}: ${card.payments.join(', ')}`));
    const question = this.zqAlert.askConfirmationOptions({
      title: text('payment.lbl_not_confirmed'),
      message: `<b>${names.join('<br>')}</b><br>${text('payment.lbl_card_awaited')}`,
      button1: text('report.lbl_check_again'),
      button2: text('front_common.lbl_continue'),
    });
    return unlessDismissed(question);
  }
}
