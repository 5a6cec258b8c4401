import type { Locator } from '@playwright/test';
import { type Items, noteOf, PAID, type Sheet, sumOf } from './ledger.ts';

export interface Shown extends Sheet {
  /** Dishes don't tell orders apart: a part of each may be on another one. One that was never saved has a label. */
  number: string;
  total: number;
  isPaid: boolean;
  /** An equal share of a split order, of which no dish is changed any more. */
  isShare: boolean;
}

/** Reads an order off the order screen, or off a card in the panel of its table. */
export async function readSheet(scope: Locator): Promise<Shown> {
  const rows = await scope.locator('.order-line').evaluateAll((all) =>
    all.map((line) => ({
      dish: line.ariaLabel!,
      quantity: line.querySelector('.value')!.textContent,
      isHeld: line.matches('.hold, .holdcourse'),
      remark: line.querySelector('.remark')?.textContent.trim() ?? '',
      seat: /Seat - (\d+)/.exec(line.closest('item-list')?.previousElementSibling?.textContent ?? '')?.[1],
    })),
  );
  const numbers = await scope.locator('order-detail-header .number').allInnerTexts();
  const sums = await scope
    .locator('.total')
    .evaluateAll((all) =>
      all.map((row): [string, number] => [
        row.firstChild!.textContent!.trim().replace(/ \(.*/, ''),
        Number(row.querySelector('span')?.textContent),
      ]),
    );
  const { Total: total = 0, Paid: paid = 0 }: Partial<Record<string, number>> = Object.fromEntries(sums);
  const items = rows.map(({ dish, quantity }): Items => {
    const [amount, divisor = 1] = quantity.split('/').map(Number);
    return { [dish]: amount / divisor };
  });
  return {
    // In a panel its total follows.
    number: numbers.join().split(/\s+/)[0],
    items: sumOf([...items, paid ? { [PAID]: paid } : {}]),
    notes: Object.fromEntries(
      rows.map(({ dish, seat, isHeld, remark }) => [dish, noteOf(Number(seat ?? 0), isHeld, remark)]),
    ),
    total,
    isPaid: rows.length > 0 && paid >= total,
    isShare: rows.some(({ quantity }) => quantity.includes('/')),
  };
}
