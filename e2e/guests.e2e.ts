/*
 * Takes a single guest through the guest list from adding to switching off, and checks the result
 * both on the page and in the office's own guest table. The steps lean on each other: the number
 * of active guests read at the start is the baseline for the count after the add, and everything
 * later works on the record saved then. Faults are set in the office shortly before the action
 * that is to meet them.
 */
import { expect, test } from './fixtures.ts';
import { answer, dialog, NO_HISTORY } from './order-steps.ts';
import { button, dismissAlert, field } from './steps.ts';
import { landOn, openFromMenu } from './summary-steps.ts';

test.use({ officeOptions: NO_HISTORY });

/**
 * The row is looked up by this literal text, so a list that took the name for markup would show
 * "Aada & Co" and not be found.
 */
const NAME = '<b>Aada</b> & Co';

test('a guest is added in spite of a refusal, found, edited and switched off @phone', async ({
  page,
  office,
}) => {
  await landOn(page, office, '0');
  await openFromMenu(page, 'Guests');
  const count = page.locator('page-guest-database .held');
  const row = page.locator('page-guest-database tbody tr', { hasText: NAME });
  const active = (await office.demo<unknown[]>('table/guest?isactive=1')).length;
  await expect(count).toHaveText(`30 of ${active} records`);
  // Bringing the end of the list into view is what loads the rest: the count goes from 30 to all
  // active guests.
  await page.locator('list-state').scrollIntoViewIfNeeded();
  await expect(count).toHaveText(`${active} of ${active} records`);

  await button(page, 'Add').click();
  await answer(page, 'Save');
  await expect(dialog(page).locator('[aria-invalid=true]')).toHaveCount(3);
  const typed = {
    Name: ` ${NAME} `,
    'E-mail': 'aada@example.com',
    Mobile: '2025550999',
    'Registration no.': 'FI77',
  };
  for (const [name, value] of Object.entries(typed)) await field(dialog(page), name).fill(value);
  await page.getByRole('button', { name: /^Country/ }).click();
  await page.getByRole('option', { name: 'Australia' }).click();
  // Two faults wait on the same path, one use each. The first save is refused with a message, the
  // second loses its reply, and the list still has to end at one more record, not two.
  await office.demo('faults', {
    path: 'customerlookup/add',
    kind: 'reply',
    reply: { status: 'Error', message: 'Not now' },
    times: 1,
  });
  await office.demo('faults', { path: 'customerlookup/add', kind: 'lose-reply', times: 1 });
  await answer(page, 'Save');
  await dismissAlert(page, 'Not now');
  await expect(field(dialog(page), 'Name')).toHaveValue(NAME);
  await answer(page, 'Save');
  await expect(count).toContainText(`of ${active + 1} records`);

  // Somebody else has this number, so what was typed stays for another.
  await button(page, 'Add').click();
  for (const [name, value] of Object.entries(typed)) await field(dialog(page), name).fill(value);
  await answer(page, 'Save');
  await dismissAlert(page, 'exists already');
  await expect(field(dialog(page), 'Name')).toHaveValue(NAME);
  await answer(page, 'Close');

  // Lower case finds "& Co" as well, and "1 of 1" shows that the refused second add left no
  // duplicate.
  await page.getByRole('searchbox').fill('& co');
  await expect(count).toHaveText('1 of 1 records');
  await office.demo('faults', {
    path: 'customerlookup/getguestdetail',
    kind: 'reply',
    reply: { status: 'error', message: 'Not now' },
    times: 1,
  });
  await button(row, 'Edit').click();
  await dismissAlert(page, 'Not now');
  await button(row, 'Edit').click();
  await field(dialog(page), 'City').fill('Oulu');
  await field(dialog(page), 'City').press('Enter');
  await expect(row).toContainText('Oulu');
  expect(await office.demo('table/guest?mobile=2025550999')).toMatchObject([
    { name: NAME, city: 'Oulu', country: 'Australia', gstin_number: 'FI77' },
  ]);

  // Guests who were taken on the phone have no e-mail address.
  await office.demo('table/guest', { where: { mobile: '2025550999' }, set: { email: '' } });
  await button(row, 'Edit').click();
  await field(dialog(page), 'City').fill('Vaasa');
  await field(dialog(page), 'City').press('Enter');
  await expect(row).toContainText('Vaasa');

  // A slip is put right where it happened: the row stays.
  const status = row.getByRole('switch');
  for (const checked of [false, true, false]) {
    await status.click();
    await expect(status).toBeChecked({ checked });
  }
  // The list showed active guests up to here; under All the guest must still be there, and still
  // be off.
  await page.getByRole('button', { name: /^Active/ }).click();
  await page.getByRole('option', { name: 'All' }).click();
  await expect(status).not.toBeChecked();
});
