import { inject, Injectable } from '@angular/core';
import { accepted, isUnanswered, Refusal } from '../../../core/api/refusal.ts';
import { Common } from '../../../core/common.ts';
import { DatabaseService } from '../../../core/database/database.service.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import type { PaymentTypeRecord } from '../../../core/records/master-data.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { isOn } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import type { PostingReply } from '../../api/pms.service.ts';
import { isLive } from '../../engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import { isExternalPosting, isOwnPosting } from '../../engine/settlement/tenders.ts';
import { Failures } from '../../../ui/failures.ts';
import { FiscalStep } from '../fiscal-step.ts';
import { FollowUps } from '../follow-ups.ts';
import { checkTotal, orderParams, orderTotals, paymentFactory } from '../order-arithmetic.ts';
import { type AskedTender, TenderChecks } from '../tender-checks.ts';
import { AccountPostings } from './account-postings.ts';
import { HotelRequests, type PostingPayment, UnmappedCategory } from './hotel-requests.ts';
import { idOf, postingConfigOf, type RoomInfo, roomInfoOf, type Sign } from './posting-forms.ts';

/** Charges an order to a guest's room. The back office saves the order with the same request. */
@Injectable({ providedIn: 'root' })
export class RoomPosting {
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly loader = inject(LoaderService);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly accountPostings = inject(AccountPostings);
  private readonly tenderChecks = inject(TenderChecks);
  private readonly fiscalStep = inject(FiscalStep);
  private readonly followUps = inject(FollowUps);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /**
   * Posts the whole total and gives the posted copy. Closes the caller's loader. Rejects with a `Refusal`
   * to show, or with false once the user knows why.
   */
  async postChargesToRoom(unposted: OrderRecord, pageName: string): Promise<OrderRecord> {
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
    const payment = this.paymentOf(tender, order, room);
    order.paymentdata.push(payment);
    if (header.isNewOrder && !header.sendForSync) {
      const manageordno = Common.manageCentralizeOrder();
      const numbered = { manageordno, display_order_no: orderParams.getNextKotNumber(), sendForSync: true };
      // The caller's order too: its next attempt, or its save, keeps this number.
      for (const { guestdata } of [order, unposted]) Object.assign(guestdata, numbered);
      await this.storage.flush();
    }
    header.generateReceiptNo = 1;

    return this.loader.during(async () => {
      const reply = await this.posting(
        order,
        room,
        postingConfigOf(type).authcode ?? '',
        payment,
        1,
        pageName,
      );
      accepted(reply, 200);
      await this.afterPosting(order, payment, reply).catch(this.failures.log);
      return order;
    });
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
    if (sign > 0) checkTotal(order);
    order.menuitemstockisactive = this.common.menuitemstockisactive();
    if (!this.internetService.isInternetConnected()) {
      throw this.failures.refusal(
        'No Internet Connection',
        'You need internet connection to perform this action.',
      );
    }
    try {
      if (isExternalPosting(payment)) {
        return await this.hotelRequests.chargeOutside(order, room, payment, sign);
      }
      // This form has no sign: sent as a void, it would charge the room again.
      if (!isOwnPosting(payment) || sign < 0) throw false;
      return await this.hotelRequests.charge(order, room, authCode, payment, pageName);
    } catch (error) {
      if (error instanceof UnmappedCategory) throw this.failures.refusal(text('common.lbl29'), error.message);
      throw isUnanswered(error) ? new Refusal(text('payment.lbl_room_unanswered'), error) : error;
    }
  }

  private paymentOf(
    tender: PaymentTypeRecord & AskedTender,
    order: OrderRecord,
    room: RoomInfo,
  ): PaymentLine {
    const currency = Object.values(this.storage.read('APP_currency') ?? {}).find((row) =>
      isOn(row.isbasecurrency),
    );
    const time = DateTimeUtil.getWorkingDateTimeString();
    const payment = paymentFactory.initPaymentObj({
      ...tender,
      amount: orderTotals.calculateOrderAmount(order).finalTotal,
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
    return { ...payment, description: [...stay, payment.description].join('|') };
  }

  /** What follows an accepted posting; `order` gets its id and its receipt number. */
  async afterPosting(order: OrderRecord, payment: PaymentLine, reply: PostingReply): Promise<void> {
    const header = order.guestdata;
    header.foliounkid ||= String(reply.foliounkid ?? '');
    header.receiptno = reply.voucher_no;
    // Left on the device, it would look unpaid as soon as the network goes.
    await this.databaseService.keepSavedOrder(order).catch(this.failures.log);
    await this.fiscalStep.requestEInvoice(order);
    if (isExternalPosting(payment) && this.common.isPMSActive('VIEWPOINT')) {
      const info = [this.hotelRequests.outletName, header.display_order_no, header.pax, reply.voucher_no];
      this.accountPostings.postOrderInfo(payment, header.receiptno, idOf(reply.requestid), info.join(', '));
    }
    this.followUps.updateMenuItemStock(reply.stockitem, order);
    this.followUps.announceTables([order]);
    this.followUps.updateSequenceNo();
  }
}
