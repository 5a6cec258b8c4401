import { inject, Injectable } from '@angular/core';
import { isUnanswered, messageOf, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { isWaiting } from '../../core/database/local-orders.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import type { Numeric } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { TransactionLockService } from '../api/transaction-lock.service.ts';
import { TypedNames } from '../api/typed-names.ts';
import { isSettled } from '../engine/is-settled.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { Failures } from '../../ui/failures.ts';
import { UnheardVoids } from './unheard-voids.ts';

/** An order as the lists know it; one that is only on this device has no `foliounkid`. */
export interface OrderRef {
  guestunkid: string;
  foliounkid?: string;
}

function readFailure(error: unknown): never {
  throw new Refusal(messageOf(error) || text('dinein.lbl_order_not_read'), error);
}

/** Fetches saved orders to work on. Rejects with a `Refusal` to show, or with nothing once the user knows why. */
@Injectable({ providedIn: 'root' })
export class RecallRoad {
  private readonly orderApiService = inject(OrderApiService);
  private readonly transactionLockService = inject(TransactionLockService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly eventListener = inject(EventBus);
  private readonly unheardVoids = inject(UnheardVoids);
  private readonly typedNames = inject(TypedNames);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** With `evenVoid` the caller only shows an order that has been voided. */
  async recallOrder(ref: OrderRef & { due?: Numeric }, { evenVoid = false } = {}): Promise<OrderRecord> {
    this.checkRight(Number(ref.due) === 0);
    const order = await this.getOrder(ref, { evenVoid });
    // It may have been paid since the list was read.
    if (!order.guestdata.isvoid && isSettled(order, this.common.getCurDigitsAfterDecimal()))
      this.checkRight(true);
    return order;
  }

  async initSettleOrder(ref: OrderRef): Promise<OrderRecord> {
    this.checkMaySettle();
    return this.getOrder(ref);
  }

  /** Before any order is read to be settled, alone or with others. */
  checkMaySettle(): void {
    if (!this.common.hasPrivilege(Privilege.settleOrder))
      throw new Refusal("You don't have access to settle this order");
  }

  /** Until the synchronisation has run, a copy changed offline is the order, also when the network is back. */
  async getOrder({ guestunkid, foliounkid }: OrderRef, { evenVoid = false } = {}): Promise<OrderRecord> {
    if (!foliounkid || !this.internetService.online) return this.getLocalOrder(guestunkid);
    try {
      return await this.transactionLockService.readWhenFree(foliounkid, async () => {
        const local = (await this.getOfflineOrder(guestunkid).catch(this.failures.log))?.[0];
        const waits = local && isWaiting(local) && (local.guestdata.foliounkid || foliounkid) === foliounkid;
        if (waits) return local;
        const read = evenVoid
          ? this.orderApiService.getOrderData(foliounkid)
          : this.getUnlessVoided(foliounkid);
        return [await read].flat()[0];
      });
    } catch (error) {
      if (!isUnanswered(error)) throw error;
      this.internetService.pingServer().catch(this.failures.log);
      return this.getLocalOrder(guestunkid);
    }
  }

  /**
   * Before work on the back office's copies of whole orders: that would pass over the lines and payments
   * which were saved offline. Rejects false once the user knows.
   */
  async checkSynchronised(foliounkids: string): Promise<void> {
    if ((await this.waitingCopies(foliounkids)).size)
      throw this.failures.refusal('Warning', text('order.lbl_changes_on_device'));
  }

  /** One order for one id, a list for several. */
  async ContinueNetLockAndGetOrder(foliounkid: string): Promise<OrderRecord | OrderRecord[]> {
    await this.checkSynchronised(foliounkid);
    return this.transactionLockService.readWhenFree(foliounkid, () => this.getUnlessVoided(foliounkid));
  }

  /** A list may still show what another terminal has voided, split or merged since. It hears of that, too. */
  async getUnlessVoided(foliounkid: string): Promise<OrderRecord | OrderRecord[]> {
    const orders = await this.orderApiService.getOrderData(foliounkid);
    const found = [orders].flat();
    const voided = found.filter(({ guestdata }) => guestdata.isvoid);
    if (!voided.length && found.length === foliounkid.split(',').length) return orders;
    this.eventListener.publish('order:stored', voided);
    const numbers = voided.map(({ guestdata }) => `#${guestdata.display_order_no}`);
    throw new Refusal([...numbers, text('order.lbl_changed_meanwhile')].join(' '));
  }

  async getOrderForSplitMerge({ foliounkid }: Required<OrderRef>): Promise<OrderRecord | OrderRecord[]> {
    if (!(await this.internetService.isReachable())) throw this.failures.noInternet();
    return this.ContinueNetLockAndGetOrder(foliounkid);
  }

  /** Without a lock check; both keys may be lists joined by ",". */
  getOrderUnConditionally({ guestunkid, foliounkid }: OrderRef): Promise<OrderRecord[]> {
    const orders =
      foliounkid && this.internetService.online
        ? this.latestCopies(foliounkid)
        : this.localCopies(guestunkid);
    return orders.catch(readFailure);
  }

  async getOfflineOrder(guestunkid: string): Promise<OrderRecord[] | null> {
    const orders = await this.localCopies(guestunkid);
    return orders[0]?.guestdata.guestunkid === guestunkid ? orders : null;
  }

  private checkRight(isPaid: boolean): void {
    const needed = isPaid ? Privilege.recallSettledOrder : Privilege.recallRunningOrder;
    if (!this.common.hasPrivilege(needed)) throw new Refusal("You don't have access to recall this order");
  }

  private async getLocalOrder(guestunkid: string): Promise<OrderRecord> {
    const [local] = await this.localCopies(guestunkid).catch(readFailure);
    if (!local) throw new Refusal(text('order.lbl_not_on_device'));
    // What was paid on it meanwhile would go with it.
    if (this.unheardVoids.isInDoubt(local.guestdata.foliounkid ?? ''))
      throw new Refusal(text('order.lbl_void_in_doubt'));
    return local;
  }

  /** The synchronisation stores what the back office gives. */
  private async localCopies(guestunkids: string): Promise<OrderRecord[]> {
    return this.typedNames.restore(await this.databaseService.recallMultipleOrder(guestunkids));
  }

  private async latestCopies(foliounkids: string): Promise<OrderRecord[]> {
    const waiting = await this.waitingCopies(foliounkids);
    const stored = await this.orderApiService.getmultiOrderData(foliounkids);
    return stored.map((order) => waiting.get(order.guestdata.foliounkid ?? '') ?? order);
  }

  /** By `foliounkid`. */
  private async waitingCopies(foliounkids: string): Promise<Map<string, OrderRecord>> {
    const waiting = (await this.databaseService.getAllOrders()).filter(isWaiting);
    const copies = foliounkids.split(',').flatMap((id) => {
      const order = waiting.find(({ guestdata }) => guestdata.foliounkid === id);
      return order ? [[id, order] as const] : [];
    });
    return new Map(copies);
  }
}
