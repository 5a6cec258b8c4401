import { inject, Injectable } from '@angular/core';
import { messageOf } from '../../../core/api/refusal.ts';
import { Common } from '../../../core/common.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import type { PaymentTypeRecord } from '../../../core/records/master-data.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { text } from '../../../core/texts/text.ts';
import { Failures } from '../../../ui/failures.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import type { OrderRecord } from '../../engine/order-record.ts';
import { isExternalPosting } from '../../engine/settlement/tenders.ts';
import { orderTotals } from '../order-arithmetic.ts';
import { HotelRequests, isDone } from './hotel-requests.ts';
import { accountChargeAmounts, authOf, PmsCode, postingConfigOf } from './posting-forms.ts';

/** The connection values of a posting method. */
type Parameters = Record<string, unknown>;

/**
 * Charges an order that is being paid to an account in the hotel's system.
 * Its steps reject without a reason once the user has cancelled or been told.
 */
@Injectable({ providedIn: 'root' })
export class AccountCharges {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly loader = inject(LoaderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  get isConfigured(): boolean {
    return this.methods.some((type) => Number(postingConfigOf(type).pms_code) === PmsCode.Viewpoint);
  }

  /** Stamps the order with the hotel's category codes, and asks for the method where there are several. */
  async prepare(order: OrderRecord): Promise<Parameters> {
    if (!this.internetService.isInternetConnected()) throw this.failures.noInternet();
    await this.ask(() => this.hotelRequests.POS2PMSMapping(order, PmsCode.Viewpoint));
    return postingConfigOf(await this.chooseMethod()).Parameters_values ?? {};
  }

  /** Charges that `share` of the order to its `account_code`; gives what the payment's description must keep. */
  async charge(order: OrderRecord, parameters: Parameters, share = 1): Promise<string> {
    const { display_order_no, pax, fname, receiptno } = order.guestdata;
    const totals = orderTotals.calculateOrderAmount(order);
    const request = {
      operation: 'accountcharge',
      pms_code: PmsCode.Viewpoint,
      auth: authOf(parameters),
      data: {
        foliono: '',
        remark: [this.hotelRequests.outletName, display_order_no, pax, fname].join(', '),
        receiptid: order.account_code,
        receiptno: receiptno ?? '',
        receiptdate: DateTimeUtil.getWorkingDateTime(),
        ...accountChargeAmounts(order.orderdata, totals, this.common.getCurDigitsAfterDecimal(), share),
      },
      outletunkid: this.common.getOutletID(),
      operationtype: 'accountcharge',
    };
    const reply = await this.ask(() => this.hotelRequests.send(request));
    if (!isDone(reply)) throw this.refusal([reply.statusCode, reply.message].filter(Boolean).join(' : '));
    return `${reply.requestid}|${JSON.stringify(parameters)}`;
  }

  refusal(message: string): false {
    return this.failures.refusal(text('common.lbl29'), message || text('payment.lbl_hotel_unanswered'));
  }

  private get methods(): PaymentTypeRecord[] {
    const types = Object.values(this.storage.read('APP_paymenttype') ?? {});
    return types.filter(isExternalPosting);
  }

  /** Asks where there are several. */
  async chooseMethod(): Promise<PaymentTypeRecord> {
    const { methods } = this;
    if (methods.length === 1) return methods[0];
    const data = methods.map((method) => ({
      id: method.paymenttypeunkid,
      value: method.paymentmethod,
      method,
    }));
    return (await this.modalCtrl.pickOne({ title: text('payment.lbl_select_payment'), data })).method;
  }

  private async ask<T>(request: () => Promise<T>): Promise<T> {
    try {
      return await this.loader.during(request);
    } catch (error) {
      this.failures.log(error);
      throw this.refusal(messageOf(error));
    }
  }
}
