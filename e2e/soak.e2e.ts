import { LONG_MENU } from '../soak/menu.ts';
import { Soak } from '../soak/soak.ts';
import { test } from './fixtures.ts';

// The soak starts browsers of its own, and is killing them.
test.use({ officeOptions: LONG_MENU, screenshot: 'off', serviceWorkers: 'allow' });

test('terminals that are killed at work start again, with nothing lost, doubled or left unprinted', async ({
  office,
}) => {
  // Seven starts of a whole browser take a busy machine a while.
  test.setTimeout(300_000);
  // A house with a hotel and a fiscal printer.
  await new Soak(office, '741').run(2);
});
