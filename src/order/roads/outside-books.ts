import { DestroyRef, inject, Injectable } from '@angular/core';
import { accepted, inSession } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { fiscalPrinters, tellsTaxOffice } from '../../core/device/tells-tax-office.ts';
import { OrderBooks } from '../../core/sync/order-books.ts';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { within } from '../../platform/printing/within.ts';
import { Failures } from '../../ui/failures.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { nothingDue } from '../engine/is-settled.ts';
import type { OrderHeader, OrderRecord, PaymentLine } from '../engine/order-record.ts';
import { concernsHotel, type HotelVoid } from '../engine/outside/hotel.ts';
import { isNewPayment } from '../engine/payment-facts.ts';
import { awaitsCharge, trailOf } from '../engine/settlement/account-trail.ts';
import { identityOf, namesOf, type OrderIdentity } from '../engine/stored-ids.ts';
import { dayOf } from './day-close.rules.ts';
import { EarlierSaves } from './earlier-saves.ts';
import { FreeOrders } from './free-orders.ts';
import { HotelBooks } from './hotel/hotel-books.ts';
import { type NoteAge, SentNotes } from './sent-notes.ts';
import { asVoid } from './void.rules.ts';
import { TaxOffice } from './tax-office/tax-office.ts';
import { TaxPrinter } from './tax-office/tax-printer.ts';

interface UnheardOrder extends OrderIdentity {
  /** It may never be stored as it is here, and a hotel hold something of that. */
  unsaved?: OrderRecord;
}

const RECEIPT_WAITS_MS = 5000;

/**
 * What hotels and the tax office hold about orders follows these: every road that stores orders calls this before and
 * after. What somebody hasn't heard is noted, and told at the order's next save or by and by.
 */
