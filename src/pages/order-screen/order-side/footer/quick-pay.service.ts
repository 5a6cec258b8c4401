import { inject, Injectable } from '@angular/core';
import { isUnanswered, messageOf } from '../../../../core/api/refusal.ts';
import { Common } from '../../../../core/common.ts';
import { DateTimeUtil } from '../../../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../../../core/network/network-status.service.ts';
import { Privilege } from '../../../../core/privileges.ts';
import type { Currency, PaymentTypeRecord } from '../../../../core/records/master-data.ts';
import { StorageService } from '../../../../core/records/storage.service.ts';
import { isOn } from '../../../../core/records/values.ts';
import { text } from '../../../../core/texts/text.ts';
import { isLive } from '../../../../order/engine/line-facts.ts';
import type {
  OrderRecord,
  OrderTypeName,
  PaymentLine,
  StoredTotals,
} from '../../../../order/engine/order-record.ts';
import { awaitsCharge } from '../../../../order/engine/settlement/account-trail.ts';
import { isMereLine } from '../../../../order/engine/settlement/tenders.ts';
import { OrderService } from '../../../../order/order.service.ts';
import { Failures } from '../../../../ui/failures.ts';
import { AccountCharges } from '../../../../order/roads/hotel/account-charges.ts';
import { OutsideBooks } from '../../../../order/roads/outside-books.ts';
import { paymentFactory } from '../../../../order/order-arithmetic.ts';
import { type AskedTender, TenderChecks } from '../../../../order/roads/tender-checks.ts';
import { HeldDishes } from '../../../../services/order-actions/held-dishes.service.ts';
import { RoomCharge } from '../../../../services/settlement/room-charge.ts';
import { shownTime } from '../../../../services/settlement/shown-time.ts';
import { LoaderService } from '../../../../ui/loader/loader.service.ts';
import { GuestAtPayment } from '../../../shared/guest-at-payment.service.ts';
import type { OrderDetailEvent } from '../../order-screen.types.ts';
import { paymentTexts } from './footer.rules.ts';

type Tender = PaymentTypeRecord & AskedTender;

const NO_PERMISSION = 'You do not have permission for this operation.';

/**
 * The card's two ways to take the whole balance in one step. Both answer with what the page is to do, and reject
 * without a reason once the user has cancelled or has been told.
 */
@Injectable({ providedIn: 'root' })
export class QuickPayService {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly loader = inject(LoaderService);
  private readonly orderOp = inject(OrderService);
  private readonly tenderChecks = inject(TenderChecks);
  private readonly guestAtPayment = inject(GuestAtPayment);
  private readonly heldDishes = inject(HeldDishes);
  private readonly accountCharges = inject(AccountCharges);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly roomCharge = inject(RoomCharge);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** Whether the user may take the whole balance of such an order at once. */
  isOffered({ guestdata }: OrderRecord): boolean {
    const { ordertype } = guestdata;
    if (ordertype === 'NOCHARGE') return false;
    if (ordertype !== 'ROOMSERVICE') return !!this.tenderFor(ordertype);
    const needed = [Privilege.finishOrder, Privilege.settleOrder];
    const mayPost = needed.every((right) => this.common.hasPrivilege(right));
    return mayPost && this.tenderChecks.offerFor(ordertype).offers('POSTING');
  }

  /** An extra charge alone is no order. */
  canPay(order: OrderRecord, totals: StoredTotals): boolean {
    const { ordertype } = order.guestdata;
    const isPayable =
      totals.baldue > 0 || (ordertype === 'ROOMSERVICE' && this.tenderChecks.isPostedForFree(totals));
    return order.orderdata.length > 0 && isPayable && this.isOffered(order);
  }

