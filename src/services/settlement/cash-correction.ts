import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { ReasonType } from '../../core/enumerations.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import { orderName } from '../../order/engine/order-name.ts';
import type { OrderRecord, PaymentLine } from '../../order/engine/order-record.ts';
import { Settlement } from '../../order/engine/settlement/settlement.ts';
import { kindOf, type Tender } from '../../order/engine/settlement/tenders.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { ManagerGate } from '../../ui/manager/manager-gate.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ReasonPicker } from '../../ui/pickers/reason-picker.service.ts';
import { shownTime } from './shown-time.ts';

/**
 * Money leaves the drawer only as the books say: of a bill that costs less than was paid, the cash payments are voided and
 * taken anew for what it costs now. Cards, accounts and rooms stay; whoever may void them does so in the settlement.
 */
@Injectable({ providedIn: 'root' })
export class CashCorrection {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly managerGate = inject(ManagerGate);
  private readonly reasonPicker = inject(ReasonPicker);
  private readonly accountCharges = inject(AccountCharges);
  private readonly common = new Common();

  /** The order as it would be then. Undefined where no cash can go back, nobody may do it, or the user doesn't want to. */
  async of(order: OrderRecord): Promise<OrderRecord | undefined> {
    const trial = this.corrected(order, '');
    const back = this.common.toFixDecimal(trial ? cashIn(order) - cashIn(trial) : 0);
    if (Number(back) <= 0) return undefined;
    const mayVoid = this.common.hasPrivilege(Privilege.voidSettlement);
    // The question that follows says that it takes a manager.
    if (!mayVoid && !this.internetService.online) return undefined;
    const title = `${back} ${text('order.lbl_why_cash_back')}`;
    const subject = `${orderName(order.guestdata)}, ${text('order.lbl_give_cash_back')} ${back}`;
    if (!(await this.managerGate.authorize(mayVoid, 'VoidItem', subject))) return undefined;
    const reason = await unlessDismissed(this.reasonPicker.pick(ReasonType.VoidPayment, { title }));
    const corrected = reason?.id && this.corrected(order, String(reason.id));
    if (!corrected) return undefined;
    await unlessDismissed(this.accountCharges.claim(corrected));
    return corrected;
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

const isCash = (payment: PaymentLine): boolean => isLive(payment) && kindOf(payment) === 'CASH';

const cashIn = ({ paymentdata }: OrderRecord): number =>
  paymentdata.filter(isCash).reduce((sum, { amount }) => sum + Number(amount), 0);
