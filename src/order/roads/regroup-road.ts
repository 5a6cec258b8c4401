import { inject, Injectable } from '@angular/core';
import { isAccepted, Refusal } from '../../core/api/refusal.ts';
import { SureSending } from '../../core/api/sure-sending.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { Failures } from '../../ui/failures.ts';
import {
  OrderApiService,
  type OrderMap,
  type RegroupOperation,
  type SavedOrders,
} from '../api/order-api.service.ts';
import { isOn } from '../engine/amounts.ts';
import { arrivalOf } from '../engine/arrival.ts';
import { ABSORBED, type OrderRecord } from '../engine/order-record.ts';
import { DayCloseGate } from './day-close-gate.ts';
import { FollowUps } from './follow-ups.ts';
import { GuestDishes } from './guest-dishes.ts';
import { prepareToStore } from './prepare-to-store.ts';
import { OutsideBooks } from './outside-books.ts';
import { OwedReceipts } from './owed-receipts.ts';
import { markedAsSaved } from './save.rules.ts';
import { NEEDS_INTERNET } from './save-road.ts';
import { StoredOrders } from './stored-orders.ts';
import { UnheardVoids } from './unheard-voids.ts';

/** Stores what a split, merge or transfer makes of some orders: all of it, or nothing. */
@Injectable({ providedIn: 'root' })
export class RegroupRoad {
  private readonly orderApiService = inject(OrderApiService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly syncService = inject(OrderSyncService);
  private readonly storedCopies = inject(StoredCopies);
  private readonly storedOrders = inject(StoredOrders);
  private readonly owedReceipts = inject(OwedReceipts);
  private readonly guestDishes = inject(GuestDishes);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly unheardVoids = inject(UnheardVoids);
  private readonly followUps = inject(FollowUps);
  private readonly dayCloseGate = inject(DayCloseGate);
  private readonly failures = new Failures('ORDEROPERATION');

  /** `before` are the orders as they stood: what guests have ordered by phone is on others by now. */
  async saveSpliteMergeTransfer(
    orders: OrderMap,
    operation?: RegroupOperation,
    before: readonly OrderRecord[] = [],
  ): Promise<SavedOrders> {
    for (const order of Object.values(orders)) {
      if (order.guestdata.updated !== ABSORBED) prepareToStore(order);
    }
    if (!(await this.internetService.isReachable())) throw new Refusal(NEEDS_INTERNET);
    const sending = new SureSending(
      async (sent: OrderMap): Promise<SavedOrders> => {
        const reply = await this.orderApiService.saveSpliteMergeTransfer(sent, operation);
        // The refusal may be about a repeat, which browsers send by themselves.
        const stored = !isAccepted(reply) && (await this.findRegrouped(Object.values(sent)));
        return stored || this.dayCloseGate.accepted(reply);
      },
      (sent) => this.findRegrouped(Object.values(sent)),
    );
    await this.outsideBooks.beforeStoring(Object.values(orders));
    // Without an answer, nobody may open them offline and be paid for what is on other orders by now.
    for (const { guestdata } of Object.values(orders))
      if (guestdata.updated === ABSORBED)
        await this.databaseService.deleteOrder(guestdata.guestunkid).catch(this.failures.log);
    const reply = await sending.send(orders).catch((failure: unknown) => {
      for (const order of Object.values(orders)) this.outsideBooks.giveUp(order);
      // It brings back what is still there.
      this.syncService.startSyncProcess('autoSync');
      throw failure;
    });
    for (const { guestdata } of Object.values(orders))
      if (guestdata.updated === ABSORBED) this.unheardVoids.giveUp(guestdata.foliounkid ?? '');
    this.followUps.updateSequenceNo();
    this.failures.onlyLog(...before.map((order) => () => this.guestDishes.tellKitchen(order)));
    for (const order of Object.values(orders)) this.keepRegrouped(order, reply).catch(this.failures.log);
    return reply;
  }

  /** What the back office would have answered, if it holds all of the orders as they were sent. */
  private async findRegrouped(orders: OrderRecord[]): Promise<SavedOrders | false> {
    const copies = await this.storedCopies.of(orders);
    const isStored = (order: OrderRecord, index: number) => {
      const copy = copies[index];
      if (order.guestdata.updated === ABSORBED) return !copy || !!copy.guestdata.isvoid;
      return arrivalOf(order, copy) !== 'no';
    };
    if (!orders.every(isStored)) return false;
    const saved_orders = copies.map((copy, index) => ({
      guestunkid: orders[index].guestdata.guestunkid,
      foliounkid: copy?.guestdata.foliounkid ?? '',
    }));
    return { saved_orders };
  }

  private async keepRegrouped(order: OrderRecord, { saved_orders = [] }: SavedOrders): Promise<void> {
    if (order.guestdata.updated === ABSORBED) return;
    const key = order.guestdata.guestunkid;
    const id = order.guestdata.foliounkid;
    const entry = saved_orders.find(({ foliounkid, guestunkid, oldguestunkid }) =>
      id ? String(foliounkid) === id : key === (oldguestunkid || guestunkid),
    );
    if (!entry) return;
    order.guestdata.foliounkid = String(entry.foliounkid);
    const stored = await this.orderApiService.getOrderData(order.guestdata.foliounkid);
    // What is new in it, the guests have ordered before.
    const followed = await this.storedOrders.follow({ sent: markedAsSaved(order), stored, by: 'regroup' });
    // Of what is left on it, all has been paid.
    if (isOn(order.guestdata.generateReceiptNo)) this.owedReceipts.print(followed, 'by switch');
  }
}
