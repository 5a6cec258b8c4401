import { inject, Injectable } from '@angular/core';
import { accepted, isUnanswered, Refusal } from '../../../core/api/refusal.ts';
import { Common } from '../../../core/common.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import type { MenuStock, PaymentTypeRecord } from '../../../core/records/master-data.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { isOn } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { OrderApiService } from '../../api/order-api.service.ts';
import type { PostingReply } from '../../api/pms.service.ts';
import { isLive } from '../../engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import { idOf } from '../../engine/settlement/account-trail.ts';
import { Settlement } from '../../engine/settlement/settlement.ts';
import { isExternalPosting, isOwnPosting } from '../../engine/settlement/tenders.ts';
import { storedMaster } from '../../stored-master.ts';
import { Failures } from '../../../ui/failures.ts';
import { DayCloseGate } from '../day-close-gate.ts';
import { bringToDay } from '../day-close.rules.ts';
import { FollowUps } from '../follow-ups.ts';
import { orderParams, paymentFactory } from '../../order-arithmetic.ts';
import { checkTotal, prepareToStore } from '../prepare-to-store.ts';
import { OutsideBooks } from '../outside-books.ts';
import { PaymentLookup } from '../payment-lookup.ts';
import { Reversals } from '../reversals.ts';
import { StoredOrders } from '../stored-orders.ts';
import { type AskedTender, TenderChecks } from '../tender-checks.ts';
import { AccountPostings } from './account-postings.ts';
import { HotelRequests, isDone, type PostingPayment, UnmappedCategory } from './hotel-requests.ts';
import { postingConfigOf, type RoomInfo, roomInfoOf, type Sign } from './posting-forms.ts';

