/*
 * Lists the orders waiting for an answer, with their totals, and passes the user's answer to the
 * contactless order service. Whenever an input changes, the cards are rebuilt from the queue
 * entries, and the tick is carried over by the entry's id. Answering removes no card: it only
 * clears the tick, and the list changes when the parent hands in new entries.
 */
import { ChangeDetectionStrategy, Component, inject, Input, type OnChanges } from '@angular/core';
import { CurrencyDecimalPipe } from '../../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../../core/texts/text.ts';
import { orderTotals } from '../../../order/order-arithmetic.ts';
import { ContactlessOrderService } from '../../../services/online-orders/contactless-order.service.ts';
import { shownPart } from '../../../services/online-orders/engine/hub-form.ts';
import type { QueueEntry } from '../../../services/online-orders/online-topics.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import {
  type CardHeaderEvent,
  type CardOrder,
  OrderCardComponent,
} from '../../order-screen/order-card.component.ts';

/**
 * The metadata is required here, because the sum reads its finalTotal and the header toggles its
 * expanded flag.
 */
interface PendingCard {
  entry: QueueEntry;
  order: CardOrder & Required<Pick<CardOrder, 'metadata'>>;
}

/** The panel's other tab: what guests have ordered from their phones. One card at a time is answered. */
@Component({
  selector: 'pending-orders',
  imports: [CurrencyDecimalPipe, IconDirective, OrderCardComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './pending-orders.component.html',
})
export class PendingOrdersComponent implements OnChanges {
  @Input({ required: true }) entries: readonly QueueEntry[] = [];
  @Input({ required: true }) receipttype!: number;

  protected readonly cld = inject(ContactlessOrderService);
  protected cards: PendingCard[] = [];
  protected ticked?: PendingCard;
  protected total = 0;
  private isActing = false;

  /** Only the first showing ticks by itself: the next order must not move under a finger on "Accept". */
  ngOnChanges(): void {
    // Must run before `cards` is replaced, since their number tells whether anything was showing.
    // With no cards yet, or after the queue ran empty, the first entry is ticked. Otherwise the
    // tick stays where it was, and if nothing was ticked, nothing will be.
    const tickedId = this.cards.length ? this.ticked?.entry.queueunkid : this.entries.at(0)?.queueunkid;
    this.cards = this.entries.map((entry) => {
      const order = shownPart(entry.orderInfo);
      const { finalTotal } = orderTotals.calculateOrderAmount(order);
      return {
        entry,
        order: { ...order, metadata: { finalTotal, canEdit: true, expanded: true, isContactless: true } },
      };
    });
    // The cards are new objects, so the old ticked one can't be kept and is looked up by id. If
    // its entry has left the queue, nothing is ticked.
    this.ticked = this.cards.find(({ entry }) => entry.queueunkid === tickedId);
    this.total = this.cards.reduce((sum, { order }) => sum + order.metadata.finalTotal, 0);
  }

  protected onOrderHeaderChange({ action }: CardHeaderEvent, { entry, order }: PendingCard): void {
    if (action === 'expand') order.metadata.expanded = !order.metadata.expanded;
    if (action === 'cld_view_order') void this.cld._viewOrderDetail(entry);
  }

  protected async answer({ entry }: PendingCard, answer: 'accept' | 'decline' | 'block'): Promise<void> {
    // A second tap while an answer is under way is dropped, whichever card it is for. The flag is
    // set before the service is called, so no other tap can slip in between.
    if (this.isActing) return;
    this.isActing = true;
    const work =
      answer === 'accept' ? this.cld._acceptOrder(entry) : this.cld._declineOrder(entry, answer === 'block');
    // The flag is released even when the work fails, so that the user can try again. Only a truthy
    // result clears the tick; after any other the card stays ticked.
    if (await work.finally(() => (this.isActing = false))) this.ticked = undefined;
  }
}