  /**
   * Adds a payment in the order type's default tender, and saving is the page's. A tender that sets more in motion than a
   * line in the order needs the settlement, which is to start with it.
   */
  async quickSettle(order: OrderRecord): Promise<OrderDetailEvent> {
    const totals = this.orderOp.calculateOrderAmount(order);
    if (!order.orderdata.some(isLive)) throw this.warning(text('order.lbl_atleastoneitem'));
    const type = this.tenderFor(order.guestdata.ordertype);
    if (!type || !this.canPay(order, totals)) throw this.failures.refusal('Warning', NO_PERMISSION);
    if (totals.totalPaid && this.orderOp.allowRoomPosting(order.paymentdata)) throw this.partlyPaid();
    if (!isMereLine(type)) return { action: 'settleByDefault', data: order };
    const currency = Object.values(this.storage.read('APP_currency') ?? {}).find((row) =>
      isOn(row.isbasecurrency),
    );
    if (!currency) throw this.warning(text('order.lbl_no_base_currency'));
    await this.heldDishes.confirmPayment(order);

    if (!(await this.guestAtPayment.ask(order))) throw false;
    const tender: Tender = { ...type };
    await this.orderOp.askAdditionalInfo(tender, tender.paymenttype);
    const payment = this.paymentOf(order, tender, currency);
    // Should the page go meanwhile, the order must come back unpaid: nobody would print its receipt.
    const paid = { ...order, paymentdata: [...order.paymentdata, payment] };
    await this.chargeHotel(paid, payment);
    order.ispmsactive = paid.ispmsactive;
    order.paymentdata.push(payment);
    order.guestdata.generateReceiptNo = 1;
    return { action: 'quickPay', data: order };
  }

  /** The order type's default tender, if there is one and the user may take it. */
  private tenderFor(ordertype: OrderTypeName): PaymentTypeRecord | undefined {
    if (!this.common.hasPrivilege(Privilege.quickPay)) return undefined;
    const tender = this.tenderChecks.offerFor(ordertype).defaultTender;
    const mayTake = tender && (isMereLine(tender) || this.common.orderPrivilege().canSettleOrder);
    return mayTake ? tender : undefined;
  }

  /** Charges the guest's room, which saves the order too. */
  async postnFinish(order: OrderRecord): Promise<OrderDetailEvent> {
    const totals = this.orderOp.calculateOrderAmount(order);
    if (order.orderdata.length === 0) throw this.warning(text('order.lbl_notplacedorderyet'));
    if (!this.canPay(order, totals)) throw this.failures.refusal("Can't continue", NO_PERMISSION);
    if (totals.totalPaid) throw this.partlyPaid();
    await this.heldDishes.confirmPayment(order);
    const posted = await this.roomCharge.post(order, 'order-detail-footer');
    if (!posted) throw false;
    return { action: 'postNfinish', data: posted };
  }

  /** Where a hotel keeps the accounts, nothing is taken that it refuses. Without a line, it hears of it with the order. */
  private async chargeHotel(order: OrderRecord, payment: PaymentLine): Promise<void> {
    await this.accountCharges.claim(order);
    if (!awaitsCharge(payment) || !this.internetService.online) return;
    try {
      const charge = () => this.accountCharges.charge(order, payment);
      await this.loader.during(() => this.outsideBooks.chargeFirst(order, charge));
    } catch (failure) {
      this.failures.log(failure);
      // The line has just gone, and nothing has left for the hotel.
      if (isUnanswered(failure)) return;
      const reason = messageOf(failure) || text('payment.lbl_hotel_unanswered');
      throw this.failures.refusal(text('common.lbl29'), reason);
    }
  }

  private paymentOf(order: OrderRecord, tender: Tender, currency: Currency): PaymentLine {
    const payment = paymentFactory.initPaymentObj({
      ...tender,
      ...shownTime(),
      amount: this.orderOp.calculateOrderAmount(order).baldue,
      baldue: 0,
      currencyunkid: currency.currencyunkid,
      exchangerate1: currency.exchangerate1,
      exchangerate2: currency.exchangerate2,
      exchangeamount: 0,
      time: DateTimeUtil.getWorkingDateTimeString(),
    });
    const texts = paymentTexts(payment, currency, tender.description);
    return { ...payment, ...texts, add: 0, shortcode: tender.shortcode };
  }

  private warning(message: string): false {
    return this.failures.refusal(text('front_common.lbl_warning'), message);
  }

  private partlyPaid(): false {
    return this.failures.refusal(text('order.lbl_cannotcontinue'), text('roomservice.lbl_nopartialpay'));
  }
}