/** Charges an order to a guest's room. The back office saves the order with the same request. */
@Injectable({ providedIn: 'root' })
export class RoomPosting {
  private readonly orderApiService = inject(OrderApiService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly loader = inject(LoaderService);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly accountPostings = inject(AccountPostings);
  private readonly tenderChecks = inject(TenderChecks);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly followUps = inject(FollowUps);
  private readonly storedOrders = inject(StoredOrders);
  private readonly lookup = inject(PaymentLookup);
  private readonly dayCloseGate = inject(DayCloseGate);
  private readonly reversals = inject(Reversals);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /**
   * Posts the whole total and gives the posted copy. Closes the caller's loader. Rejects with a `Refusal`
   * to show, or with false once the user knows why. `onSend` hears of what is about to leave.
   */
  async postChargesToRoom(
    unposted: OrderRecord,
    pageName: string,
    onSend?: (order: OrderRecord, payment: PaymentLine) => void,
  ): Promise<OrderRecord> {
    this.loader.closeLoader();
    const order = structuredClone(unposted);
    const header = order.guestdata;
    if (order.paymentdata.some(isLive)) {
      const message = 'Partial posting is not allowed, please void existing payments to continue!';
      throw this.failures.refusal("Can't continue", message);
    }
    checkTotal(order);
    if (!this.internetService.online) throw this.failures.noInternet();
    const type = this.storage.read('APP_paymenttype')?.[header.linkpaymentmasterid];
    if (!type) throw this.failures.refusal("Can't continue", text('payment.lbl_no_hotel_room'));
    if (!this.tenderChecks.offerFor(header.ordertype).offers('POSTING'))
      throw this.failures.refusal("Can't continue", text('payment.lbl_postingmethodthis'));

    const tender = { ...type };
    await this.tenderChecks.askAdditionalInfo(tender, type.paymenttype);
    const room = roomInfoOf(header.roominfo);
    room.masterfolio = header.masterfolio || room.masterfolio;
    room.room = header.room_no || room.room;
    const payment = await this.paymentOf(tender, order, room);
    order.paymentdata.push(payment);
    for (const { guestdata } of [order, unposted])
      bringToDay(guestdata, DateTimeUtil.getWorkingDateTimeString());
    if (header.isNewOrder && !header.sendForSync) {
      const manageordno = Common.manageCentralizeOrder();
      const numbered = { manageordno, display_order_no: orderParams.getNextKotNumber(), sendForSync: true };
      // The caller's order too: its next attempt, or its save, keeps this number.
      for (const { guestdata } of [order, unposted]) Object.assign(guestdata, numbered);
      await this.storage.flush();
    }
    header.generateReceiptNo = 1;
    onSend?.(order, payment);

    return this.loader.during(() => this.postAll(order, room, payment, pageName));
  }

  /** Gives the order as the room has paid it. Rejects only if it hasn't, or if nobody knows. */
  async postAll(
    order: OrderRecord,
    room: RoomInfo,
    payment: PaymentLine,
    pageName: string,
  ): Promise<OrderRecord> {
    const { authcode = '' } = postingConfigOf(payment);
    let reply;
    try {
      reply = accepted(await this.posting(order, room, authcode, payment, 1, pageName), 200);
    } catch (failure) {
      // Only the answer may have been lost, and browsers repeat a request by themselves: then the repeat is refused.
      const posted = !!failure && (await this.lookup.recorded(order, payment.hash_code));
      if (posted) return this.follow(order, posted);
      if (failure) this.dayCloseGate.refused();
      throw failure;
    }
    return this.afterPosting(order, payment, reply);
  }

  /** One posting payment; `sign` -1 takes it back from an outside hotel system. */
  async posting(
    order: OrderRecord,
    room: RoomInfo,
    authCode: string,
    payment: PostingPayment,
    sign: Sign = 1,
    pageName = '',
  ): Promise<PostingReply> {
    if (sign > 0) prepareToStore(order);
    order.menuitemstockisactive = this.common.menuitemstockisactive();
    if (!this.internetService.isInternetConnected()) {
      throw this.failures.refusal(
        'No Internet Connection',
        'You need internet connection to perform this action.',
      );
    }
    const ahead = sign > 0 ? await this.outsideBooks.beforePosting(order) : [];
    try {
      if (isExternalPosting(payment)) {
        return await this.hotelRequests.chargeOutside(order, room, payment, sign);
      }
      // This form has no sign: sent as a void, it would charge the room again.
      if (!isOwnPosting(payment) || sign < 0) throw false;
      const reply = await this.hotelRequests.charge(order, room, authCode, payment, pageName);
      if (!isDone(reply)) this.outsideBooks.notPosted(order, ahead);
      return reply;
    } catch (error) {
      if (isUnanswered(error)) this.outsideBooks.giveUp(order);
      else this.outsideBooks.notPosted(order, ahead);
      if (error instanceof UnmappedCategory) throw this.failures.refusal(text('common.lbl29'), error.message);
      throw isUnanswered(error) ? new Refusal(text('payment.lbl_room_unanswered'), error) : error;
    }
  }

  /** Of the whole bill, with what the hotel's way of paying costs. Rejects with false when the user won't have that. */
  private async paymentOf(
    tender: PaymentTypeRecord & AskedTender,
    order: OrderRecord,
    room: RoomInfo,
  ): Promise<PaymentLine> {
    const currency = Object.values(this.storage.read('APP_currency') ?? {}).find((row) =>
      isOn(row.isbasecurrency),
    );
    const settlement = new Settlement(order, storedMaster, currency!);
    const { finalTotal } = settlement.totals;
    const surcharge = settlement.surchargeOf(tender);
    const digits = this.common.getCurDigitsAfterDecimal();
    const { growth = 0 } = surcharge ?? {};
    if (surcharge && !(await this.tenderChecks.confirmSurcharge(tender, finalTotal, growth, digits)))
      throw false;
    const time = DateTimeUtil.getWorkingDateTimeString();
    const payment = paymentFactory.initPaymentObj({
      ...tender,
      amount: finalTotal + growth,
      extracharge: surcharge ? [surcharge.line] : [],
      paymentremarks: '',
      currencyunkid: currency?.currencyunkid,
      exchangerate1: currency?.exchangerate1,
      exchangerate2: currency?.exchangerate2,
      exchangeamount: 0,
      time,
      displaydate: this.common.formatDate.MySQL2Formatted(time),
      displaytime: this.common.formatDate.MySQL2FormattedTime(time),
      baldue: 0,
    });
    const stay = [room.room, room.masterfolio, room.roomType, room.ratetype, room.resno, room.guestname];
    return { ...payment, add: 0, description: [...stay, payment.description].join('|') };
  }

  /** What follows an accepted posting; `order` gets its id and its receipt number. */
  private async afterPosting(
    order: OrderRecord,
    payment: PaymentLine,
    { requestid, foliounkid, voucher_no, stockitem }: PostingReply,
  ): Promise<OrderRecord> {
    const header = order.guestdata;
    if (requestid) this.reversals.remember('roomcharge', payment, requestid);
    header.foliounkid ||= String(foliounkid ?? '');
    header.receiptno = voucher_no;
    if (isExternalPosting(payment) && this.common.isPMSActive('VIEWPOINT')) {
      const info = [this.hotelRequests.outletName, header.display_order_no, header.pax, voucher_no];
      this.accountPostings.postOrderInfo(payment, header.receiptno, idOf(requestid), info.join(', '));
    }
    const stored = await this.orderApiService.getOrderData(header.foliounkid).catch(this.failures.log);
    return this.follow(order, stored ?? order, stockitem);
  }

  private async follow(sent: OrderRecord, posted: OrderRecord, stock?: MenuStock[]): Promise<OrderRecord> {
    const stored = await this.storedOrders.follow({ sent, stored: posted, stock, by: 'posting' });
    this.followUps.updateSequenceNo();
    await this.hotelRequests.markDirty(sent.guestdata).catch(this.failures.log);
    return { ...asPosted(sent, stored), paymentdata: sent.paymentdata };
  }
}

/** As it was stored, but with its news as they were sent: the kitchen has yet to hear of them. */
export function asPosted(sent: OrderRecord, { guestdata, paymentdata, tipdata }: OrderRecord): OrderRecord {
  const { isNewOrder } = sent.guestdata;
  return { ...sent, guestdata: { ...guestdata, isNewOrder }, paymentdata, tipdata };
}
