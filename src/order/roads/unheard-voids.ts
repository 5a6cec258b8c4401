import { inject, Injectable } from '@angular/core';
import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { ReasonType } from '../../core/enumerations.ts';
import { reasonRows } from '../../core/reason-rows.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { Failures } from '../../ui/failures.ts';
import { OrderApiService, type VoidReply } from '../api/order-api.service.ts';
import type { OrderHeader, OrderRecord } from '../engine/order-record.ts';
import { AfterVoid } from './after-void.ts';
import { MONEY_LASTS_MS, SentNotes } from './sent-notes.ts';

interface SentVoid {
  /** As they stood before the void. */
  orders: OrderRecord[];
  by: { reasonunkid: string; voidBy: string };
}

/** Sees to it that the kitchen and the guests hear of a void, whatever becomes of its answer or of this page. */
@Injectable({ providedIn: 'root' })
export class UnheardVoids {
  private readonly storage = inject(StorageService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly afterVoid = inject(AfterVoid);
  private readonly failures = new Failures('ORDEROPERATION');
  /** By the orders' ids at the back office. */
  private readonly notes = new SentNotes<SentVoid>(
    'pendingVoids',
    (sent, id, { isLate }) => this.isFollowedUp(sent, id, isLate),
    { lastsMs: MONEY_LASTS_MS },
  );

  /** Rejects when the orders haven't been voided, or when nobody can say yet. */
  async send(orders: OrderRecord[], by: SentVoid['by'], request: () => Promise<VoidReply>): Promise<void> {
    const sent = { orders, by };
    const id = orders.map(({ guestdata }) => guestdata.foliounkid).join();
    await this.notes.begin(id, sent);
    try {
      await this.followUp(sent, await request());
    } catch (failure) {
      // A refusal may be about a repeat, which browsers send by themselves.
      const isVoided = await this.isFollowedUp(sent, id).catch((error: unknown) => {
        this.notes.leave(id);
        throw isUnanswered(failure) ? new Refusal(text('order.lbl_void_unanswered'), error) : failure;
      });
      if (!isVoided) {
        // It may still be on its way.
        if (isUnanswered(failure)) this.notes.leave(id);
        else this.notes.end(id);
        throw failure;
      }
    }
    this.notes.end(id);
  }

  /** Whether nobody knows yet if this order has been voided. */
  isInDoubt(foliounkid: string): boolean {
    return this.notes.ids.some((id) => id.split(',').includes(foliounkid));
  }

  /** A split or a merge has used the order up here, so its void hasn't arrived. */
  giveUp(foliounkid: string): void {
    for (const id of this.notes.ids) if (id.split(',').includes(foliounkid)) this.notes.end(id);
  }

  /** For those that a dead line or a dead page has left. */
  settle(): Promise<void> {
    return this.notes.settle();
  }

  /** Rejects while the back office can't be asked. */
  private async isFollowedUp(sent: SentVoid, id: string, isLate = false): Promise<boolean> {
    const stored = await this.orderApiService.getmultiOrderData(id);
    // A colleague's split or merge voids what it has used up, too, and its dishes are still made.
    const isThisVoid = ({ isvoid, reasonunkid }: OrderHeader) =>
      !!isvoid && sameId(reasonunkid, sent.by.reasonunkid);
    const isVoided = stored.length > 0 && stored.every(({ guestdata }) => isThisVoid(guestdata));
    if (isVoided) await this.followUp(sent, this.replyTo(sent), isLate);
    return isVoided;
  }

  private followUp({ orders, by }: SentVoid, reply: VoidReply, isLate = false): Promise<void> {
    return this.afterVoid.followUp(reply, orders, by, isLate).catch(this.failures.log);
  }

  /** What the back office would have answered. */
  private replyTo({ orders, by }: SentVoid): VoidReply {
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
}
