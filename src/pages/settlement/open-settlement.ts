import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import type { Currency } from '../../core/records/master-data.ts';
import { isOn } from '../../core/records/values.ts';
import type { OrderRecord, PaymentLine } from '../../order/engine/order-record.ts';
import { pick } from '../../order/engine/pick.ts';
import { NO_CHANGE, Settlement } from '../../order/engine/settlement/settlement.ts';
import type { Tender, TenderOffer } from '../../order/engine/settlement/tenders.ts';
import type { OrderKeeper } from '../../order/ports.ts';
import { orderParams } from '../../order/order-arithmetic.ts';
import { TenderChecks } from '../../order/roads/tender-checks.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { PaymentJournal } from '../../services/settlement/payment-journal.ts';
import type { ChosenRoom } from './settlement.rules.ts';

const FIRST_SAVE_FIELDS = [
  'guestunkid',
  'hash_code',
  'display_order_no',
  'time',
  'earlierDays',
  'orderSource',
  'manageordno',
  'sendForSync',
] as const;
/** Of the header's `updated`. */
const ONLY_PARTS_CHANGED = 2;

const moneyOf = ({ paymentdata, tipdata }: OrderRecord) => JSON.stringify({ paymentdata, tipdata });

/** What the parts of one settlement dialog share: the working copy and the choices made for the next payment. */
@Injectable()
export class OpenSettlement {
  private readonly tenderChecks = inject(TenderChecks);
  private readonly journal = inject(PaymentJournal);
  private readonly common = new Common();
  private keeper?: OrderKeeper;

  /** The caller's own object. It changes only when the dialog ends, or has saved the order itself. */
  orderInfo!: OrderRecord;
  settlement!: Settlement;
  offer!: TenderOffer;
  objPayment?: Tender;
  roomData?: ChosenRoom;
  changedue = NO_CHANGE;
  /** Payments or tips differ from the caller's. */
  changeStatus = false;
  settleOrderWithPrint = false;
  /** "summary" is the entry of a payment, "process" the list of those taken. */
  paymentSection: 'summary' | 'process' = 'summary';

  /** The working copy. */
  get order(): OrderRecord {
    return this.settlement.order;
  }

  /** Only this dialog knows of these payments. */
  get taken(): PaymentLine[] {
    const known = new Set(this.orderInfo.paymentdata.map((line) => line.hash_code));
    return this.order.paymentdata.filter((line) => !known.has(line.hash_code));
  }

  start(orderInfo: OrderRecord, baseCurrency: Currency, keeper?: OrderKeeper): void {
    const { ordertype } = orderInfo.guestdata;
    this.orderInfo = orderInfo;
    this.keeper = keeper;
    this.settlement = new Settlement(structuredClone(orderInfo), storedMaster, baseCurrency);
    this.offer = this.tenderChecks.offerFor(ordertype);
    this.settleOrderWithPrint = isOn(this.common.getCommonPrintingSetting(ordertype).printOnSettle);
    this.setDefaultPayment();
    // There a payment is voided, which gives back what was paid too much.
    if (this.settlement.totals.baldue < 0) this.paymentSection = 'process';
  }

  /** Ready for the next payment: the balance, in the base currency and the order type's own tender. */
  setDefaultPayment(): void {
    this.settlement.reset();
    this.objPayment = this.defaultPayment();
    this.roomData = undefined;
    this.noteMoney();
  }

  /** There is more to pay, with what was chosen for it. */
  goOnAfterTip(): void {
    this.objPayment ??= this.defaultPayment();
    this.noteMoney();
  }

  /**
   * The order with that line, for the dialog to send itself. A new order gets its key and number in the
   * caller's object too: whoever saves it after a lost answer saves the same order again.
   */
  async copyToSend(line: PaymentLine): Promise<OrderRecord> {
    await this.keeper?.prepareSave();
    const callers = this.orderInfo.guestdata;
    if (callers.isNewOrder && !callers.sendForSync) {
      Object.assign(callers, orderParams.getTimingAndNumberForNewOrder(), { sendForSync: true });
    }
    if (callers.isNewOrder) Object.assign(this.order.guestdata, pick(callers, FIRST_SAVE_FIELDS));

    const copy = structuredClone(this.order);
    const header = copy.guestdata;
    copy.paymentdata.push(line);
    header.generateReceiptNo = 1;
    header.updated_at = DateTimeUtil.getUTCDateTimeString();
    header.modified_datetime = DateTimeUtil.getWorkingDateTimeString();
    header.modifiedby = this.common.getUserID() ?? '';
    if (!header.isNewOrder) header.updated ||= ONLY_PARTS_CHANGED;
    return copy;
  }

  /** The dialog and its caller both go on from the saved order, however the dialog ends. */
  continueFrom(sent: OrderRecord, saved: OrderRecord): void {
    Object.assign(this.orderInfo, { unsynced: false }, saved);
    this.settlement.order = structuredClone(this.orderInfo);
    this.keeper?.saved(sent, this.orderInfo);
  }

  private defaultPayment(): Tender | undefined {
    const { settlement, order } = this;
    const method = settlement.totals.baldue > 0 && this.offer.defaultMethod(order.guestdata.ordertype);
    return method ? { ...method } : undefined;
  }

  private noteMoney(): void {
    const { order } = this;
    this.changeStatus = moneyOf(order) !== moneyOf(this.orderInfo);
    this.journal.note(order, this.taken);
  }
}
