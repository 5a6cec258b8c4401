/*
 * Puts items on an order from the menu side by tile, search, code and reader, and measures whether
 * the controls can be reached and hit. Quantities on the order side show whether an input counted
 * once, twice or not at all, so the steps within a test build on the counts before them. Positions
 * come from the browser's own boxes. The last test repeats the search with a very long menu and
 * then changes the prices.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  line,
  lines,
  menuSide,
  NO_HISTORY,
  openOrderScreen,
  orderSide,
  pick,
  press,
  scan,
  showPane,
  tapItem,
} from './order-steps.ts';
import { button, field, stored } from './steps.ts';

const tiles = (page: Page) => menuSide(page).locator('.tile');
const tile = (page: Page, name: string) => button(page.getByRole('group', { name: 'Menu items' }), name);
const search = (page: Page) => menuSide(page).getByRole('searchbox');
const quantity = (page: Page, name: string) => line(page, name).locator('.qty .value');
/**
 * All boxes are taken in one call, so they belong to the same layout. toJSON turns them into plain
 * objects, which can leave the page.
 */
const boxesOf = (controls: Locator) =>
  controls.evaluateAll((all) => all.map((one) => one.getBoundingClientRect().toJSON() as DOMRect));

test.use({ officeOptions: NO_HISTORY });

test('items are found by tile, search, item code and reader @phone', async ({ page, isMobile }) => {
  await openOrderScreen(page);
  const before = await boxesOf(tiles(page));
  const { x, y } = before[0];
  // The taps go to a fixed point and not to the tile, so a tile that moved after a tap would leave
  // the count below 6.
  for (let taps = 0; taps < 6; taps++) await page.touchscreen.tap(x + 30, y + 30);
  await tile(page, 'Smoked aubergine dip').tap();
  await expect(quantity(page, 'Garlic bread')).toHaveText('6');
  await expect(tile(page, 'Garlic bread')).toHaveAccessibleDescription('Vegetarian, On the order');
  expect(await boxesOf(tiles(page))).toEqual(before);
  const controls = await boxesOf(menuSide(page).locator('button:visible, input'));
  // The shorter side decides: a control of 200 by 40 would be listed here, one of 48 by 48 not.
  expect(controls.filter(({ width, height }) => Math.min(width, height) < 48)).toEqual([]);

  // The reader's Enter must not press the tile that has the focus.
  await tile(page, 'Garlic bread').focus();
  await scan(page, '833');
  await expect(quantity(page, 'Cola')).toHaveText('1');
  await search(page).focus();
  await scan(page, '833');
  await expect(search(page)).toHaveValue('');
  await field(page, 'Item code').focus();
  await scan(page, ' 833 ');
  await scan(page, '4999');
  await expect(page.getByText('No item has the code 4999')).toBeVisible();
  await expect(field(page, 'Item code')).toHaveValue('');
  // One Cola from the scan with a tile in focus, one with the search in focus and one from the
  // code field, where the blanks around the code do no harm. The unknown code adds none.
  await expect(quantity(page, 'Cola')).toHaveText('3');
  await expect(quantity(page, 'Garlic bread')).toHaveText('6');
  // A hand takes its time, but for the Enter.
  await page.keyboard.type('83', { delay: 120 });
  await page.keyboard.type('3\n');
  await expect(quantity(page, 'Cola')).toHaveText('4');

  await search(page).fill('CR');
  await expect(button(menuSide(page), 'Starters')).toBeVisible();
  // Markup in the search is plain text that matches nothing.
  await search(page).fill('<b>');
  await expect(menuSide(page)).toContainText('No item found');
  // Matches across the gap between two words, as in Ice cream. The groups give way for this text,
  // but still stood for the two letters before.
  await search(page).fill('E CRE');
  await expect(button(menuSide(page), 'Starters')).toBeHidden();
  await tile(page, 'Ice cream').tap();
  await expect(button(dialog(page), 'Pistachio')).toBeVisible();
  // A scan while the dialog is open must not reach the order: the Cola stays at 4.
  await scan(page, '833');
  await answer(page, 'Pistachio');
  await dialogsClosed(page);
  await expect(line(page, 'Ice cream, pistachio')).toHaveCount(1);
  await expect(quantity(page, 'Cola')).toHaveText('4');

  await button(page, 'Clear search').tap();
  if (isMobile) {
    await button(page, 'All groups').tap();
    await pick(page, 'Bar');
    await expect(tile(page, 'Stout')).toBeVisible();
  }
  await expect(button(menuSide(page), 'Bar')).toBeInViewport();
  await tapItem(page, 'Mains', 'From the sea');
  await expect(tile(page, 'Half lobster')).toHaveAccessibleDescription(/, Frozen$/);
  // Garlic bread, the dip, Cola and the ice cream; opening the sub-group has added nothing.
  await expect(lines(page)).toHaveCount(4);
});

