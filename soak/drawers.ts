import type { Shift } from '../back-office/shifts/tables.ts';
import { figure, openShift, shiftPage } from '../e2e/shift-steps.ts';
import type { Book, Round } from './books.ts';
import { isLive } from './ledger.ts';
import type { PaidFolio } from './payments.ts';
import { Tally } from './tally.ts';
import type { Waiter } from './waiter.ts';

/** What stands on an order in cash, by currency. */
export interface CashPaid {
  number: string;
  sums: number[];
}

/** What a drawer should hold is what was put into it, and what its shift's orders were paid in cash. */
export class Drawers implements Book {
  private readonly tally = new Tally();
  /** All that the waiters were told to give back: "BK-7: $ 12.50 + ₹ 300.00, BK-9: $ 8.00". */
  private readonly givenBack: string[] = [];
  private amounts = 0;

  /** No two movements are alike. */
  newAmount(): string {
    return String(10 + this.amounts++);
  }

  /** As `Tally.note`. */
  note(by: string, what: string): () => void {
    return this.tally.note(`${by}: ${what}`);
  }

  giveBack(message: string): void {
    this.givenBack.push(message);
  }

  hasGivenBack({ number, sums }: CashPaid): boolean {
    return this.givenBack.some((message) => {
      const [, amounts = ''] = message.split(`${number}: `);
      const given = (amounts.split(',')[0].match(/[\d.]+/g) ?? []).map(Number);
      return sums.every((sum) => given.some((amount) => Math.abs(amount - sum) < CENT));
    });
  }

  async compare({ folios, office, waiters }: Round): Promise<string[]> {
    const shifts = await office.demo<Shift[]>('table/shift');
    const users = await office.demo<{ userunkid: string; username: string }[]>('table/user');
    const nameOf = (id: string) => users.find(({ userunkid }) => userunkid === id)!.username;
    const done = shifts.flatMap(({ userunkid, movements, closing }) =>
      [
        ...movements
          .filter(({ trantype, isvoid }) => trantype !== 'OPEN' && !isvoid)
          .map(({ trantype, currencyamount }) => `${trantype} ${currencyamount}`),
        ...(closing ? [`END ${closing.counted}`] : []),
      ].map((what) => `${nameOf(userunkid)}: ${what}`),
    );
    const faults = this.tally.compare(done);
    for (const { closing, userunkid } of shifts)
      // Each is ended with just what the screen expects, if that is no debt.
      if (closing && Math.abs(Math.max(0, closing.expected) - closing.counted) > 0.01)
        faults.push(`${nameOf(userunkid)} counted ${closing.counted}, not ${closing.expected}.`);

    // What a marketplace's guests have paid there is in no drawer.
    const payments = (folios as PaidFolio[])
      .filter((folio) => isLive(folio) && !folio.guestdata.morvel_ref_id)
      .flatMap(({ paymentdata }) => paymentdata);
    // After midnight it bears the working date, with the time of the new day.
    const isDated = !waiters[0].evening.books.night.isOpen;
    for (const { userunkid, shift, time = '', paymentmethod, amount } of payments) {
      const taken = shifts.find((one) => one.shiftunkid === shift);
      const isOutside = isDated && taken && (time < taken.started_time || (taken.closed_time || '9') < time);
      if (taken?.userunkid !== userunkid || isOutside)
        faults.push(`${paymentmethod} ${amount} of ${nameOf(userunkid)} at ${time} is in shift ${shift}.`);
    }
    for (const waiter of waiters) {
      const shift = shifts.findLast(({ userunkid }) => nameOf(userunkid) === waiter.login)!;
      const cash = payments.filter((line) => !line.void && line.shift === shift.shiftunkid && isCash(line));
      const moved = shift.movements.filter(({ isvoid }) => !isvoid);
      const sum = [
        ...cash.map(({ amount }) => amount),
        ...(shift.otherTakings ?? []).filter(isCash).map(({ amount }) => amount),
        ...moved.map(({ trantype, baseamount }) => (/IN|OPEN/.test(trantype) ? baseamount : -baseamount)),
      ].reduce((all, amount) => all + amount, 0);
      const shown = await expected(waiter);
      if (Math.abs(shown - sum) > 0.01)
        faults.push(`The drawer of ${waiter.login} should hold ${sum.toFixed(2)}, and shows ${shown}.`);
    }
    return faults;
  }
}

const CENT = 0.011;

const isCash = ({ paymentmethod }: { paymentmethod: string }) => paymentmethod === 'Cash';

/** On the page of his shift. */
async function expected({ page }: Waiter): Promise<number> {
  await openShift(page);
  const shown = Number(await figure(shiftPage(page), 'Expected amount').innerText());
  await page.goto('/');
  return shown;
}
