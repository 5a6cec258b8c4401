import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { ReasonType } from '../../core/enumerations.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { isOverpaid } from '../../order/engine/is-settled.ts';
import { isLive, isVoided } from '../../order/engine/line-facts.ts';
import { orderName } from '../../order/engine/order-name.ts';
import { type OrderRecord, type PaymentLine, VoidKind } from '../../order/engine/order-record.ts';
import { Settlement } from '../../order/engine/settlement/settlement.ts';
import { kindOf, type Tender } from '../../order/engine/settlement/tenders.ts';
import { isSamePart } from '../../order/engine/stored-ids.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { orderTotals } from '../../order/order-arithmetic.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ReasonPicker } from '../../ui/pickers/reason-picker.service.ts';
import { shownTime } from './shown-time.ts';

const NO_PRIVILEGE = 'Sorry, this user do not have privilege to perform this operation!';

/**
 * Money leaves the drawer only as the books say: of a bill that costs less than was paid, the cash payments are voided and
 * taken anew for what it costs now. Cards, accounts and rooms stay; whoever may void them does so in the settlement.
 */
@Injectable({ providedIn: 'root' })
export class CashCorrection {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly managerGate = inject(ManagerGate);
  private readonly reasonPicker = inject(ReasonPicker);
  private readonly accountCharges = inject(AccountCharges);
  private readonly common = new Common();

  /**
   * The order as it would be then. Undefined where no cash can go back, nobody may do it, or the user doesn't want to.
   * `before`: as it was opened.
   */
  async of(order: OrderRecord, before: OrderRecord): Promise<OrderRecord | undefined> {
    const trial = this.corrected(order, '');
    const back = this.common.toFixDecimal(trial ? cashIn(order) - cashIn(trial) : 0);
    if (Number(back) <= 0 || !(await this.mayGiveBack(order, before, back))) return undefined;
    const title = `${back} ${text('order.lbl_why_cash_back')}`;
    const reason = await unlessDismissed(this.reasonPicker.pick(ReasonType.VoidPayment, { title }));
    const corrected = reason?.id && this.corrected(order, String(reason.id));
    if (!corrected) return undefined;
    await unlessDismissed(this.accountCharges.claim(corrected));
    return corrected;
  }

  private async mayGiveBack(order: OrderRecord, before: OrderRecord, back: string): Promise<boolean> {
    if (this.common.hasPrivilege(Privilege.voidSettlement) || this.isApproved(order, before)) return true;
    // The question that follows says that it takes a manager.
    if (!this.internetService.online) return false;
    const subject = `${orderName(order.guestdata)}, ${back}`;
    const approval = await unlessDismissed(this.managerGate.managerConfirmation('CashBack', subject));
    if (!approval) return false;
    // The back office has only asked whether he may void dishes.
    if (String(approval.privileges).split(',').includes(Privilege.voidSettlement)) return true;
    await this.zqAlert.showAlertMessage(text('front_common.lbl_warning'), NO_PRIVILEGE);
    return false;
  }

  /** Whose manager has just approved taking a paid dish off isn't asked again for its price. */
  private isApproved(order: OrderRecord, before: OrderRecord): boolean {
    const known = voidsOf(before);
    const copy = structuredClone(order);
    const news = voidsOf(copy).filter((part) => !known.some((other) => isSamePart(part, other)));
    for (const part of news)
      if (!sameId(part.voiduserunkid, this.common.getUserID())) part.void = VoidKind.normal;
    orderTotals.calculateOrderAmount(copy);
    return !isOverpaid(copy, this.common.getCurDigitsAfterDecimal());
  }

  private corrected(order: OrderRecord, reason: string): OrderRecord | undefined {
    const currencies = Object.values(this.storage.read('APP_currency') ?? {});
    const base = currencies.find((row) => isOn(row.isbasecurrency));
    if (!base) return undefined;
    const settlement = new Settlement(structuredClone(order), storedMaster, base);
    for (const line of settlement.order.paymentdata.filter(isCash).reverse()) {
      const tender = this.tenderOf(line);
      const currency = currencies.find((row) => sameId(row.currencyunkid, line.currencyunkid)) ?? base;
      if (tender && settlement.surplus > 0) settlement.payAnew(line, tender, currency, reason, shownTime());
    }
    return settlement.order;
  }

  /** Undefined for a way of paying that the company has given up: that is the settlement's. */
  private tenderOf({ paymenttypeunkid, description }: PaymentLine): Tender | undefined {
    const types = Object.values(this.storage.read('APP_paymenttype') ?? {});
    const type = types.find((row) => sameId(row.paymenttypeunkid, paymenttypeunkid));
    const [, referenceValue, remarkValue] = description.split('|');
    return type && { ...type, referenceValue, remarkValue };
  }
}

/** What was taken off the bill, which takes the right to that or a manager, whom each part then names. */
const voidsOf = ({ orderdata, extrachargedata, tipdata }: OrderRecord) =>
  [orderdata, orderdata.flatMap((line) => line.modifier), extrachargedata, tipdata].flat().filter(isVoided);

const isCash = (payment: PaymentLine): boolean => isLive(payment) && kindOf(payment) === 'CASH';

const cashIn = ({ paymentdata }: OrderRecord): number =>
  paymentdata.filter(isCash).reduce((sum, { amount }) => sum + Number(amount), 0);
