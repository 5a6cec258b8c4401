/*
 * Supplies the table panel with its buttons and carries out what they do to the ticked orders.
 * `buttons` builds the whole set, and a button's `run` later receives the cards to work on. Some
 * actions are done here through the order and regroup services and end in a request to refresh,
 * others only hand the page a request with the order's keys. An action that fails or is called off
 * gives nothing. Merging is shared by three buttons, two of which go on to settle or print the
 * merged order.
 */
import { inject, Injectable } from '@angular/core';
import { later } from '../../../core/later.ts';
import { text, type TextKey } from '../../../core/texts/text.ts';
import type { SelectedOrder } from '../../../order/roads/void.rules.ts';
import { dueOf } from '../../../services/dine-in/table-orders.ts';
import { OrderActions, type OrderKeys } from '../../../services/order-actions/order-actions.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import type { PanelAction } from './table-panel.rules.ts';
import type { FullCard, PanelRequest } from './table-panel.types.ts';

export interface PanelButton {
  icon: string;
  caption: string;
  /** What is left for the page to do; with nothing the panel stays open. */
  run: (ticked: FullCard[]) => PanelRequest | Promise<PanelRequest | undefined>;
}

/**
 * The ids go out as text, whatever type the card holds. The amount due is worked out at the moment
 * of the call, not when the buttons are built.
 */
const keysOf = (card: FullCard): OrderKeys => ({
  foliounkid: String(card.foliounkid),
  guestunkid: String(card.guestunkid),
  due: dueOf(card),
});

/**
 * Nothing left to pay counts as settled, and so does an overpaid order with, say, -5 due. The date
 * is the part before the first space of the order's time, or of the guest data's time when the
 * card has none, and '' when both are absent.
 */
const toVoid = (card: FullCard): SelectedOrder => ({
  foliounkid: String(card.foliounkid),
  isSettled: dueOf(card) <= 0,
  due: dueOf(card),
  orderDate: (card.order_datetime ?? card.orderInfo?.guestdata.time ?? '').split(' ')[0],
});

/**
 * For services that answer with true or false. False becomes undefined, and a rejection is passed
 * on to the caller.
 */
const refreshAfter = async (done: Promise<boolean>): Promise<PanelRequest | undefined> =>
  (await done) ? { action: 'REFRESHORDERS' } : undefined;

/** The panel's buttons, and what each does with the ticked cards. */
@Injectable({ providedIn: 'root' })
export class PanelActions {
  private readonly actions = inject(OrderActions);
  private readonly zqAlert = inject(AlertService);
  /**
   * Imported dynamically, so this module has no static dependency on the regroup code.
   */
  private readonly regroup = later(
    async () => (await import('../../../services/regroup/regroup-actions.service.ts')).RegroupActions,
  );

  /**
   * The cards given here decide only the caption of the print button; `run` works on the cards it
   * is given itself. The Record type makes the compiler demand an entry for each PanelAction.
   */
  buttons(ticked: readonly FullCard[]): Record<PanelAction, PanelButton> {
    const button = (icon: string, key: TextKey, run: PanelButton['run']) => ({
      icon,
      caption: text(key),
      run,
    });
    // Number() matters for a count that comes as text: '0' would be truthy, but 0 is not. Without
    // a ticked card or a count the result is NaN, and the caption is "print".
    const printCaption = Number(ticked[0]?.guestprintcount) ? 'dinein.lbl_reprint' : 'dinein.lbl_print';
    // Entries that unpack `[card]` act on the first card alone, the others on the whole list. The
    // transfer skips cards without orderInfo, as flatMap drops the empty arrays put in their
    // place.
    return {
      newOrder: button('add-outline', 'dinein.lbl_startneworder', () => ({ action: 'NEWORDER' })),
      recall: button('enter-outline', 'dinein.lbl6', ([card]) => ({ action: 'RECALL', data: keysOf(card) })),
      settle: button('card-outline', 'dinein.lbl7', ([card]) => ({ action: 'SETTLE', data: keysOf(card) })),
      post: button('bed-outline', 'roomservice.lbl_posttoroom', ([card]) => this.postToRoom(card)),
      transfer: button('swap-horizontal-outline', 'dinein.lbl11', async (cards) =>
        refreshAfter(
          (await this.regroup()).transferOrders(cards.flatMap(({ orderInfo }) => orderInfo ?? [])),
        ),
      ),
      split: button('cut-outline', 'dinein.lbl12', async ([card]) =>
        refreshAfter((await this.regroup()).splitOrder(keysOf(card))),
      ),
      merge: button('git-merge-outline', 'dinein.lbl3', (cards) =>
        refreshAfter(this.merge(cards).then(Boolean)),
      ),
      mergeAndSettle: button('card-outline', 'dinein.lbl_mergeandsettle', async (cards) => {
        const data = await this.merge(cards);
        return data && { action: 'SETTLE', data };
      }),
      mergeAndPrint: button('print-outline', 'dinein.lbl_mergeandprint', async (cards) => {
        const merged = await this.merge(cards);
        if (merged) await this.actions.print(merged);
        // The answer of the printing is not looked at: the orders are merged by then, so the page
        // must refresh even if print gave false.
        return merged && { action: 'REFRESHORDERS' };
      }),
      print: button('print-outline', printCaption, ([card]) =>
        refreshAfter(this.actions.print(keysOf(card))),
      ),
      reprintKot: button('flame-outline', 'delivery_manager.lbl_reprint_kot', ([card]) =>
        refreshAfter(this.actions.reprintKot(keysOf(card))),
      ),
      void: button('trash-outline', 'dinein.lbl_void', (cards) =>
        refreshAfter(this.actions.voidOrders(cards.map(toVoid))),
      ),
    };
  }

  private async merge(cards: FullCard[]): Promise<OrderKeys | undefined> {
    const merged = await (await this.regroup()).mergeOrders(cards.map(keysOf));
    // The sum of what the ticked cards owed replaces any due in the service's answer: 40 and 25.5
    // make 65.5. The settle request relies on it.
    return merged && { ...merged, due: cards.reduce((sum, card) => sum + dueOf(card), 0) };
  }

  private async postToRoom(card: FullCard): Promise<PanelRequest | undefined> {
    const message = 'Are you sure you want to post the charges to room?';
    const question = this.zqAlert.askConfirmation({ title: 'Confirm', message, primaryButton: 'Post' });
    // Nothing is posted here. A yes hands the page the order's keys to post with, and anything
    // else leaves the panel open.
    return (await unlessDismissed(question)) ? { action: 'POST', data: keysOf(card) } : undefined;
  }
}
