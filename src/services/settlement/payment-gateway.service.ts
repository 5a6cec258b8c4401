import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isAccepted } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { AppEnvironment } from '../../core/app-environment.ts';
import { Common } from '../../core/common.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Flag, isOn, parseJson } from '../../core/records/values.ts';
import type { GatewayResponse, OrderRecord, PaymentLine } from '../../order/engine/order-record.ts';
import type { CardRefunds } from '../../order/ports.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { SocketService } from '../sockets/socket.service.ts';

const PRODUCT = 'zQ';
const SIGN_BEFORE_AMOUNT = 1;

/** One card payment as the gateway service wants it described. */
export interface GatewayRequestBody {
  data: {
    operation_type: 'sale' | 'void';
    /** `invoiceno` is the order's `foliounkid`, `hash_code` the payment's. */
    paymentinfo: { invoiceno: string; hash_code: number; amount: number; [member: string]: unknown };
    /** In a void: the gateway's id of the sale. */
    cmnpgtransactionid?: string;
    [member: string]: unknown;
  };
}

export function gatewayResponseOf({ pg_response }: PaymentLine): GatewayResponse | undefined {
  return typeof pg_response === 'string' ? parseJson(pg_response) : (pg_response ?? undefined);
}

/** The exchanges with the back office about card payments that a gateway takes. Shows nothing. */
@Injectable({ providedIn: 'root' })
export class PaymentGatewayService implements CardRefunds {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly socketService = inject(SocketService);
  private readonly common = new Common();

  /** Throws when the payment's `jsondata` is no gateway configuration. */
  preparePGRequestBody(
    { guestdata }: OrderRecord,
    payment: PaymentLine,
    amount: number,
    operation: 'sale' | 'void',
  ): GatewayRequestBody {
    const company = this.common.getCompanysetting();
    const currency = this.storage.read('currencySetting');
    const pgdetail = JSON.parse(payment.jsondata ?? '') as { evmDevice?: Flag } | null;
    const [name, foliounkid] = [guestdata.fname ?? '', guestdata.foliounkid ?? ''];
    const page = location.href;
    const logApiUrl = `${AppEnvironment.urls.apiUrl}contactless/doPost`;
    return {
      data: {
        operation_type: operation,
        hotel_code: guestdata.outletunkid,
        device: AppPlatform.isPhone ? 'mobile' : 'desktop',
        product: PRODUCT,
        source: 'veltra',
        customParas: company.companyid ?? '',
        responseurls: { success: page, decline: page, postback: page, logApiUrl },
        paymentinfo: {
          name,
          guestname: name,
          email: company.email ?? '',
          phone: guestdata.mobile || (company.phone ?? ''),
          invoiceno: foliounkid,
          ...{ checkin_date: '', checkout_date: '', lang: '', remark: '' },
          ...{ zipcode: '', city: '', state: '', country: '' },
          currency_iso_num: currency?.currency_ncode ?? '',
          currency_code: currency?.currencycode ?? '',
          currency_sign: currency?.sign ?? '',
          currency_Prefix: Number(Number(currency?.placement) === SIGN_BEFORE_AMOUNT),
          amount,
          otherdata: { item_name: '' },
          device_uuid: AppPlatform.isDesktop ? 'electron' : this.storage.get('device_uuid'),
          cldorderqueueunkid: '',
          folioUnkId: foliounkid,
          hash_code: payment.hash_code,
          settleOrderWithPrint: payment.settleOrderWithPrint,
          companyunkid: company.companyid ?? '',
          socketId: this.socketService.cloudPrintId ?? null,
        },
        pgdetail,
        EMVDeviceOption: isOn(pgdetail?.evmDevice),
      },
    };
  }

  /** What gives a payment back that the gateway has taken. */
  voidBodyOf(order: OrderRecord, payment: PaymentLine): GatewayRequestBody {
    const { data } = this.preparePGRequestBody(order, payment, payment.amount, 'void');
    return { data: { ...data, cmnpgtransactionid: gatewayResponseOf(payment)?.cmnpgtransactionid } };
  }

  /** A refusal may carry its reason as `data`. */
  getPGTranId(body: GatewayRequestBody): Reply<{ transactionID?: string } | string | undefined> {
    return this.post('contactless/getpgTranid', body);
  }

  paymentPageOf(transactionId: string): string {
    const query = { product: PRODUCT, operation_type: 'sale', cmnpgtransactionid: transactionId };
    return `${AppEnvironment.urls.onlinePayment}?${new URLSearchParams(query)}`;
  }

  voidpayment(body: GatewayRequestBody): Reply {
    return this.post('order/voidonlinepgorder', body);
  }

  async refund(order: OrderRecord, payment: PaymentLine): Promise<boolean> {
    return isAccepted(await this.voidpayment(this.voidBodyOf(order, payment)), 200);
  }

  insertFailPGResponse(response: object, userunkid: string): Reply {
    return this.API.doSyncOrder({
      ...tunnel('order/insertFailpgresponse', response),
      outletunkid: this.common.getOutletID(),
      userunkid,
      companyunkid: this.common.getCompanyunkid(),
    });
  }

  private post<Data>(path: string, body: GatewayRequestBody): Reply<Data> {
    return this.API.doPostArray({ ...tunnel(path, body), device_uuid: this.storage.get('device_uuid') });
  }
}