test('every item is two taps away, three on a phone, and every control is 48 px @phone', async ({
  page,
  isMobile,
}) => {
  if (!isMobile) await page.setViewportSize({ width: 1024, height: 768 });
  await openOrderScreen(page);
  const chips = (row: string) => page.getByRole('group', { name: row, exact: true }).locator('.chip');
  const expectInSight = async (controls: Locator, within: Locator) => {
    const [[frame], boxes] = await Promise.all([boxesOf(within), boxesOf(controls)]);
    // A box may stand out by one pixel, which allows for rounding. Anything further to the right
    // or below counts as out of sight.
    expect(boxes.filter((box) => box.right > frame.right + 1 || box.bottom > frame.bottom + 1)).toEqual([]);
  };

  // The group, on a phone by way of its list; then the sub-group. Nothing has to be scrolled to.
  if (!isMobile) await expectInSight(chips('Menu groups'), menuSide(page));
  // The names are read once before the loop, since the taps change which group is pressed.
  for (const group of await chips('Menu groups').allInnerTexts()) {
    if (isMobile) {
      await button(page, 'All groups').tap();
      await expect(page.getByRole('option').last()).toBeInViewport();
      await page.getByRole('option', { name: group, exact: true }).tap();
      await dialogsClosed(page);
    } else await button(chips('Menu groups').locator('..'), group).tap();
    await expect(chips('Menu groups').and(page.locator('[aria-pressed=true]'))).toHaveText(group);
    await expectInSight(chips('Sub-groups'), menuSide(page));
    for (const subGroup of await chips('Sub-groups').all()) {
      await subGroup.tap();
      await expect(subGroup).toHaveAttribute('aria-pressed', 'true');
      await expectInSight(tiles(page), menuSide(page).locator('.tile-area'));
    }
  }

  // The set and its discount bring more controls onto the order, so that these are measured too.
  await scan(page, '226');
  await press(page, 'Discount');
  await pick(page, 'Regular guest');
  await dialogsClosed(page);
  await expect(line(page, 'Lunch set')).toContainText('Bread basket');
  // Measured afresh at each call, because More options brings up further controls.
  const tooSmall = async () => {
    const controls = page.locator('page-orderscreen').locator('button:visible, input:visible');
    return (await boxesOf(controls)).filter(({ width, height }) => Math.min(width, height) < 48);
  };
  expect(await tooSmall()).toEqual([]);
  await showPane(page, 'order');
  await button(page, 'More options').tap();
  await expect(button(page, 'Hold')).toBeVisible();
  expect(await tooSmall()).toEqual([]);
});

test.describe('with 10,000 products', () => {
  test.use({ officeOptions: [...NO_HISTORY, '--products', '10000'] });

  test('the list draws what is in sight, at the prices of the chosen plan @phone', async ({
    page,
    office,
  }) => {
    await openOrderScreen(page);
    await search(page).fill('No. ');
    await expect(tile(page, 'Garlic bread No. 1')).toBeInViewport();
    await menuSide(page)
      .locator('.tile-area')
      .evaluate((area) => area.scrollTo(0, area.scrollHeight));
    // The scroll height stands for the whole list although few tiles are drawn, so a jump to its
    // end must show number 10000.
    await expect(tiles(page).last()).toHaveAccessibleName(/No\. 10000$/);
    await expect(tiles(page).last()).toBeInViewport({ ratio: 1 });
    expect(await tiles(page).count()).toBeLessThan(80);
    await search(page).fill('No. 1');
    // The list was at its end, so a new search has to bring it back to the top.
    await expect(tile(page, 'Garlic bread No. 1')).toBeInViewport();
    await search(page).fill('');

    await button(page, 'Menu preview').tap();
    await button(page.getByRole('group', { name: 'Lines of text' }), '4').tap();
    await answer(page, 'List');
    await answer(page, 'Save');
    await expect(tile(page, 'Garlic bread')).toContainText('4.50');
    await expect(button(menuSide(page), 'Starters')).toBeHidden();
    expect(await tiles(page).count()).toBeLessThan(80);
    // The setting reaches the terminal table on its own time, hence the poll.
    await expect
      .poll(async () => JSON.stringify(await office.demo('table/terminal')))
      .toContain('"noOfLines":8');

    await showPane(page, 'order');
    await button(page, 'Change rate plan').tap();
    await page.getByRole('button', { name: /^Active rate/ }).tap();
    await pick(page, 'Terrace');
    await page.getByRole('checkbox', { name: 'Keep for this session' }).tap();
    await answer(page, 'Save');
    await dialogsClosed(page);
    expect(await stored(page, 'ratePlan')).toMatchObject({ dineinrateplan: '', rememberForSession: true });
    // The Terrace plan lifts the bread from 4.50 to 4.95, and the subtotal below shows that the
    // order takes the same price as the tile.
    await expect(tile(page, 'Garlic bread')).toContainText('4.95');
    await tapItem(page, 'Garlic bread');
    await expect(orderSide(page).locator('.total', { hasText: 'Subtotal' })).toContainText('4.95');
  });
});
