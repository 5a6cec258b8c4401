import { inject, Injectable } from '@angular/core';
import { accepted, isAccepted, Refusal, SESSION_EXPIRED } from '../../../core/api/refusal.ts';
import { Common } from '../../../core/common.ts';
import { dateText } from '../../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { OrderTypeCode } from '../../../core/enumerations.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { type Numeric, parseJson, sameId } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { PmsService, type PostingReply } from '../../api/pms.service.ts';
import { num } from '../../engine/amounts.ts';
import type { OrderHeader, OrderRecord } from '../../engine/order-record.ts';
import { idOf } from '../../engine/settlement/account-trail.ts';
import { orderTotals } from '../../order-arithmetic.ts';
import {
  authOf,
  type ChargedRoom,
  chargeAmounts,
  itemisedAmounts,
  type MappedOrder,
  PmsCode,
  type PmsCommonRequest,
  type PostingConfig,
  postingConfigOf,
  type RoomInfo,
  type Sign,
} from './posting-forms.ts';
import { calculatePostingTax, lineTaxes } from './posting-taxes.ts';

/** A payment line, or a payment type with an amount. */
export interface PostingPayment {
  paymenttype: string;
  jsondata?: string | null;
  amount: Numeric;
}

/** A line's category has no code in the hotel system. */
export class UnmappedCategory extends Refusal {
  constructor() {
    super('Please Configure POS2PMS Categories mapping!');
  }
}

export const isDone = (reply: PostingReply): boolean => isAccepted(reply, 200);

/** Builds and sends the charges to a hotel room. Shows nothing. */
@Injectable({ providedIn: 'root' })
export class HotelRequests {
  private readonly storage = inject(StorageService);
  private readonly pmsService = inject(PmsService);
  private readonly common = new Common();

  /** To a hotel that the back office knows. Resolves with the reply, whatever it says. */
  async charge(
    order: OrderRecord,
    room: RoomInfo,
    authCode: string,
    payment: PostingPayment,
    pageName: string,
  ) {
    const currency = this.storage.read('APP_currency')?.[postingConfigOf(payment).currency ?? ''];
    if (!currency) throw new Refusal(text('payment.lbl_no_posting_currency'));
    const { table_name, display_order_no } = order.guestdata;
    const slots = calculatePostingTax(order, this.storage.read('postingSetting'));
    return this.pmsService.postCharges(authCode, {
      room: room.room,
      folio: room.masterfolio,
      outlet: this.outletName,
      table: table_name || '',
      charge: 'Restaurant Charges',
      postingdate: workingDay(),
      trandate: workingDay(),
      ...chargeAmounts(payment.amount, slots, currency),
      voucherno: '',
      remark: `Outlet: ${this.outletName}, POS User: ${this.userName}, Order No: ${display_order_no}`,
      posuser: this.userName,
      source: 'settlement',
      order: { ...order, payment: [] },
      paymentdata: order.paymentdata,
      outletunkid: this.common.getOutletID(),
      pageName,
    });
  }

  /** To an outside hotel system. Rejects with a reply that isn't "done". */
  async chargeOutside(...charge: Parameters<HotelRequests['outsideCharge']>): Promise<PostingReply> {
    return accepted(await this.send(await this.outsideCharge(...charge)), 200);
  }

  async outsideCharge(
    order: OrderRecord,
    room: RoomInfo | ChargedRoom,
    payment: PostingPayment,
    sign: Sign,
  ): Promise<PmsCommonRequest> {
    const { pms_code = '', Parameters_values }: PostingConfig = postingConfigOf(payment);
    const pmsCode = Number(pms_code);
    if (pmsCode !== PmsCode.Guestline && pmsCode !== PmsCode.Viewpoint) {
      throw new Refusal(text('payment.lbl_unknown_hotel'));
    }
    const mapped = await this.POS2PMSMapping(order, pmsCode);
    // Guestline has no void: it gets the same charge with negated amounts.
    const voidsById = sign < 0 && pmsCode === PmsCode.Viewpoint;
    return {
      operation: voidsById ? 'chargevoid' : 'chargepost',
      pms_code,
      auth: authOf(Parameters_values),
      data: voidsById
        ? nameOfCharge(room)
        : this.chargeData(mapped, room, pmsCode, sign, num(payment.amount)),
      order: mapped,
      outletunkid: this.common.getOutletID(),
      operationtype: sign > 0 ? 'chargepost' : '',
      paymentdata: order.paymentdata,
    };
  }

