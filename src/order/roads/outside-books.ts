import { inject, Injectable } from '@angular/core';
import { accepted } from '../../core/api/refusal.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { OrderBooks } from '../../core/sync/order-books.ts';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { within } from '../../platform/printing/within.ts';
import { Failures } from '../../ui/failures.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { blankOrder, type OrderRecord } from '../engine/order-record.ts';
import { HotelBooks } from './hotel/hotel-books.ts';
import { SentNotes } from './sent-notes.ts';
import { asVoid } from './void.rules.ts';
import { TaxOffice } from './tax-office.ts';

const RECEIPT_WAITS_MS = 5000;

const keyOf = ({ guestdata }: OrderRecord) => guestdata.guestunkid;

/**
 * What hotels and the tax office hold about orders follows these: every road that stores orders calls this before and
 * after. What somebody hasn't heard is noted, and told at the order's next save or by and by.
 */
@Injectable({ providedIn: 'root' })
export class OutsideBooks implements OrderBooks {
  private readonly orderApiService = inject(OrderApiService);
  private readonly storedCopies = inject(StoredCopies);
  private readonly hotelBooks = inject(HotelBooks);
  private readonly taxOffice = inject(TaxOffice);
  private readonly failures = new Failures('ORDEROPERATION');
  /** Headers, by client key: what is to be told depends on the order as it is then. */
  private readonly notes = new SentNotes<OrderRecord>('unheardOrders', (order) => this.catchUp(order), {
    lastsMs: 24 * 60 * 60_000,
    retryMs: 5 * 60_000,
  });

  /** The hotels hear first, since their ids go to the back office with the payments. Rejects when that can't be asked. */
  async beforeStoring(orders: OrderRecord[]): Promise<void> {
    const concerned = orders.filter((order) => this.concerns(order));
    await this.taxOffice.look(concerned);
    await this.note(concerned);
    await this.hotelBooks.settle(concerned);
  }

  /** `stored` is the back office's copy. It gets the tax office's answer, which its receipt must show. Never rejects. */
  async afterStoring(stored: OrderRecord, sent = stored): Promise<void> {
    this.hotelBooks.tellOfStandingCharges([sent]).catch(this.failures.log);
    const isTold = await this.taxOffice.tell(stored).catch(this.failures.log);
    await this.closeNote(sent, !!isTold && !this.hotelBooks.owes(stored));
  }

  /** Nobody knows of the order's changes, or no more than `stored` shows. */
  async afterRefusal(order: OrderRecord, stored?: OrderRecord): Promise<void> {
    await this.hotelBooks.takeBackUnstored(order, stored);
    this.giveUp(order);
  }

  /** Whatever has become of it is looked up later. */
  giveUp(order: OrderRecord): void {
    if (this.notes.find(keyOf(order))) this.notes.leave(keyOf(order));
  }

  /**
   * For payments that the back office counts already, such as a gateway's: only now do the others hear of them. Gives the
   * order as it is stored afterwards.
   */
  async afterPayment(paid: OrderRecord): Promise<OrderRecord> {
    const order = (await this.tellHotel(paid).catch(this.failures.log)) ?? paid;
    await this.afterStoring(order);
    return order;
  }

  /** Of orders that are sent without their dishes, the hotels can only hear afterwards. */
  async beforeBulk(orders: OrderRecord[]): Promise<void> {
    await this.taxOffice.look(orders).catch(this.failures.log);
  }

  /** A posting stores the order, too. Another room's charge is taken back only after it, or nobody would be charged. */
  async beforePosting(order: OrderRecord): Promise<void> {
    await this.taxOffice.look([order]);
    await this.hotelBooks.noteCharges(order);
    await this.note([order]);
  }

  async afterPosting(sent: OrderRecord, stored = sent): Promise<void> {
    await this.hotelBooks.settle([sent]);
    await this.afterStoring(stored, sent);
  }

  notPosted(order: OrderRecord): void {
    this.hotelBooks.keepCharges(order);
    this.giveUp(order);
  }

  /** `orders` are as they stand before the void. */
  async beforeVoiding(orders: OrderRecord[]): Promise<void> {
    await this.hotelBooks.settle(orders.map(asVoid));
  }

  async afterVoiding(orders: OrderRecord[]): Promise<void> {
    const voided = orders.map(asVoid);
    this.hotelBooks.tellOfStandingCharges(voided).catch(this.failures.log);
    await this.note(voided.filter((order) => this.concerns(order)));
    const isTold = await this.taxOffice.tellVoided(orders);
    for (const order of orders) await this.closeNote(order, isTold && !this.hotelBooks.owes(asVoid(order)));
  }

  settle(): Promise<void> {
    return this.notes.settle();
  }

  /** Before the order's receipt is printed again: it may have come without the tax office's code. */
  async settleOrder(guestunkid: string): Promise<void> {
    if (this.notes.find(guestunkid)) await within(RECEIPT_WAITS_MS, this.notes.settle());
  }

  /** False while the back office doesn't have it, undefined while somebody has yet to hear. */
  private async catchUp({ guestdata }: OrderRecord): Promise<boolean | undefined> {
    const [stored] = await this.storedCopies.of([blankOrder(guestdata)]);
    if (!stored) return false;
    const order = await this.tellHotel(stored, true);
    this.hotelBooks.tellOfStandingCharges([order]).catch(this.failures.log);
    const isTold = await this.taxOffice.tell(order, true);
    return (isTold && !this.hotelBooks.owes(order)) || undefined;
  }

  /** Its ids are to be stored, too. */
  private async tellHotel(stored: OrderRecord, isQuiet = false): Promise<OrderRecord> {
    if (!this.hotelBooks.owes(stored)) return stored;
    const order = { ...structuredClone(stored), ispmsactive: true };
    await this.hotelBooks.settle([order], isQuiet);
    if (JSON.stringify(order.paymentdata) === JSON.stringify(stored.paymentdata)) return stored;
    order.guestdata.updated_at = DateTimeUtil.getUTCDateTimeString();
    accepted(await this.orderApiService.syncOrder({ [keyOf(order)]: order }));
    return this.orderApiService.getOrderData(order.guestdata.foliounkid!);
  }

  private concerns(order: OrderRecord): boolean {
    return this.hotelBooks.owes(order) || this.taxOffice.concerns(order);
  }

  /** All at once: the page may die at any moment. */
  private async note(orders: OrderRecord[]): Promise<void> {
    await Promise.all(orders.map((order) => this.notes.begin(keyOf(order), blankOrder(order.guestdata))));
  }

  private async closeNote(order: OrderRecord, isHeard: boolean): Promise<void> {
    const isNoted = !!this.notes.find(keyOf(order));
    if (isHeard) return isNoted ? this.notes.end(keyOf(order)) : undefined;
    if (!isNoted) await this.note([order]);
    this.notes.leave(keyOf(order));
  }
}
