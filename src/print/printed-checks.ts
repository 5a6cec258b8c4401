import { inject, Injectable } from '@angular/core';
import { StorageService } from '../core/records/storage.service.ts';
import { findOrderTotal } from '../order/engine/find-order-total.ts';
import { isLive } from '../order/engine/line-facts.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import { asBilled, billedLines } from './engine/receipt-items.ts';

interface PrintedCheck {
  order: string;
  /** Total and payments. */
  sums: string;
}

declare module '../core/records/stored-records.ts' {
  interface StoredRecords {
    printedChecks: PrintedCheck[];
  }
}

const REMEMBERED = 500;

/**
 * What this terminal's latest guest checks came to. An order's counter says only how many there were, so one that
 * another terminal has printed, or that is forgotten, passes for the same bill.
 */
@Injectable({ providedIn: 'root' })
export class PrintedChecks {
  private readonly storage = inject(StorageService);

  note(order: PrintedOrder): void {
    this.storage.add('printedChecks', [...this.all, checkOf(order)].slice(-REMEMBERED));
  }

  /** How many of the order's guest checks were other bills: before a dish was added, or a part paid. */
  countOthers(order: PrintedOrder): number {
    const check = checkOf(order);
    return this.all.filter((one) => one.order === check.order && one.sums !== check.sums).length;
  }

  private get all(): PrintedCheck[] {
    return this.storage.read('printedChecks') ?? [];
  }
}

/** Another dish, sum or payment makes another one. */
export const isSameBill = (a: PrintedOrder, b: PrintedOrder): boolean =>
  checkOf(a).sums === checkOf(b).sums && marksOn(a) === marksOn(b);

const marksOn = ({ orderdata, paymentdata }: PrintedOrder): string =>
  JSON.stringify([
    orderdata.filter(isLive).map(({ hash_code, quantity }) => [hash_code, Number(quantity)]),
    paymentdata.filter(isLive).map(({ hash_code }) => hash_code),
  ]);

function checkOf(order: PrintedOrder): PrintedCheck {
  const bill = asBilled(structuredClone(order));
  const { finalTotal, totalPaid } = findOrderTotal({ ...bill, orderdata: billedLines(bill.orderdata) });
  return { order: String(order.guestdata.guestunkid), sums: `${finalTotal} ${totalPaid}` };
}
