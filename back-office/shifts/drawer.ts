import type { Currency } from '../../src/core/records/master-data.ts';
import { isOn, round4 } from '../../src/order/engine/amounts.ts';
import { takenIn } from '../../src/order/engine/settlement/exchange.ts';
import { currencies } from '../catalog/tables.ts';
import '../core/facts.ts';
import { query } from '../core/store.ts';
import type { Shift, ShiftMovement, Taking } from './tables.ts';

export const sumOf = <Row>(rows: Row[], amount: (row: Row) => number): number =>
  round4(rows.reduce((sum, row) => sum + amount(row), 0));

export const signOf = ({ trantype }: ShiftMovement): number =>
  trantype === 'OPEN' || trantype === 'PAYIN' ? 1 : -1;

const standingMovements = ({ movements }: Shift): ShiftMovement[] =>
  movements.filter(({ isvoid }) => !isvoid);

/** The payments that were taken during the shift and still stand, and whatever else went over its counter. */
export function takingsOf({ shiftunkid, otherTakings = [] }: Shift): Taking[] {
  // The search in the text spares the view the unpacking of every other order.
  const taken = query<Taking>(
    `SELECT paymentmethod, paymenttype, currencyunkid, amount, exchangeamount FROM fact_payment
     WHERE folio IN (SELECT id FROM folio WHERE instr(body, ?)) AND shift = ? AND state IN ('running', 'settled') AND void = 0`,
    `"shift":"${shiftunkid}"`,
    shiftunkid,
  );
  return [...taken, ...otherTakings];
}

/** What should be in the drawer, from the shift's movements and the cash that its orders were paid with. */
export function drawerOf(shift: Shift) {
  const movements = standingMovements(shift);
  const cash = takingsOf(shift).filter(({ paymenttype }) => paymenttype.toLowerCase() === 'cash');
  const moved = (kind: ShiftMovement['trantype']) =>
    sumOf(movements, ({ trantype, baseamount }) => (trantype === kind ? baseamount : 0));
  const cashpayment = shift.closing?.cash ?? sumOf(cash, ({ amount }) => amount);

  const expectedIn = (currency: Currency) => {
    const isOwn = ({ currencyunkid }: ShiftMovement) =>
      currencyunkid ? currencyunkid === currency.currencyunkid : isOn(currency.isbasecurrency);
    const taken = sumOf(cash, (payment) => takenIn(currency, payment));
    return round4(taken + sumOf(movements.filter(isOwn), (row) => signOf(row) * row.currencyamount));
  };

  return {
    opening_bal: moved('OPEN'),
    cashpayment,
    paid_in: moved('PAYIN'),
    paid_out: moved('PAYOUT'),
    safe_drop: moved('BANK'),
    expectedamt: round4(cashpayment + sumOf(movements, (row) => signOf(row) * row.baseamount)),
    byCurrency: currencies.all().map((currency) => ({ currency, expected: expectedIn(currency) })),
  };
}
