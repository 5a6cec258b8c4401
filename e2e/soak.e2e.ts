import { Soak } from '../soak/soak.ts';
import { test } from './fixtures.ts';
import { NO_HISTORY } from './order-steps.ts';

// The soak starts browsers of its own, and is killing them.
test.use({ officeOptions: NO_HISTORY, screenshot: 'off', serviceWorkers: 'allow' });

test('two terminals that are killed at work start again, with nothing lost, doubled or left unprinted', async ({
  office,
}) => {
  // Eight starts of a whole browser take a busy machine a while.
  test.setTimeout(300_000);
  await new Soak(office, '1').run(4);
});
