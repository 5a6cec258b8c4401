/*
 * Checks that what has to be tapped on the order screen can be seen and reached, from a phone to a
 * desktop window. A ratio in the viewport shows that an element isn't cut off, but says nothing of
 * what lies on top of it; trial taps and the COVERED script find that out. Alignment and wrapping
 * are measured from rectangles read in the page. The sizes are set inside the tests, and a size
 * stays until the next one is set.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import {
  dialog,
  foliosWith,
  line,
  lines,
  menuSide,
  NO_HISTORY,
  openOrderScreen,
  orderSide,
  press,
  save,
  showPane,
  tapItem,
} from './order-steps.ts';
import { alertCard, alertRow, openAlerts, play, registeredAt } from './online-steps.ts';
import { switchPrinter } from './print-steps.ts';
import { chooseCurrency, openSettlement, settlement } from './settlement-steps.ts';
import { button, field, setFirstPage, signIn } from './steps.ts';
import { notPrinted } from './till-steps.ts';
import { openFromMenu, summaryRows } from './summary-steps.ts';

const quickPay = (page: Page) => page.getByRole('button', { name: /^Quick pay/ });

/**
 * In viewport coordinates, as touchscreen.tap wants them: a box at 10, 20 that is 100 wide and 40
 * high gives 60, 40. The target has to be visible, as there is no box otherwise.
 */
async function middleOf(target: Locator): Promise<[number, number]> {
  const { x, y, width, height } = (await target.boundingBox())!;
  return [x + width / 2, y + height / 2];
}

const LONG_NAME = 'Crispy calamari with lemon and wild garlic';
/**
 * It has no space, so a second line would mean that the word itself was broken.
 */
const LONG_WORD = 'Cheeseburger';

/** In how many lines it is written. */
const rowsOf = (target: Locator) =>
  target.evaluate((element) => {
    // A range over bare text has a rectangle for each line of it, where a block element's own box
    // would be one however the text wraps.
    const range = document.createRange();
    range.selectNodeContents(element);
    return range.getClientRects().length;
  });

/** What covers the target only for a moment is in the way where it has no more than so many milliseconds. */
const takesTap = (target: Locator, timeout?: number) => target.tap({ trial: true, timeout });

test.use({ officeOptions: NO_HISTORY });

