import type { Currency } from '../../core/records/master-data.ts';
import { type Id, type Numeric, parseJson } from '../../core/records/values.ts';
import { roundTo, text4, tidy, toDecimals } from '../../order/engine/amounts.ts';
import { hasRates } from '../../order/engine/settlement/exchange.ts';
import type {
  DenominationEntry,
  ShiftClosingRow,
  ShiftEndRequest,
} from '../../services/shifts/shift-records.ts';
import { inBase, typedAmount } from '../../services/shifts/shift.rules.ts';

export interface ShiftToClose {
  shiftdata: ShiftClosingRow[];
  /** In the base currency. */
  expectedamt: Numeric;
  shiftunkid: Id;
}

type Currencies = Partial<Record<Id, Currency>>;

/** What is in the drawer, by currency, against what should be. */
export class DrawerCount {
  readonly rows: ShiftClosingRow[];
  readonly expected: number;
  /** Of the base currency. */
  readonly digits: number;
  private readonly shiftunkid: Id;
  private readonly currencies: Currencies;

  constructor(
    { shiftdata, expectedamt, shiftunkid }: ShiftToClose,
    digits: number,
    currencies: Currencies = {},
  ) {
    this.rows = shiftdata.map((row) => ({
      ...row,
      variance: row.variance ?? row.exp_closing_bal,
      readonly: false,
    }));
    this.expected = Number(expectedamt);
    this.shiftunkid = shiftunkid;
    this.digits = digits;
    this.currencies = currencies;
  }

  get actualBaseAmount(): number {
    return this.sumInBase((row) => typedAmount(row.currencyamount));
  }

  /** Of the rows', and not of what is expected in all: that was taken at the rates of its time. */
  get varianceBaseAmount(): number {
    return this.sumInBase((row) => typedAmount(row.variance));
  }

  /** By the rates that came with the rows. */
  private sumInBase(amountOf: (row: ShiftClosingRow) => number | undefined): number {
    const sum = this.rows.reduce((total, row) => total + inBase(amountOf(row) ?? 0, row), 0);
    return roundTo(sum, this.digits);
  }

  digitsOf({ currencyunkid }: ShiftClosingRow): number {
    return Number(this.currencies[currencyunkid]?.digitsafterdecimal ?? this.digits);
  }

  enter(row: ShiftClosingRow, amount: Numeric): void {
    row.currencyamount = amount;
    row.variance = toDecimals(Number(row.exp_closing_bal) - (typedAmount(amount) ?? 0), this.digitsOf(row));
  }

  /** Takes the notes' total for the row's amount. Until then a count has changed nothing, the lock included. */
  apply({ row, entries, total, locks }: NoteCount): void {
    Object.assign(row, { denominations: JSON.stringify(entries), readonly: locks });
    this.enter(row, total);
  }

  /** The rows carry the currencies' own rates, and the totals those that came with the rows. */
  request(time: string): ShiftEndRequest {
    const { shiftunkid, actualBaseAmount, varianceBaseAmount } = this;
    const closingData = this.rows.map((row) => ({
      ...(row.currencyunkid ? priced(row, this.currencies[row.currencyunkid]) : row),
      trandatetime: time,
      shiftunkid,
    }));
    const totals = { expectedBaseAmount: this.expected, actualBaseAmount, varianceBaseAmount };
    return { closingData, ...totals, shiftunkid, closeddatetime: time, multiple: false };
  }
}

/** A currency that was added since the login keeps its own rates. */
function priced(row: ShiftClosingRow, master: Currency | undefined): ShiftClosingRow {
  const { exchangerate1, exchangerate2 } = master && hasRates(master) ? master : row;
  const rated = { ...row, exchangerate1, exchangerate2 };
  const amount = typedAmount(row.currencyamount);
  if (amount === undefined) return { ...rated, currencyamount: row.currencyamount && '' };
  return { ...rated, currencyamount: text4(amount), baseamount: text4(inBase(amount, rated)) };
}

export function notesOf({ denominations }: ShiftClosingRow): DenominationEntry[] {
  const notes = parseJson<DenominationEntry[]>(denominations);
  return Array.isArray(notes) ? notes : [];
}

const worthOf = ({ Note, Qty }: DenominationEntry) => tidy(Number(Note) * Number(Qty)) || 0;

/** One currency, counted note by note. */
export class NoteCount {
  readonly row: ShiftClosingRow;
  readonly entries: DenominationEntry[];
  total = 0;
  /** Whether the row's amount can no longer be typed. */
  locks: boolean;

  constructor(row: ShiftClosingRow) {
    this.row = row;
    this.entries = notesOf(row).map((entry) => ({ ...entry, Total: worthOf(entry) }));
    this.locks = !!row.readonly;
    this.sumUp();
  }

  enter(entry: DenominationEntry, Qty: string): void {
    Object.assign(entry, { Qty, Total: worthOf({ ...entry, Qty }) });
    this.sumUp();
  }

  private sumUp(): void {
    this.total = tidy(this.entries.reduce((sum, entry) => sum + worthOf(entry), 0));
    if (this.total > 0) this.locks = true;
    else if (this.entries.every(({ isActive }) => Number(isActive))) this.locks = false;
  }
}
