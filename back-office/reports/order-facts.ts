/*
 * Reads the fact views for a period and turns their rows into facts for reports on orders, dishes,
 * payments, charges, discounts and taxes. headOf gives the fields that belong to the order, with
 * ids resolved to names through lookups derived from the master tables. `parts` builds a reader
 * for one view, which joins each row to its order's head by `folio`. Apart from the readers of
 * voided things, these functions keep to running and settled orders. `uncharged` wraps any such
 * reader and narrows its result.
 */
import { ORDER_TYPE_NAMES } from '../../src/order/engine/order-record.ts';
import { accounts } from '../accounts/tables.ts';
import { businessSources, categories, reasons, seasons, subcategories } from '../catalog/tables.ts';
import { outlets } from '../company/tables.ts';
import '../core/facts.ts';
import { derived, query, type Table } from '../core/store.ts';
import { asFields, asText } from '../core/values.ts';
import { terminals } from '../devices/tables.ts';
import { floors, waiters } from '../floor/tables.ts';
import { TYPE_LABELS } from '../orders/lists.ts';
import { userName } from '../orders/master.ts';
import type { Fact } from './columns.ts';

/** Business days, both included. */
export interface Period {
  from: string;
  to: string;
}

type Key = Fact[string];

/**
 * Turns the id-to-name table round, since the views hold an order type's name. The ids come out as
 * text.
 */
const TYPE_IDS = new Map(Object.entries(ORDER_TYPE_NAMES).map(([id, name]) => [name as Key, id]));
const STATES: Record<string, string> = {
  running: 'Running',
  settled: 'Settled',
  voided: 'Voided',
  wastage: 'Wastage',
};
const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
/**
 * SQL applies IN before NOT, so this condition can be reversed by putting NOT in front of it.
 */
const SALE = "state IN ('running', 'settled')";

/** Looks up the names of a table's rows. */
export function namesIn<Row extends object>(table: Table<Row>, field: keyof Row): (id: Key) => string {
  // Both the stored ids and the ones asked for pass through asText, so a number and its text form
  // meet.
  const names = derived(
    [table],
    () => new Map(table.all().map((row) => [asText(asFields(row)[table.idField]), asText(row[field])])),
  );
  // An unknown id gives an empty string, which lets callers fall back with `||`.
  return (id) => names().get(asText(id)) ?? '';
}

export const outletName = namesIn(outlets, 'outlet_name');
export const accountName = namesIn(accounts, 'business_name');
const terminalName = namesIn(terminals, 'terminal_name');
const waiterName = namesIn(waiters, 'waiter_name');
const sourceName = namesIn(businessSources, 'business_name');
const sessionName = namesIn(seasons, 'season_name');
const reasonName = namesIn(reasons, 'reason_name');
const categoryName = namesIn(categories, 'name');
const subcategoryName = namesIn(subcategories, 'name');
/**
 * Tables are nested in their floors. This flattens them by table id, so that headOf can spread
 * floor and table into a head in one step.
 */
const places = derived([floors], () => {
  const tables = floors
    .all()
    .flatMap(({ floorunkid: floorId, floor_name: floor, tablelist }) =>
      tablelist.map((row) => [row.tableunkid, { floorId, floor, table: row.table_name }] as const),
    );
  return new Map(tables);
});

/**
 * Only the two days are bound as parameters. The view and the condition become part of the SQL
 * text, so they must be fixed strings from the code. The condition '1' lets every row of the
 * period through.
 */
const rowsOf = (view: string, { from, to }: Period, condition: string) =>
  query<Fact>(`SELECT * FROM ${view} WHERE day BETWEEN ? AND ? AND ${condition}`, from, to);

/** What an order and all of its parts have in common. */
function headOf(row: Fact): Fact {
  // '2026-03-04 19:45:10' gives the time 19:45, hence the hour 19:00 and the half hour 19:30,
  // while 19:29 falls under 19:00. A bare date is parsed as UTC, so the weekday must be read with
  // getUTCDay, or it could be a day off in some time zones.
  const [day, time] = [asText(row['day']), asText(row['time']).slice(11, 16)];
  const typeId = TYPE_IDS.get(row['ordertype']) ?? '';
  // prettier-ignore
  return {
    folio: row['folio'], day, month: day.slice(0, 7), weekday: WEEKDAYS[new Date(day).getUTCDay()],
    time, hour: `${time.slice(0, 2)}:00`, halfHour: `${time.slice(0, 2)}:${time.slice(3) < '30' ? '00' : '30'}`,
    order: row['display_order_no'], receipt: row['receiptno'], state: STATES[asText(row['state'])], guest: row['fname'],
    typeId, type: TYPE_LABELS[Number(typeId)],
    outletId: row['outlet'], outlet: outletName(row['outlet']),
    userId: row['userunkid'], user: userName(asText(row['userunkid'])),
    terminalId: row['terminalunkid'], terminal: terminalName(row['terminalunkid']),
    sourceId: row['businesssourceunkid'], source: sourceName(row['businesssourceunkid']),
    sessionId: row['seasonmasterunkid'], session: sessionName(row['seasonmasterunkid']),
    driverId: row['driverunkid'], driver: row['drivername'], waiter: waiterName(row['waiterunkid']),
    floorId: '', ...places().get(asText(row['tableunkid'])),
  };
}

