/*
 * Goes through the pages that surround the daily work: the terms asked for at login, an
 * announcement from the office, and the dialogs behind the header's buttons. The first two tests
 * change the office's tables before logging in, so that the page in question comes up by itself.
 * The third signs in with the data as it is and leaves each dialog before it opens the next,
 * ending at the login page.
 */
import { expect, test } from './fixtures.ts';
import { NO_HISTORY } from './order-steps.ts';
import { button, field, signIn, submitLogin } from './steps.ts';

test.use({ officeOptions: NO_HISTORY });

/**
 * The image can't load, so its handler would run if it were kept. The link beside it is harmless
 * and has to survive the cleaning, which the test proves by following it.
 */
const HOSTILE = '<img src="data:," onerror="throw new Error(1)"><a href="https://help.example/more">More</a>';

test('the terms are read and accepted, with a copy by mail @phone', async ({ page, office }) => {
  // Has to come before the login, as the terms are the next thing shown after it.
  await office.demo('table/company', { set: { isagreetermscondition: 0 } });
  await submitLogin(page, 'waiter');
  const terms = page.locator('terms-and-condition');
  await expect(terms).toContainText('This is a demonstration.');
  // Ticking the copy alone leaves Continue disabled; it takes the second box to free it. The copy
  // is what brings up the question for an address.
  await terms.getByRole('checkbox', { name: /Send me copy/ }).tap();
  await expect(button(terms, 'Continue')).toBeDisabled();
  await terms.getByRole('checkbox', { name: /I have read/ }).tap();
  await button(terms, 'Continue').tap();
  await field(page, 'Enter your email').fill('wren@');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Please enter valid email.')).toBeVisible();
  await field(page, 'Enter your email').fill('wren@home.example');
  await page.keyboard.press('Enter');
  await expect(button(page, 'Wren Okafor')).toBeVisible();
  expect(JSON.stringify(await office.demo('outbox'))).toContain('wren@home.example');
});

test('an announcement is shown without its scripts, and its refusal is reported', async ({
  page,
  context,
  office,
}) => {
  // Set on the context and not on the page, because the link opens a page of its own, which a
  // route of the first page would not cover.
  await context.route('https://help.example/**', (route) => route.fulfill({ body: 'Help' }));
  await office.demo('table/notice', {
    where: { kind: 'announcement' },
    set: { content: { show_popup: '1', description: HOSTILE, popup_buttons: '1|0|1' } },
  });
  await signIn(page, 'waiter');
  const announcement = page.locator('feature-announcement');
  await expect(announcement.locator('footer ion-button')).toHaveText(['Later', "Don't show again"]);
  await expect(announcement.locator('[onerror]')).toHaveCount(0);
  // The wait starts before the tap and is awaited after it; started later, it could miss the new
  // page.
  const beside = context.waitForEvent('page');
  await announcement.getByRole('link', { name: 'More' }).tap();
  await expect(await beside).toHaveURL('https://help.example/more');
  await button(announcement, "Don't show again").tap();
  await expect
    .poll(() => office.demo('table/notice?kind=announcement'))
    .toMatchObject([{ dismissedBy: [expect.anything()] }]);
});

test('release notes, app information, downloads and the way out @phone', async ({ page, office }) => {
  await signIn(page, 'auditor');
  const news = button(page, "What's new");
  await expect(news.locator('.dot')).toBeVisible();
  await news.tap();
  await expect(button(page, 'Orders keep going without a network')).toBeVisible();
  await expect(news.locator('.dot')).toHaveCount(0);
  await button(page, 'Close').tap();

  await button(page, 'Help').tap();
  await button(page, 'App information').tap();
  const info = page.locator('app-info');
  await expect(info).toContainText('Audrey Chen');
  await button(info, 'Switch on').tap();
  // The element may hold a label in front of the id, so the last 36 characters are compared.
  // Switching off and on again must bring back the same id.
  const id = await info.getByText(/[\da-f-]{36}/).innerText();
  await button(info, 'Switch off').tap();
  await button(info, 'Switch on').tap();
  await expect(info).toContainText(id.slice(-36));
  // The first Export uses this fault up: the second one is expected to go through without it being
  // deleted.
  await office.demo('faults', { path: 'order/getindexdbdata', kind: 'reply', reply: { status: 'error' } });
  await button(info, 'Export').tap();
  await expect(page.getByText('Something went wrong')).toBeVisible();
  await button(info, 'Export').tap();
  await expect(page.getByText('Sent', { exact: true })).toBeVisible();
  await button(info, 'Back').tap();

  await button(page, 'Audrey Chen').tap();
  await button(page, 'Download the app').tap();
  await page.getByRole('region', { name: 'Phone' }).getByRole('button', { name: 'Android' }).tap();
  // An image that failed to load has a natural width of 0, so this asks for a code that was really
  // drawn.
  await expect(page.getByRole('img', { name: 'qrcode' })).not.toHaveJSProperty('naturalWidth', 0);
  // Without a position the tap would go to the middle of the modal; near the corner it closes the
  // modal.
  await page.locator('ion-modal').tap({ position: { x: 5, y: 5 } });
  await page.getByRole('region', { name: 'Desktop' }).getByRole('button').first().tap();
  await expect(page.getByRole('listitem')).toHaveCount(4);
  await button(page, 'Close').tap();

  await button(page, 'Audrey Chen').tap();
  await button(page, 'Log out').tap();
  await button(page.getByRole('alertdialog'), 'Log out').tap();
  await expect(page.locator('page-login')).toBeVisible();
});