@Injectable({ providedIn: 'root' })
export class OutsideBooks implements OrderBooks {
  private readonly orderApiService = inject(OrderApiService);
  private readonly storedCopies = inject(StoredCopies);
  private readonly freeOrders = inject(FreeOrders);
  private readonly earlierSaves = inject(EarlierSaves);
  private readonly hotelBooks = inject(HotelBooks);
  private readonly taxOffice = inject(TaxOffice);
  private readonly storage = inject(StorageService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();
  /** What is to be told depends on the order as it is then. */
  private readonly notes = new SentNotes<UnheardOrder>(
    'unheardOrders',
    (sent, _, age) => (sent.unsaved ? this.takeBack(sent.unsaved, age) : this.catchUp(sent, age)),
    { lastsMs: Infinity, retryMs: 5 * 60_000 },
  );

  constructor() {
    inject(TaxPrinter).goOn = (order) => void this.lookAgain(order).catch(this.failures.log);
    // Only the terminal that has accepted his order has a note of it.
    inject(EventBus).subscribe(
      'contactless:order-paid',
      ({ orderInfo }) => this.afterGuestPaid(orderInfo),
      inject(DestroyRef),
    );
  }

  /** The hotels hear first, since their ids go to the back office with the payments. Rejects when that can't be asked. */
  async beforeStoring(orders: OrderRecord[]): Promise<void> {
    const concerned = orders.filter((order) => this.concerns(order));
    await this.taxOffice.look(concerned);
    await this.note(concerned);
    await this.hotelBooks.tell(concerned);
  }

  /** `stored` is the back office's copy. It gets the tax office's answer, which its receipt must show. Never rejects. */
  async afterStoring(stored: OrderRecord, sent = stored): Promise<void> {
    // A new one had no number yet.
    const named = { ...sent, guestdata: stored.guestdata };
    this.hotelBooks.tellOfStandingCharges([named]).catch(this.failures.log);
    const isTold = await this.taxOffice.tell(stored).catch(this.failures.log);
    const isOwed = this.hotelBooks.owes(stored) || this.hotelBooks.voidsAhead(stored).length > 0;
    const isHeard = !!isTold && !isOwed && !this.awaitsGuest(stored);
    await this.closeNote(named, isHeard);
  }

  /** Nobody knows of the order's changes, or no more than `stored` shows. */
  async afterRefusal(order: OrderRecord, stored?: OrderRecord): Promise<void> {
    // Over a list, nobody saves it again.
    if (!(await this.hotelBooks.takeBackUnstored(order, stored))) await this.abandon(order);
    this.giveUp(order);
  }

  /** Whatever has become of it is looked up later. */
  giveUp(order: OrderRecord): void {
    const noted = this.notedAs(order);
    if (noted) this.notes.leave(noted);
  }

  /** Its user won't save it any more. An earlier attempt may have arrived all the same: that is looked up later. */
  async abandon(order: OrderRecord): Promise<void> {
    if (!concernsHotel(order)) return;
    this.notes.leave(await this.noteUnsaved(order));
  }

  /** Hotels hear of payments before they are stored: whatever `save` leaves in doubt, or a dying page, is looked up later. */
  async whileCharging<Result extends { status: string }>(
    order: OrderRecord,
    save: () => Promise<Result>,
  ): Promise<Result> {
    if (!order.paymentdata.some(isCharged)) return save();
    const id = await this.noteCharges(order);
    let result: Result | undefined;
    try {
      return (result = await save());
    } finally {
      // Also what is refused may have been charged, by an earlier page.
      if (result?.status === 'success') this.notes.end(id);
      else this.notes.leave(id);
    }
  }

  /** Before the order is saved, whose note takes the place of this one. */
  async chargeFirst(order: OrderRecord, charge: () => Promise<void>): Promise<void> {
    const id = await this.noteCharges(order);
    await charge().catch((failure: unknown) => {
      this.notes.leave(id);
      throw failure;
    });
  }

  /**
   * For payments that the back office counts already, such as a gateway's: only now do the others hear of them. Gives the
   * order as it is stored afterwards.
   */
  async afterPayment(paid: OrderRecord): Promise<OrderRecord> {
    if (this.hotelBooks.owes(paid)) await this.claimNote(paid);
    const order = (await this.tellHotel(paid).catch(this.failures.log)) ?? paid;
    await this.afterStoring(order);
    return order;
  }

  /** Of orders that are sent without their dishes, the hotels can only hear afterwards. */
  async beforeBulk(orders: OrderRecord[]): Promise<void> {
    await this.taxOffice.look(orders).catch(this.failures.log);
  }

  /** A posting stores the order, too. Another room's charge is taken back only after it, or nobody would be charged. */
  async beforePosting(order: OrderRecord): Promise<HotelVoid[]> {
    await this.taxOffice.look([order]);
    const ahead = await this.hotelBooks.noteCharges(order);
    await this.note([order]);
    return ahead;
  }

  async afterPosting(sent: OrderRecord, stored = sent): Promise<void> {
    await this.hotelBooks.tell([sent]);
    await this.afterStoring(stored, sent);
  }

  /** `ahead` is what `beforePosting` gave. */
  notPosted(order: OrderRecord, ahead: HotelVoid[]): void {
    this.hotelBooks.keepCharges(ahead);
    this.giveUp(order);
  }

  /** `orders` are as they stand before the void. */
  async beforeVoiding(orders: OrderRecord[]): Promise<void> {
    // Should the void fail, the hotel has to charge them again, and the user to hear of a card that has its money back.
    const { hotelBooks } = this;
    await this.note(orders.filter((order) => hotelBooks.owes(asVoid(order)) || hotelBooks.owes(order)));
    await this.hotelBooks.tell(orders.map(asVoid));
  }

  /** Nobody knows yet, or they stand. */
  notVoided(orders: OrderRecord[]): void {
    for (const order of orders) this.giveUp(order);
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
  async settleOrder({ foliounkid }: Pick<OrderHeader, 'foliounkid'>): Promise<void> {
    // One without an id may be that order.
    const ids = this.notes.ids.map((id) => this.notes.find(id)?.guestdata.foliounkid);
    if (ids.some((id) => !id || id === foliounkid)) await within(RECEIPT_WAITS_MS, this.notes.settle());
  }

  /** Also at this order, of which nobody may expect news any more. */
  private async lookAgain(order?: OrderRecord): Promise<void> {
    if (order && !this.notedAs(order)) await this.closeNote(order, false);
    await this.settle();
  }

  /** False while the back office doesn't have it, undefined while somebody has yet to hear. */
  private async catchUp(sent: OrderIdentity, { isOver, isOld }: NoteAge): Promise<boolean | undefined> {
    // The void of a payment may still wait here, and by the back office's copy it would be charged again.
    if (await this.earlierSaves.isToGoUp(sent)) return undefined;
    const [stored] = await this.storedCopies.of([sent]);
    if (!stored) return false;
    if (this.isBeingVoided(stored)) return undefined;
    const ahead = this.hotelBooks.voidsAhead(stored);
    if (ahead.length && !isOver) return undefined;
    this.hotelBooks.keepCharges(ahead);
    this.hotelBooks.tellOfMissingCharge(stored);
    const order = await this.tellHotelLater(stored, !isOld);
    this.hotelBooks.tellOfStandingCharges([this.hotelBooks.ownShareOf(order)]).catch(this.failures.log);
    // The portal or a hotel that has refused it for days will go on doing so: this time the user has read why.
    const isTold = (await this.taxOffice.tell(order, true)) || (isOld && !fiscalPrinters().length);
    const isOwed =
      this.hotelBooks.owes(this.hotelBooks.ownShareOf(order)) &&
      // While somebody has the order open, the hotel hasn't been asked.
      (!isOld || !(await this.freeOrders.has(order)));
    return (isTold && !isOwed && !this.awaitsGuest(order) && this.isSignedIn) || undefined;
  }

  /** A session takes its settings along, and with them who is to be told. */
  private get isSignedIn(): boolean {
    return !!this.storage.read('islogin');
  }

  private async takeBack(order: OrderRecord, { isOver, isOld }: NoteAge): Promise<true | undefined> {
    if (!isOver || (await this.earlierSaves.isWaitingHere(order))) return undefined;
    const [stored] = await this.storedCopies.of([order]);
    return (await this.hotelBooks.takeBackGivenUp(structuredClone(order), stored, isOld)) || undefined;
  }

  /** Its own note: the order may be told of meanwhile. */
  private async noteUnsaved(unsaved: OrderRecord): Promise<string> {
    const id = String(this.common.getHashCode());
    await this.notes.begin(id, { ...identityOf(unsaved), unsaved });
    return id;
  }

  /** In place of earlier notes of the same charges: a payment that is taken anew after a reload has that of the first. */
  private async noteCharges(order: OrderRecord): Promise<string> {
    const isReplaced = (id: string) => {
      const unsaved = this.notes.find(id)?.unsaved;
      return !!unsaved && this.hotelBooks.holdsChargesOf(unsaved, order);
    };
    const earlier = this.notes.ids.filter(isReplaced);
    const noted = this.noteUnsaved(order);
    // In the same moment, should the page die.
    for (const id of earlier) this.notes.end(id);
    return noted;
  }

  /** The request may still be on its way. */
  private isBeingVoided({ guestdata }: OrderRecord): boolean {
    const ids = (this.storage.read('pendingVoids') ?? []).flatMap(({ id }) => id.split(','));
    return !guestdata.isvoid && ids.includes(String(guestdata.foliounkid));
  }

  /** Who has ordered by phone may pay so, too, and then no till stores anything. */
  private awaitsGuest(order: OrderRecord): boolean {
    const { contactless, terminalunkid, isvoid } = order.guestdata;
    const isOurs = sameId(terminalunkid, this.common.getFromTerminalConfig('terminalunkid'));
    const isOpen = !isvoid && !nothingDue(order, this.common.getCurDigitsAfterDecimal());
    return isOpen && isOurs && isOn(contactless?.iscontactless) && tellsTaxOffice();
  }

  private async afterGuestPaid(order: OrderRecord): Promise<void> {
    if (this.notedAs(order)) await this.afterPayment(order);
  }

  /** Its ids are stored with the order, so nobody may have that open. */
  private async tellHotelLater(stored: OrderRecord, isQuiet: boolean): Promise<OrderRecord> {
    const share = this.hotelBooks.ownShareOf(stored);
    if (!this.hotelBooks.owes(share)) return stored;
    if (stored.guestdata.isvoid) {
      await this.hotelBooks.tell([share], isQuiet);
      return stored;
    }
    return (await this.freeOrders.has(stored)) ? this.tellHotel(stored, isQuiet) : stored;
  }

  /** Its ids are to be stored, too. */
  private async tellHotel(stored: OrderRecord, isQuiet = false): Promise<OrderRecord> {
    if (!this.hotelBooks.owes(stored)) return stored;
    const order = { ...structuredClone(stored), ispmsactive: true };
    await this.hotelBooks.tell([order], isQuiet);
    if (JSON.stringify(order.paymentdata) === JSON.stringify(stored.paymentdata)) return stored;
    order.guestdata.updated_at = DateTimeUtil.getUTCDateTimeString();
    const reply = inSession(await this.orderApiService.syncOrder({ [order.guestdata.guestunkid]: order }));
    // A closed day takes no ids any more, and what the hotel holds is right all the same.
    if (reply.status === 'error' && isOfEarlierDay(order)) return order;
    accepted(reply);
    return this.orderApiService.getOrderData(order.guestdata.foliounkid!);
  }

  private concerns(order: OrderRecord): boolean {
    return this.hotelBooks.owes(order) || this.taxOffice.concerns(order);
  }

  /** All at once: the page may die at any moment. */
  private async note(orders: OrderRecord[]): Promise<void> {
    const note = async (order: OrderRecord) => {
      const [name, earlier] = [namesOf(order)[0], this.notedAs(order)];
      await this.notes.begin(name, identityOf(order));
      if (earlier && earlier !== name) this.notes.end(earlier);
    };
    await Promise.all(orders.map(note));
  }

  /** After a start, it may just be settled: both would ask the hotel. */
  private async claimNote(order: OrderRecord): Promise<void> {
    await this.note([order]);
    await within(RECEIPT_WAITS_MS, this.notes.settle());
  }

  /** One that is left has the order's id from now on. */
  private async closeNote(order: OrderRecord, isHeard: boolean): Promise<void> {
    const noted = this.notedAs(order);
    if (isHeard && this.isSignedIn) return noted ? this.notes.end(noted) : undefined;
    await this.note([order]);
    this.notes.leave(namesOf(order)[0]);
  }

  private notedAs(order: OrderRecord): string | undefined {
    return namesOf(order).find((name) => this.notes.find(name));
  }
}

/** By a hotel, before the back office has it, or as that gets it. */
const isCharged = (line: PaymentLine): boolean =>
  awaitsCharge(line) || (isNewPayment(line) && !!trailOf(line).charge);

const isOfEarlierDay = ({ guestdata }: OrderRecord): boolean =>
  dayOf(guestdata.time) < dayOf(DateTimeUtil.getWorkingDateTimeString());
