import type { Locator, Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { connect } from '../relay/servers.fixture.ts';
import { expect } from './expect.ts';
import { button } from './steps.ts';

const REGISTRATIONS = { hub: '"reg_outlet"', relay: '"veltra_reg_outlet"', presence: '"adduser"' };

/** The first retry comes after ten seconds. */
const RECONNECTED = { timeout: 30_000 };

/** Ends when the terminal has registered there. To be asked before it connects. */
export const registeredAt = (page: Page, server: keyof typeof REGISTRATIONS): Promise<void> =>
  new Promise((resolve) => {
    const look = (sent: string | Buffer | null) => void (sent?.includes(REGISTRATIONS[server]) && resolve());
    page.on('websocket', (socket) => socket.on('framesent', ({ payload }) => look(payload)));
    // Socket.IO begins with plain requests.
    page.on('request', (request) => look(request.postData()));
  });

/** Where the cards of ringing orders lie. */
export const alerts = (page: Page): Locator => page.locator('morvel-notification-alert');
export const alertCard = (page: Page, words: string): Locator =>
  alerts(page).getByRole('group').filter({ hasText: words });

/** Behind it are the cards. It closes once none is left. */
export const alertRow = (page: Page): Locator => alerts(page).locator('[aria-expanded]');

export async function openAlerts(page: Page): Promise<void> {
  const row = alertRow(page);
  if ((await row.getAttribute('aria-expanded')) === 'false') await row.click();
}

/** Lets somebody outside the restaurant act, such as a marketplace. */
export const play = (office: BackOffice, as: string, scene: string, more = {}): Promise<unknown> =>
  office.demo('play', { as, do: scene, ...more });

/** Somebody without a login, who can reach the relay, says so much of an order. */
export async function strangerSays(office: BackOffice, data: object, ...events: string[]): Promise<void> {
  const { contactlessNotification: port } = await office.demo<Record<string, number>>('sockets');
  const socket = await connect(port);
  for (const event of events) socket.send(JSON.stringify({ event, data }));
  socket.close();
}

/** A guest's phone, in a tab beside the terminal's. */
export async function takePhone(page: Page): Promise<Page> {
  const phone = await page.context().newPage();
  await phone.goto('/demo/phone.html');
  await expect(phone.getByRole('status')).toHaveText('Connected');
  await page.bringToFront();
  return phone;
}

export async function orderByPhone(phone: Page, place: string, dish: string, remark = ''): Promise<void> {
  await phone.getByLabel('Place').selectOption(place);
  await phone.getByLabel('Dish').selectOption(dish);
  await phone.getByLabel('Remark').fill(remark);
  await button(phone, 'Order').click();
}

/** The guest reads what came of the last order. */
export const expectHeard = (phone: Page, words: string): Promise<void> =>
  expect(phone.getByRole('listitem').first()).toContainText(words, RECONNECTED);
