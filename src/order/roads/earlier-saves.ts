import { inject, Injectable } from '@angular/core';
import { filter, firstValueFrom, fromEvent, merge } from 'rxjs';
import { DatabaseService } from '../../core/database/database.service.ts';
import { holdsOthersChanges, isWaiting } from '../../core/database/local-orders.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { unansweredNote } from '../../core/sync/push-notes.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { Failures } from '../../ui/failures.ts';
import { bringsOnlyMoney, holdsNews } from '../engine/arrival.ts';
import type { OrderItemLine, OrderRecord, PaymentLine } from '../engine/order-record.ts';
import { isUnstored } from '../engine/payment-facts.ts';
import {
  isRenumbered,
  isSameOrder,
  isSamePart,
  type OrderIdentity,
  takeStoredIds,
} from '../engine/stored-ids.ts';
import { unsavedOrders } from './free-orders.ts';

/** What this device has stored or sent of an order behind the back of the screen that has it open. */
@Injectable({ providedIn: 'root' })
export class EarlierSaves {
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly syncService = inject(OrderSyncService);
  private readonly storedCopies = inject(StoredCopies);
  private readonly eventListener = inject(EventBus);
  private readonly storage = inject(StorageService);
  private readonly failures = new Failures('ORDEROPERATION');

  /** Whether another tab or dialog has saved the order on the device since this copy was opened. */
  async areInTheWay(order: OrderRecord): Promise<boolean> {
    return holdsOthersChanges(await this.localCopyAtRest(order), order);
  }

  /**
   * Before `sent` goes to the back office: gives it the ids of all that has gone up earlier, and notes on a
   * waiting local copy that it is under way. Rejects when the back office had to be asked, and couldn't be.
   * Gives the back office's copy if it shows that an attempt that was cut off has arrived.
   */
  async prepare(sent: OrderRecord): Promise<OrderRecord | undefined> {
    let arrived: OrderRecord | undefined;
    const isNew = !sent.guestdata.foliounkid;
    const local = await this.localCopy(sent);
    if (local) catchUp(sent, local);
    // An order that was kept on the device and has left it has been paid or voided since.
    if (sent.pushed || (local ? local.pushed : sent.unsynced)) {
      const [copy] = await this.internetService.whileReachable((signal) =>
        this.storedCopies.of([sent], signal),
      );
      const before = sent.pushed?.cutOff;
      // A new order is there because of it, also if the kitchen has yet to hear of its dishes.
      if (copy && before && (isNew || holdsNews(copy, before))) arrived = copy;
      if (copy && isRenumbered(sent, copy))
        this.eventListener.publish('app:orderRenumbered', {
          was: sent.guestdata.display_order_no,
          order: copy,
        });
      if (copy) catchUp(sent, copy, arrived && before);
    }
    if (!local || !isWaiting(local)) return arrived;
    await this.databaseService
      .amendOrders([sent.guestdata.guestunkid], (stored) => ({ ...stored, pushed: unansweredNote(sent) }))
      .catch(this.failures.log);
    return arrived;
  }

  /** The back office's copy, if it shows that a save whose answer nobody heard has arrived. */
  async arrivedUnheard(sent: OrderRecord): Promise<OrderRecord | undefined> {
    const [copy] = await this.storedCopies.of([sent]);
    return copy && !copy.guestdata.isvoid && holdsNews(copy, sent.orderdata) ? copy : undefined;
  }

  /** This device's copy, if a save that was cut off had been kept here: it goes up, whatever the screen is told. */
  async keptUnheard(order: OrderRecord): Promise<OrderRecord | undefined> {
    const local = await this.localCopy(order);
    return local && holdsNews(local, order.pushed?.cutOff ?? []) ? local : undefined;
  }

  /** This device has yet to send the order, or an order screen to save one of its payments. */
  async isWaitingHere(order: OrderRecord): Promise<boolean> {
    const unsaved = unsavedOrders(this.storage);
    const isLeft = (payment: PaymentLine) =>
      unsaved.some(({ paymentdata }) => paymentdata.some((other) => isSamePart(payment, other)));
    if (order.paymentdata.some((payment) => isUnstored(payment) && isLeft(payment))) return true;
    return this.isToGoUp(order);
  }

  /** This device has yet to send what it has of the order. */
  async isToGoUp(order: OrderIdentity): Promise<boolean> {
    const local = await this.localCopy(order);
    return !!local && isWaiting(local);
  }

  /** A waiting copy may be going up at this moment, and the two must not cross. */
  private async localCopyAtRest(order: OrderRecord): Promise<OrderRecord | undefined> {
    const local = await this.localCopy(order);
    if (!local || !isWaiting(local) || !this.syncService.getSyncingStatus()) return local;
    const ended = this.syncService.onSyncingStatus().pipe(filter((syncing) => !syncing));
    await this.internetService.whileReachable((signal) =>
      firstValueFrom(merge(ended, fromEvent(signal, 'abort'))),
    );
    return this.localCopy(order);
  }

  private async localCopy(order: OrderIdentity): Promise<OrderRecord | undefined> {
    const found = await this.databaseService.recallOrder(order.guestdata.guestunkid).catch(this.failures.log);
    return found?.find((local) => isSameOrder(order, local));
  }
}

/** What this device had yet to send may have gone up from under the screen. That alone doesn't put a payment behind. */
function catchUp(sent: OrderRecord, stored: OrderRecord, sentBefore?: OrderItemLine[]): void {
  takeStoredIds(sent, stored, sentBefore);
  if (sent.unsynced && bringsOnlyMoney(sent, stored)) sent.guestdata.hash_code = stored.guestdata.hash_code;
}
