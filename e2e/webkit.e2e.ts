import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from './fixtures.ts';
import { foliosWith, NO_HISTORY } from './order-steps.ts';
import { DEMO_COMPANY, DEMO_PASSWORD } from './steps.ts';
import { hasWebKit, WebKit } from './webkit.ts';

const ENTER = '\uE007';
/** A height that WebKit has got wrong may be right for the first moments. */
const SETTLE_MS = 3000;
const TILES_IN_SIGHT = `[...document.querySelectorAll('.tile')].filter((tile) => {
  const { x, y, width, height } = tile.getBoundingClientRect();
  return tile.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}).length`;

const input = (position: number) => `(//page-login//input)[${position}]`;
const webkit = new WebKit();

test.use({ officeOptions: NO_HISTORY });
test.afterEach(() => webkit.stop());

test('in WebKit an order is taken and saved, from a menu that outlives a reload', async ({ office }) => {
  if (!hasWebKit) console.log('WebKit is not installed (see scripts/setup.js), so its story is skipped.');
  test.skip(!hasWebKit, 'WebKit is not installed');
  test.slow();
  await office.demo('table/user', { where: { username: 'waiter' }, set: { multiMode: { op: '2' } } });
  await office.demo('table/folio', undefined, 'DELETE');
  await webkit.start(1280, 900);
  await webkit.goto(office.url);
  await webkit.type(input(1), 'waiter');
  await webkit.type(input(2), DEMO_PASSWORD);
  await webkit.type(input(3), DEMO_COMPANY + ENTER);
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
