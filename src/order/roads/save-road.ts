import { inject, Injectable } from '@angular/core';
import { isAccepted, isUnanswered, mayHaveArrived, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { MenuStock } from '../../core/records/master-data.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { MAY_HAVE_ARRIVED, unansweredNote } from '../../core/sync/push-notes.ts';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { text } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { GuestNotificationService } from '../api/guest-notification.service.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { type Arrival, arrivalOf, hasSameLines } from '../engine/arrival.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderHeader, OrderRecord, PaymentLine } from '../engine/order-record.ts';
import { concernsHotel } from '../engine/outside/hotel.ts';
import { isTakenHere, isVoidedHere } from '../engine/payment-facts.ts';
import { trailOf } from '../engine/settlement/account-trail.ts';
import { isExternalPosting } from '../engine/settlement/tenders.ts';
import { hasSameGuest } from '../engine/stored-ids.ts';
import { Failures } from '../../ui/failures.ts';
import { CashBack } from './cash-back.ts';
import { DayCloseGate } from './day-close-gate.ts';
import { EarlierSaves } from './earlier-saves.ts';
import { FollowUps } from './follow-ups.ts';
import { GuestDishes } from './guest-dishes.ts';
import { AccountPostings } from './hotel/account-postings.ts';
import { orderParams } from '../order-arithmetic.ts';
import { checkTotal, prepareToStore } from './prepare-to-store.ts';
import { OutsideBooks } from './outside-books.ts';
import { awaitsNumber, contentOf, isPaidAnew, markedAsSaved } from './save.rules.ts';
import { StoredOrders } from './stored-orders.ts';

export type SaveResult =
  /** `foliounkid` is empty while the order is only on this device. */
  | { status: 'success'; foliounkid: string; data: OrderRecord; stockitem?: MenuStock[] }
  /**
   * The back office or this device holds a newer version; nothing was stored now.
   * `arrived` is that version, if it holds what a save that was cut off has brought.
   */
  | { status: 'orderchanged'; message?: string; arrived?: OrderRecord };

export const NEEDS_INTERNET = 'You need an internet connection to perform this operation.';

/** Makes a changed order durable: at the back office when that answers, else on the device. */
@Injectable({ providedIn: 'root' })
export class SaveRoad {
  private readonly orderApiService = inject(OrderApiService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly syncService = inject(OrderSyncService);
  private readonly storedCopies = inject(StoredCopies);
  private readonly guestNotificationService = inject(GuestNotificationService);
  private readonly earlierSaves = inject(EarlierSaves);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly accountPostings = inject(AccountPostings);
  private readonly followUps = inject(FollowUps);
  private readonly cashBack = inject(CashBack);
  private readonly guestDishes = inject(GuestDishes);
  private readonly storedOrders = inject(StoredOrders);
  private readonly dayCloseGate = inject(DayCloseGate);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();
  /** By client key. */
  private readonly running = new Map<string, { content: string; result: Promise<SaveResult> }>();

  /** The same order handed in twice is saved once; a changed one waits for the save before it. */
  finishOrder(order: OrderRecord): Promise<SaveResult> {
    const key = order.guestdata.guestunkid;
    order.draft ??= this.common.getHashCode();
    const content = contentOf(order);
    const earlier = this.running.get(key);
    if (earlier?.content === content) return earlier.result;

    const save = () => this.outsideBooks.whileCharging(order, () => this.save(order));
    const result = (earlier ? earlier.result.then(save, save) : save()).finally(() => {
      if (this.running.get(key)?.result === result) this.running.delete(key);
    });
    this.running.set(key, { content, result });
    return result;
  }

  private async save(order: OrderRecord): Promise<SaveResult> {
    const result = await this.store(order).catch(async (failure: unknown) => {
      if (mayHaveArrived(failure)) this.outsideBooks.giveUp(order);
      else await this.outsideBooks.afterRefusal(order);
      throw failure;
    });
    if (result.status === 'success') {
      // Kept on the device, it goes up later.
      if (!result.foliounkid) this.outsideBooks.giveUp(order);
      return result;
    }
    result.arrived ??= await this.earlierSaves.keptUnheard(order);
    await this.outsideBooks.afterRefusal(order, result.arrived);
    return result;
  }

  private async store(order: OrderRecord): Promise<SaveResult> {
    checkTotal(order);
    order.menuitemstockisactive = this.common.menuitemstockisactive();
    // There the order can't wait on the device for the next ping.
    if (AppPlatform.isWeb) await this.internetService.isReachable();
    // A posting that gets no answer can't be sent again, so none is tried on a line that is known to be dead.
    const mustWait = concernsHotel(order) && !this.internetService.online;
    if (this.internetService.isInternetConnected() && !mustWait) return this.saveOnline(order);
    if (AppPlatform.isWeb) throw new Refusal(NEEDS_INTERNET);
    const pushed = order.pushed && { ...MAY_HAVE_ARRIVED, quantities: order.pushed.quantities };
    return this.saveOnDevice({ ...this.copyToSend(order), pushed });
  }

  /** Should the save be refused, the order may have something due by the next one. */
  private copyToSend(order: OrderRecord): OrderRecord {
    const sent = structuredClone(order);
    prepareToStore(sent);
    return sent;
  }

  private async saveOnline(order: OrderRecord): Promise<SaveResult> {
    if (await this.earlierSaves.areInTheWay(order)) return { status: 'orderchanged' };
    let sent = this.copyToSend(order);
    let reply, arrived;
    try {
      // It would be refused once the hotel has taken the charge back, and nobody here could charge it again.
      if (order.paymentdata.some(isChargeVoidedHere) && (await this.dayCloseGate.hasClosedDayOf(order)))
        throw new Refusal(text('payment.lbl_hotel_day_closed'));
      await this.outsideBooks.beforeStoring([order]);
      // Now its payments have the hotel's ids.
      sent = this.copyToSend(order);
      arrived = await this.earlierSaves.prepare(sent);
      reply = await this.orderApiService.syncOrder({ [sent.guestdata.guestunkid]: sent });
    } catch (error) {
      if (isUnanswered(error)) return this.saveUnanswered(order, sent, error);
      throw error;
    }
    this.followUps.updateSequenceNo();
    if (reply.status === 'orderchanged') {
      // Perhaps by this very save: browsers repeat a request by themselves, unseen.
      const copy = await this.copyOf(sent);
      if (wholeArrivalOf(order, sent, copy) === 'yes') return this.stored(sent, copy!);
      const refused: SaveResult = { ...reply, status: 'orderchanged', arrived };
      return sent.unsynced ? this.saveByMerging(sent, refused) : refused;
    }
    // The day may have been closed since it has arrived.
    if (!isAccepted(reply) && arrived && wholeArrivalOf(order, sent, arrived) === 'yes')
      return this.stored(sent, arrived);
    this.dayCloseGate.accepted(reply);

    const foliounkid = String(reply.foliounkid);
    let unread: unknown;
    const copy = await this.orderApiService.getOrderData(foliounkid).catch((error: unknown): undefined => {
      this.failures.log((unread = error));
    });
    // That was the rest of the answer.
    if (!copy && awaitsNumber(sent)) return this.saveUnanswered(order, sent, unread, foliounkid);
    const data = await this.afterSave(sent, foliounkid, copy, reply.stockitem);
    return { ...reply, status: 'success', foliounkid, data };
  }

  /** The save may or may not have arrived; the synchronisation looks before it sends. `foliounkid`: if that much was answered. */
  private async saveUnanswered(
    order: OrderRecord,
    sent: OrderRecord,
    error: unknown,
    foliounkid = sent.guestdata.foliounkid,
  ): Promise<SaveResult> {
    this.internetService.pingServer().catch(this.failures.log);
    const keep = () => this.saveOnDevice({ ...sent, pushed: unansweredNote(sent) }, error);
    // On the web nothing could look later.
    if (!AppPlatform.isWeb && !(awaitsNumber(sent) && this.internetService.online)) return keep();
    const named = { ...sent, guestdata: { ...sent.guestdata, foliounkid } };
    const copy = await this.copyOf(named, error).catch((failure: unknown): undefined => {
      if (AppPlatform.isWeb) throw failure;
    });
    const arrival = wholeArrivalOf(order, sent, copy);
    if (arrival === 'yes') return this.stored(sent, copy!);
    if (!AppPlatform.isWeb) return keep();
    throw new Refusal(text(arrival === 'no' ? 'order.lbl_save_not_arrived' : 'order.lbl_save_unanswered'));
  }

  /** The back office's. Without it nobody knows whether the order has been saved, and the next attempt looks again. */
  private async copyOf(sent: OrderRecord, unanswered?: unknown): Promise<OrderRecord | undefined> {
    const [copy] = await this.internetService
      .whileReachable((signal) => this.storedCopies.of([sent], signal))
      .catch((error: unknown) => {
        throw new Refusal(text('order.lbl_save_unanswered'), unanswered ?? error);
      });
    return copy;
  }

  private async stored(sent: OrderRecord, copy: OrderRecord): Promise<SaveResult> {
    const foliounkid = copy.guestdata.foliounkid!;
    return { status: 'success', foliounkid, data: await this.afterSave(sent, foliounkid, copy) };
  }

  /**
   * A copy with offline changes is behind as soon as those have gone up, and until then opening the order
   * again gives the same copy. So it goes the way that they go: the synchronisation merges it.
   * Not a new payment, though: somebody else may have taken the money already.
   */
  private async saveByMerging(sent: OrderRecord, refused: SaveResult): Promise<SaveResult> {
    const result = sent.paymentdata.some(isTakenHere)
      ? refused
      : await this.saveOnDevice({ ...sent, pushed: undefined });
    this.syncService.startSyncProcess('autoSync');
    return result;
  }

  private async afterSave(
    sent: OrderRecord,
    foliounkid: string,
    copy: OrderRecord | undefined,
    stock?: MenuStock[],
  ): Promise<OrderRecord> {
    const stored = copy ?? {
      ...markedAsSaved({ ...sent, guestdata: { ...sent.guestdata, foliounkid } }),
      // Its new parts have yet to learn their ids.
      pushed: unansweredNote(sent),
      ...{ unsynced: false, edition: undefined, draft: undefined },
    };
    const charged = sent.ispmsactive && sent.paymentdata.find((line) => isTakenHere(line) && isLive(line));
    if (charged) this.failures.onlyLog(() => this.accountPostings.reportReceipt(charged, stored.guestdata));
    return this.storedOrders.follow({ sent, stored, stock, by: 'save' });
  }

  private async saveOnDevice(order: OrderRecord, unanswered?: unknown): Promise<SaveResult> {
    // Without a number nobody could call it out.
    if (!order.guestdata.display_order_no)
      Object.assign(order.guestdata, { manageordno: '0', display_order_no: orderParams.ownNumber() });
    const saved = { ...markedAsSaved(order), unsynced: true };
    // The tax office's code stands for the sale before, and the receipt comes out now.
    if (isPaidAnew(order)) delete saved.guestdata.FISCAL;
    const isStored = await this.databaseService
      .saveOrder(saved.guestdata.guestunkid, saved)
      .catch((error: unknown) => {
        this.failures.log(error);
        throw new Refusal(text('order.lbl_storage_full'), unanswered);
      });
    if (!isStored) return { status: 'orderchanged' };
    this.failures.onlyLog(
      ...this.followUps
        .guestEventsOf(order)
        .map((event) => () => this.guestNotificationService.keepNotification(order, event)),
      () => this.cashBack.afterSave(order),
      () => this.followUps.takeOffStock(order),
      () => this.guestDishes.tellKitchen(order, saved),
    );
    return { status: 'success', foliounkid: '', data: { ...saved, edition: saved.draft, draft: undefined } };
  }
}

/**
 * What was there before `sent` has its ids in that: it may be an earlier version, from which the user has gone on, or void by
 * now. If that has brought the money, too, it counts all the same: a bill that shows as unpaid would be paid twice.
 */
function wholeArrivalOf(order: OrderRecord, sent: OrderRecord, copy: OrderRecord | undefined): Arrival {
  if (!copy) return 'no';
  const isStored = () => isStillAsCutOff(order, copy) || arrivalOf(sent, copy) !== 'no';
  const counts = order.paymentdata.some(isTakenHere) || (!copy.guestdata.isvoid && isStored());
  return counts ? arrivalOf(order, copy) : 'no';
}

/** Then whatever differs in the back office's copy is a colleague's. */
function isStillAsCutOff({ guestdata, orderdata, pushed }: OrderRecord, copy: OrderRecord): boolean {
  const isSameAs = (header: OrderHeader) => hasSameGuest(guestdata, header);
  return (
    (isSameAs(copy.guestdata) || !!pushed?.headers?.every(isSameAs)) &&
    hasSameLines({ orderdata }, { orderdata: pushed?.cutOff ?? [] })
  );
}

const isChargeVoidedHere = (payment: PaymentLine) =>
  isVoidedHere(payment) && (isExternalPosting(payment) || !!trailOf(payment).charge);
