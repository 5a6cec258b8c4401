import { DestroyRef, inject, Injectable } from '@angular/core';
import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { ReasonType } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { reasonRows } from '../../core/reason-rows.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';
import { Failures } from '../../ui/failures.ts';
import { OrderApiService, type VoidReply } from '../api/order-api.service.ts';
import { OWED_FOR_MS } from '../engine/kitchen.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { AfterVoid } from './after-void.ts';

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** Voids that are on their way to the back office, or whose answer nobody has heard. */
    pendingVoids: PendingVoid[];
  }
}

interface PendingVoid {
  tab: string;
  outlet: string;
  /** As they stood before the void. */
  orders: OrderRecord[];
  by: { reasonunkid: string; voidBy: string };
  /** Milliseconds since 1970. */
  at: number;
}

/** Sees to it that the kitchen and the guests hear of a void, whatever becomes of its answer or of this page. */
@Injectable({ providedIn: 'root' })
export class UnheardVoids {
  private readonly storage = inject(StorageService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly afterVoid = inject(AfterVoid);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();
  private readonly underWay = new Set<string>();

  constructor() {
    const onNetwork = ({ data }: { data: string }) => data === 'online' && this.settle();
    inject(EventBus).subscribe('app:InternetStatus', onNetwork, inject(DestroyRef));
  }

  /** Rejects when the orders haven't been voided, or when nobody can say yet. */
  async send(orders: OrderRecord[], by: PendingVoid['by'], request: () => Promise<VoidReply>): Promise<void> {
    void claimTab(THIS_TAB);
    const pending = { tab: THIS_TAB, outlet: this.common.getOutletID(), orders, by, at: Date.now() };
    this.underWay.add(keyOf(pending));
    this.storage.add('pendingVoids', [...this.pending, pending]);
    await this.storage.flush();
    try {
      await this.followUp(pending, await request());
    } catch (failure) {
      // A refusal may be about a repeat, which browsers send by themselves.
      const isVoided = await this.isFollowedUp(pending).catch((error: unknown) => {
        throw isUnanswered(failure) ? new Refusal(text('order.lbl_void_unanswered'), error) : failure;
      });
      if (!isVoided) throw failure;
    } finally {
      this.underWay.delete(keyOf(pending));
    }
  }

  /** For those that a dead line or a dead page has left. */
  async settle(): Promise<void> {
    for (const pending of this.pending) {
      if (this.underWay.has(keyOf(pending)) || !sameId(pending.outlet, this.common.getOutletID())) continue;
      if (await claimTab(pending.tab)) await this.isFollowedUp(pending).catch(this.failures.log);
    }
  }

  /** Rejects while the back office can't be asked. */
  private async isFollowedUp(pending: PendingVoid): Promise<boolean> {
    const stored = await this.orderApiService.getmultiOrderData(keyOf(pending));
    const isVoided = stored.length > 0 && stored.every(({ guestdata }) => guestdata.isvoid);
    if (isVoided) await this.followUp(pending, this.replyTo(pending));
    else this.forget(pending);
    return isVoided;
  }

  private async followUp(pending: PendingVoid, reply: VoidReply): Promise<void> {
    await this.afterVoid.followUp(reply, pending.orders, pending.by).catch(this.failures.log);
    this.forget(pending);
  }

  /** What the back office would have answered. */
  private replyTo({ orders, by }: PendingVoid): VoidReply {
    const reasons = reasonRows(this.storage.read('APP_reason'), ReasonType.VoidOrder);
    return {
      notification_data: orders.map(({ guestdata }) => ({
        foliounkid: guestdata.foliounkid!,
        username: this.storage.read('APP_user')?.[by.voidBy],
        orderno: guestdata.display_order_no,
        reason: reasons.find(({ id }) => sameId(id, by.reasonunkid))?.value,
        orderdate: guestdata.time,
      })),
      contactless: orders.flatMap(({ guestdata: { contactless } }) =>
        contactless?.device_UUID ? contactless : [],
      ),
    };
  }

  private get pending(): PendingVoid[] {
    return (this.storage.read('pendingVoids') ?? []).filter(({ at }) => Date.now() - at < OWED_FOR_MS);
  }

  private forget(done: PendingVoid): void {
    this.storage.add(
      'pendingVoids',
      this.pending.filter((pending) => keyOf(pending) !== keyOf(done)),
    );
  }
}

/** The orders' ids at the back office. */
const keyOf = ({ orders }: PendingVoid) => orders.map(({ guestdata }) => guestdata.foliounkid).join();