  /** Stamps the order itself with the hotel system's category codes and its tax sums. */
  async POS2PMSMapping(order: OrderRecord, pmsCode: Numeric): Promise<MappedOrder> {
    const reply = await this.pmsService.getSystemInterfaces(
      Number(pmsCode) === PmsCode.Guestline ? 'Guestline' : 'Viewpoint',
    );
    if (!isAccepted(reply) || !reply.data) throw new UnmappedCategory();
    const mapping =
      parseJson<{ menuitemcategory?: Record<string, string>[] }>(reply.data)?.menuitemcategory ?? [];
    const codes = new Map(mapping.flatMap((entry) => Object.entries(entry)));
    const names = this.storage.read('APP_category');
    const modifiers = order.orderdata.flatMap((line) => line.modifier);
    for (const part of [...order.orderdata, ...modifiers]) {
      const category = String(part.categoryunkid);
      Object.assign(part, { category_name: names?.[category], cat_code: codes.get(category) });
      if (!part.cat_code) throw new UnmappedCategory();
    }
    for (const modifier of modifiers) if (modifier.tax.length) modifier.NoTaxPosting = false;
    return Object.assign(order, { TotalTax: lineTaxes(order), nontaxItem: [] });
  }

  /** The dishes of a room-service order have yet to be fetched. */
  async markDirty({ type, linkpaymentmasterid, linkmasterunkid }: OrderHeader): Promise<void> {
    if (Number(type) === OrderTypeCode.RoomService && linkmasterunkid)
      accepted(await this.pmsService.updateRoomStatus(linkpaymentmasterid, linkmasterunkid, 'DIRTY'));
  }

  send(request: PmsCommonRequest): Promise<PostingReply> {
    return this.pmsService.postCommonPmsCharges({ data: JSON.stringify(request) });
  }

  /** Gives the request's id, or rejects with what the hotel has against it. */
  async carryOut(request: PmsCommonRequest): Promise<string> {
    const reply = await this.send(request);
    if (isDone(reply)) return reply.requestid ?? '';
    throw new Refusal(
      [reply.statusCode, reply.message].filter(Boolean).join(' : ') || SESSION_EXPIRED,
      reply,
    );
  }

  get outletName(): string {
    return this.common.getFromTerminalConfig('outletname') ?? '';
  }

  private get userName(): string {
    return this.common.getUserSetting().name ?? '';
  }

  private chargeData(
    order: MappedOrder,
    room: RoomInfo,
    pmsCode: number,
    sign: Sign,
    charged: number,
  ): object {
    const { fname, display_order_no, receiptno, waiterunkid, table_name } = order.guestdata;
    const waiter = this.storage.read('APP_waiter')?.find((row) => sameId(row.waiterunkid, waiterunkid));
    const totals = orderTotals.calculateOrderAmount(order);
    // A void takes back what was charged, whatever has come onto the order since.
    const share = sign < 0 && totals.finalTotal ? charged / totals.finalTotal : 1;
    const style = { pmsCode, sign, share, digits: this.common.getCurDigitsAfterDecimal() };
    const guestline = pmsCode === PmsCode.Guestline;
    return {
      foliono: guestline ? room.ratetype : room.masterfolio,
      roomno: room.roomType,
      remark: guestline
        ? `Guest Name: ${fname}, Outlet: ${this.outletName}, Order No: ${display_order_no}`
        : `${this.outletName}, ${display_order_no}, 2 `,
      shiftno: this.storage.read('shiftData')?.shiftno ?? '-1',
      receiptid: room.resno,
      receiptno: receiptno ?? '',
      receiptdate: workingDay(),
      waitername: waiter?.waiter_name ?? '',
      tablename: table_name || '',
      username: this.userName,
      ...itemisedAmounts(order, totals, style),
    };
  }
}

const nameOfCharge = (room: RoomInfo | ChargedRoom) =>
  'chargeid' in room
    ? { chargeid: room.chargeid, foliono: room.folio }
    : { chargeid: idOf(room.masterfolio), foliono: room.roomType };

const workingDay = () => dateText(DateTimeUtil.getWorkingDateTime());
