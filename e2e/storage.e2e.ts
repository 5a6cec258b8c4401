/*
 * Plays what becomes of orders when a till's browser storage fills up, loses a database, holds
 * garbled rows or is cleared. The tests cut the connection, damage the storage around orders that
 * wait, and then read the back office's folio table or the status button to see what came through.
 * That table is emptied before each test, so expectOrders can compare it whole. The connection is
 * switched through setOnline while the application is open, and on the browser context itself once
 * the page has left it.
 */
import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import {
  type Folio,
  lines,
  menuSide,
  NO_HISTORY,
  openOrderScreen,
  press,
  recall,
  save,
  tapItem,
} from './order-steps.ts';
import { button, dismissAlert, keptOffline, setFirstPage, signIn } from './steps.ts';

// Pages are reloaded without a connection here, so a service worker must be allowed to answer.
test.use({ officeOptions: NO_HISTORY, serviceWorkers: 'allow' });

test.beforeEach(async ({ page, office }) => {
  await office.demo('table/folio', undefined, 'DELETE');
  await setFirstPage(office, 'waiter', '2');
  await openOrderScreen(page, 'waiter');
  await keptOffline(page);
});

const status = (page: Page) => page.getByRole('button', { name: /^Status/ });

/**
 * Waits until the status button tells the new state, so that no step runs while the page still
 * believes in the old one. It needs the application's page: about:blank has no such button.
 */
async function setOnline(page: Page, online: boolean): Promise<void> {
  await page.context().setOffline(!online);
  await expect(status(page)).toHaveAccessibleName(online ? /Online|Own numbers/ : /Offline/);
}

async function takeOrder(page: Page, item: string): Promise<void> {
  await tapItem(page, item);
  await save(page);
}

/** Waits for just these orders, each given by its lines, and expects a number of its own on each. */
async function expectOrders(office: BackOffice, expected: string[]): Promise<string[]> {
  const folios = () => office.demo<Folio[]>('table/folio');
  // Sorted, so the order of the rows doesn't matter: callers list their orders alphabetically, and
  // the lines of one order as they stand in it, like 'Garlic bread + Garlic prawns'.
  const contents = async () =>
    (await folios()).map(({ orderdata }) => orderdata.map((line) => line.product_name).join(' + ')).sort();
  await expect.poll(contents, { timeout: 20_000 }).toEqual(expected);
  const numbers = (await folios()).map(({ guestdata }) => guestdata.display_order_no);
  expect(new Set(numbers).size).toBe(expected.length);
  return numbers;
}

/**
 * Resolves on success alone. A connection that stays open holds the deletion back, so a database
 * in use goes only when its page closes it.
 */
function deleteDatabase(page: Page, name: string): Promise<unknown> {
  return page.evaluate(
    (name) => new Promise((resolve) => (indexedDB.deleteDatabase(name).onsuccess = () => resolve(true))),
    name,
  );
}

test('a full storage stops no order, and a save that cannot be kept says so', async ({ page, office }) => {
  await setOnline(page, false);
  await page.evaluate(() => {
    // A piece that fits stays, and half its size is tried on top, down to one character. With room
    // for 5,000,000 characters, 4,194,304 fit, the next two sizes don't, 524,288 do, and so on
    // until nearly nothing is free.
    for (let size = 2 ** 22; size >= 1; size /= 2) {
      try {
        localStorage.setItem(String(size), 'x'.repeat(size));
      } catch {
        // Half as much may fit.
      }
    }
  });
  await takeOrder(page, 'Garlic bread');

  // The browser's own quota is looked at too seldom to be of use here.
  await page.addInitScript(() => {
    // Init scripts run at each load from now on: the first order is kept already, and put still
    // throws after the second reload, when Garlic prawns is ordered.
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('', 'QuotaExceededError');
    };
  });
  await page.reload();
  await tapItem(page, 'Scotch egg');
  await press(page, 'Save');
  await dismissAlert(page, 'its storage may be full. The order is still here');
  await expect(lines(page)).toHaveText([/Scotch egg/]);
  await expect(status(page)).toHaveAccessibleName(/Offline, 1 /);

  await setOnline(page, true);
  await save(page);
  await expectOrders(office, ['Garlic bread', 'Scotch egg']);

  await deleteDatabase(page, 'configuration');
  await page.reload();
  await takeOrder(page, 'Garlic prawns');
  await expectOrders(office, ['Garlic bread', 'Garlic prawns', 'Scotch egg']);
});

