import { inject, Injectable } from '@angular/core';
import { isUnanswered } from '../../core/api/refusal.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import type { RegroupOperation, SavedOrders } from '../../order/api/order-api.service.ts';
import { TransactionLockService } from '../../order/api/transaction-lock.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { soldLinesOf } from '../../order/engine/regroup/portions.ts';
import type { SplitMergeTransferSet } from '../../order/engine/regroup/regrouper.ts';
import { OrderService } from '../../order/order.service.ts';
import { FollowUps } from '../../order/roads/follow-ups.ts';
import type { OrderRef } from '../../order/roads/recall-road.ts';
import { OrderActions } from '../order-actions/order-actions.service.ts';
import { AwaitedCards } from '../settlement/awaited-cards.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import type { Store } from '../../ui/modal/storing-dialog.ts';

const NOT_DONE: Record<RegroupOperation, TextKey> = {
  SPLIT: 'order.lbl_not_split',
  MERGE: 'order.lbl_not_merged',
  OTHER: 'order.lbl_items_not_moved',
};

/** Which parts the orders have, and how many of each item at what total. */
function contentOf(orders: OrderRecord[]): string {
  const content = orders.map(
    ({ guestdata, orderdata, discountdata, extrachargedata, paymentdata, tipdata }) => {
      const sold = orderdata.flatMap(soldLinesOf);
      const parts = [...sold, ...discountdata, ...extrachargedata, ...paymentdata, ...tipdata];
      return [
        guestdata.tableunkid,
        parts.map((part) => [part.foliodetailunkid, part.void]),
        sold.map(({ quantity }) => quantity),
        orderdata.map(({ totalprice }) => totalprice),
      ];
    },
  );
  return JSON.stringify(content);
}

/** Reads the orders to regroup and saves the outcome. All of it rejects without a value once the user knows why. */
@Injectable({ providedIn: 'root' })
export class RegroupSave {
  private readonly orderOp = inject(OrderService);
  private readonly orderActions = inject(OrderActions);
  private readonly followUps = inject(FollowUps);
  private readonly transactionLockService = inject(TransactionLockService);
  private readonly awaitedCards = inject(AwaitedCards);
  private readonly storage = inject(StorageService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('ORDEROPERATION');

  async read(keys: readonly OrderRef[]): Promise<OrderRecord[]> {
    const orders = await this.orderActions.readForWork(keys);
    if (!orders) throw undefined;
    return orders;
  }

  /** For work that leaves less to pay on the orders than a card may still bring. */
  async readToDivide(keys: readonly OrderRef[]): Promise<OrderRecord[]> {
    if (!(await this.awaitedCards.mayGoOnWithout(keys))) throw undefined;
    return this.read(keys);
  }

  /**
   * Ends the orders and saves what `regroup` makes of them. They aren't locked while it asks its questions, so
   * they are read again: a line or a payment that another terminal has added would end with them. What `regroup`
   * gives to `store` is saved by then, and can be tried again when it is refused.
   */
  replace(
    keys: readonly OrderRef[],
    operation: RegroupOperation,
    regroup: (orders: OrderRecord[], store: Store<SplitMergeTransferSet>) => Promise<SplitMergeTransferSet>,
  ): Promise<SavedOrders> {
    return this.transactionLockService.askingOnce(async () => {
      const orders = await this.readToDivide(keys);
      const content = contentOf(orders);
      const save = async (set: SplitMergeTransferSet) => {
        const now = await this.read(keys);
        if (contentOf(now) === content) return this.save(set, operation, now);
        this.followUps.announceTables([...orders, ...now]);
        throw this.failures.refusal('Warning', text('order.lbl_changed_meanwhile'));
      };
      let saved: SavedOrders | undefined;
      const set = await regroup(orders, async (set) => !!(saved = await unlessDismissed(save(set))));
      return saved ?? save(set);
    });
  }

  /** One request for the whole set, so that it is stored whole or not at all. `before` are the orders as they stood. `noted` notes what is to be printed. */
  async save(
    set: SplitMergeTransferSet,
    operation: RegroupOperation,
    before: readonly OrderRecord[],
    noted = (send: () => Promise<SavedOrders>) => send(),
  ): Promise<SavedOrders> {
    try {
      return await this.loader.during(async () => {
        // Should the application die from here on, the numbers of the new orders stay taken.
        await this.storage.flush();
        return noted(() => this.orderOp.saveSpliteMergeTransfer(set, operation, before));
      });
    } catch (failure) {
      const fallback = text(isUnanswered(failure) ? 'order.lbl_regroup_unanswered' : NOT_DONE[operation]);
      throw this.failures.report(failure, { title: 'Warning', fallback });
    } finally {
      this.followUps.announceTables(Object.values(set));
    }
  }
}
