import { inject, Injectable } from '@angular/core';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { Privilege } from '../../core/privileges.ts';
import type { LedgerAccount } from '../../core/records/master-data.ts';
import { text } from '../../core/texts/text.ts';
import { isBlank, num, round4 } from '../../order/engine/amounts.ts';
import { TenderChecks } from '../../order/roads/tender-checks.ts';
import { Failures } from '../../ui/failures.ts';

type Account = Pick<LedgerAccount, 'cfaccountunkid' | 'business_name' | 'credit_limit'>;

/** The credit limit of a city-ledger account. */
@Injectable({ providedIn: 'root' })
export class LedgerCredit {
  private readonly tenderChecks = inject(TenderChecks);
  private readonly failures = new Failures('SETTLEMENT');

  /** False once the user knows why not. `unsaved` is on the account already, but not in its balance. */
  async allows(account: Account, amount: number, unsaved = 0): Promise<boolean> {
    if (isBlank(account.credit_limit)) return true;
    const day = DateTimeUtil.ledgerDay();
    const balance = await this.failures.attempt(
      () => this.tenderChecks.getCashierDetails(day, day, account.cfaccountunkid),
      { title: 'Error', fallback: text('settlement.lbl_limit_needs_connection') },
    );
    if (balance === undefined) return false;
    const available = round4(num(account.credit_limit) - balance - unsaved);
    if (amount <= available) return true;
    return !!(await this.tenderChecks.mayExceed(account, available, Privilege.exceedLedgerLimit));
  }
}