test('a lost menu comes back with the network, and orders outlive the loss of all records', async ({
  page,
  office,
}) => {
  await setOnline(page, false);
  await takeOrder(page, 'Garlic bread');
  await deleteDatabase(page, 'configuration');
  await page.evaluate(() => localStorage.setItem('selectedTerminal', '{"outletunk'));
  await page.reload();
  await expect(menuSide(page)).toContainText('comes back once there is a connection');
  await setOnline(page, true);
  await expect(menuSide(page).getByText('Scotch egg')).toBeVisible();

  await setOnline(page, false);
  await takeOrder(page, 'Scotch egg');
  // The application is left before the connection returns, or it could send the order at once. The
  // next address shares its origin, and so its databases.
  await page.goto('about:blank');
  await page.context().setOffline(false);
  await page.goto('/demo/table/folio');
  await deleteDatabase(page, 'records');
  await page.evaluate(() => localStorage.clear());
  await page.goto('/');
  await signIn(page, 'waiter');
  await expectOrders(office, ['Garlic bread', 'Scotch egg']);
});

test('unsent orders in a database of an older version go up, past garbled ones', async ({ page, office }) => {
  await takeOrder(page, 'Garlic bread');
  const [number] = await expectOrders(office, ['Garlic bread']);
  await setOnline(page, false);
  await recall(page, number);
  await takeOrder(page, 'Garlic prawns');
  await takeOrder(page, 'Scotch egg');

  const address = page.url();
  await page.goto('about:blank');
  await page.context().setOffline(false);
  await page.goto('/demo/table/folio');
  await page.evaluate(async () => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => (request.onsuccess = () => resolve(request.result)));
    const current = await done(indexedDB.open('order'));
    const rows = (await done(current.transaction('orders').objectStore('orders').getAll())) as {
      guestdata: { guestunkid: string };
      unsynced?: boolean;
      tipdata?: unknown;
    }[];
    // An open connection would block the deletion below, and its success would never come.
    current.close();
    await done(indexedDB.deleteDatabase('order'));
    const opening = indexedDB.open('order', 1);
    // Stores can be made only during an upgrade. The rows go in with the same transaction, so the
    // open succeeds after all of them are written.
    opening.onupgradeneeded = () => {
      const store = opening.result.createObjectStore('orders');
      for (const { unsynced, tipdata, ...row } of rows) store.put(row, row.guestdata.guestunkid);
      store.put('{"guestd', '1');
      store.put({ guestdata: { guestunkid: '2' }, orderdata: [null] }, '2');
    };
    (await done(opening)).close();
  });
  await page.context().setOffline(true);
  await page.goto(address);
  await expect(status(page)).toHaveAccessibleName(/Offline, \d /);
  await setOnline(page, true);
  // The prawns were added to a recalled order, so they must join its folio and not make a third.
  await expectOrders(office, ['Garlic bread + Garlic prawns', 'Scotch egg']);
});

test('orders that wait outlive a deleted database, and cleared site data is told with their numbers', async ({
  page,
  office,
}) => {
  await setOnline(page, false);
  await takeOrder(page, 'Garlic bread');
  await deleteDatabase(page, 'order');
  // The page puts its orders into a new one, which takes it a moment.
  const waiting = () =>
    page.evaluate(
      () =>
        new Promise<number>((resolve) => {
          const opening = indexedDB.open('order');
          opening.onsuccess = () => {
            const counting = opening.result.transaction('orders').objectStore('orders').count();
            counting.onsuccess = () => resolve(counting.result);
            opening.result.close();
          };
        }),
    );
  await expect.poll(waiting).toBe(1);
  await page.reload();
  await takeOrder(page, 'Scotch egg');
  await setOnline(page, true);
  const [first] = await expectOrders(office, ['Garlic bread', 'Scotch egg']);

  await setOnline(page, false);
  await takeOrder(page, 'Garlic prawns');
  const browser = await page.context().newCDPSession(page);
  const origin = new URL(page.url()).origin;
  // Told as soon as the page next asks its database, which may be at once.
  const alert = page.locator('alert-modal').filter({ hasText: `Take them again: ${first.slice(0, -1)}` });
  let told = 0;
  // Runs whenever the alert is there as a step begins or waits, whichever step that is; the count
  // shows that it came just once.
  await page.addLocatorHandler(alert, async () => {
    await button(alert, 'OK').tap();
    told++;
  });
  await browser.send('Storage.clearDataForOrigin', { origin, storageTypes: 'indexeddb' });
  await tapItem(page, 'Garlic bread');
  await save(page);
  await expect(status(page)).toHaveAccessibleName(/Offline, 1 /);
  expect(told).toBe(1);
});