/** The rows of a view, each under the head of its order. */
const parts =
  (view: string, own: (row: Fact) => Fact, condition = `${SALE} AND void = 0`) =>
  (period: Period): Fact[] => {
    // Heads are built once per order, whatever its state, because `condition` applies only to the
    // parts. Voided parts and parts of voided orders thus find their head too.
    const heads = new Map(rowsOf('fact_order', period, '1').map((row) => [row['folio'], headOf(row)]));
    return rowsOf(view, period, condition).map((row) => ({ ...heads.get(row['folio']), ...own(row) }));
  };

/**
 * An order without matching rows is absent from the map, so callers must allow for undefined.
 */
function sumsByOrder(view: string, period: Period, condition: string): Map<Key, number> {
  const sql = `SELECT folio, sum(amount) AS amount FROM ${view} WHERE day BETWEEN ? AND ? AND ${condition} GROUP BY folio`;
  return new Map(
    query<Fact>(sql, period.from, period.to).map((row) => [row['folio'], Number(row['amount'])]),
  );
}

/** Subtotal (`net`) - discount + tax + extra charges + tips + round-off = total. */
export function sales(period: Period): Fact[] {
  // Promotional discounts are left out of the formula's discount; the `discounts` facts carry them
  // as `promotion`.
  const discounts = sumsByOrder('fact_discount', period, 'void = 0 AND NOT ispromodiscount');
  const chargeTaxes = sumsByOrder('fact_tax', period, "void = 0 AND kind = 'charge' AND NOT isexempt");
  return rowsOf('fact_order', period, SALE).map((row) => {
    const { folio, pax, base: net, tax, tips, roundoff, total, paid, due } = row;
    // Tax on extra charges already counts in `tax`, so it is taken out here to keep the formula
    // true: charges of 11 with 1 of tax in them show as 10.
    const charges = Number(row['charges']) - (chargeTaxes.get(folio) ?? 0);
    return {
      ...headOf(row),
      pax,
      net,
      discount: discounts.get(folio),
      tax,
      charges,
      tips,
      roundoff,
      total,
      paid,
      due,
    };
  });
}

/**
 * Takes every order whose state is neither running nor settled, wastage included. If the reason
 * has no name, `absorbedBy` stands in for it.
 */
export const voidedOrders = (period: Period): Fact[] =>
  rowsOf('fact_order', period, `NOT ${SALE}`).map((row) => ({
    ...headOf(row),
    total: row['total'],
    absorbedBy: row['absorbedBy'],
    voidedById: row['voidedBy'],
    voidedBy: userName(asText(row['voidedBy'])),
    reason: reasonName(row['reason']) || row['absorbedBy'],
  }));

// prettier-ignore
const dish = (row: Fact): Fact => ({
  productId: row['productunkid'], product: row['product_name'], code: row['SKU'],
  categoryId: row['categoryunkid'], category: categoryName(row['categoryunkid']),
  subcategoryId: row['subcategoryunkid'], subcategory: subcategoryName(row['subcategoryunkid']),
  quantity: row['quantity'], net: Number(row['baseprice']) * Number(row['quantity']), total: row['total'],
  reason: reasonName(row['reason']) || row['reason'],
});

// prettier-ignore
const payment = (row: Fact): Fact => ({
  methodId: row['paymenttypeunkid'], method: row['paymentmethod'], methodType: row['paymenttype'],
  takenById: row['userunkid'], takenBy: userName(asText(row['userunkid'])),
  accountId: row['cfaccountunkid'], account: accountName(row['cfaccountunkid']),
  amount: row['amount'],
});

export const lines = parts('fact_line', dish);
export const modifiers = parts('fact_modifier', dish);
/**
 * A modifier is a fact of its own beside its dish, in the same shape, so counts and sums include
 * both.
 */
export const dishes = (period: Period): Fact[] => [...lines(period), ...modifiers(period)];
/** Without a reason a dish has only moved to another order. */
export const voidedLines = parts('fact_line', dish, "void <> 0 AND reason <> ''");
export const payments = parts('fact_payment', payment);
/**
 * The brackets are needed because the condition is appended with AND: without them, the OR would
 * also let in rows from outside the period.
 */
export const voidedPayments = parts('fact_payment', payment, `(void <> 0 OR NOT ${SALE})`);
export const charges = parts('fact_charge', (row) => ({ name: row['chargename'], amount: row['total'] }));
/**
 * The amount goes under one of two field names, so that promotions and other discounts add up in
 * separate columns.
 */
export const discounts = parts('fact_discount', (row) => ({
  discountId: row['discountunkid'],
  level: row['kind'],
  name: row['discount_name'],
  reason: row['remark'],
  [row['ispromodiscount'] ? 'promotion' : 'discount']: row['amount'],
}));
export const taxes = parts(
  'fact_tax',
  (row) => ({
    taxId: row['taxunkid'],
    name: row['tax_name'],
    percent: row['tax_rate'],
    taxable: row['taxable'],
    tax: row['amount'],
  }),
  `${SALE} AND void = 0 AND NOT isexempt`,
);

/** Only the facts of no-charge orders, with the account that took them. */
export const uncharged =
  (source: (period: Period) => Fact[]) =>
  (period: Period): Fact[] => {
    // The map keeps one account for each order, and with several payments the last one read wins.
    const paid = new Map(
      payments(period).map(({ folio, accountId, account }) => [folio, { accountId, account }]),
    );
    // The empty `accountId` comes before the spread, so it remains only where no payment was found
    // for the order.
    return source(period)
      .filter(({ typeId }) => typeId === TYPE_IDS.get('NOCHARGE'))
      .map((fact) => ({ ...fact, accountId: '', ...paid.get(fact['folio']) }));
  };
