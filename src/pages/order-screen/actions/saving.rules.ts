import { OrderTypeCode } from '../../../core/enumerations.ts';
import type { Numeric } from '../../../core/records/values.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { isDroppable } from '../../../order/engine/settlement/account-trail.ts';
import { differs } from '../open-orders/open-orders.rules.ts';
import type { Settling } from '../../../services/order-actions/unsaved-orders.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';

export type FinishAction = 'saveOrder' | Settling;

export interface PrintPlan {
  /** Kitchen ticket, checker's ticket and labels. */
  tickets: boolean;
  /** By the terminal's switch for saves, by that for settlements, or in any case. */
  bill?: 'onSave' | 'onSettle' | 'always';
  thankYou: boolean;
}

/** Long enough to read the order's number and call it out. */
export const SAVED_NOTICE_MS = 2000;

const PRINT_COUNTERS = new Set(['receipt_print_counter', 'guestcheck_print_counter', 'captainPrint']);
const DEFAULT_PRINT_DELAY_MS = 1000;
const TICKET_TIME_MS = 1000;
const LONGEST_LOGOFF_DELAY_MS = 2000;

/** What follows a save. With `printed` the user has asked for the bill, so none is printed for the save. */
export function printPlan(
  order: OrderRecord,
  baseline: OrderRecord,
  action: FinishAction,
  printed: boolean,
): PrintPlan {
  const tickets = differs(order.orderdata, baseline.orderdata);
  const type = Number(order.guestdata.type);
  if (action === 'saveOrder' && (tickets || type !== Number(baseline.guestdata.type))) {
    const bill = type === OrderTypeCode.NoCharge ? 'onSettle' : 'onSave';
    return printed ? { tickets, thankYou: true } : { tickets, bill, thankYou: true };
  }
  if (action === 'quickPay') return { tickets, bill: 'onSettle', thankYou: true };
  if (action === 'settleOrderWithPrint') return { tickets, bill: 'always', thankYou: true };
  return { tickets, thankYou: false };
}

/** The order may change before it is paid again. A payment with a charge at the hotel behind it stays. */
export function takeBackQuickPay({ modified, original }: UnsavedOrderEntry): void {
  const paid = modified.paymentdata.at(-1);
  if (paid && !isDroppable(paid)) return;
  modified.paymentdata.pop();
  modified.guestdata.generateReceiptNo = original.guestdata.generateReceiptNo;
}

/** Cash goes back with the next save, which leaves another bill: its receipt is due as after a payment. */
export function correctCash(entry: UnsavedOrderEntry, { paymentdata, ispmsactive }: OrderRecord): void {
  const { modified } = entry;
  Object.assign(entry, { beforeCorrection: modified.paymentdata, settling: 'quickPay' });
  modified.paymentdata = paymentdata;
  if (ispmsactive) modified.ispmsactive = true;
}

/** As long as nothing has been sent: another sum may be due by the next save. */
export function takeBackCorrection(entry: UnsavedOrderEntry): undefined {
  if (!entry.beforeCorrection) return;
  entry.modified.paymentdata = entry.beforeCorrection;
  delete entry.beforeCorrection;
  delete entry.settling;
}

export function differsBeyondCounters(order: OrderRecord, baseline: OrderRecord): boolean {
  const textOf = (record: OrderRecord) =>
    JSON.stringify(record, (field, value: unknown) => (PRINT_COUNTERS.has(field) ? undefined : value));
  return textOf(order) !== textOf(baseline);
}

/** In ms, as the company's print delay is in spite of its name. */
export function logOffDelay(delayPrintBySecond: Numeric | null | undefined): number {
  const delay = parseFloat(String(delayPrintBySecond));
  return Math.min(
    (Number.isNaN(delay) ? DEFAULT_PRINT_DELAY_MS : delay) + TICKET_TIME_MS,
    LONGEST_LOGOFF_DELAY_MS,
  );
}
