import { inject, Injectable } from '@angular/core';
import type { PaymentTypeRecord } from '../../../../core/records/master-data.ts';
import type { Numeric } from '../../../../core/records/values.ts';
import { text } from '../../../../core/texts/text.ts';
import type { OrderRecord } from '../../../../order/engine/order-record.ts';
import { AccountCharges } from '../../../../order/roads/hotel/account-charges.ts';
import { kindOf } from '../../../../order/engine/settlement/tenders.ts';

/** Among the posting method's parameters. */
const ACCOUNT_CODE_POSITION = 4;

export interface AccountCharge {
  account_code: string;
  /** The hotel's request id and the posting method's parameters, for the payment's description. */
  trail: string;
}

/** Charges an order that is being quick-paid to an account in the hotel's system. */
@Injectable({ providedIn: 'root' })
export class AccountChargeService {
  private readonly accountCharges = inject(AccountCharges);

  /** Undefined where no hotel keeps accounts. Rejects without a reason once the user has cancelled or been told. */
  async PMSAccount(order: OrderRecord, tender: PaymentTypeRecord): Promise<AccountCharge | undefined> {
    order.ispmsactive = this.accountCharges.isConfigured;
    if (!order.ispmsactive) return undefined;

    const parameters = await this.accountCharges.prepare(order);
    const hotelsCode = Object.values(parameters).at(ACCOUNT_CODE_POSITION) as Numeric | undefined;
    const account_code = String((kindOf(tender) === 'CITYLEDGER' ? tender.account_code : hotelsCode) ?? '');
    if (!account_code) throw this.accountCharges.refusal(text('order.lbl_no_account_code'));
    order.account_code = account_code;
    return { account_code, trail: await this.accountCharges.charge(order, parameters) };
  }
}