test('on a phone no second tap pays, and the card has Save', async ({ page, office }) => {
  // The last check counts folios with garlic bread, so those of earlier tests have to go.
  await office.demo('table/folio', undefined, 'DELETE');
  await page.setViewportSize({ width: 390, height: 844 });
  await openOrderScreen(page);
  await tapItem(page, 'Garlic bread');
  // Measured once and used for all three taps: whatever the screen puts in this place afterwards
  // gets the next one.
  const spot = await middleOf(page.getByRole('button', { name: /^Order \(/ }));
  await page.touchscreen.tap(...spot);
  await expect(quickPay(page)).toBeInViewport({ ratio: 1 });
  // A tap by coordinates waits for nothing and hits what is there, like an impatient finger; a
  // locator's tap would look for its own button first.
  await page.touchscreen.tap(...spot);

  await button(line(page, 'Garlic bread'), 'Garlic bread').tap();
  await button(dialog(page), 'Done').tap();
  // Past the guard that every dialog has.
  await page.waitForTimeout(400);
  await page.touchscreen.tap(...spot);

  await button(orderSide(page), 'Save').tap();
  // The notice goes after two seconds.
  await expect(page.locator('ion-toast')).toBeVisible();
  await expect(menuSide(page)).toBeInViewport({ ratio: 0.9 });
  // The limit of 1.5 seconds is shorter than the notice's two, so a notice over the field can't
  // simply be waited out.
  await takesTap(field(page, 'Item code'), 1500);

  await expect(lines(page)).toHaveCount(0);
  // One folio with nothing paid: none of the taps on the spot has reached "Quick pay".
  expect(await foliosWith(office, 'Garlic bread')).toMatchObject([{ sums: { totalPaid: 0 } }]);
});

for (const [width, height] of [
  [844, 390],
  [390, 844],
  [768, 1024],
]) {
  test(`at ${width}x${height} tiles, buttons, the card and amounts are whole`, async ({ page, office }) => {
    // A long name and a price of four digits put the most strain on tiles, lines and columns of
    // amounts.
    await office.demo('table/product', {
      where: { product_name: 'Crispy calamari' },
      set: { price: '1500', product_name: LONG_NAME, alternate_name: LONG_NAME },
    });
    await page.setViewportSize({ width, height });
    await openOrderScreen(page);
    await expect(menuSide(page).locator('.tile').first()).toBeInViewport({ ratio: 1 });
    // all() takes the buttons that exist at that moment and doesn't wait, hence the tile that is
    // awaited first. The ratio of 0.99 forgives a sliver lost to fractions of a pixel.
    for (const action of await page.locator('order-action-buttons button').all())
      await expect(action).toBeInViewport({ ratio: 0.99 });
    for (const dish of ['Garlic bread', LONG_NAME]) await tapItem(page, dish);
    await tapItem(page, 'Burgers', LONG_WORD);
    await expect(lines(page)).toHaveCount(3);
    await showPane(page, 'order');
    await expect(line(page, 'Garlic bread')).toBeInViewport({ ratio: 0.99 });
    await expect(quickPay(page)).toBeInViewport({ ratio: 0.99 });
    for (const column of [button(lines(page), 'One more'), lines(page).locator('button.sums')]) {
      // All at once: on a phone, the card may still be sliding in.
      const places = await column.evaluateAll((cells) => cells.map((cell) => cell.getBoundingClientRect().x));
      // Equal left edges fall together in the set: 310, 310, 310 leaves one entry, 310, 310, 318
      // leaves two and fails.
      expect(new Set(places).size).toBe(1);
    }
    expect(await rowsOf(button(lines(page), LONG_WORD))).toBe(1);
    const middles = await line(page, LONG_NAME)
      .locator('> :is(.icon-btn, .name)')
      .evaluateAll((cells) =>
        cells.map((cell) => {
          // The middle and not the top is compared, since a wrapped name is taller than the icon:
          // 100 with a height of 40 and 108 with a height of 24 both give 120. Rounding evens out
          // fractions.
          const { y, height } = cell.getBoundingClientRect();
          return Math.round(y + height / 2);
        }),
      );
    expect(middles[0]).toBe(middles[1]);

    await openSettlement(page);
    for (const key of await settlement(page).locator('.keypad button:enabled').all())
      await expect(key).toBeInViewport({ ratio: 0.99 });
    await chooseCurrency(page, 'BD');
    const sign = settlement(page).getByText('BD', { exact: true });
    // A sign pushed out of the entry box on the left would have the smaller x.
    expect((await sign.boundingBox())!.x).toBeGreaterThanOrEqual(
      (await settlement(page).locator('.entry').boundingBox())!.x,
    );
  });
}

test('online orders that wait leave "Quick pay" and every line in reach', async ({ page, office }) => {
  await setFirstPage(office, 'manager', '2');
  await page.setViewportSize({ width: 1366, height: 657 });
  // registeredAt comes first in the list, because it has to listen before the sign-in opens the
  // connection. Orders played after this find a registered terminal.
  await Promise.all([registeredAt(page, 'hub'), signIn(page, 'manager', { outlet: 'Garden Bar' })]);
  const dishes = [
    'Classic burger',
    'Cheeseburger',
    'Smoky bacon burger',
    'Black bean burger',
    'Club sandwich',
  ];
  // Seven lines in a window 657 high, so the list competes for room with the waiting orders.
  for (const dish of [...dishes, 'Buttermilk chicken burger', 'Grilled cheese']) await tapItem(page, dish);
  for (const name of ['One', 'Two', 'Three']) await play(office, 'marketplace', 'order', { name });
  await expect(page.locator('morvel-notification-alert')).toContainText('Three');
  await expect(quickPay(page)).toBeInViewport({ ratio: 1 });
  // The first and the last line stand for the list. A trial tap scrolls to its target and fails if
  // something else would receive the tap.
  for (const dish of ['Classic burger', 'Grilled cheese']) await takesTap(button(line(page, dish), dish));
  await openAlerts(page);
  await expect(alertCard(page, 'Three')).toBeInViewport();
});

/** Runs in the page: what somebody would tap on it, and finds a notice there. */
const COVERED = `(() => {
  const isSeen = (one, x, y) => {
    for (let box = one; box; box = box.parentElement) {
      const { left, right, top, bottom } = box.getBoundingClientRect();
      const clips = box === one || getComputedStyle(box).overflow !== 'visible';
      if (clips && (x < left || x > right || y < top || y > bottom)) return false;
    }
    return true;
  };
  const buttons = [...document.querySelectorAll('ion-nav :is(button, ion-button, [role=checkbox]), notice-dock button')];
  return buttons.filter((one) => {
    const { x, y, width, height } = one.getBoundingClientRect();
    const [across, down] = [x + width / 2, y + height / 2];
    const hit = width && isSeen(one, across, down) && document.elementFromPoint(across, down);
    return hit && hit.closest('notice-dock') && !one.contains(hit);
  }).map((one) => one.innerText || one.ariaLabel);
})()`;

test('notices that stay lie neither over each other nor over anything that is tapped', async ({
  page,
  office,
}) => {
  await setFirstPage(office, 'manager', '2');
  await Promise.all([registeredAt(page, 'hub'), signIn(page, 'manager', { outlet: 'Garden Bar' })]);
  // Switched off before the two saves, so that their prints fail and leave the notice that stays.
  await switchPrinter(office, 'Kitchen', 'off');
  for (const dish of ['Grilled cheese', 'Classic burger']) {
    await tapItem(page, dish);
    await save(page);
  }
  const notice = notPrinted(page);
  await expect(notice).toBeVisible({ timeout: 20_000 });
  const look = async (...targets: Locator[]) => {
    for (const [width, height] of [
      [1280, 800],
      [768, 1024],
      [390, 844],
      [844, 390],
    ]) {
      await page.setViewportSize({ width, height });
      // The script returns the labels of covered buttons, so a failure names them. Polled, because
      // the layout may still be moving after the change of size.
      await expect.poll(() => page.evaluate(COVERED), `at ${width}`).toEqual([]);
      // The notices are targets too, which shows that neither covers the other.
      for (const target of [alertRow(page), button(notice, 'Print'), ...targets]) await takesTap(target);
    }
  };
  for (const dish of ['Classic burger', 'Cheeseburger', 'Black bean burger', 'Club sandwich'])
    await tapItem(page, dish);
  // Asked again in each state of the screen, as different buttons are on view: menu, order card,
  // card with its options open, and menu once more.
  await look(button(menuSide(page), 'Save'));
  await showPane(page, 'order');
  await look(quickPay(page));
  await button(orderSide(page), 'More options').tap();
  await look(button(orderSide(page), 'Hold'));
  await showPane(page, 'menu');
  await look(button(menuSide(page), 'Save'));

  // The last look has left the window at 844x390.
  await page.setViewportSize({ width: 1280, height: 800 });
  await save(page);
  await press(page, 'Close');
  await openFromMenu(page, 'Order summary');
  await look(summaryRows(page).last().getByRole('button', { name: /^Pay/ }));
});
