import { inject, Injectable } from '@angular/core';
import { messageOf } from '../../../../core/api/refusal.ts';
import { Common } from '../../../../core/common.ts';
import { DateTimeUtil } from '../../../../core/dates/date-time-util.ts';
import { Privilege } from '../../../../core/privileges.ts';
import type { Currency, PaymentTypeRecord } from '../../../../core/records/master-data.ts';
import { StorageService } from '../../../../core/records/storage.service.ts';
import { isOn, sameId } from '../../../../core/records/values.ts';
import { text } from '../../../../core/texts/text.ts';
import { isLive } from '../../../../order/engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../../../../order/engine/order-record.ts';
import { OrderService } from '../../../../order/order.service.ts';
import { Failures } from '../../../../ui/failures.ts';
import { paymentFactory } from '../../../../order/roads/order-arithmetic.ts';
import type { AskedTender } from '../../../../order/roads/tender-checks.ts';
import { HeldDishes } from '../../../../services/order-actions/held-dishes.service.ts';
import { LoaderService } from '../../../../ui/loader/loader.service.ts';
import { CardDialogs } from '../card-dialogs.ts';
import { type AccountCharge, AccountChargeService } from './account-charge.service.ts';
import { paymentTexts } from './footer.rules.ts';

type Tender = PaymentTypeRecord & AskedTender;

const NO_PERMISSION = 'You do not have permission for this operation.';

/**
 * The card's two ways to take the whole balance in one step. Both answer with the order that the page is to
 * finish, and reject without a reason once the user has cancelled or has been told.
 */
@Injectable({ providedIn: 'root' })
export class QuickPayService {
  private readonly storage = inject(StorageService);
  private readonly loader = inject(LoaderService);
  private readonly orderOp = inject(OrderService);
  private readonly cardDialogs = inject(CardDialogs);
  private readonly heldDishes = inject(HeldDishes);
  private readonly accountChargeService = inject(AccountChargeService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** Whether the user may take the whole balance of such an order at once. */
  isOffered({ guestdata }: OrderRecord): boolean {
    if (guestdata.ordertype === 'NOCHARGE') return false;
    const needed =
      guestdata.ordertype === 'ROOMSERVICE'
        ? [Privilege.finishOrder, Privilege.settleOrder]
        : [Privilege.quickPay];
    return needed.every((right) => this.common.hasPrivilege(right));
  }

  /** An extra charge alone is no order. Guestline also wants to hear of one that costs nothing. */
  canPay(order: OrderRecord, baldue: number): boolean {
    const isForGuestline =
      order.guestdata.ordertype === 'ROOMSERVICE' && this.common.isPMSActive('GUESTLINE');
    return order.orderdata.length > 0 && (baldue > 0 || isForGuestline) && this.isOffered(order);
  }

  /** Adds a payment in the order type's default tender. Saving is the page's. */
  async quickSettle(order: OrderRecord): Promise<OrderRecord> {
    const { baldue, totalPaid } = this.orderOp.calculateOrderAmount(order);
    if (!order.orderdata.some(isLive)) throw this.warning(text('order.lbl_atleastoneitem'));
    if (!this.canPay(order, baldue)) throw this.failures.refusal('Warning', NO_PERMISSION);
    if (totalPaid && this.orderOp.allowRoomPosting(order.paymentdata)) throw this.partlyPaid();

    // Before any question, so that nobody answers them in vain.
    const tender = this.defaultTender(order);
    const currency = Object.values(this.storage.read('APP_currency') ?? {}).find((row) =>
      isOn(row.isbasecurrency),
    );
    if (!currency) throw this.warning(text('order.lbl_no_base_currency'));
    await this.heldDishes.confirmPayment(order);

    await this.askForGuest(order);
    await this.orderOp.askAdditionalInfo(tender, tender.paymenttype);
    const charge = await this.accountChargeService.PMSAccount(order, tender);
    order.paymentdata.push(this.paymentOf(order, tender, currency, charge));
    order.guestdata.generateReceiptNo = 1;
    return order;
  }

  /** Charges the guest's room, which saves the order too. */
  async postnFinish(order: OrderRecord): Promise<OrderRecord> {
    const { baldue, totalPaid } = this.orderOp.calculateOrderAmount(order);
    if (order.orderdata.length === 0) throw this.warning(text('order.lbl_notplacedorderyet'));
    if (!this.canPay(order, baldue)) throw this.failures.refusal("Can't continue", NO_PERMISSION);
    if (totalPaid) throw this.partlyPaid();
    await this.heldDishes.confirmPayment(order);
    // The posting closes it.
    this.loader.showLoader();
    try {
      return await this.orderOp.postChargesToRoom(order, 'order-detail-footer');
    } catch (error) {
      throw error && this.failures.refusal('Error', messageOf(error) || text('payment.lbl_room_not_charged'));
    }
  }

  private settingsOf({ guestdata }: OrderRecord) {
    return this.common.getOutletConfig(this.common.getOrderTypeFromNumber(guestdata.type));
  }

  private defaultTender(order: OrderRecord): Tender {
    const wanted = this.settingsOf(order)?.paymentmethod;
    const types = Object.values(this.storage.read('APP_paymenttype') ?? {});
    const type = wanted && types.find((row) => sameId(row.linkmasterunkid, wanted));
    if (!type) throw this.failures.refusal('Warning', 'Default Payment method is not configured.');
    return { ...type };
  }

  private async askForGuest(order: OrderRecord): Promise<void> {
    const { ordertype, type } = order.guestdata;
    const asks = ordertype !== 'DELIVERY' && isOn(this.settingsOf(order)?.guestinfoonsettlement);
    if (!asks || !this.orderOp.canShowGuestModal(type)) return;
    const header = await this.cardDialogs.editOrderInformation(order.guestdata);
    if (!header) throw false;
    order.guestdata = header;
  }

  private paymentOf(
    order: OrderRecord,
    tender: Tender,
    currency: Currency,
    charge?: AccountCharge,
  ): PaymentLine {
    const time = DateTimeUtil.getWorkingDateTimeString();
    const payment = paymentFactory.initPaymentObj({
      ...tender,
      // A bar would shift the fields of the description.
      referenceValue: tender.referenceValue?.replaceAll('|', '/'),
      remarkValue: tender.remarkValue?.replaceAll('|', '/'),
      amount: this.orderOp.calculateOrderAmount(order).baldue,
      baldue: 0,
      currencyunkid: currency.currencyunkid,
      exchangerate1: currency.exchangerate1,
      exchangerate2: currency.exchangerate2,
      exchangeamount: 0,
      time,
      displaydate: this.common.formatDate.MySQL2Formatted(time),
      displaytime: this.common.formatDate.MySQL2FormattedTime(time),
    });
    return {
      ...payment,
      ...paymentTexts(payment, currency, { note: tender.description, trail: charge?.trail }),
      add: 0,
      shortcode: tender.shortcode,
      account_code: charge?.account_code ?? '',
    };
  }

  private warning(message: string): false {
    return this.failures.refusal(text('front_common.lbl_warning'), message);
  }

  private partlyPaid(): false {
    return this.failures.refusal(text('order.lbl_cannotcontinue'), text('roomservice.lbl_nopartialpay'));
  }
}
