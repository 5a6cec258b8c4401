import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import type { BackOffice } from '../e2e/back-office.ts';
import { line, lines, openOrderScreen } from '../e2e/order-steps.ts';
import { field, setFirstPage } from '../e2e/steps.ts';
import { expect } from './expect.ts';
import type { StoredFolio } from './ledger.ts';
import { readMenu } from './menu.ts';
import { Numbers } from './numbers.ts';
import { Receipts } from './receipts.ts';
import { Terminal } from './terminal.ts';

/** A login is good for one terminal. */
const SELLERS = ['manager', 'admin', 'cashier'];
const LAST_PAPER_MS = 60_000;

/** Three tills sell by "Quick pay" as fast as they can, so that some of them make the same key in one second. */
export async function rush(office: BackOffice, sales: number): Promise<void> {
  await office.demo('table/folio', undefined, 'DELETE');
  const menu = await readMenu(office);
  const receipts = new Receipts();
  let sold = 0;
  const sell = async (page: Page) => {
    while (sold < sales) {
      const { code, name } = menu[sold++ % menu.length];
      await field(page, 'Item code').fill(code);
      await field(page, 'Item code').press('Enter');
      await expect(line(page, name)).toBeVisible();
      await page.getByRole('button', { name: /^Quick pay/ }).tap();
      await expect(lines(page)).toHaveCount(0);
      // The printer keeps only the latest.
      await receipts.readOn(office);
    }
  };
  const faults = async () => {
    await receipts.readOn(office);
    const folios = await office.demo<StoredFolio[]>('table/folio');
    const numbers = new Numbers().compare({ folios, office, waiters: [] });
    return [...numbers, ...receipts.compare(), ...receipts.gaps(sales)];
  };

  const profiles = await Promise.all(SELLERS.map(() => mkdtemp(join(tmpdir(), 'soak-'))));
  const tills = await Promise.all(profiles.map((profile) => Terminal.switchOn(profile, office.url, false)));
  try {
    for (const [index, { page }] of tills.entries()) {
      await setFirstPage(office, SELLERS[index], '2');
      await page.goto('/');
      await openOrderScreen(page, SELLERS[index]);
    }
    await Promise.all(tills.map(({ page }) => sell(page)));
    await expect.poll(faults, { timeout: LAST_PAPER_MS }).toEqual([]);
    expect(tills.flatMap(({ errors }) => errors)).toEqual([]);
  } finally {
    for (const till of tills) await till.kill();
    for (const profile of profiles) await rm(profile, { recursive: true, force: true, maxRetries: 5 });
  }
}
