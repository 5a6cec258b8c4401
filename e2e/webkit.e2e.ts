import { writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { foliosWith, NO_HISTORY } from './order-steps.ts';
import { KITCHEN, pressing, STORE } from './page-roads.ts';
import { DEMO_COMPANY, DEMO_PASSWORD, setFirstPage } from './steps.ts';
import { hasWebKit, WebKit } from './webkit.ts';

const ENTER = '\uE007';
/** A height that WebKit has got wrong may be right for the first moments. */
const SETTLE_MS = 3000;
const TILES_IN_SIGHT = `[...document.querySelectorAll('.tile')].filter((tile) => {
  const { x, y, width, height } = tile.getBoundingClientRect();
  return tile.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}).length`;

const input = (position: number) => `(//page-login//input)[${position}]`;
/** Pages that only a terminal has, or that need a store's documents. */
const ELSEWHERE = ['CashierReportPage', 'ShortcutListComponent', 'AppInfoPage', 'ItemConsolidatePage'];

const webkit = new WebKit();

test.use({ officeOptions: NO_HISTORY });
test.afterEach(async ({ browserName: _ }, info) => {
  if (info.error) writeFileSync(info.outputPath('webkit.png'), await webkit.screenshot());
  webkit.stop();
});

test.beforeEach(() => {
  if (!hasWebKit) console.log('WebKit is not installed (see scripts/setup.js), so its stories are skipped.');
  test.skip(!hasWebKit, 'WebKit is not installed');
});

async function signIn(office: BackOffice, user: string, firstPage: string): Promise<void> {
  await setFirstPage(office, user, firstPage);
  await webkit.start(1280, 900);
  await webkit.goto(office.url);
  await webkit.type(input(1), user);
  await webkit.type(input(2), DEMO_PASSWORD);
  await webkit.type(input(3), DEMO_COMPANY + ENTER);
}

const press = (...steps: string[]) =>
  steps.reduce(
    (before, step) =>
      before.then(() =>
        expect.poll(() => webkit.evaluate(pressing(step)), { message: step, timeout: 30_000 }).toBe(true),
      ),
    Promise.resolve(),
  );

test('in WebKit an order is taken and saved, from a menu that outlives a reload', async ({ office }) => {
  await office.demo('table/folio', undefined, 'DELETE');
  await signIn(office, 'waiter', '2');
  const tiles = () => webkit.evaluate<number>(TILES_IN_SIGHT);
  await expect.poll(tiles, { timeout: 30_000 }).toBeGreaterThan(0);

  await office.demo('faults', { path: 'frontservice/getFrontData', kind: 'http', times: 100 });
  await webkit.goto(`${office.url}/?again`);
  await expect.poll(tiles, { timeout: 30_000 }).toBeGreaterThan(0);
  await wait(SETTLE_MS);
  expect(await tiles()).toBeGreaterThan(5);

  await webkit.click('//order-area//button[contains(., "Garlic bread")]');
  await webkit.click('//order-action-buttons//button[contains(., "Save")]');
  await expect.poll(() => foliosWith(office, 'Garlic bread')).toHaveLength(1);
});

test('in WebKit a table is seated and settled', async ({ office }) => {
  const table = "//floor-tiles//*[@role='group' and @aria-label='4']//*[contains(@class, 'body')]";
  await office.demo('table/folio', undefined, 'DELETE');
  await signIn(office, 'cashier', '1');
  await press('Start new shift');
  await webkit.click(table);
  await webkit.click("//order-information//ion-button[normalize-space()='Save']");
  await webkit.click('//order-area//button[contains(., "Garlic bread")]');
  await webkit.click('//order-action-buttons//button[contains(., "Save")]');
  await webkit.click(table);
  await webkit.click("//table-action//button[normalize-space()='Settle']");
  await webkit.click("//settlement//button[normalize-space()='Cash']");
  await webkit.click("//settlement//ion-button[contains(@class, 'pay')]");
  await expect
    .poll(() => foliosWith(office, 'Garlic bread'), { timeout: 30_000 })
    .toEqual([expect.objectContaining({ state: 'settled' })]);
});

async function signInAtKitchen(office: BackOffice): Promise<void> {
  await signIn(office, 'manager', '0');
  await press('.pick', 'Brindlecove Kitchen', '.pick ~ .pick', 'Front till');
  await webkit.click("//page-terminal-outlet//ion-button[normalize-space()='Get me in']");
  await press('Menu');
}

test('in WebKit, which opens no window after an answer, a report comes with one more tap', async ({
  office,
}) => {
  await signInAtKitchen(office);
  await press('Reports');
  await webkit.click("//page-report//*[normalize-space()='Show report']");
  await webkit.click("//alert-modal//*[normalize-space()='Show']");
  await expect.poll(() => webkit.countWindows()).toBe(2);
});

test('in WebKit every page of the web build opens', async ({ office }) => {
  test.setTimeout(600_000);
  const roads = Object.entries({ ...KITCHEN, ...STORE }).filter(([name]) => !ELSEWHERE.includes(name));
  await office.demo('table/company', { set: { allow_custom_receipt: 1 } });
  await signInAtKitchen(office);
  for (const [name, [element, ...steps]] of roads) {
    await webkit.goto(`${office.url}/?${name}`);
    await press(...steps);
    const size = `document.querySelector('${element}')?.innerText.length ?? 0`;
    await expect.poll(() => webkit.evaluate(size), { message: name, timeout: 30_000 }).toBeGreaterThan(10);
    if (process.env['SHOTS']) {
      await wait(700);
      writeFileSync(`${process.env['SHOTS']}/webkit-${name}.png`, await webkit.screenshot());
    }
  }
});
