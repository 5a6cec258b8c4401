import { inject, Injectable } from '@angular/core';
import { Common } from '../../../../core/common.ts';
import { DateTimeUtil } from '../../../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../../../core/network/network-status.service.ts';
import type { PaymentTypeRecord } from '../../../../core/records/master-data.ts';
import { StorageService } from '../../../../core/records/storage.service.ts';
import type { Numeric } from '../../../../core/records/values.ts';
import { text } from '../../../../core/texts/text.ts';
import type { OrderRecord } from '../../../../order/engine/order-record.ts';
import { OrderService } from '../../../../order/order.service.ts';
import { Failures, messageOf } from '../../../../order/roads/failures.ts';
import { HotelRequests, isDone } from '../../../../order/roads/hotel/hotel-requests.ts';
import {
  authOf,
  PmsCode,
  type PmsCommonRequest,
  postingConfigOf,
} from '../../../../order/roads/hotel/posting-forms.ts';
import { LoaderService } from '../../../../ui/loader/loader.service.ts';
import { ModalService } from '../../../../ui/modal/modal.service.ts';
import { accountChargeAmounts } from './footer.rules.ts';

/** Among the posting method's parameters. */
const ACCOUNT_CODE_POSITION = 4;

export interface AccountCharge {
  account_code: string;
  /** The hotel's request id and the posting method's parameters, for the payment's description. */
  trail: string;
}

/** Charges an order that is being paid to an account in the hotel's system. */
@Injectable({ providedIn: 'root' })
export class AccountChargeService {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly loader = inject(LoaderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly orderOp = inject(OrderService);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly failures = inject(Failures);
  private readonly common = new Common();

  /** Undefined where no hotel keeps accounts. Rejects without a reason once the user has cancelled or been told. */
  async PMSAccount(order: OrderRecord, tender: PaymentTypeRecord): Promise<AccountCharge | undefined> {
    const methods = Object.values(this.storage.read('APP_paymenttype') ?? {}).filter(
      (type) => type.paymenttype === 'ExternalPosting',
    );
    order.ispmsactive = methods.some((type) => Number(postingConfigOf(type).pms_code) === PmsCode.Viewpoint);
    if (!order.ispmsactive) return undefined;
    if (!this.internetService.isInternetConnected()) throw this.failures.noInternet();

    await this.ask(() => this.orderOp.POS2PMSMapping(order, PmsCode.Viewpoint));
    const parameters = postingConfigOf(await this.chooseMethod(methods)).Parameters_values ?? {};
    const auth = authOf(parameters);
    const hotelsCode = auth.at(ACCOUNT_CODE_POSITION)?.value as Numeric | undefined;
    const account_code = String(
      (tender.paymenttype === 'CITYLEDGER' ? tender.account_code : hotelsCode) ?? '',
    );
    if (!account_code) throw this.refusal(text('order.lbl_no_account_code'));
    order.account_code = account_code;

    const reply = await this.ask(() => this.hotelRequests.send(this.requestOf(order, auth, account_code)));
    if (!isDone(reply)) throw this.refusal([reply.statusCode, reply.message].filter(Boolean).join(' : '));
    return { account_code, trail: `${reply.requestid}|${JSON.stringify(parameters)}` };
  }

  private async chooseMethod(methods: PaymentTypeRecord[]): Promise<PaymentTypeRecord> {
    if (methods.length === 1) return methods[0];
    const data = methods.map((method) => ({
      id: method.paymenttypeunkid,
      value: method.paymentmethod,
      method,
    }));
    return (await this.modalCtrl.pickOne({ title: text('payment.lbl_select_payment'), data })).method;
  }

  private requestOf(order: OrderRecord, auth: PmsCommonRequest['auth'], receiptid: string): PmsCommonRequest {
    const { display_order_no, pax, fname, receiptno } = order.guestdata;
    const totals = this.orderOp.calculateOrderAmount(order);
    return {
      operation: 'accountcharge',
      pms_code: PmsCode.Viewpoint,
      auth,
      data: {
        foliono: '',
        remark: [this.hotelRequests.outletName, display_order_no, pax, fname].join(', '),
        receiptid,
        receiptno: receiptno ?? '',
        receiptdate: DateTimeUtil.getWorkingDateTime(),
        ...accountChargeAmounts(order.orderdata, totals, this.common.getCurDigitsAfterDecimal()),
      },
      outletunkid: this.common.getOutletID(),
      operationtype: 'accountcharge',
    };
  }

  private async ask<T>(request: () => Promise<T>): Promise<T> {
    try {
      return await this.loader.during(request);
    } catch (error) {
      this.failures.log(error);
      throw this.refusal(messageOf(error));
    }
  }

  private refusal(message: string): false {
    return this.failures.refusal(text('common.lbl29'), message || 'The hotel system did not answer.');
  }
}
