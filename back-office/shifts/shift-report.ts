/*
 * Builds the printable report of one shift as a list of tables. Each part is a function that turns
 * the shift into one table of label and value, and shiftReport chooses the parts by the reader's
 * right and the wanted detail. The money comes from the same drawer sums that the shift screens
 * use, so report and screen agree.
 */
import { withSign } from '../../src/order/engine/settlement/exchange.ts';
import { shownTime } from '../company/shown-time.ts';
import { userName } from '../orders/master.ts';
import type { Cell, ReportData, ReportTable } from '../reports/page.ts';
import { drawerOf, signOf, sumOf, takingsOf } from './drawer.ts';
import { currencyOf } from './running-shift.ts';
import type { Shift } from './tables.ts';

/**
 * OPEN has no words here, so movements must drop those rows before it looks a kind up.
 */
const KINDS = { PAYIN: 'Pay in', PAYOUT: 'Pay out', BANK: 'Safe drop' };
/**
 * Lines are found by their label, so a label changed in balances has to be changed here as well.
 */
const TOTALS = ['Expected', 'Variance'];

const pairs = (title: string, format: 'text' | 'money', rows: [string, Cell][]): ReportTable => ({
  title,
  columns: [{}, { format, align: 'Right' }],
  lines: rows.map((cells) => ({ cells, kind: TOTALS.includes(cells[0]) ? 'subtotal' : undefined })),
});

function heading({ shiftno, userunkid, started_time, closed_time }: Shift): ReportTable {
  return pairs('', 'text', [
    ['Shift no.', String(shiftno)],
    ['User', userName(userunkid)],
    ['Started', shownTime(started_time)],
    ['Closed', shownTime(closed_time) || 'Still running'],
  ]);
}

function balances(shift: Shift): ReportTable {
  const drawer = drawerOf(shift);
  // Written as 0 - x because a plain minus would turn 0 into -0.
  const rows: [string, Cell][] = [
    ['Opening balance', drawer.opening_bal],
    ['Cash payments', drawer.cashpayment],
    ['Paid in', drawer.paid_in],
    ['Paid out', 0 - drawer.paid_out],
    ['Safe drop', 0 - drawer.safe_drop],
    ['Expected', drawer.expectedamt],
  ];
  // Only an ended shift has these two lines.
  if (shift.closing) rows.push(['Counted', shift.closing.counted], ['Variance', shift.closing.variance]);
  return pairs('Drawer', 'money', rows);
}

function takings(shift: Shift): ReportTable {
  // The methods appear in the order in which they first occur. Money given back has a negative
  // amount and lowers the sum of its method.
  const byMethod = Map.groupBy(takingsOf(shift), ({ paymentmethod }) => paymentmethod);
  return pairs(
    'Takings',
    'money',
    [...byMethod].map(([method, rows]) => [method, sumOf(rows, ({ amount }) => amount)]),
  );
}

function movements(shift: Shift): ReportTable {
  const rows = shift.movements.flatMap((row): [string, Cell][] => {
    if (row.trantype === 'OPEN') return [];
    // From "2030-01-01 10:00:00" the slice takes "10:00". Empty remarks and a missing void mark
    // are filtered out before joining, so no double spaces arise.
    const words = [
      row.trandatetime.slice(11, 16),
      KINDS[row.trantype],
      row.remarks,
      row.isvoid && '(voided)',
    ];
    // flatMap takes one level of list away, so the pair is wrapped once more to stay a pair.
    return [
      [
        words.filter(Boolean).join(' '),
        withSign(signOf(row) * row.currencyamount, currencyOf(row.currencyunkid)),
      ],
    ];
  });
  return pairs('Movements', 'text', rows);
}

function count({ closing }: Shift): ReportTable {
  const rows = (closing?.currencies ?? []).flatMap(({ currencyunkid, counted, notes }): [string, Cell][] => {
    const currency = currencyOf(currencyunkid);
    // Notes with an empty or zero quantity are left out. Three notes of 20 give "3 x 20" and 60.
    const byNote = notes
      .filter(({ Qty }) => Number(Qty))
      .map(({ Note, Qty }): [string, Cell] => [
        `${Qty} x ${Note}`,
        withSign(Number(Qty) * Number(Note), currency),
      ]);
    // A currency with a count of 0 gets no lines, not even for its notes.
    return counted ? [...byNote, ['Together', withSign(counted, currency)]] : [];
  });
  return pairs('Count', 'text', rows);
}

/** For a reader who counts blind it holds nothing from which the expected amount would follow. */
export function shiftReport(
  shift: Shift,
  { withDetail, blind }: { withDetail: boolean; blind: boolean },
): ReportData {
  const parts = [heading, ...(blind ? [] : [balances, takings]), ...(withDetail ? [movements, count] : [])];
  // Tables without lines are dropped, such as the count of a shift that is still running.
  return { tables: parts.map((part) => part(shift)).filter(({ lines }) => lines.length) };
}
