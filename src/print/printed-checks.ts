import { inject, Injectable } from '@angular/core';
import { StorageService } from '../core/records/storage.service.ts';
import { findOrderTotal } from '../order/engine/find-order-total.ts';
import { isLive } from '../order/engine/line-facts.ts';
import { Failures } from '../ui/failures.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import { asBilled, billedLines } from './engine/receipt-items.ts';

interface PrintedCheck {
  order: string;
  /** Total and payments. */
  sums: string;
}

declare module '../core/records/stored-records.ts' {
  interface KeptRecords {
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
  private readonly failures = new Failures('PRINTING');

  /** `instead`: of the order's last one, which never came out, and may have come to another sum. */
  note(order: PrintedOrder, instead = false): void {
    const check = checkOf(order);
    const others = instead ? this.withoutLast(check) : this.all;
    // A full store must not keep the bill from the guest.
    this.failures.onlyLog(() => this.storage.add('printedChecks', [...others, check].slice(-REMEMBERED)));
  }

  /**
   * How many of the order's guest checks were other bills: before a dish was added, or a part paid. `isLastOwed`: the last one
   * never came out, and is none of them.
   */
  countOthers(order: PrintedOrder, isLastOwed = false): number {
    const check = checkOf(order);
    const checks = isLastOwed ? this.withoutLast(check) : this.all;
    return checks.filter((one) => one.order === check.order && one.sums !== check.sums).length;
  }

  private withoutLast({ order }: PrintedCheck): PrintedCheck[] {
    const last = this.all.findLastIndex((one) => one.order === order);
    return this.all.filter((_, index) => index !== last);
  }

  private get all(): PrintedCheck[] {
    return this.storage.read('printedChecks') ?? [];
  }
}

/** Another dish, sum, payment or guest makes another one. */
export const isSameBill = (a: PrintedOrder, b: PrintedOrder): boolean =>
  checkOf(a).sums === checkOf(b).sums && marksOn(a) === marksOn(b);

const marksOn = ({ guestdata, orderdata, paymentdata }: PrintedOrder): string =>
  JSON.stringify([
    guestdata.hash_code,
    orderdata.filter(isLive).map(({ hash_code, quantity }) => [hash_code, Number(quantity)]),
    paymentdata.filter(isLive).map(({ hash_code }) => hash_code),
  ]);

function checkOf(order: PrintedOrder): PrintedCheck {
  const bill = asBilled(structuredClone(order));
  const { finalTotal, totalPaid } = findOrderTotal({ ...bill, orderdata: billedLines(bill.orderdata) });
  return { order: String(order.guestdata.guestunkid), sums: `${finalTotal} ${totalPaid}` };
}
