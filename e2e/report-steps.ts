import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { expect } from './expect.ts';
import { form, idle, newDocument, openInventory, openRegister } from './inventory-steps.ts';
import { button } from './steps.ts';

export const COUNT_COLUMNS = ['ItemName', 'Quantity', 'Unit', 'Price'];

export async function openReport(page: Page, name: string): Promise<void> {
  await page.locator('page-report search-field input').fill(name.split(' - ')[0]);
  await button(page, name).click();
  await idle(page);
}

export async function quickDates(page: Page, name: string): Promise<void> {
  await button(page, 'Quick dates').click();
  const option = page.getByRole('option', { name });
  await option.click();
  await expect(option).toHaveCount(0);
}

/** The file that a button brings. */
export async function downloaded(page: Page, name: string): Promise<{ name: string; buffer: Buffer }> {
  const [download] = await Promise.all([page.waitForEvent('download'), button(page, name).click()]);
  return { name: download.suggestedFilename(), buffer: await readFile(await download.path()) };
}

export const upload = (page: Page, buffer: Buffer, name = 'count.xlsx'): Promise<void> =>
  page.locator('input[type=file]').setInputFiles({ name, mimeType: 'application/octet-stream', buffer });

/** The import wizard of a new stock count, in the web build. */
export async function openCountImport(page: Page): Promise<void> {
  await openInventory(page);
  await openRegister(page, 'Physical stock');
  await newDocument(page);
  await button(form(page), 'Import').click();
  await expect(page.locator('import')).toBeVisible();
}
